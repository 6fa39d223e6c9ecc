#pragma once
#include "channelOptions.h"

namespace nKVOVX100 {
struct tExcitationChoice {
  const tExcitationRecord* record = &kUnsetExcitation;
  bool isScaling = false;                         // the channel's values are those of its range times a factor:
  f64 requestedFactor = 0.0, actualFactor = 0.0;  // the one that the user's limits presume, and the one in effect
};

// Finds the excitation among its module's that serves what a channel asks for.
class tAIExcitationSubExpert {
 public:
  void initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& newFrontEnd, tStatus2& status);
  void computeExcitation(const tMeasurement& measurement, tStatus2& status);  // also coerces kExcitationValue
  const tExcitationChoice& getChoice() const { return choice; }               // of the latest computation
  // Makes its choice the scan's, or checks that it is where all channels share one.
  void verify(bool isFirstChannel, const tExcitationRecord*& ofScan, tStatus2& status) const;
  i32 getIdleBehavior(tStatus2& status) { return idleBehavior.getValue(status); }

 private:
  using tRecords = tVector<const tExcitationRecord*>;
  void chooseFromTable(const tMeasurement& measurement, tStatus2& status);
  const tExcitationRecord* chooseBySource(const tRecords& allowed, f64 wanted, tStatus2& status) const;
  const tExcitationRecord* chooseInternal(const tRecords& allowed, u16 quantity, f64 wanted, tStatus2& status) const;
  void checkIdleBehavior(tStatus2& status) const;

  const tFrontEndRecord* frontEnd = nullptr;
  tExcitationChoice choice;
  tAttribute<i32> source{kExcitationSource}, voltageOrCurrent{kExcitationVoltageOrCurrent}, dcOrAC{kExcitationDCorAC};
  tAttribute<i32> idleBehavior{kExcitationIdleBehavior};
  tAttribute<f64> value{kExcitationValue}, actualValue{kExcitationActualValue};
  tAttribute<u32> isUsedForScaling{kBridgeUsedForScaling};
};
}
