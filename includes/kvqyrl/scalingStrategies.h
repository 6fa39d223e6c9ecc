#pragma once
#include <cstring>
#include "kvqyrl/iScaler.h"

namespace nKVQYRL100 {
// Tells a reader where the caller wants the values, or a writer where they lie. It is the caller's. In one call it gets both lists first, then
// `scale` for each chunk, then `endScaling` once.
class iScalingStrategy {
 public:
  virtual ~iScalingStrategy() = default;
  virtual iScaler::tScaledDataFormat getScaledDataFormat() const = 0;
  virtual void setChannelIDVtr(const tVector<u32>* channelIDs) = 0;  // in read order
  virtual void setScalerVtr(const tVector<iScaler*>* scalersByChannelID) = 0;
  // Samples firstSample and on of a read of blockLength samples per channel: `sampleCount` frames at *frames, *frameSize bytes each.
  virtual void scale(u64 blockLength, u64 firstSample, void* const* frames, const u32* frameSize, u64 sampleCount, tStatus2& status) = 0;
  virtual void endScaling(u64 blockLength, u64 samplesProduced, tStatus2& status) = 0;
  virtual void setMask(u32 mask) = 0;
};
class tScalingStrategy : public iScalingStrategy {  // borrows both lists
 public:
  explicit tScalingStrategy(iScaler::tScaledDataFormat format) : format(format) {}
  iScaler::tScaledDataFormat getScaledDataFormat() const override { return format; }
  void setChannelIDVtr(const tVector<u32>* list) override { channelIDs = list; }
  void setScalerVtr(const tVector<iScaler*>* list) override { scalers = list; }
  void endScaling(u64, u64, tStatus2&) override {}
  void setMask(u32) override {}

 protected:
  u32 _getMaximumScaledDataWidth(tStatus2&) const { return sizeof(u64); }  // of a value in the formats from kRawU64 on
  template <class T>
  u32 getWidth(tStatus2& status) const {
    return format < iScaler::kRawU64 ? u32{sizeof(T)} : _getMaximumScaledDataWidth(status);
  }
  // Channel k's first value of the chunk lies at base + k * channelStep.
  void scaleChannels(void* base, u64 channelStep, u32 valueStride, void* const* frames, const u32* frameSize, u64 sampleCount, tStatus2& status) {
    for (std::size_t k = 0; k < channelIDs->size(); ++k)
      (*scalers)[(*channelIDs)[k]]->scale(static_cast<u8*>(base) + k * channelStep, valueStride, *frames, *frameSize, 0, sampleCount, format, status);
  }

  iScaler::tScaledDataFormat format;
  const tVector<u32>* channelIDs = nullptr;
  const tVector<iScaler*>* scalers = nullptr;
};

template <class T>
class tInterleavedInputScalingStrategy : public tScalingStrategy {  // all channels of a sample side by side
 public:
  tInterleavedInputScalingStrategy(iScaler::tScaledDataFormat format, T* values) : tScalingStrategy(format), values(values) {}
  void setDestination(T* newValues) { values = newValues; }
  void scale(u64, u64 firstSample, void* const* frames, const u32* frameSize, u64 sampleCount, tStatus2& status) override {
    const u32 width = getWidth<T>(status);
    const u32 stride = static_cast<u32>(width * channelIDs->size());
    scaleChannels(reinterpret_cast<u8*>(values) + stride * firstSample, width, stride, frames, frameSize, sampleCount, status);
  }

 private:
  T* values;
};
template <class T>
class tInterleavedOutputScalingStrategy : public tInterleavedInputScalingStrategy<T> {  // the same for a writer
 public:
  using tInterleavedInputScalingStrategy<T>::tInterleavedInputScalingStrategy;
};
template <class T>
class tNoninterleavedInputScalingStrategy : public tScalingStrategy {  // a block for each channel
 public:
  explicit tNoninterleavedInputScalingStrategy(iScaler::tScaledDataFormat format, T* buffer = nullptr) : tScalingStrategy(format), buffer(buffer) {}
  void scale(u64 blockLength, u64 firstSample, void* const* frames, const u32* frameSize, u64 sampleCount, tStatus2& status) override {
    const u32 width = getWidth<T>(status);
    scaleChannels(reinterpret_cast<u8*>(buffer) + width * firstSample, width * blockLength, width, frames, frameSize, sampleCount, status);
  }
  void endScaling(u64 blockLength, u64 samplesProduced, tStatus2& status) override {  // after a short read the blocks close up
    if (samplesProduced == 0 || samplesProduced >= blockLength) return;
    const u32 width = getWidth<T>(status);
    u8* bytes = reinterpret_cast<u8*>(buffer);
    for (std::size_t k = 1; k < channelIDs->size(); ++k)
      std::memmove(bytes + width * k * samplesProduced, bytes + width * k * blockLength, width * samplesProduced);
  }

  T* buffer;  // not owned
};
}
