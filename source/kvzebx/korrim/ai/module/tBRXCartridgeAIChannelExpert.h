#pragma once
#include "channels.h"
#include "frontEndSubExperts.h"
#include "tAIAutoZeroSubExpert.h"
#include "tAIIntervalSubExpert.h"
#include "tAITerminalSubExpert.h"
#include "tBRXCartridgeSelfCalConstantsRetrievalStrategy.h"
#include "tSoftwareQuarterBridgeCompletionScaleExpression.h"

namespace nKVOVX100 {
class tAIWiringSubExpert;
class tBRXCartridgeAIChannelExpert;
using tAIScan = std::span<const std::unique_ptr<tBRXCartridgeAIChannelExpert>>;  // the channels of a module, in scan order

struct tAIModule {  // what a channel needs of its module; all of it outlives the channel
  iTaskFacade* task = nullptr;
  const tDeviceIdentity* identity = nullptr;
  iCalibrationDataRetriever* retriever = nullptr;
  u32 frontEndSettingsID = kAllOnes;
};

struct tAIScanState {  // what the channels of a scan must agree on; a new one goes from channel to channel at each compile
  bool isFirstChannel = true;
  u32 isFiltered = 0;  // by a filter that all channels share
  i32 autoZeroMode = kNone;
  tShared<i32> timingMode;
  tShared<u32> timingCodeIndex, frontEndSetting;
  const tExcitationRecord* excitation = &kUnsetExcitation;
  std::optional<tCIWString> internalChannel;  // as the first channel had it before its bridge's coupling had a say
};

// One analog input of a module in a task. The module's digitizer makes it as the child of a channel of the chassis, which carries its samples.
// Its sub-experts have the options; it runs them in order, and gives the module a front-end record and the host a chain of expressions.
class tBRXCartridgeAIChannelExpert : public tScalingChannelExpert,
                                     public virtual nKVQYEL200::iInputProviderExpert,
                                     public virtual iBRXAIChannelQueries,
                                     public virtual iAITerminalSubExpertProvider {
 public:
  tBRXCartridgeAIChannelExpert();  // for the object model: a channel of no module
  tBRXCartridgeAIChannelExpert(const tCIWString& newName, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* newParent,
                               const tAIModule& newModule, tStatus2& status);
  ~tBRXCartridgeAIChannelExpert() override;

  // For digitizer and device expert, in this order at each verify. Each step works out everything anew, and its errors name the channel.
  void prepareForCompile(tStatus2& status);  // chooses excitation and range, and tells the parent the format of the samples
  void buildFrontEndChannelSettings(tAIScanState& state, tAIScan scan, tAIFrontEndChannelRecord& record, tStatus2& status);  // all but `isLast`
  void buildInputExpression(tStatus2& status);

  // For them and the clocks.
  const tCIWString& getPhysicalName() const { return terminal.getPhysicalName(); }
  bool isUncountedGroundReference(tStatus2& status);  // the hidden channel of auto-zero
  bool isZeroedOnce(tStatus2& status) { return autoZero.getAutoZeroCode(status) == tAIAutoZeroSubExpert::kOnceCode; }
  const tScaledDecimalRange& getRange(tStatus2& status);
  tWiring getWiring(tStatus2& status) { return terminal.getWiring(status); }
  void setChannelSampleAttribute(f64 conversionTime, tStatus2& status);

  using tScalingChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;  // its own only where module and measurement have the option
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;

  const tCIWString& getName() const override { return name; }
  bool lacksFirstChannelCapability() const override { return !getInput().frontEnd->isMultiplexed; }
  tChannelScaling getScaling(tStatus2& status) override;
  u32 getMultiplexerSelect(tStatus2& status) override { return terminal.getMultiplexerCodes(status).select; }
  iCalibrationDataRetriever* getCalibrationDataRetriever() const override { return module.retriever; }
  tAITerminalSubExpert& getTerminalSubExpert() override { return terminal; }

 private:
  const tProductDescriptor& getProduct() const { return *module.identity->product; }
  const tInputRecord& getInput() const { return *getProduct().analogInput; }
  bool offers(u32 id, tStatus2& status) const;
  iAttribute* queryWiringAttribute(u32 id, tStatus2& status);
  bool hasSelfCalibrationConstants() const;

  void computeScalingParameters(tStatus2& status);
  f64 scaleForward(f64 value, u32 boundSelector, u32 coerce, u32* inverted, tStatus2& status) override;
  f64 scaleBackward(f64 value, u32 boundSelector, u32 coerce, u32* inverted, tStatus2& status) override;
  f64 keepInRange(f64 value, bool mayClamp, u32* inverted, tStatus2& status) const;
  void updatePolynomial(tStatus2& status);

  void verifyAgainstScan(tAIScanState& state, tAIScan scan, tStatus2& status);
  void checkColdJunctionInput(tAIScan scan, tStatus2& status) const;
  void addCalibrationWords(tAIFrontEndChannelRecord& record, tStatus2& status);
  void offerSelfCalibrationConstants(tStatus2& status);

  tAIModule module;
  bool isInternal = false;                  // no input for the user's signals
  tAttribute<u32>* countsInScan = nullptr;  // the parent's

  tAITerminalSubExpert terminal;
  tAICouplingSubExpert coupling;
  tAIResistanceSubExpert resistance;
  tAIBridgeSubExpert bridge;
  tAICurrentSubExpert current;
  tAIFilterSubExpert filter;
  tAIExcitationSubExpert excitation;
  tAIIntervalSubExpert interval;
  tAIAutoZeroSubExpert autoZero;
  std::unique_ptr<tAIWiringSubExpert> wiring;  // null until somebody asks for a terminal

  tAttribute<i32> timingMode{kADCTimingMode};
  tAttribute<u32> timingCodeIndex{kADCTimingCodeIndex}, frontEndSetting{kFrontEndSetting}, input104{kInput104};
  tAttribute<f64> conversionTime{kConversionTime};
  tAttribute<tVector<f64>> coefficients{kCalibrationPolynomial};
  tAttribute<tVector<i32>> selfCalibrationConstants{kSelfCalibrationConstants};
  std::optional<tBRXCartridgeSelfCalConstantsRetrievalStrategy> selfCalibrationReader;
  // Held for the host, the clocks and the calibration data.
  tAttribute<tCIWString> coldJunctionChannel{kColdJunctionChannel}, sensorClass{kSensorClass};
  tAttribute<i32> acquisitionKind{kAcquisitionKind}, sensorCapability{kCJCCapability}, sensorType{kCJCSensorType};
  tAttribute<i32> delayUnits{kInputDelayUnits}, nativeUnits{kNativeUnits};
  tAttribute<u32> input6392{kInput6392}, usesNominalConstants{kNominalConstants};
  tAttribute<f64> delay{kInputDelay}, input6168{kInput6168}, sensorValue{kSensorValue};

  nKVQYEL200::tInputPolynomialScaleExpression polynomial;
  tSoftwareQuarterBridgeCompletionScaleExpression bridgeCompletion;
  nKVQYEL200::tInputLinearScaleExpression excitationScaling;
  nKVQYEL200::iInputExpression* expression = nullptr;  // the end of the chain
};

bool scanUsesAutoZeroOnce(tAIScan scan, tStatus2& status);
u32 getScanChannelCount(tAIScan scan, tStatus2& status);  // of a regular scan: a ground that is measured only once is not in it
}
