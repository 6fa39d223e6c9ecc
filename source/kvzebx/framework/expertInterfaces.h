#pragma once
#include "kvviq/iChannelExpert.h"
#include "kvviq/iDeviceExpert.h"
#include "tDeviceIdentity.h"

namespace nKVHARLEK_1_0 {
struct tRouteEnds;
}
namespace nKVOVR100 {
struct tAnalogComparatorRecord;
}

// By these faces experts know those that stand above them. Casts and queries find them; none can be created by name.
namespace nKVOVX100 {
// Device experts and the timing experts of modules tell other experts their product by it. The record belongs to the product table.
class iCapsProvider : public virtual tObject {
 public:
  virtual const tProductDescriptor* getCaps() const = 0;
};

// Timing experts.
class iSyncStrategyTaskInfoProvider : public virtual tObject {  // of a chassis, for strategies
 public:
  virtual iTaskFacade* getPrimitiveSettingsManager(tStatus2& status) = 0;
  virtual const tProductDescriptor* getProductDescriptor(tStatus2& status) = 0;
};

inline constexpr f64 kNoWindow = -1.0;  // in place of the seconds of a trigger or retrigger window

// What a transfer must know of the timing of a chassis's analog or counter inputs.
class iBRXChassisInputTimingExpert : public virtual iTimingExpert {
 public:
  virtual u64 getTransferBlockSize(tStatus2& status) = 0;  // samples
  virtual bool isContinuous(tStatus2& status) = 0;
  virtual u32 getTimingEngine(tStatus2& status) = 0;
  virtual u32 getSegment(tStatus2& status) = 0;
};
// The timing expert of a module with analog or counter inputs, as that of its chassis drives it during a verify.
class iBRXCartridgeAITimingExpert : public virtual iTimingExpert {
 public:
  virtual void updateTimebaseDivisor(tStatus2& status) = 0;  // after the chassis changed the timebase
  virtual void updateFromChannels(tStatus2& status) = 0;
  virtual void compile(tStatus2& status) = 0;
  virtual u32 getSlotIndex() const = 0;  // from 0
  virtual const tGUID& getDevice() const = 0;
};
// A module's timing expert that lends out its parts: triggers find the comparator by it. What it gives stays the expert's.
class iTimingExpertWithQueryInterface : public virtual iTimingExpert {
 public:
  virtual tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) = 0;  // null: not offered
};
struct tModuleAcquisition {  // what a chassis has decided for the memory of its modules
  u32 triggerCount = 0, pretriggerSamples = 0;
  u64 samplesPerChannel = 0;
  f64 triggerWindow = -1.0, retriggerWindow = -1.0;  // s; -1: none
  std::optional<f64> sampleRate = {};
};
// By it the timing expert of an analog input module asks that of its chassis how the task acquires.
class iModuleAcquisitionProvider : public virtual tObject {
 public:
  virtual tModuleAcquisition getModuleAcquisition(tStatus2& status) = 0;
};

// Device experts.
class iBRXChassisInputDeviceExpert : public virtual nKVVIQ200::iDeviceExpert {
 public:
  virtual u32 getChannelSlotMask(tStatus2& status) = 0;  // bit 0: slot 1
};
// The device expert of an analog input module, for that of its chassis, which decides at each compile when a slow module converts.
class iBRXSlowAIDeviceProxy : public virtual tObject {
 public:
  virtual bool isSlowDevice() const = 0;
  virtual void setConvertsForEachSample(bool converts, tStatus2& status) = 0;  // false: it runs by itself, and samples repeat until it has new ones
};

// Channel experts.
class iCalibrationDataRetriever;
struct tChannelScaling {
  const tScaledDecimalRange* range = nullptr;  // the module's, as selected for the channel
  nKVVIQ200::iChannelExpertScaler* scaler = nullptr;
  std::optional<f64> minimum = {}, maximum = {};  // coerced
};
// A module's analog input channel, as triggers, calibration storage and the chassis ask it. What it gives by reference or pointer is only lent.
class iBRXAIChannelQueries : public virtual iChannelExpert {
 public:
  virtual const tCIWString& getName() const = 0;
  virtual bool lacksFirstChannelCapability() const = 0;
  virtual tChannelScaling getScaling(tStatus2& status) = 0;
  virtual u32 getMultiplexerSelect(tStatus2& status) = 0;
  virtual iCalibrationDataRetriever* getCalibrationDataRetriever() const = 0;  // its module's; null: none
};
class tAITerminalSubExpert;
// The same channel, for those who need to know its inputs. The sub-expert stays the channel's.
class iAITerminalSubExpertProvider : public virtual tObject {
 public:
  virtual tAITerminalSubExpert& getTerminalSubExpert() = 0;
};
// The channels among which a module's comparator looks for a trigger's source. They stay their list's.
class iModuleChannels {
 public:
  virtual ~iModuleChannels() = default;
  virtual tVector<iBRXAIChannelQueries*> getChannels() const = 0;  // in scan order
};

