#pragma once
#include "counterScaleExpressions.h"
#include "errorCodes.h"
#include "tCounterSettingsBuilder.h"
#include "tDeviceIdentity.h"
#include "tError.h"

namespace nKVOVX100 {
using nKVQYEL200::tInputDataSpecification;
using nKVVIQ200::tAttributeEnum;

struct tMeasurementChannelAttributes {                                 // those of the channel that every measurement reads
  tAttribute<f64> minimum{kCounterMinimum}, maximum{kCounterMaximum};  // expected, in the measurement's units
  tAttribute<f64> timeout{kCounterTimeout};
  nKVVIQ200::tAttributeObservable<i32> readingMode{kCounterReadingMode};
  tAttribute<u32> maskWidth{kCounterMaskWidth};
};

struct tMeasurementContext {  // all of it outlives the measurement expert
  i32 usage;                  // kFrequency, kAngularPosition and so on
  u32 counter;                // its number on the module
  iTaskFacade* task;
  const tDeviceIdentity& module;
  nKVDUZ220::iTerminalUtilities& terminals;
  tMeasurementChannelAttributes& channel;
};

struct tCounterTiming {
  bool isOnDemand = true;
  f64 sampleRate = 0;  // Hz
};

// What depends on the kind of a measurement: its attributes, the counter's record, and the way from raw words to values.
// A module's channel expert owns one. It calls `initialize` once, and at each compile `buildCounterSettings`, then `createScaleExpression`.
class tBRXCounterBaseMeasurementExpert {
 public:
  explicit tBRXCounterBaseMeasurementExpert(const tMeasurementContext& context) : context(context) {}
  virtual ~tBRXCounterBaseMeasurementExpert() = default;
  tBRXCounterBaseMeasurementExpert(const tBRXCounterBaseMeasurementExpert&) = delete;
  tBRXCounterBaseMeasurementExpert& operator=(const tBRXCounterBaseMeasurementExpert&) = delete;

  virtual void initialize(tStatus2& status) = 0;
  tCICounterRecord buildCounterSettings(const tCounterTiming& timing, tStatus2& status);
  i32 getUsage() const { return context.usage; }
  bool usesSharedLevel() const { return hasSingleEndedInput; }  // as last built

  // Both expressions stay the expert's. `sample`: where the chassis puts the counter's words.
  virtual iInputExpression* createScaleExpression(const tInputDataSpecification& sample, tStatus2& status) = 0;
  // Leaves out the values that the status channel calls invalid; null: the channel is read without status.
  iInputExpression* getInputMaskingExpression(iInputExpression* data, iInputExpression* statusChannel, tStatus2& status);

  tZEBAttributeMap attributes;

 protected:
  struct tFrequencyRange {
    f64 minimum, maximum;  // Hz
  };
  struct tInterval {  // of measurements that average over several periods of their signal
    tInterval(tAttributeKey<u32> divisorKey, tAttributeKey<f64> timeKey) : divisor(divisorKey), time(timeKey) {}
    tAttribute<u32> divisor;
    tAttribute<f64> time;  // s
  };
  enum tTerminalList : u32 { kFirstInputs, kSecondInputs, kThirdInputs };
  enum tWordFormat : i32 { kUnsignedWord = 5, kSignedWord = 6 };

  virtual void buildMeasurementSettings(tCICounterRecord& record, tCounterSettingsBuilder& builder, const tCounterTiming& timing,
                                        tStatus2& status) = 0;
  virtual tFrequencyRange getExpectedFrequencyRange(i32 units, tStatus2& status);

  f64 getTimebaseRate() const { return context.module.product->counters->timebaseRate; }
  void setDefaultTerminal(tCounterInput& input, tTerminalList list, tStatus2& status);  // the list has none for the counter: empty
  void setInterval(tCICounterRecord& record, tInterval& interval, i32 units, const tCounterTiming& timing, tStatus2& status);
  // Also tells the counter whether its samples come with a status. `interval`: null for a measurement without one.
  void setTimeout(tCICounterRecord& record, const tInterval* interval, i32 units, const tCounterTiming& timing, tStatus2& status);
  static u32 setDecoding(tCICounterRecord& record, i32 encoderType);  // gives the counts of one pulse
  template <class T>
  static f64 needNonzero(tAttribute<T>& attribute, tStatus2& status) {  // what tells the size of an encoder's pulse; 0: -200077
    if (attribute.getValue(status) == 0) tError(kErrorUnsupportedValue).conflicting(attribute, kUsageValue).raise(status);
    return attribute.getCoercedValue();
  }
  iInputExpression* selectWord(u32 index, tWordFormat format, const tInputDataSpecification& sample);  // 0 or 1

  const tMeasurementContext context;

 private:
  u32 quantize(tAttribute<f64>& attribute, f64 seconds, tStatus2& status) const;  // up to whole ticks, which it gives

  tInputDataSpecification words[2];
  tCounterStatusScaleExpression counterStatus;
  tInputMaskingScaleExpression masking;
  bool hasSingleEndedInput = false;
};
}
