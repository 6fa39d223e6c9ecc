#pragma once
#include "channels.h"
#include "tBRXCartridgeAOChannelExpert.h"
#include "tRouteSet.h"
#include "tSettingsManager.h"
#include <ranges>

namespace nKVOVX100 {
using tModuleOutputs = tChannelList<tBRXCartridgeAOChannelExpert>;

// The timing of one module with analog outputs, and base of its two kinds. The module's device expert makes it by the name in the
// product's record and compiles it; the timing expert of the chassis gives it its attributes and resolves it.
class tBRXCartridgeAOTimingExpert : public virtual iTimingExpert {
 public:
  enum class tClockSource { kSoftware, kSampleClock };

  // All four outlive it.
  virtual void initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals, const tModuleOutputs& newChannels,
                          tStatus2& status);

  using iTimingExpert::queryTimingAttributePtr;
  iAttribute* queryTimingAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override { return attributes.getAttributePtr(id, status); }
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }

  // While the task is analyzed: the rate that the module can give, then its share of the delay that all modules have in common.
  virtual void resolveSampleTiming(tStatus2&) {}
  virtual void applyDelayAlignment(tStatus2&) {}

  virtual void compile(tClockSource source, tStatus2& status);
  virtual void release(tStatus2& status);                                                              // takes back all that `compile` made
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;  // commit or uncommit

  virtual bool isDeltaSigma() const { return false; }
  bool hasChannels() const { return channels && !channels->getAll().empty(); }
  const tDeviceIdentity& getModule() const { return *module; }

  tSettingsManager<tDeferredRoutingSettings>* syncPulseRouting = nullptr;  // the chassis's, which sets it before the module compiles

 protected:
  tCIWString getSlotTerminal(const char* signal, tStatus2& status) const;  // of the chassis, by its full name

  iTaskFacade* task = nullptr;
  const tDeviceIdentity* module = nullptr;
  iTerminalUtilities* terminals = nullptr;
  const tModuleOutputs* channels = nullptr;
  tZEBAttributeMap attributes;
  tAttribute<f64> maximumRate{kMaximumSampleRate}, sampleRate{kSampleRate};
  tAttribute<i32> syncRole{kSyncRole};
  tRouteSet actionBitRoute;  // tells the module's program of each sample
};

// A module whose converters change their output on a pulse of the chassis, which comes from the sample clock or from a write.
class tBRXCartridgeAO_ZEBTimingExpert : public tBRXCartridgeAOTimingExpert {
 public:
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals, const tModuleOutputs& newChannels,
                  tStatus2& status) override;
  void compile(tClockSource source, tStatus2& status) override;
  void release(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const override;

 private:
  enum tRoute : u32 { kConvertPulse, kConvert };
  tRouteSet routes;
};

// The timing experts of a task's modules, as their chassis knows them. A module without a channel takes no part.
class tOutputModuleList {
 public:
  void add(tObject* timingExpert, tStatus2& status);  // not owned; of another class: -89000
  auto getAll() const { return std::span(modules.data(), modules.size()) | std::views::filter(&tBRXCartridgeAOTimingExpert::hasChannels); }
  auto getDeltaSigma() const { return getAll() | std::views::filter(&tBRXCartridgeAOTimingExpert::isDeltaSigma); }
  bool hasDeltaSigma() const { return !getDeltaSigma().empty(); }
  bool hasOthers() const { return !std::ranges::all_of(getAll(), &tBRXCartridgeAOTimingExpert::isDeltaSigma); }

 private:
  tVector<tBRXCartridgeAOTimingExpert*> modules;
};
}
