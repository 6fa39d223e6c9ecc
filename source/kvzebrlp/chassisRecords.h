#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
struct tTimebaseRecord {  // rates in Hz
  f64 rate = 0, alternativeRate = 0;
  std::span<const u32> divisors;                 // one for each timebase made from it
  std::span<const char16_t* const> names;        // of these timebases
  u32 masterTimebase = 0;                        // 0: none
  std::span<const char16_t* const> masterNames;  // in step with the divisors
  f64 auxiliaryRate = 0;                         // 0: none
  bool hasReferenceClock = false;                // a delta-sigma module follows one
  const char* expert = "nKVOVX100::tFixedFreqTimebaseSubExpert";
};
enum class tConnection : u32 { kBus = 4, kNetworkChassis = 9, kNetworkModule = 10 };
struct tTransferRecord {
  tConnection connection = tConnection::kNetworkModule;
  u32 dataPath = 0;  // 0 to 2
  u32 dmaChannelCount = 0;
  u32 bulkTransferCount = 0;  // by default, on a bus
  u32 deviceValue = 0;        // kDeviceTransferValue
};
struct tTypicalRates {  // samples a second that users can expect; 0: not told
  std::span<const f64> inputClock;
  f64 input = 0, output = 0, counter = 0;  // on demand, like the lines
  struct tLines {
    u32 inputValue = 0, outputValue = 0, clockValue = 0;
    f64 input = 0, output = 0;
  };
  const tLines* lines = nullptr;
};

struct tSlotRecord {
  const char16_t* port;  // digital port with the lines of the slot
  u32 portNumber;
  u32 firstByte = 0;  // where they begin in the port
  u32 lineGroup = 0;  // the same in groups of eight
  bool hasCounters = true;
};
struct tWatchdogRecord {
  const char *supervisor = "", *taskCreationSupervisor = "";
  f64 timebaseRate = 0;  // Hz
};
struct tTimeSyncRecord {  // the chassis starts by time and takes timestamps
  u32 triggerCount = 0;
  u32 timestampCount = 0;
  u32 tickPeriod = 0;  // ns
  const char *triggerSupervisor = "", *timestampSupervisor = "";
};
struct tFilterLineRecord {  // for the filter-line manager
  u32 lineCount = 0;
};
enum class tInputEngines : u32 { kNone, kDedicated, kAll = 3 };
// The slots of a chassis and what its timing hardware can do, for the chassis's experts and its driver client.
struct tChassisRecord {
  u32 slotCount = 0;
  u8 segmentCount = 1, slotsPerSegment = 0;
  u32 firstSegmentSlots = 0;  // mask
  std::span<const tSlotRecord> slots;
  u32 firstModulePort = 0;               // number of the first digital port in a slot
  std::span<const char* const> modules;  // names of the products that it carries
  const char* classID = "";              // in the host's configuration
  f64 extraScanTime = 0;                 // s, that each scan takes beside its conversions
  f64 convertOffset = 0;                 // s, from the sample clock to the earliest conversion
  bool allowsSlowModules = false;
  bool bypassesTimebase = false;
  tInputEngines inputEngines = tInputEngines::kNone;
  u32 inputBufferSize = 0;   // in 8 bytes
  u32 outputBufferSize = 0;  // bytes
  u32 batchPeriod = 0;
  u32 minimumLineFilter = 0;  // ticks; 0: no line filters
  bool detectsChangesAcrossModules = false;
  const tWatchdogRecord* watchdog = nullptr;
  const tTimeSyncRecord* timeSync = nullptr;
  const tFilterLineRecord* filterLines = nullptr;
  std::span<const f64> fixedTimebaseRates;  // Hz
  std::span<const char16_t* const> fixedTimebaseNames;
  const char *adaptorSupervisor = "", *changeDetectionSupervisor = "", *clientUpdateProvider = "";
};
struct tDriverClassNames {  // by which the host brings a chassis up
  const char *driver = "", *initializer = "", *client = "", *finalizer = "";
};
struct tFlashRecord {  // files with what the host loads into a chassis
  const char *usbConfiguration = "", *networkConfiguration = "";
  const char* firmware = "";  // "": the chassis keeps its own
  u32 firmwareVersion = 0;
};
}
