#pragma once
#include "slotTerminals.h"
#include "tDeferredRoutingSettings.h"
#include <map>

namespace nKVHARLEK_1_0 {
using nKVOVR100::tDeferredRoutingSettings;

inline constexpr u32 kKeepSignal = 0, kInvertSignal = 2;  // modifiers of routes
constexpr u32 modifiersOf(i32 edge) { return edge == kFalling ? kInvertSignal : kKeepSignal; }

// What an expert asks of one route of its `tRouteSet`.
struct tRouteEnds {
  tCIWString source = {};  // like a destination with "?" for what the runtime fills in
  tVector<tCIWString> destinations = {};
  u32 modifiers = kKeepSignal;
  i32 sourceAttribute = -1, destinationAttribute = -1, polarityAttribute = -1;  // named when the route fails
  tGUID device = {};                                                            // of names without one; null GUID: the chassis
  const char* groupName = kNoPassthroughGroup;                                  // kFilterableInternalTriggerGroup
  bool mustDiffer = false, spansSegments = false;                               // one terminal on both ends is an error; goes to both segments
  tDeferredRoutingSettings* deferred = nullptr;                                 // takes the route; null: compiled at once
};

// Makes one route, whose terminals name their segment. A `tRouteSet` chooses the kind and owns it.
class iRouteSpecifierStrategy {
 public:
  virtual ~iRouteSpecifierStrategy() = default;
  virtual void compile(const tRouteEnds& ends, tStatus2& status) = 0;
  virtual void release(tStatus2& status) = 0;
  virtual const nKVDUZ220::tRouteSpecifier* getRouteSpecifier() const = 0;  // null: only the runtime has it
};
// `useProxy`: for routes that wait for the runtime. Null: an error.
std::unique_ptr<iRouteSpecifierStrategy> createRouteSpecifierStrategy(iSettingsHost* host, bool useProxy, tStatus2& status);

// Owns the routes of an expert, by numbers that the expert chooses. It puts their ends into the right segment and gives their control operations.
class tRouteSet {
 public:
  void initialize(iSettingsHost* newHost, const tDeviceIdentity& device, tStatus2& status);
  void setSegment(u32 newSegment) { segment = newSegment; }                                  // of a chassis; a module has that of its slot
  void compile(u32 number, const tRouteEnds& ends, tStatus2& status);                        // empty destinations don't count; none: released
  void release(u32 number, tStatus2& status);                                                // none: nothing to do
  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const;    // in the order of their numbers
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) const;  // backwards

 private:
  struct tRoute {
    tDeferredRoutingSettings* deferred = nullptr;                 // only these have a share in it
    std::unique_ptr<iRouteSpecifierStrategy> main, crossSegment;  // the second only as long as a signal goes to both segments
  };
  tRouteEnds placeInSegment(tRouteEnds& ends, tStatus2& status) const;
  tRoute* select(u32 number, tDeferredRoutingSettings* deferred, tStatus2& status);

  iSettingsHost* host = nullptr;
  tGUID chassis;
  tTerminals terminals;  // none: the chassis has one segment
  u32 segment = 0;
  std::map<u32, tRoute> routes;
};
}
