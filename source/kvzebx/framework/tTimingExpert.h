#pragma once
#include "numbers.h"
#include "tFixedFreqTimebaseSubExpert.h"
#include "tSignalFilter.h"

namespace nKVOVX100 {
// Base of timing experts whose sample clock a timing engine divides from a timebase. They narrow `timebase.timebases` for the rates
// that they need, select the timebase, then resolve the rate.
class tTimingExpert : public virtual iTimingExpert {
 public:
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, iTerminalUtilities& newTerminals, const iAttributeHash& keys,
                  const tCIWString& sampleClock, tStatus2& status);

  iAttribute* queryTimingAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override { return attributes.getAttributePtr(id, status); }
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }
  using iTimingExpert::queryTimingAttributePtr;

  virtual void setSegment(u32 newSegment, tStatus2& status);
  virtual void setSpansSegments(bool isSpanning, tStatus2& status);
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status);
  virtual void prepareTriggers(tStatus2&) {}

  // Without a clock, on demand, both only release their route.
  void selectTimebase(const tCIWString& destination, bool isClocked, tStatus2& status);
  struct tDivisors {
    u32 minimum, maximum;
    u32 (*round)(f64) = &roundToU32;
  };
  struct tSampleClock {
    f64k rate;  // 0: that of a signal from outside, which nobody told
    tAttribute<tCIWString>* externalSource = nullptr;
  };
  tSampleClock resolveSampleClockRate(const tCIWString& destination, const tDivisors& divisors, bool isClocked, tStatus2& status);
  void configureFilterLines(tStatus2& status) { sampleClockFilter.configure(filterLines, sampleClockRoute.source, status); }

 protected:
  iTaskFacade* task = nullptr;
  tDeviceIdentity identity;
  iTerminalUtilities* terminals = nullptr;
  tZEBAttributeMap attributes;
  u32 segment = 0;
  tFixedFreqTimebaseSubExpert timebase;
  tAttribute<f64> sampleRate{kSampleRate};
  tAttribute<u32> timebaseDivisor{kSampleTimebaseDivisor};
  tAttribute<tCIWString> sampleClockTerminal{kSampleClockTerminal};
  tEdgeInvertibleInputRouteExpert sampleClockRoute{kSampleClockSource, kSampleClockEdge, true};
  tSignalFilter sampleClockFilter{kSampleClockFilter};
  tFilterLines filterLines;  // of the segment
  bool isClockExternal = false;

 private:
  void compileSampleClockRoute(const tCIWString& destination, tStatus2& status);
  void divideTimebase(const tDivisors& divisors, tStatus2& status);
  void openSegment(tStatus2& status);
};
}
