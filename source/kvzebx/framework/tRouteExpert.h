#pragma once
#include "tRouteSet.h"
#include "tZEBAttributeMap.h"

namespace nKVHARLEK_1_0 {
// One route of a timing or trigger expert, which sets it end by end and then compiles it. Base of the routes below.
class tRouteExpert {
 public:
  virtual ~tRouteExpert() = default;
  void initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, tStatus2& status);  // both outlive it
  void setSegment(u32 newSegment) { routes.setSegment(segment = newSegment); }
  void setSpansSegments(bool isSpanning) { ends.spansSegments = isSpanning; }
  void setSource(const tCIWString& terminal) { ends.source = terminal; }
  void setDestination(const tCIWString& terminal) { ends.destinations = {terminal}; }
  virtual void compile(u32 modifiers, const char* groupName, tStatus2& status);
  virtual void routeAndCompile(const tCIWString& source, const tCIWString& destination, u32 modifiers, tStatus2& status);
  void release(tStatus2& status) { routes.release(0, status); }
  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const { routes.addCommitControlOperations(adder, status); }
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const { routes.addUncommitControlOperations(adder, status); }
  tCIWString getSourceTerminal(tStatus2& status) const { return getFullName(ends.source, status); }
  tCIWString getDestinationTerminal(tStatus2& status) const;  // the first; none: ""

 protected:
  tCIWString getFullName(const tCIWString& terminal, tStatus2& status) const;

  const tDeviceIdentity* device = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tRouteEnds ends{.mustDiffer = true};

 private:
  tRouteSet routes;
  u32 segment = 0;
};

// A route from a terminal that the user names. It owns the attribute of that source.
class tInputRouteExpert : public tRouteExpert {
 public:
  tInputRouteExpert(tAttributeKey<tCIWString> sourceKey, bool allowsOnboardClockAlias);
  void initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  tStatus2& status);
  void compile(u32 modifiers, const char* groupName, tStatus2& status) override;  // a fast timebase goes to the destination's fast twin
  bool isOnboardClock(const tCIWString& terminal, tStatus2& status) const;        // the default source, also as "" or "OnboardClock"
  bool isSourceOnboardClock(tStatus2& status) { return isOnboardClock(source.getValue(status), status); }
  bool carriesClock() const { return allowsOnboardClockAlias; }
  void storeExpandedSourceTerminal(tStatus2& status);

  tAttribute<tCIWString> source;

 private:
  const bool allowsOnboardClockAlias;
};

// An input route with a second attribute, by which the user inverts the signal. E: tEdge or tLevel.
template <class E>
class tInvertibleInputRouteExpert : public tInputRouteExpert {
  static constexpr bool isLevel = std::is_same_v<E, tLevel>;  // low ones are active, so that a level is inverted the other way round
  static u32 getModifiers(bool isInverted) { return isInverted != isLevel ? kInvertSignal : kKeepSignal; }

 public:
  tInvertibleInputRouteExpert(tAttributeKey<tCIWString> sourceKey, tAttributeKey<i32> polarityKey, bool allowsOnboardClockAlias)
      : tInputRouteExpert(sourceKey, allowsOnboardClockAlias), polarity(polarityKey) {
    ends.polarityAttribute = static_cast<i32>(polarityKey.id);
  }
  void initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  tStatus2& status) {
    tInputRouteExpert::initialize(task, chassis, newTerminals, attributes, status);
    attributes.add(std::tie(polarity), status);
  }
  void compileWithPolarity(const char* groupName, tStatus2& status) {
    compile(getModifiers(polarity.getValue(status) == (isLevel ? kLow : kFalling)), groupName, status);
  }
  void compileWithPolarity(tStatus2& status) { compileWithPolarity(kNoPassthroughGroup, status); }
  void routeAndCompile(const tCIWString& newSource, const tCIWString& destination, u32 modifiers, tStatus2& status) override {
    tInputRouteExpert::routeAndCompile(newSource, destination, getModifiers(modifiers == kInvertSignal), status);
  }

  nKVVIQ200::tAttributeEnum<E> polarity;
};
using tEdgeInvertibleInputRouteExpert = tInvertibleInputRouteExpert<tEdge>;
using tLevelInvertibleInputRouteExpert = tInvertibleInputRouteExpert<tLevel>;

// Exports a signal to the terminals that the user lists. It owns the attribute of that list.
class tOutputRouteExpert : public tRouteExpert {
 public:
  explicit tOutputRouteExpert(tAttributeKey<tVector<tCIWString>> key) : destinations(key) { ends.destinationAttribute = static_cast<i32>(key.id); }
  void initialize(iSettingsHost* task, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  tStatus2& status);
  void compileExportedSignal(const tCIWString& signal, u32 modifiers, tStatus2& status);  // full names become the attribute's value

  tAttribute<tVector<tCIWString>> destinations;
};
}