// The calibration constants of a module, made by the class name in its product's record.
class iCalibrationDataRetriever : public virtual tObject {
 public:
  virtual void initialize(const IkojObjectEZPtr& module, const tProductDescriptor* product, tStatus2& status) = 0;
  virtual void loadCalibrationData(tStatus2& status) = 0;
  virtual void getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) = 0;  // appended, lowest power first
};
// A retriever for analog inputs that also tells the coefficients of a range.
class iAICalibrationDataRetriever : public virtual iCalibrationDataRetriever {
 public:
  virtual void getRangeCoefficients(tVector<f64>& coefficients, tStatus2& status) = 0;  // appended
};
// A retriever for modules that apply their calibration themselves: the channel expert fetches the constants from it.
class iHardwareCalibrationDataRetriever : public virtual iCalibrationDataRetriever {
 public:
  virtual void getHardwareCalibrationConstants(tVector<i32>& constants, iChannelExpert& channel, tStatus2& status) = 0;  // offset and gain as stored
};

class iBRXChassisTriggerSubExpert {  // one way to make a trigger of a chassis; its owner makes the route
 public:
  virtual ~iBRXChassisTriggerSubExpert() = default;
  virtual void prepare(tStatus2& status) = 0;
  virtual void compile(tRouteEnds& route, tStatus2& status) = 0;  // fills in where the signal comes from
  virtual void release(tStatus2&) {}
  virtual void addControlOperations(u32 /*code*/, tControlOperationAdder&, tStatus2&) const {}  // all but kControlStop
};

// The comparator of a module. The module's timing expert owns and drives it, and gives it to whoever queries for this interface.
struct tAnalogTriggerRegistration;
struct tAnalogMultiEdgeRegistration;
// The comparator of a module. The module's timing expert drives it; the analog triggers of the chassis register with it.
class iBRXCartridgeAnalogTriggerSubExpert : public virtual tObject {
 public:
  // For the module's timing expert, in this order.
  virtual void setCartridgePrimitiveIDs(u32 miscID, u32 processorID, u32 busID, tStatus2& status) = 0;
  virtual void setFiniteAcquisition(bool isFinite, tStatus2& status) = 0;
  virtual void compile(tStatus2& status) = 0;  // while the task is analyzed: checks the triggers, turns them into codes
  virtual void commit(tStatus2& status) = 0;   // hands the settings of a shared comparator to the task, or withdraws them
  virtual void uncommit(tStatus2& status) = 0;
  virtual void addComparatorRecords(tVector<nKVOVR100::tAnalogComparatorRecord>& records, tStatus2& status) = 0;  // empties the list first
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const = 0;         // commit, pre-start, uncommit

  // For the chassis. A source that is elsewhere is no error; one that is here and can't be used is.
  virtual bool isTriggerSourceOnCartridge(const tAttribute<tCIWString>& source, tStatus2& status) = 0;
  virtual void getValidTriggerSources(u32 sourceAttributeID, tVector<tCIWString>& sources, tStatus2& status) = 0;  // empties the list first
  // A registration replaces the one before with the same key. Its attributes must live until it is taken back or the module goes.
  virtual void registerAnalogEdgeTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) = 0;
  virtual void registerAnalogMultiEdgeTrigger(const tAnalogMultiEdgeRegistration& trigger, tStatus2& status) = 0;
  virtual void registerAnalogLevelTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) = 0;
  virtual void registerAnalogWindowTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) = 0;
  virtual void unregisterTrigger(const iBRXChassisTriggerSubExpert* key, tStatus2& status) = 0;
  virtual bool isComparatorOutputInverted(tStatus2& status) const = 0;  // after `compile` found a trigger; else -50150
  virtual const tCIWString& getComparisonEventTerminal() const = 0;     // its full name
  virtual bool hasChannelComparators() const = 0;                       // one for each channel, in place of a shared one
  virtual u32 getSignalModifiers() const = 0;                           // for the route from such comparators
  virtual u32 getAnalogTriggerKindCode() const = 0;
};

// Made by the name that the product gives, for the runtime half.
class iPoweredSensorExpertData : public virtual tObject {  // how a module encodes the supply of its sensors
 public:
  virtual void initialize(const tProductDescriptor* product, tStatus2& status) = 0;
  virtual u32 getChannelIndex(const tChannelRecord& channel, tStatus2& status) = 0;
  virtual u32 getEntryIndex(const tPoweredSensorEntry& entry, tStatus2& status) = 0;
  virtual tPoweredSensorEntry getEntry(u32 index, tStatus2& status) = 0;
  // The entry and code for a voltage and a power type (kDC, kAC, kACAndDC), which become what the module can really give.
  virtual void selectEntry(f64& voltage, i32& powerType, tPoweredSensorEntry& entry, tStatus2& status) = 0;
  virtual f64 getVoltage(u32 code, const tPoweredSensorEntry& entry, tStatus2& status) = 0;
};
}

namespace nKVHARLEK_1_0 {
// What an expert offers; null without an error: nothing of this kind.
template <class T, class E>
T* queryInterface(E& expert, tStatus2& status) {  // E: a device expert, or a timing expert that can be asked
  return objectCast<T>(expert.queryExpertInterface(nKVVUX100::classOf<T>(), status));
}
template <class T>
T* queryChainToParent(iChannelExpert* channel, tStatus2& status) {  // of the channel's expert or one above it; null: asks nobody
  return channel ? objectCast<T>(channel->queryChannelExpertInterfaceChainToParent(nKVVUX100::classOf<T>(), status)) : nullptr;
}
template <class T>
T* queryChainToChild(iChannelExpert* channel, tStatus2& status) {
  return channel ? objectCast<T>(channel->queryChannelExpertInterfaceChainToChild(nKVVUX100::classOf<T>(), status)) : nullptr;
}
}
