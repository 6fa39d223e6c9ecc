#pragma once
#include <mutex>

#include "kernel/tSimulatedHardware.h"
#include "kvgufu/libraryLink.h"
#include "kvjirpcserver/rpcClient.h"
#include "requestForms.h"

namespace nHostTest {
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

inline constexpr const char* kComponent = "kvovrk";
inline constexpr const char* kDetectionDispatcher = "nKVOVR100::tBRXCartridgeDetectionThreadBrokerDispatcher";

class tKernelSupervisor;
struct tPlannedFailure {
  i32 result = 0;
  u32 times = 0;
};
struct tCountedFailure {  // of a request of any kind
  u64 position = 0;       // from 1; 0: none is planned
  i32 result = 0;
  bool isLasting = false;
  u64 requestCount = 0;  // since it was planned
};

// The kernel-side driver with its devices. Supervisors share it, since a runtime may outlive the hardware that a test holds.
// The configuration is never asked while the driver is locked: whoever holds its lock may send requests.
class tSimulatedHost : public iKernelDriver, public iKernelEntry, public iRPCService, public std::enable_shared_from_this<tSimulatedHost> {
 public:
  nKVWAJ100::iPrimitiveSupervisor* createSupervisor(const tNString& className, tStatus2& status) override;
  void controlDevice(const tGUID& device, u32 code, tBlock* request, tBlock* reply, tStatus2& status) override;

  // Module detection, from this host and from others.
  void call(const void* block, u32 blockSize, u32 a, u32 b, u32 c, u32 operationCode, u32 d, i32& status) override;
  i32 serve(u32 operationCode, const void* request, u32 requestLength, void* reply, u32 replyCapacity) override;

  // A device that cannot answer: out of the configuration or without a module in its slot -200324, when its chassis is not online -201190.
  static void checkReachable(const tGUID& device, tStatus2& status);
  static u32 findProductNumber(const tGUID& device);  // 0: none is there

  // One request, with the lock held: a planned failure, else the answer, else what a test wants instead of it.
  // Both blocks exist for answer(request, reply); the reply is zero behind what it writes.
  template <class tAnswer>
  void perform(const tNString& target, u32 code, tBlock* request, tBlock* reply, tStatus2& status, const tAnswer& answer) {
    countRequest(status);
    if (status.isFatal() || takeFailure(target, code, status)) return;
    u8 unused[1024] = {};
    tBlock noRequest(nullptr, 0), noReply(unused, sizeof unused);
    tBlock& filled = reply ? *reply : noReply;
    answer(request ? *request : noRequest, filled);
    if (!status.isFatal()) replaceReply(target, code, filled);
  }

  std::mutex mutex;
  std::map<tGUID, tSimulatedChassis> chassis;
  std::map<tGUID, tSimulatedModule> modules;
  std::map<tGUID, u32> detection;  // by registered chassis; 1: on
  std::map<std::pair<tNString, u32>, tVector<u8>> replies;
  std::map<std::pair<tNString, u32>, tPlannedFailure> failures;
  tCountedFailure countedFailure;
  std::vector<tKernelSupervisor*> supervisors;
  tVector<u16> writtenCodes;

 private:
  void countRequest(tStatus2& status);
  bool takeFailure(const tNString& target, u32 code, tStatus2& status);
  void replaceReply(const tNString& target, u32 code, tBlock& reply) const;
  void detect(u32 operationCode, const void* request, u32 length, void* reply, u32 capacity, tStatus2& status);
};
}
