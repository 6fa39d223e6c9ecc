#pragma once
#include "analogInputSettings.h"
#include "channelOptions.h"

// The options that go straight into a channel's front-end record: `buildChannelSettings` checks each and fills its fields.
namespace nKVOVX100 {
using nKVOVR100::tAIFrontEndChannelRecord;

// Whether the input lets DC pass. Like the classes below, it is a member of `tBRXCartridgeAIChannelExpert`, which calls it at each verify.
class tAICouplingSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status);
  void buildChannelSettings(tAIFrontEndChannelRecord& record, const tExcitationRecord& excitation, tStatus2& status);  // not for bridges

  tAttribute<i32> coupling{kCoupling};

 private:
  const tInputRecord* input = nullptr;
};

// The kind of a channel's bridge and what completes it. It also checks that the excitation suits the bridge.
class tAIBridgeSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status);
  bool isInUse(tMeasurementClass kind) const { return input->frontEnd->bridge && kind == tMeasurementClass::kBridge; }
  tBridge getConfiguration() const;
  // Of a quarter bridge whose module measures the gage's resistance, so that software must complete the bridge: its nominal resistance.
  std::optional<f64> getCompletionResistance(tMeasurementClass kind) const;
  // Only while in use. Ground coupling and the ground input are one thing to a bridge: the attribute that is not set follows the other.
  void buildChannelSettings(tAIFrontEndChannelRecord& record, tAttribute<tCIWString>& internalChannel, tAttribute<i32>& coupling, tStatus2& status);
  void checkExcitation(const tAIFrontEndChannelRecord& record, const tExcitationRecord& excitation, tStatus2& status) const;  // after that

 private:
  void tieCoupling(tAttribute<tCIWString>& internalChannel, tAttribute<i32>& coupling, tStatus2& status) const;

  const tInputRecord* input = nullptr;
  tAttribute<i32> gageType{kStrainGageBridgeType}, configuration{kBridgeConfiguration}, shuntSelect{kShuntCalSelect};
  tAttribute<u32> bridge148{kBridge148};
  tAttribute<f64> nominalResistance{kBridgeResistance};
};

// Holds the attributes of a channel's shunt for the host, which turns volts into amperes.
class tAICurrentSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, tStatus2& status) { attributes.add(std::tie(shuntResistance, shuntLocation), status); }

 private:
  tAttribute<f64> shuntResistance{kCurrentShuntResistance};
  tAttribute<i32> shuntLocation{kCurrentShuntLocation};
};

// By how many wires a channel measures a resistance, checked against the wirings that the product has.
class tAIResistanceSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& frontEnd, tStatus2& status);
  bool isInUse(tMeasurementClass kind) const { return resistance && kind == tMeasurementClass::kResistive; }
  void buildChannelSettings(tAIFrontEndChannelRecord& record, tUsage usage, tStatus2& status) const;  // only while in use

 private:
  const tResistanceRecord* resistance = nullptr;
  tAttribute<i32> wireCount{kResistanceConfiguration};
};

// The low-pass filter of a channel: whether it is on, and its cutoff as a code of the front end.
class tAIFilterSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tInputRecord& newInput, tStatus2& status);
  bool hasCutoffs() const;
  void verify(bool isFirstChannel, u32& isScanFiltered, tStatus2& status);  // only a filter that all channels share is the scan's
  void buildChannelSettings(tAIFrontEndChannelRecord& record, tAttribute<i32>& timingMode, tStatus2& status);

 private:
  void followTimingMode(tAIFrontEndChannelRecord& record, i32 timingMode, tStatus2& status);
  u32 getFilterCode(tStatus2& status);

  const tInputRecord* input = nullptr;
  tAttribute<u32> enable{kFilterEnable};
  tAttribute<f64> cutoff{kFilterCutoff};
};
}
