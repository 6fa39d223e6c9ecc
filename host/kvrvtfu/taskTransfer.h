#pragma once
#include "hostChannels.h"
#include "kvqyai/tTask.h"
#include "kvviq/iDeviceExpert.h"

namespace nKVQYAI100 {
class tHostTask;
struct tTaskChannel;

struct tTaskStream {                                 // of one outermost device
  const nKVVIQ200::iDeviceExpert* device = nullptr;  // null: the channels without an expert of the library
  nKVQYRL100::iInputStream* input = nullptr;
  nKVQYRL100::iOutputStream* output = nullptr;
  u32 frameSize = 0;
  u32 offset = 0;      // in the frames of the whole task
  tVector<u8> buffer;  // of an input: frames that have come and that nobody has asked for yet
  u64 firstFrame = 0, frameCount = 0;
};

// Brings the channels of all devices together: a frame of the task is a frame of the first device, then one of the next.
class tTaskTransfer {
 public:
  void open(tStatus2& status);  // at the start of the task

 protected:
  tTaskTransfer(tHostTask& task, bool isOutput) : task(task), isOutput(isOutput) {}
  void openDevice(nKVVIQ200::iDeviceExpert& device, tStatus2& status);
  void prepareScaling(nKVQYRL100::iScalingStrategy& strategy, const tVector<tCIWString>& channelNames, tStatus2& status);  // no names: all
  void updateScaler(const tTaskChannel& channel, std::unique_ptr<nKVQYRL100::iScaler>& scaler, tStatus2& status);

  tHostTask& task;
  bool isOutput;
  std::vector<tTaskStream> streams;
  u32 frameSize = 0;
  std::vector<std::unique_ptr<nKVQYRL100::iScaler>> scalers;  // by channel, like the two lists that strategies borrow
  tVector<nKVQYRL100::iScaler*> scalerList;
  tVector<u32> channelIDs;
};

class tTaskReader : public tReader, private tTaskTransfer {
 public:
  tTaskReader(tHostTask& task, u32 taskNumber);
  void open(tStatus2& status);
  void read(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesRead, void* null, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2&) override { return attributes.find(id); }
  bool hasAllSamples(tStatus2& status);  // of a finite acquisition; reads ahead

 private:
  u64 readAhead(u64 frameCount, tStatus2& status);  // as many frames of every device, or fewer at the end
  void* joinFrames(u64 frameCount, tStatus2& status);
  void dropFrames(u64 frameCount);
  tHostAttributes attributes;
  tVector<u8> joined;
  u64 framesGiven = 0;
};

class tTaskWriter : public tWriter, private tTaskTransfer {
 public:
  explicit tTaskWriter(tHostTask& task) : tTaskTransfer(task, true) {}
  using tTaskTransfer::open;
  void write(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesWritten, void* null, tStatus2& status) override;

 private:
  void writeFrames(const tTaskStream& stream, const tVector<u8>& frames, u64 frameCount, tStatus2& status);
};
}
