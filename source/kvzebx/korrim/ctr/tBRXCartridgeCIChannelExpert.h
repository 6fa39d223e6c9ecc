#pragma once
#include "tBRXCartridgeCITerminalSubExpert.h"
#include "tBRXCounterBaseMeasurementExpert.h"
#include "tChannelExpert.h"

namespace nKVOVX100 {
// A module's half of a counter channel, or of the hidden channel that carries the status of its counters. The module's device expert
// makes and drives it. What depends on the kind of measurement it leaves to a measurement expert, which it makes when first asked for
// an attribute that neither it nor the chassis has.
class tBRXCartridgeCIChannelExpert : public tChannelExpert, public virtual nKVQYEL200::iInputProviderExpert2, private nKVVIQ200::iAttributeObserver {
 public:
  tBRXCartridgeCIChannelExpert() = default;
  // Module and terminals outlive the channel.
  tBRXCartridgeCIChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, const tDeviceIdentity& newModule,
                               nKVDUZ220::iTerminalUtilities& newTerminals, const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status);
  ~tBRXCartridgeCIChannelExpert() override;

  using tChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;
  iInputExpression* getAuxiliaryInputExpression(u32& changed, iInputExpression* data, tStatus2& status) override;

  const tCIWString& getPhysicalChannelName() const { return terminal.getPhysicalChannelName(); }
  bool isStatusChannel() const { return terminal.isStatusChannel(); }

  // For the device expert, in this order at each verify. A status channel gets only the last two.
  void prepare(tStatus2& status);  // -50150: nobody has asked for its measurement; -200077: the usage is no longer that of the measurement
  tCICounterRecord buildCounterRecord(const tCounterTiming& timing, tStatus2& status);
  std::optional<f64> getSharedLevel(tStatus2& status);  // V; none: no input of the counter compares with it
  void tellSlotNumber(tStatus2& status);
  iInputExpression* updateInputExpression(tStatus2& status);  // once the chassis has placed the channel in its frames

  iInputExpression* statusExpression = nullptr;  // of the module's status channel; null: it has none

 private:
  void attributeChanged(const iAttribute& before, iAttribute& attribute, tStatus2& status) override;
  void joinStatusChannel(tStatus2& status);
  bool hasMeasurement(tStatus2& status) const;

  const tDeviceIdentity* module = nullptr;
  nKVDUZ220::iTerminalUtilities* terminals = nullptr;
  tBRXCartridgeCITerminalSubExpert terminal;
  u32 counter = 0;

  tMeasurementChannelAttributes common;
  tAttribute<f64> timebaseRate{kCounterTimebaseRate}, sharedLevel{kSharedInputLevel};
  tAttribute<tCIWString> statusChannel{kGroundReferenceChannel};
  tAttribute<u32>* countsInScan = nullptr;  // the parent's
  tCIWString joinedChannel;                 // the status channel whose user this one is; "": none

  std::unique_ptr<tBRXCounterBaseMeasurementExpert> measurement;
  tInputDataSpecification statusWords;
  iInputExpression* expression = nullptr;
  bool hasExpressionChanged = false;
};
}
