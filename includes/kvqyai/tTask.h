#pragma once
#include "kvqyrl/scalingStrategies.h"
#include "kvtoq/iTask.h"

namespace nKVQYAI100 {
using nKVJOXT100::tStatus2;
using nKVVIQ200::iAttribute;

enum tTransferMode : i32 { kScaledSamples = 1, kLineStates = 2, kOneRawSample = 3 };  // the last only for reading

class tReader {
 public:
  virtual ~tReader() = default;
  virtual void read(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesRead, void* null, tStatus2& status) = 0;
  virtual iAttribute* getAttributePtr(u32 id, tStatus2& status) = 0;  // 4644 and 6179; null: another
};
class tWriter {
 public:
  virtual ~tWriter() = default;
  virtual void write(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesWritten, void* null, tStatus2& status) = 0;
};
struct tReaderValueCache {  // saves setting the reader's time-out again
  bool isKnown = false;
  f64 readTimeout = 0.0;
};
class tTask : public virtual nKVTOQ100::iTask {
 public:
  virtual tReader* getReader(tStatus2& status) = 0;  // null: the task has no input channel and no output lines to read back
  virtual tWriter* getWriter(tStatus2& status) = 0;  // null: no output channel
  virtual tReaderValueCache& getReaderValueCache() = 0;
};
class iTaskRegistrar;  // always null

struct tConstCache {
  static const tWString emptyStrW;
};
void MAPICreateTask(tTask*& task, const tWString& name, const tWString& empty, const tWString& secondEmpty, iTaskRegistrar* registrar,
                    const tWString& targetURL, tStatus2& status);
void MAPICreateChannel(tTask* task, const tWString& empty, const tWString& physicalChannels, i32 usageType, i32 channelType, i32 lineGrouping,
                       const tWString& secondEmpty, tVector<tCIWString>& createdNames, tStatus2& status);
void MAPIDestroyTask(tTask* task, iTaskRegistrar* registrar, tStatus2& status);
}
