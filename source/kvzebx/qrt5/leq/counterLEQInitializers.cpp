// By these classes the host's counter experts reach the defaults of the timing engine's counters. It makes them by name.
#include "counterDefaults.h"

namespace nKVOVX100 {
using nKVQRT5X100::tCounterNames, nKVQRT5X100::tFrequencyOutput;

// The defaults of the counters of a chassis that keeps no time, for each kind of measurement.
class tTessikCounterLEQInitializer : public nKVQRT5X100::iCounterLEQInitializer {
 public:
  // The unnamed pointer goes unused: the result depends only on the record that getDefaults()
  // gives. Device, timing and channel settings are parts of one record, so a derived class
  // exchanges all three with a single override.
  void initializeDeviceAttributes(const void*, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(getDefaults().device, attributes, status);
  }
  void initializeTimingAttributes(const void*, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(getDefaults().timing, attributes, status);
  }
  void initializeChannelAttributes(const void*, const void*, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(getDefaults().channel, attributes, status);
  }

  // The methods for the kinds of measurement name their tables directly and do not ask
  // getDefaults(), so a derived class that overrides only that keeps these tables.
  void initializeEventCountingAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kCountEdgesDefaults, {counter}, names, attributes, status);
  }
  // `mode` joins the counter in the braces. Both are u32, so the compiler would not notice an
  // exchange; the counter comes first.
  void initializeOutputPulseAttributes(u32 counter, u32 mode, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kOutputPulseDefaults, {counter, mode}, names, attributes, status);
  }
  void initializePeriodAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kPeriodDefaults, {counter}, names, attributes, status);
  }
  void initializeFrequencyAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kFrequencyDefaults, {counter}, names, attributes, status);
  }
  void initializeSemiPeriodAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kSemiPeriodDefaults, {counter}, names, attributes, status);
  }
  void initializeTwoEdgeSeparationAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kTwoEdgeSeparationDefaults, {counter}, names, attributes, status);
  }
  void initializePulseWidthAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kPulseWidthDefaults, {counter}, names, attributes, status);
  }
  void initializeLinearEncoderAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kLinearEncoderDefaults, {counter}, names, attributes, status);
  }
  void initializeAngularEncoderAttributes(u32 counter, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kAngularEncoderDefaults, {counter}, names, attributes, status);
  }
  // Keyed like the output pulses, by counter and then mode, but with a table of its own.
  void initializeInputPulseAttributes(u32 counter, u32 mode, const tCounterNames& names, iAttributeProvider& attributes, tStatus2& status) override {
    applyDefaults(kInputPulseDefaults, {counter, mode}, names, attributes, status);
  }

 private:
  // Asked anew by each of the three methods at the top, so the override of the object's own class
  // takes effect. It returns a reference: what an override returns must outlive the call.
  virtual const tCounterDefaults& getDefaults() const { return kTessikCounters; }
};

// For a chassis that keeps time: adds triggers by time, timestamps and the watch on synchronization.
class tMerrowCounterLEQInitializer : public tTessikCounterLEQInitializer {
  // Private, yet reached through the inherited public methods, since access is checked where the
  // call is written and not where it lands.
  const tCounterDefaults& getDefaults() const override { return kMerrowCounters; }
};

// The defaults of the frequency output's channel and timing.
class tQRT5FREQOUT_LEQInitializer : public nKVQRT5X100::iFREQOUTLEQInitializer {
 public:
  // Sets nothing and leaves the status as it was.
  void initializeDeviceAttributes(const tFrequencyOutput*, iAttributeProvider&, tStatus2&) override {}
  // Unlike the counters' methods, this one and the one for timing hand the host's object on, so it
  // must be valid for whatever the called function reads from it.
  void initializeChannelAttributes(const tFrequencyOutput* output, iAttributeProvider& attributes, tStatus2& status) override {
    applyFrequencyOutputChannelDefaults(output, attributes, status);
  }
  void initializeTimingAttributes(const tFrequencyOutput* output, iAttributeProvider& attributes, tStatus2& status) override {
    applyFrequencyOutputTimingDefaults(output, attributes, status);
  }
};
}

// The host asks for these classes by name, so renaming one or moving it to another namespace also
// needs a change wherever that name is given to the host.
KV_REGISTER_CLASS(nKVOVX100::tTessikCounterLEQInitializer);
KV_REGISTER_CLASS(nKVOVX100::tMerrowCounterLEQInitializer);
KV_REGISTER_CLASS(nKVOVX100::tQRT5FREQOUT_LEQInitializer);
