#pragma once
#include "expertInterfaces.h"
#include "kvqyel/expressions.h"
#include "outputSettings.h"
#include "tDACRangeSelector.h"
#include "tScalingChannelExpert.h"

namespace nKVOVX100 {
// One analog output of a module: sets up its converter, and turns the user's values into calibrated codes. The module's device expert
// makes and drives it; its parent is the chassis's expert of the same channel, which gives the codes their place in the stream.
class tBRXCartridgeAOChannelExpert : public tScalingChannelExpert, public virtual nKVQYEL200::iOutputProviderExpert {
 public:
  struct tSetUp {  // all of it outlives the channel
    iTaskFacade* task;
    iChannelExpert* parent;
    tOutputPlace place;
    iCalibrationDataRetriever* retriever;
    u32 converterID;  // of the module's converter settings
  };
  tBRXCartridgeAOChannelExpert() = default;
  tBRXCartridgeAOChannelExpert(const tCIWString& name, const tCIWString& physicalName, const tSetUp& setUp, tStatus2& status);

  iAttribute* queryChannelAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVQYEL200::iOutputExpression* getScaledOutputExpression(u32& changed, tStatus2& status) override;

  // In this order. The first does nothing until one of the attributes that it looks at changes.
  void validateOutputConfiguration(tStatus2& status);
  const nKVOVR100::tAODACChannelRecord& compileDACChannelRecord(i32 syncRole, tStatus2& status);
  void compileOutputScaling(tStatus2& status);

  u32 getIndex() const { return place.index; }  // on the module

 private:
  f64 scaleForward(f64 code, u32, u32, u32*, tStatus2& status) override { return code * getCodeStep(status); }
  f64 scaleBackward(f64 value, u32, u32, u32*, tStatus2& status) override { return value / getCodeStep(status); }
  f64 getCodeStep(tStatus2& status);
  void addAttributes(tStatus2& status);
  void setOnParent(auto key, auto value, tStatus2& status);
  void checkIdleBehavior(i32 syncRole, tStatus2& status);
  f64 getHighestValue(tStatus2& status) const;

  tOutputPlace place;
  iCalibrationDataRetriever* retriever = nullptr;
  tDACRangeSelector ranges{place};
  nKVOVR100::tAODACChannelRecord record;

  tAttribute<u32> flag{kDACFlag}, output6192{kOutput6192}, output304{kOutput304};
  nKVVIQ200::tAttributeEnum<tTerminalConfiguration> terminalConfiguration{kOutputTerminalConfiguration};
  nKVVIQ200::tAttributeEnum<tUsageTypeAO> usage{kOutputUsage};
  nKVVIQ200::tAttributeEnum<tVoltageUnits> voltageUnits{kOutputVoltageUnits};
  nKVVIQ200::tAttributeEnum<tCurrentUnits> currentUnits{kOutputCurrentUnits};
  nKVVIQ200::tAttributeEnum<tResolutionType> resolutionUnits{kOutputResolutionUnits};
  tAttribute<f64> resolution{kOutputResolution};
  tAttribute<tVector<f64>> coefficients{kOutputCalibrationCoefficients};
  tAttribute<tCIWString> physicalChannel{kPhysicalChannel};

  // Only of delta-sigma modules
  nKVVIQ200::tAttributeEnum<tAOIdleOutputBehavior> idleBehavior{kOutputIdleBehavior};
  tAttribute<f64> width{kOutputWidth};
  nKVVIQ200::tAttributeEnum<tDigitalWidthUnits> widthUnits{kOutputWidthUnits};

  // A value passes them in this order, then goes to the parent.
  nKVQYEL200::tOutputLimitVerifyingExpression limitCheck;
  nKVQYEL200::tOutputLinearScaleExpression calibration, passThrough;
};
}
