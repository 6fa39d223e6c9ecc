#pragma once
#include "kvqyrl/scalingStrategies.h"
#include "kvtoq/iTask.h"

namespace nKVQYAI100 {
using nKVJOXT100::tStatus2;
using nKVVIQ200::iAttribute;

// The `mode` of a read or write. The strategy's format goes with it: kScaledF64, kLineStatesU32, or a raw one; the last is only for reading.
enum tTransferMode : i32 { kScaledSamples = 1, kLineStates = 2, kOneRawSample = 3 };

// The samples of a task's inputs. It belongs to the task, and to the task's thread.
class tReader {
 public:
  virtual ~tReader() = default;
  // Hands the strategy the samples of the channels in `kChannelsToRead` (none: all). A task that isn't running is started for this read and
  // stopped behind it. Fewer samples than asked for, at the end of the acquisition or of `kReadTimeout`, are no error: see `samplesRead`, which
  // may be null. The caller sees to it that the strategy has room for `samplesPerChannel` values of each channel.
  virtual void read(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesRead, void* null, tStatus2& status) = 0;
  virtual iAttribute* getAttributePtr(u32 id, tStatus2& status) = 0;  // kReadTimeout and kChannelsToRead; null: another
};
// The samples of a task's outputs. It belongs to the task, and to the task's thread.
class tWriter {
 public:
  virtual ~tWriter() = default;
  // With a sample clock the samples wait in a buffer for the user's start; without one they go out at once. `samplesWritten` may be null.
  // The strategy's values, `samplesPerChannel` for each channel, are copied.
  virtual void write(i32 mode, u64 samplesPerChannel, nKVQYRL100::iScalingStrategy& strategy, u64* samplesWritten, void* null, tStatus2& status) = 0;
};
struct tReaderValueCache {  // saves setting the reader's time-out again
  bool isKnown = false;
  f64 readTimeout = 0.0;
};
// A task with its samples. Users and the library's own hidden tasks get one from `MAPICreateTask`.
class tTask : public virtual nKVTOQ100::iTask {
 public:
  virtual tReader* getReader(tStatus2& status) = 0;  // null, without an error: no input channel, and no output lines to read back
  virtual tWriter* getWriter(tStatus2& status) = 0;  // null, without an error: no output channel
  virtual tReaderValueCache& getReaderValueCache() = 0;
};
class iTaskRegistrar;  // always null

struct tConstCache {
  static const tWString emptyStrW;
};
// The caller ends the task with `MAPIDestroyTask`. An empty name gets a number; the target "" is this host. On an error `task` is left
// as it was. Settings are in genericAttributes.h, the steps in iTask.h.
void MAPICreateTask(tTask*& task, const tWString& name, const tWString& empty, const tWString& secondEmpty, iTaskRegistrar* registrar,
                    const tWString& targetURL, tStatus2& status);
// A channel for each of the physical channels, "Dev1Bank1/ai0:3", and named like it; with line grouping 1, one for all lines. The names are appended.
// An unknown device: -200220; a channel that the device lacks, a name without its device, or no name: -200170; a name that the task has already:
// -200003; a reserved task: -200557. On an error none of them is added. `usageType` is what is measured, such as kVoltage; `channelType` is
// kAnalogInput or the like.
void MAPICreateChannel(tTask* task, const tWString& empty, const tWString& physicalChannels, i32 usageType, i32 channelType, i32 lineGrouping,
                       const tWString& secondEmpty, tVector<tCIWString>& createdNames, tStatus2& status);
// From any state and whatever the status holds; null is allowed.
void MAPIDestroyTask(tTask* task, iTaskRegistrar* registrar, tStatus2& status);
}
