#pragma once
#include "engineRequests.h"
#include "f64k.h"
#include "slotTerminals.h"

// How timing attributes are kept up to date when an expert can't know their values beforehand.
namespace nKVHARLEK_1_0 {
struct tTimingTerminal {
  tAttributeKey<tCIWString> attribute;
  std::u16string_view terminal;
};
struct tTimingTerminalSet {  // the terminals that a timing expert tells by attributes; names and all else stay with the expert
  const tDeviceIdentity& device;
  iTerminalUtilities& terminals;
  std::span<const tTimingTerminal> names;
  u32 segment = 0;
};
// Gives the attribute the full name of its terminal; another attribute, or none, is left alone.
void updateTimingTerminalAttribute(const tTimingTerminalSet& set, iAttribute* attribute, tStatus2& status);
}

namespace nKVOVX100 {
// For attributes that depend on what the runtime has chosen: asks the running task. Otherwise -200983.
class tDeferredRoutingRetrievalStrategy : public nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  tDeferredRoutingRetrievalStrategy(iTaskFacade* task, u32 primitiveID, const tDeviceIdentity& device, iTerminalUtilities& terminals)
      : task(task), primitiveID(primitiveID), device(device), terminals(terminals) {}
  void retrieve(iAttribute& attribute, tStatus2& status) final;
  u32 segment = 0;  // of the task

 protected:
  virtual u32 getRequestCode() const = 0;
  virtual void writeChoice(u32 choice, iAttribute& attribute, tStatus2& status) = 0;
  void writeTerminal(const tCIWString& terminal, iAttribute& attribute, tStatus2& status);

 private:
  iTaskFacade* task;
  u32 primitiveID;
  const tDeviceIdentity& device;
  iTerminalUtilities& terminals;
};
// Gives kSyncPulseTerminal its value when the user reads it, from the generator that the runtime has chosen.
class tUnknownSyncPulseDeferredRoutingRetrievalStrategy : public tDeferredRoutingRetrievalStrategy {
 public:
  using tDeferredRoutingRetrievalStrategy::tDeferredRoutingRetrievalStrategy;

 protected:
  u32 getRequestCode() const override { return kWhichSyncPulse; }
  void writeChoice(u32 syncPulse, iAttribute& attribute, tStatus2& status) override;
};
// Gives the attributes of the timing engine and its terminals their values when the user reads them, from the runtime's choice.
class tUnknownTimingEngineDeferredRoutingRetrievalStrategy : public tDeferredRoutingRetrievalStrategy {
 public:
  using tDeferredRoutingRetrievalStrategy::tDeferredRoutingRetrievalStrategy;

 protected:
  u32 getRequestCode() const override { return kWhichTimingEngine; }
  void writeChoice(u32 engine, iAttribute& attribute, tStatus2& status) override;
};

// Gives a running task another kSampleRate when the user sets it, by sending a new divisor to the timing's supervisor.
class tUpdateRateCommittalStrategy : public nKVVIQ200::iAttributeCommittalStrategy {
 public:
  enum tRequestCode : u32 { kOutputRate = 257, kInputRate = 0x696E7075 };  // who takes a new divisor answers 1
  void initialize(iTaskFacade* newTask, u32 newPrimitiveID, tRequestCode newRequestCode, iAttributeProvider& timing, tStatus2& status);
  // At each compile. The task takes no rate above the highest, even if a divisor gives it.
  void setRates(f64 newCurrentRate, u32 smallestDivisor, u32 largestDivisor, f64 highestRate, tStatus2& status);
  bool commit(iAttribute& attribute, tStatus2& status) override;  // true: refused, or not before the task is verified again

 private:
  iTaskFacade* task = nullptr;
  u32 primitiveID = kAllOnes, requestCode = 0;
  f64 currentRate = 0;
  tRange<f64k> rateRange;
  tAttribute<f64>* timebaseRate = nullptr;
  tAttribute<u32>* divisor = nullptr;
};
}
