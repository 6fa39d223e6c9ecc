#pragma once
#include "kvqrt5x/iFilterLineManager.h"
#include "routingSettings.h"
#include "tRouteExpert.h"

namespace nKVHARLEK_1_0 {
// The filter lines of a chassis segment. The family's chassis have none.
using tFilterLines = tHandle<&nKVQRT5X100::tFilterLineManagerFactory::destroyFilterLineManager>;
tFilterLines openFilterLines(iTaskFacade* task, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment, tStatus2& status);

// Where a chassis filters the signals of an input task, whose timing engine only the runtime knows.
struct tDeferredFilterPlace {
  const tDeviceIdentity& chassis;
  iTerminalUtilities& terminals;
  const tFilterLines& lines;
  nKVOVR100::tBRXDeferredFilterRouteSettings& users;  // its owner gives it two new lists at the start of each compile
  u32 segment;
};
enum class tLineState : u32 { kClock = 0, kTrigger = 2 };  // tells the filter-line manager what such a signal is; no signal here needs 1

// The digital filter of a clock or trigger that comes in on a line. The expert of that signal holds one, with its attributes.
class tSignalFilter {
 public:
  explicit tSignalFilter(const tFilterKeys& keys);
  void initialize(tZEBAttributeMap& attributes, tStatus2& status) {
    attributes.add(std::tie(enable, minimumPulseWidth, timebaseSource, timebaseRate, secondEnable), status);
  }
  void reserveLine(const tFilterLines& lines, tStatus2& status);  // of new filter lines; none: nothing
  void withdraw(const tFilterLines& lines, tStatus2& status);     // the signal needs its line no more; none: nothing

  // For a route that is made at once.
  // The group of terminals that the signal's route must pass, once its ends are set. Notes the lines at both.
  const char* locate(tInputRouteExpert& route, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment, tStatus2& status);
  void locateEnds(const tCIWString& from, const tCIWString& to, const tGUID& chassis, iTerminalUtilities& terminals,
                  tStatus2& status);                                                // only notes them
  void specify(const tFilterLines& lines, iAttribute& source, tStatus2& status);    // tells the filter lines of the signal; none: nothing
  void configure(const tFilterLines& lines, iAttribute& source, tStatus2& status);  // the same, then compiles them

  // For a route that waits for the runtime, once its ends are set. Tells the filter lines of the signal, and the users where it ends.
  // Gives the group that the route must pass, which stays from the first filtering until `withdraw`. Without filter lines: none.
  const char* specifyDeferred(const tDeferredFilterPlace& place, const tRouteEnds& route, iAttribute& source, tLineState state, tStatus2& status);
  const char* getDeferredGroup() const { return deferredGroup; }

  tAttribute<u32> enable;
  tAttribute<f64> minimumPulseWidth;
  tAttribute<tCIWString> timebaseSource;
  tAttribute<f64> timebaseRate;
  tAttribute<u32> secondEnable;

 private:
  struct tLine {
    tGUID device;
    u32 key = kAllOnes;  // all ones: the onboard clock
  };
  static tLine findLine(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status);
  bool isEnabled(tStatus2& status) { return enable.getValue(status) != 0 || secondEnable.getValue(status) != 0; }
  bool hasEffect(tStatus2& status);
  void sendSpecification(const tFilterLines& lines, iAttribute& sourceAttribute, bool isDeferred, tStatus2& status);

  tLine source, destination;  // of a deferred route the destination is the chassis, with a tLineState
  u32 filterLine = kAllOnes;
  const char* deferredGroup = kNoPassthroughGroup;
};
}
