/*
 * Supplies the time of day, a timer and sleeping, which follow the newest manual clock while one
 * exists and the real clocks otherwise. Manual clocks form a stack behind one mutex: tManualClock
 * pushes an entry and its destructor pops the last one, so they have to end in the reverse order
 * of their creation. Readers work on a copy taken under the lock, and advancing changes the entry
 * itself.
 */
#include "kvgufu/clock.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <vector>

#include "kvgufu/iThread.h"

namespace {
struct tManualTime {
  tJZTimeAbsolute start;
  u32 unit = kTimerMilliseconds;
  u64 resolution = 1;
  u64 elapsed = 0;  // ms
  // Set where the entry is created, thus to the thread that constructs the tManualClock; sleep
  // compares against it.
  std::thread::id maker = std::this_thread::get_id();
};
struct tClock {
  std::mutex mutex;
  std::vector<tManualTime> manual;  // the last one holds
};
tClock& getClock() {
  // Never deleted, so threads that are still running at exit can go on using it.
  static tClock& clock = *new tClock;
  return clock;
}

// The present manual time; false while the real clock runs.
bool readManual(tManualTime& time) {
  tClock& clock = getClock();
  const std::lock_guard lock(clock.mutex);
  if (clock.manual.empty()) return false;
  time = clock.manual.back();
  return true;
}

void advanceManual(u32 milliseconds) {
  tClock& clock = getClock();
  const std::lock_guard lock(clock.mutex);
  if (!clock.manual.empty()) clock.manual.back().elapsed += milliseconds;
}

// Rounded up, so that truncation gives the same nanoseconds back.
u64 toFraction(u64 nanoseconds) {
  constexpr u64 kSecond = 1000000000;
  // Long division in two steps of 32 bits, as the nanoseconds times 2^64 do not fit into 64 bits.
  // The input must be below one second, or the first shift may lose bits. 500000000 gives 2^31
  // with no rest, hence the fraction 2^63, one half.
  const u64 high = (nanoseconds << 32) / kSecond, rest = (nanoseconds << 32) % kSecond;
  return (high << 32) + ((rest << 32) + kSecond - 1) / kSecond;
}
}

tJZTimeAbsolute tGUFSysInfo::getTime() {
  tManualTime manual;
  if (!readManual(manual)) {
    const auto now = static_cast<u64>(std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count());
    return {toFraction(now % 1000000000), static_cast<i64>(now / 1000000000) + kSecondsFrom1904To1970};
  }
  tJZTimeAbsolute time = manual.start;
  const u64 fraction = toFraction(manual.elapsed % 1000 * 1000000);
  time.fraction += fraction;
  // A sum that wrapped is smaller than what was added, and that carries one second. Starting at a
  // fraction of one half, 1500 ms add one whole second and one carried.
  time.seconds += static_cast<i64>(manual.elapsed / 1000) + (time.fraction < fraction);
  return time;
}

// A unit number higher by one is coarser by a factor of 1000. Going up truncates, so 1500 becomes
// 1; going down stops at UINT64_MAX instead of wrapping.
u64 convertTimerUnit(u64 value, u32 fromUnit, u32 toUnit) {
  for (; fromUnit < toUnit; ++fromUnit) value /= 1000;
  for (; fromUnit > toUnit; --fromUnit) value = value > UINT64_MAX / 1000 ? UINT64_MAX : value * 1000;
  return value;
}

tTimerTimebaseEfficient::tTimerTimebaseEfficient(i32&) {}
u64 tTimerTimebaseEfficient::read(i32& status) const {
  if (status < 0) return 0;
  tManualTime time;
  if (!readManual(time))
    return static_cast<u64>(std::chrono::floor<std::chrono::milliseconds>(std::chrono::steady_clock::now()).time_since_epoch().count());
  const u64 value = convertTimerUnit(time.elapsed, kTimerMilliseconds, time.unit);
  // Rounds down to a multiple of the resolution: 57 with a resolution of 10 reads as 50.
  return value - value % time.resolution;
}
u32 tTimerTimebaseEfficient::getResolutionUnit() const {
  tManualTime time;
  // The result can be ignored: without a manual clock the defaults stay, milliseconds here and a
  // resolution of 1 below.
  readManual(time);
  return time.unit;
}
u64 tTimerTimebaseEfficient::getResolution() const {
  tManualTime time;
  readManual(time);
  return time.resolution;
}

void tThreadUtility::sleep(u32 milliseconds, i32* status) {
  if (status && *status < 0) return;
  tManualTime manual;
  const bool isManual = readManual(manual);
  // The thread that made the clock does not wait; its sleep moves the manual time forward. Other
  // threads really sleep, for 1 ms at most, and leave the clock alone.
  if (isManual && manual.maker == std::this_thread::get_id()) {
    advanceManual(milliseconds);
    std::this_thread::yield();
  } else  // a thread in the background must not race a manual clock ahead
    std::this_thread::sleep_for(std::chrono::milliseconds(isManual ? std::min(milliseconds, 1u) : milliseconds));
}

namespace nHostTest {
tManualClock::tManualClock(tJZTimeAbsolute start, u32 resolutionUnit, u64 resolution) {
  tClock& clock = getClock();
  const std::lock_guard lock(clock.mutex);
  // A resolution of 0 would make read divide by zero.
  clock.manual.push_back({start, resolutionUnit, resolution > 0 ? resolution : 1});
}
tManualClock::~tManualClock() {
  tClock& clock = getClock();
  const std::lock_guard lock(clock.mutex);
  clock.manual.pop_back();
}
void tManualClock::advance(u32 milliseconds) { advanceManual(milliseconds); }
}
