#pragma once
#include "tTestWorld.h"
#include "taskKinds.h"
#include "testLines.h"

namespace nHostTest {
// The host with the devices of a kind of task. Each input has a signal of its own, and time stands still.
class tTaskRig {
  const tLentObjects lent;
  const tManualClock clock;
  const std::optional<tTestBank> bank;
  const tTestProducts products;
  const tLineProducts lineProducts;

 public:
  static constexpr u32 kFirstID = 0x6B000000;  // no setting has a value up here but a runtime primitive ID
  static bool isID(u64 value) { return value >> 24 == kFirstID >> 24; }

  explicit tTaskRig(const tTaskKind& kind);

  const tTaskKind& kind;
  tSimulatedHardware hardware;
  std::vector<tConfiguredDevice> devices;
  std::map<std::string, tGUID> guids;            // of devices and banks, by name
  std::vector<u32> attributeIDs[kOnDevice + 1];  // by scope: all that have a default, or that the kind sets
};
}
