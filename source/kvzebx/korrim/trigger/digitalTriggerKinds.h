#pragma once
#include "chassisTriggers.h"
#include "triggerTraits.h"

// The kinds of a chassis trigger that need no comparator. Their holder drives them.
namespace nKVOVX100 {
// No trigger: the engine's terminal is tied to one that starts it by software, or that never pauses it.
class tBRXChassisNoneTriggerSubExpert : public iBRXChassisTriggerSubExpert {
 public:
  explicit tBRXChassisNoneTriggerSubExpert(const char* idleTerminal) : idleTerminal(idleTerminal) {}
  void prepare(tStatus2&) override {}
  void compile(tRouteEnds& route, tStatus2& status) override;

 private:
  const char* idleTerminal;
};

// A signal on a terminal that the user names. The holder programs its filter.
class tBRXChassisDigitalTriggerSubExpert : public iBRXChassisTriggerSubExpert {
 public:
  void initialize(const tChassisTriggerContext& newContext, tStatus2& status);  // it outlives this
  void prepare(tStatus2& status) override;                                      // the source reads back by its full name
  void compile(tRouteEnds& route, tStatus2& status) override;

  tAttribute<tCIWString> source;
  tSignalFilter filter;

 protected:
  explicit tBRXChassisDigitalTriggerSubExpert(const tTriggerTraits& traits) : source(traits.source), filter(traits.filter), polarity(traits.edge) {}
  virtual bool isInverted(i32 edgeOrLevel) const = 0;

 private:
  tAttribute<i32> polarity;
  const tChassisTriggerContext* context = nullptr;
};

// Triggers on an edge at a terminal. The engine acts on a rising one, so the route inverts the other.
class tBRXChassisDigitalEdgeTriggerSubExpert : public tBRXChassisDigitalTriggerSubExpert {
 public:
  explicit tBRXChassisDigitalEdgeTriggerSubExpert(const tTriggerTraits& traits) : tBRXChassisDigitalTriggerSubExpert(traits) {}

 private:
  bool isInverted(i32 edge) const override { return edge != kRising; }
};

// Pauses on a level at a terminal. The engine pauses on a low one, so the route inverts the other.
class tBRXChassisDigitalLevelTriggerSubExpert : public tBRXChassisDigitalTriggerSubExpert {
 public:
  explicit tBRXChassisDigitalLevelTriggerSubExpert(const tTriggerTraits& traits) : tBRXChassisDigitalTriggerSubExpert(traits) {}

 private:
  bool isInverted(i32 level) const override { return level == kHigh; }
};
}
