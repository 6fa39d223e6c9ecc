#pragma once
#include "controlOperations.h"
#include "tChassisTimingContext.h"
#include "tTimebaseChooser.h"

namespace nKVOVX100 {
// The timebase from which the timing engine of a chassis divides the sample clock of analog or counter inputs. A member of the timing
// expert: its sample clock narrows the candidates, has it resolve the choice and compiles it.
class tChassisSampleTimebase {
 public:
  virtual ~tChassisSampleTimebase() = default;
  // Adds its attributes to the owner's map. The routing takes the route while the timing engine isn't known. Both outlive it.
  virtual void initialize(const tChassisTimingContext& newOwner, tDeferredRoutingSettings& newRouting, tStatus2& status);

  f64k getTimebaseRate(tStatus2& status) const { return getRequestedRate(rate, source, status); }  // as far as the user's settings tell it
  virtual void resolveTimebase(tStatus2& status);                                                  // what the user set, else the fastest candidate
  f64k getResolvedRate() const { return {rate.getCoercedValue(), isRateKnown}; }
  void compile(bool isClockExternal, tStatus2& status);  // the engine needs a timebase then, too: the fastest candidate
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const { tControlList(adder, status).add(routes, code); }

  tTimebaseChooser candidates;
  tAttribute<f64> rate{kSampleTimebaseRate};
  tAttribute<tCIWString> source{kSampleTimebaseSource}, terminal{kSampleTimebaseTerminal};
  tAttribute<tVector<tCIWString>> exports{kSampleTimebaseExports};

 protected:
  virtual void noteFallback(const tTimebaseChoice&, tStatus2&) {}                         // what `compile` took beside an external clock
  virtual void useFastTerminals(tCIWString& from, tCIWString& to, tStatus2& status) = 0;  // where the source, a full name, needs them
  f64k getRequestedRate(const tAttribute<f64>& ofRate, const tAttribute<tCIWString>& ofSource, tStatus2& status) const;
  void store(const tTimebaseChoice& choice, tStatus2& status);

  const tChassisTimingContext* owner = nullptr;
  bool isRateKnown = false;  // not that of a signal from outside, unless the user tells it

 private:
  tAttribute<i32> edge{kSampleTimebaseEdge};
  tDeferredRoutingSettings* routing = nullptr;
  tRouteSet routes;
};
}
