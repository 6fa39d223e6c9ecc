#pragma once
#include "analogTriggerRegistrations.h"
#include "chassisTriggers.h"

// The kinds of a chassis trigger that the comparator of a module detects. Their holder drives them.
namespace nKVOVX100 {
struct tAnalogKeys {
  tAttributeKey<tCIWString> source;
  tAttributeKey<f64> limit, secondLimit;  // level and hysteresis; of a window top and bottom
  tAttributeKey<i32> when, coupling;
};
struct tMultiEdgeKeys {
  tAttributeKey<tCIWString> sources;
  tAttributeKey<tVector<f64>> levels, hystereses;
  tAttributeKey<tVector<i32>> slopes, couplings;
};

// Finds the module that has the source channel, registers there, and takes the module's comparison event as the route's source.
// Modules go before their chassis, so the destructor calls none.
class tBRXChassisAnalogTriggerSubExpert : public iBRXChassisTriggerSubExpert {
 public:
  void initialize(const tChassisTriggerContext& newContext, tAttribute<i32>& holderType, tStatus2& status);  // both outlive this
  void prepare(tStatus2& status) override;
  void compile(tRouteEnds& route, tStatus2& status) override;
  void release(tStatus2& status) override;

 protected:
  tBRXChassisAnalogTriggerSubExpert(tAttributeKey<tCIWString> sourceKey, u32 polarityID) : source(sourceKey), polarityID(polarityID) {}
  virtual void addAttributes(tZEBAttributeMap& attributes, tStatus2& status) = 0;  // beside the source
  virtual void completeAttributes(tStatus2&) {}
  virtual void registerWith(iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) = 0;
  virtual u32 getSignalModifiers(const iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) const = 0;
  virtual bool followsMaster() const { return true; }  // on a slave, a strategy has put the master's terminal into the source

  nKVVIQ200::tAttributeObservable<tCIWString> source;
  tAttribute<i32>* type = nullptr;

 private:
  const u32 polarityID;
  const tChassisTriggerContext* context = nullptr;
  iBRXCartridgeAnalogTriggerSubExpert* comparator = nullptr;  // where it is registered
};

// The kinds that watch one channel.
class tSingleChannelAnalogTrigger : public tBRXChassisAnalogTriggerSubExpert {
 protected:
  using tRegister = void (iBRXCartridgeAnalogTriggerSubExpert::*)(const tAnalogTriggerRegistration&, tStatus2&);
  tSingleChannelAnalogTrigger(const tAnalogKeys& keys, tRegister registerTrigger, bool pauses);

 private:
  void addAttributes(tZEBAttributeMap& attributes, tStatus2& status) override;
  void registerWith(iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) override;
  u32 getSignalModifiers(const iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) const override;

  const tRegister registerTrigger;
  const bool pauses;  // the engine pauses on a low level, so the event is inverted once more
  nKVVIQ200::tAttributeObservable<f64> limit, secondLimit;
  tAttribute<i32> when, coupling;
};

// Triggers when the signal of a channel crosses a level.
class tBRXChassisAnalogEdgeTriggerSubExpert : public tSingleChannelAnalogTrigger {
 public:
  explicit tBRXChassisAnalogEdgeTriggerSubExpert(const tAnalogKeys& keys)
      : tSingleChannelAnalogTrigger(keys, &iBRXCartridgeAnalogTriggerSubExpert::registerAnalogEdgeTrigger, false) {}
};

// Pauses the task while the signal of a channel is above or below a level.
class tBRXChassisAnalogLevelTriggerSubExpert : public tSingleChannelAnalogTrigger {
 public:
  explicit tBRXChassisAnalogLevelTriggerSubExpert(const tAnalogKeys& keys)
      : tSingleChannelAnalogTrigger(keys, &iBRXCartridgeAnalogTriggerSubExpert::registerAnalogLevelTrigger, true) {}

 private:
  bool followsMaster() const override { return false; }
};

// Triggers when the signal enters or leaves a window; as a pause trigger, pauses while it is inside or outside.
class tBRXChassisAnalogWindowTriggerSubExpert : public tSingleChannelAnalogTrigger {
 public:
  tBRXChassisAnalogWindowTriggerSubExpert(const tAnalogKeys& keys, bool pauses)
      : tSingleChannelAnalogTrigger(keys, &iBRXCartridgeAnalogTriggerSubExpert::registerAnalogWindowTrigger, pauses) {}
};

// Any of several channels of one module crosses a level of its own.
class tBRXChassisAnalogMultiEdgeTriggerSubExpert : public tBRXChassisAnalogTriggerSubExpert {
 public:
  explicit tBRXChassisAnalogMultiEdgeTriggerSubExpert(const tMultiEdgeKeys& keys);

 private:
  void addAttributes(tZEBAttributeMap& attributes, tStatus2& status) override;
  void completeAttributes(tStatus2& status) override;
  void registerWith(iBRXCartridgeAnalogTriggerSubExpert& module, tStatus2& status) override;
  u32 getSignalModifiers(const iBRXCartridgeAnalogTriggerSubExpert&, tStatus2&) const override { return kInvertSignal; }

  tAttribute<tVector<f64>> levels, hystereses;
  tAttribute<tVector<i32>> slopes, couplings;
};
}
