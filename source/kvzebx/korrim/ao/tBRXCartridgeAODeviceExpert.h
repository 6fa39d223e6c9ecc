#pragma once
#include "tBRXCartridgeAOTimingExpert.h"
#include "tModuleProcessor.h"
#include "tOutputDeviceExpert.h"

namespace nKVOVX100 {
// The analog outputs that a task has on one module: its channels, its timing expert, and the settings of its program and converters.
// The host makes it by name, behind the expert of its chassis, and compiles it after that one.
class tBRXCartridgeAODeviceExpert : public tOutputDeviceExpert, private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  using tOutputDeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;

  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void setSampleWidthBits(u32 bits) { sampleWidth = bits; }  // of every channel in the stream; the chassis tells it when it compiles
  void compile(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

  bool hasChannels() const { return !channels.getAll().empty(); }

 private:
  void setUp(tStatus2& status) override;
  bool hasChannel(const tCIWString& name) const override { return channels.find(name); }
  void checkIsFree(const tCIWString& name, const tChannelRecord& output, tStatus2& status) const override;
  iChannelExpert* makeOutput(const tCIWString& name, const tCIWString& physicalName, u32 index, iChannelExpert* parentChannel,
                             tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }
  void retrieve(iAttribute& attribute, tStatus2& status) override;

  tVector<nKVOVR100::tAODACChannelRecord> compileChannels(tStatus2& status);
  void compileProgram(i32 timingMode, tStatus2& status);
  void compileDataPath(i32 timingMode, tStatus2& status);
  void describeDeltaSigmaChannels(tStatus2& status);
  void withdraw(tStatus2& status);

  using tChannelNames = tAttribute<tVector<tCIWString>>;  // those that have a condition, as the converters tell it at each read
  tChannelNames statusLists[4] = {tChannelNames(kOutputStatus10730.channels), tChannelNames(kOutputStatus10728.channels),
                                  tChannelNames(kOutputStatus12475.channels), tChannelNames(kOutputStatus10732.channels)};

  tSettingsManager<nKVOVR100::tAORefactorDACSettings> converters;
  tSettingsManager<nKVOVR100::tBRXCartridgeAOScanlistSettings> scanList;
  tModuleProcessor program;
  u32 sampleWidth = 0;
  bool isHardwareTimed = false;

  tNamedInstance<iCalibrationDataRetriever> retriever;  // from the first channel on
  tNamedInstance<tBRXCartridgeAOTimingExpert> timing;
  tModuleOutputs channels;  // in the order of their making
};
}
