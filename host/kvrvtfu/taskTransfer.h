#pragma once
#include "kvqyai/tTask.h"
#include "tTaskAttributes.h"

namespace nKVQYAI100 {
class iTransferTask {  // a task, as its reader and writer see it
 public:
  virtual tTaskChannels& getChannels() = 0;
  virtual const tTaskAttributes& getAttributes() const = 0;
  virtual nKVWAJ110::iRuntime* getRuntime(tStatus2& status) = 0;
  virtual bool isRunning() const = 0;
  virtual bool isEnded() const = 0;  // not running, or aborted
  // The steps that a transfer takes by itself.
  virtual void ensureVerified(tStatus2& status) = 0;
  virtual void ensureCommitted(tStatus2& status) = 0;
  virtual void run(tStatus2& status) = 0;
  virtual void endRun(tStatus2& status) = 0;

 protected:
  ~iTransferTask() = default;
};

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
  void open(tStatus2& status);  // at the start of the task, or at a write before it

 protected:
  tTaskTransfer(iTransferTask& task, bool isOutput) : task(task), isOutput(isOutput) {}
  void openDevice(nKVVIQ200::iDeviceExpert& device, tStatus2& status);
  void prepareScaling(nKVQYRL100::iScalingStrategy& strategy, const tVector<tCIWString>& channelNames, tStatus2& status);  // no names: all
  void updateScaler(const tTaskChannel& channel, std::unique_ptr<nKVQYRL100::iScaler>& scaler, tStatus2& status);

  iTransferTask& task;
  bool isOutput;
  std::vector<tTaskStream> streams;
  u32 frameSize = 0;
  std::vector<std::unique_ptr<nKVQYRL100::iScaler>> scalers;  // by channel, like the two lists that strategies borrow
  tVector<nKVQYRL100::iScaler*> scalerList;
  tVector<u32> channelIDs;
};

// Takes frames from the streams of a task's devices and has the caller's strategy scale them.
class tTaskReader : public tReader, private tTaskTransfer {
 public:
  tTaskReader(iTransferTask& task, u32 taskNumber, tStatus2& status);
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

// Has the caller's strategy make frames, and gives them to the streams of a task's devices.
class tTaskWriter : public tWriter, private tTaskTransfer {
 public:
  explicit tTaskWriter(iTransferTask& task) : tTaskTransfer(task, true) {}
  using tTaskTransfer::open;
  void write(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesWritten, void* null, tStatus2& status) override;

 private:
  bool fillsBuffer(tStatus2& status);
  void send(u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesWritten, tStatus2& status);
  void writeFrames(const tTaskStream& stream, const tVector<u8>& frames, u64 frameCount, tStatus2& status);
};
}
