#pragma once
#include "tRouteExpert.h"
#include "tTimebaseChooser.h"

namespace nKVHARLEK_1_0 {
// Chooses and routes the timebase from which a timing engine divides its sample clock. A member of timing experts.
class tFixedFreqTimebaseSubExpert {
 public:
  void initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, tZEBAttributeMap& attributes, tStatus2& status);
  void configureTimebase(const tCIWString& destination, bool isClockExternal, tStatus2& status);  // chooses, and compiles the route
  f64k getTimebaseRate(tStatus2& status);

  tTimebaseChooser timebases;  // to be narrowed first; the highest is the default
  tAttribute<f64> rate{kSampleTimebaseRate};
  tEdgeInvertibleInputRouteExpert route{kSampleTimebaseSource, kSampleTimebaseEdge, true};

 private:
  bool isRateKnown = false;  // not that of a signal from outside, unless the user tells it
};
}
