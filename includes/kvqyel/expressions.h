#pragma once
#include "kvqyrl/iScaler.h"

namespace nKVQYEL200 {
using nKVJOXT100::tStatus2;

// One step between the bytes of a frame and a channel's values. Experts own expressions and chain them; a link is never owned. The scaler of a
// chain holds copies of all numbers, so the chain may change or go afterwards. A missing link: -50004.
class iExpression {
 public:
  virtual ~iExpression() = default;
  virtual nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) = 0;  // the caller owns it; pass the context on, it is null
};
// From raw samples to the user's values, and the other way: the types keep the chains of inputs and outputs apart.
class iInputExpression : public iExpression {};
class iOutputExpression : public iExpression {};

// Offered by channel experts. `changed` is only ever set to 1: the expression differs from the last one given.
class iInputProviderExpert : public virtual nKVVUX100::tObject {
 public:
  virtual iInputExpression* getInputExpression(u32& changed, tStatus2& status) = 0;
};
class iInputProviderExpert2 : public virtual iInputProviderExpert {  // counters
 public:
  // What readers use in place of `data`, the channel's own expression.
  virtual iInputExpression* getAuxiliaryInputExpression(u32& changed, iInputExpression* data, tStatus2& status) = 0;  // null: none
};
// The host asks an output's channel expert by it for the way from the user's values to codes.
class iOutputProviderExpert : public virtual nKVVUX100::tObject {
 public:
  virtual iOutputExpression* getScaledOutputExpression(u32& changed, tStatus2& status) = 0;
};

// A channel's place in a stream.
template <class tBase>
class tDataSpecification : public tBase {
 public:
  u32 getStreamPrimitiveID() const { return streamPrimitiveID; }
  void setStreamPrimitiveID(u32 value) { streamPrimitiveID = value; }
  u32 getSampleByteOffset() const { return sampleByteOffset; }  // in a frame
  void setSampleByteOffset(u32 value) { sampleByteOffset = value; }
  i32 getRawSampleFormat() const { return rawSampleFormat; }
  void setRawSampleFormat(i32 value) { rawSampleFormat = value; }

 private:
  u32 streamPrimitiveID = kAllOnes;
  u32 sampleByteOffset = 0;
  i32 rawSampleFormat = 0;
};
// The start of an input's chain: takes a channel's raw value out of a frame.
class tInputDataSpecification : public tDataSpecification<iInputExpression> {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
};
// The end of an output's chain: puts a channel's raw value into a frame.
class tOutputDataSpecification : public tDataSpecification<iOutputExpression> {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
};
// The place of a digital channel's lines in a frame. Bit k of a value is the k-th line of the list; but a kRawU32 value is the image of
// the channel's first port, with bit n for its line n.
class tDigitalDataSpecification {
 public:
  const tVector<u32>& getPortByteOffsetVtr() const { return portByteOffsets; }  // all bytes of its ports
  void setPortByteOffsetVtr(const tVector<u32>& list, tStatus2& status);
  const tVector<u32>& getLineBitOffsetVtr() const { return lineBitOffsets; }
  void setLineBitOffsetVtr(const tVector<u32>& list, tStatus2& status);

 protected:
  nKVQYRL100::iScaler* createLineScaler(bool isOutput, tStatus2& status) const;

 private:
  tVector<u32> portByteOffsets;
  tVector<u32> lineBitOffsets;
};
// Gathers the lines of a channel from a frame.
class tInputDigitalDataSpecification : public iInputExpression, public tDigitalDataSpecification {
 public:
  nKVQYRL100::iScaler* createScaler(void*, tStatus2& status) override { return createLineScaler(false, status); }
};
// Spreads the lines of a channel over a frame.
class tOutputDigitalDataSpecification : public iOutputExpression, public tDigitalDataSpecification {
 public:
  nKVQYRL100::iScaler* createScaler(void*, tStatus2& status) override { return createLineScaler(true, status); }
};

class tInputPolynomialScaleExpression : public iInputExpression {  // c[0] + c[1] x + c[2] x^2 + ...
 public:
  void setInputPtr(iInputExpression* value) { input = value; }
  void setScalingValues(const tVector<f64>& values, tStatus2& status);
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

 private:
  iInputExpression* input = nullptr;
  tVector<f64> coefficients;
};
class tInputLinearScaleExpression : public iInputExpression {  // slope x + offset
 public:
  void setInputPtr(iInputExpression* value) { input = value; }
  void setScalingValues(f64 newSlope, f64 newOffset) { slope = newSlope, offset = newOffset; }
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

 private:
  iInputExpression* input = nullptr;
  f64 slope = 1.0;
  f64 offset = 0.0;
};
class tInputReciprocalScaleExpression : public iInputExpression {  // 1 / x
 public:
  void setInputPtr(iInputExpression* value) { input = value; }
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

 private:
  iInputExpression* input = nullptr;
};
class tInputPairExpression : public iInputExpression {  // of two inputs
 public:
  void setLeftInputPtr(iInputExpression* value) { left = value; }
  void setRightInputPtr(iInputExpression* value) { right = value; }

 protected:
  iInputExpression* left = nullptr;
  iInputExpression* right = nullptr;
};
class tInputSubtractExpression : public tInputPairExpression {  // left - right
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
};
class tInputCounterAddExpression : public tInputPairExpression {  // left + right
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
};
class tInputDividingExpression : public tInputPairExpression {  // left / right: numerator, denominator
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
};

class tOutputLinearScaleExpression : public iOutputExpression {  // gives slope x + offset to the next expression
 public:
  void setScalingValues(f64 newSlope, f64 newOffset) { slope = newSlope, offset = newOffset; }
  void setOutputPtr(iOutputExpression* value) { next = value; }
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

 private:
  iOutputExpression* next = nullptr;
  f64 slope = 1.0;
  f64 offset = 0.0;
};
// The first of a chain. A value outside the scaled limits gives -200077; one between them and the coerced limits moves to those.
class tOutputLimitVerifyingExpression : public iOutputExpression {
 public:
  void setScaledLimits(f64 minimum, f64 maximum) { scaledMinimum = minimum, scaledMaximum = maximum; }
  void setCoercedScaledLimits(f64 minimum, f64 maximum) { coercedMinimum = minimum, coercedMaximum = maximum; }
  void setOutputPtr(iOutputExpression* value) { next = value; }
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;

 private:
  iOutputExpression* next = nullptr;
  f64 scaledMinimum = 0.0;
  f64 scaledMaximum = 0.0;
  f64 coercedMinimum = 0.0;
  f64 coercedMaximum = 0.0;
};
}
