#pragma once
#include "names.h"

// The kernel-side driver has a thread that looks for the modules of a chassis. These calls serve all threads.
namespace nKVOVR100 {
// What the detection thread needs in this process. The registration of a chassis makes one by name, starts it and owns it.
class iBRXCartridgeDetectionThread : public virtual tObject {
 public:
  virtual void start(const tGUID& chassis, tStatus2& status) = 0;
};

void registerChassis(const tGUID& chassis, tStatus2& status);               // also keeps the thread's class loaded
void registerChassisWithoutLoader(const tGUID& chassis, tStatus2& status);  // both replace an earlier registration, and leave none when they fail
void unregisterChassis(const tGUID& chassis, tStatus2& status);             // also one that was never registered
void startDetection(const tGUID& chassis, tStatus2& status);
void suspendDetection(const tNString& hostName, const tGUID& chassis, tStatus2& status);  // "": this host
void resumeDetection(const tNString& hostName, const tGUID& chassis, tStatus2& status);
}
