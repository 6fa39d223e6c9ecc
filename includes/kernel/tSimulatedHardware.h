#pragma once
#include <functional>
#include <map>
#include "kvrvta/enumerations.h"
#include "kvwaj/hostTest.h"
#include "kvyif/hostTest.h"
#include "kvzodcf/hostTest.h"

namespace nHostTest {
struct tSimulatedChassis {
  bool isConnected = false;
  bool isResetNeeded = false;
  bool hasModuleDetection = true;
  bool hasLostSamples = false;  // streams then end with their overflow error
  tVector<u32> endpointBufferSizes{65536};
  // One sample of all channels. None: analog inputs give their signals, other streams the number `index` in each 32-bit word.
  std::function<void(u64 index, u8* sample, u32 size)> makeSample;
  std::map<i32, u32> lines;  // digital ports
};
struct tSimulatedSensor {  // a powered sensor
  u8 isEnabled = 0;
  u32 value = 0, encoding = 0;  // as written
};
struct tSimulatedInput {                   // an analog one
  std::function<f64(f64 seconds)> signal;  // volts, by the time since the task's start; none: 0
  f64 slope = 1, intercept = 0;            // the converter's own error
};
struct tSimulatedModule {  // state that outlives every runtime
  tVector<u8> eeprom;
  u32 calibrationKind = nKVRVTA100::kSelfCalibration;
  std::map<u32, tVector<u8>> texts;         // by key, as written
  u32 ledMask = 0;                          // bit n: the LED of channel n is on
  std::map<u32, tSimulatedSensor> sensors;  // by channel
  std::map<u32, tSimulatedInput> inputs;    // by positive input code: "ai3" is 3, "_cjtemp0" 274
  tVector<u8> teds = tVector<u8>(1024);
};

class tSimulatedHardware {  // the whole host with its devices while it exists, one at a time; its end leaves the host as it was
 public:
  tSimulatedHardware();
  ~tSimulatedHardware();
  tSimulatedHardware(const tSimulatedHardware&) = delete;
  tSimulatedHardware& operator=(const tSimulatedHardware&) = delete;

  // A network device (0x7941, 0x7943, 0x7945) with its banks: configured, on the network, with valid EEPROMs.
  // `isSimulated`: the device tells the library that it is a simulated one.
  tConfiguredDevice addDevice(const tCIWString& name, u32 productNumber, bool isSimulated = false);
  tConfiguredDevice addChassis(const tCIWString& name, u32 productNumber, const tVector<u32>& modules);  // with any products
  void open(nKVJOXT100::tStatus2& status);   // initializers and driver clients of the library, device by device, the chassis first
  void close(nKVJOXT100::tStatus2& status);  // the way back; the destructor does it as well

  tSimulatedChassis& getChassis(const nKVVUX100::tGUID& device);
  tSimulatedModule& getModule(const nKVVUX100::tGUID& bank);

  // Target: a full supervisor class name, or "device" for requests to devices and banks.
  void setReply(const tNString& target, u32 code, const tVector<u8>& reply);  // from now on, zeros behind it
  void setReply(const tNString& target, u32 code, u32 value);                 // least significant byte first
  void failRequest(const tNString& target, u32 code, i32 result, u32 times = 1);
  // The n-th request from now, counted from 1, whatever its target and code; `isLasting`: and all behind it. 0 ends the plan.
  void failNthRequest(u32 n, i32 result, bool isLasting = false);
  bool hasNthRequestCome() const;

  void setLines(const nKVVUX100::tGUID& chassis, i32 port, u32 lines);  // as signals from outside do: a running change detection sees it
  // For watchdogs time passes by this alone. One that isn't fed for its timeout expires, and its lines and analog outputs take their states.
  void passTime(f64 seconds);
  tVector<u16> takeWrittenCodes();           // what output streams got since the last call
  void serveHost(const tNString& hostName);  // module detection answers on another host too
  u32 isDetectionOn(const nKVVUX100::tGUID& device) const;

 private:
  struct tState;
  std::unique_ptr<tState> state;
};

// The 1024 bytes of a module's EEPROM with nominal calibration constants: of the banks 0x7940, 0x7942 and 0x7944, and of the tests'
// output modules 0x7F02 and 0x7F04. Another product: zeros.
tVector<u8> makeEEPROMImage(u32 productNumber);
// The same for any product, with these data in the two tables. Both have one size, at most 440 bytes.
tVector<u8> makeEEPROMImage(u32 productNumber, const tVector<u8>& externalData, const tVector<u8>& selfCalibrationData);

struct tSimulatedConstants {  // of one channel or mode
  i32 offset = 0;
  u32 gain = 0;
  i32 coefficient = 0;  // of an output
};
// A table's data: the pairs of offset and gain, then the block of coefficients. Sizes in bytes; 0: no such block.
tVector<u8> makeCalibrationData(const tVector<tSimulatedConstants>& constants, u32 constantSize, u32 coefficientSize = 0);
}
