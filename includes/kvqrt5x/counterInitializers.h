/*
 * Declares how counter experts get the defaults and ranges of their attributes: one interface for
 * counters, another for a frequency output. Every method returns nothing: it works on the
 * attribute provider that the caller hands in and reports through the status. Device, timing and
 * channel attributes have calls of their own, while those for a kind of measurement or pulse also
 * take the counter's number and the name tables. The experts of one device share a single counter
 * initializer through their `tCounterDevice`.
 */
#pragma once
#include "kvqrt5r/timingEngine.h"
#include "kvviq/iAttribute.h"

namespace nKVQRT5X100 {
using nKVJOXT100::tStatus2;
using nKVVIQ200::iAttributeProvider;
using tCounterNames = nKVQRT5R100::tTimingEngineCapabilities;  // names.counterTerminals[table][counter]

class iCounterLEQInitializer : public virtual nKVVUX100::tObject {  // defaults and ranges of counter attributes; the unnamed arguments are null
 public:
  // A derived device expert has to register its attributes before the base's `initialize`, or they
  // miss their defaults.
  virtual void initializeDeviceAttributes(const void*, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeTimingAttributes(const void*, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeChannelAttributes(const void*, const void*, iAttributeProvider& attributes, tStatus2& status) = 0;
  // The counter is the second index into the names: `names.counterTerminals[2][1]` is the terminal
  // of counter 1 in the third table. Tables 0 and 1 are null and must not be indexed.
  virtual void initializeEventCountingAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeOutputPulseAttributes(u32 counter, u32 mode, const tCounterNames& names, iAttributeProvider& attributes,
                                               tStatus2& status) = 0;
  virtual void initializePeriodAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeFrequencyAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeSemiPeriodAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeTwoEdgeSeparationAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializePulseWidthAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeLinearEncoderAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeAngularEncoderAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeInputPulseAttributes(u32 counter, u32 mode, const tCounterNames& names, iAttributeProvider& attributes,
                                              tStatus2& status) = 0;
};

struct tFrequencyOutputTiming {
  u8 hasTiming = 0;
};
struct tFrequencyOutput {
  const char* terminalName = nullptr;
  // Check this for null before reading `hasTiming`; a null pointer and a zero flag are separate
  // cases.
  const tFrequencyOutputTiming* timing = nullptr;
};
class iFREQOUTLEQInitializer : public virtual nKVVUX100::tObject {  // either pointer may be null
 public:
  virtual void initializeDeviceAttributes(const tFrequencyOutput* output, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeChannelAttributes(const tFrequencyOutput* output, iAttributeProvider& attributes, tStatus2& status) = 0;
  virtual void initializeTimingAttributes(const tFrequencyOutput* output, iAttributeProvider& attributes, tStatus2& status) = 0;
};
}
