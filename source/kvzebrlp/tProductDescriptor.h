#pragma once
#include "chassisRecords.h"
#include "kvqrt5r/timingEngine.h"
#include "moduleRecords.h"
#include "outputRecords.h"

namespace nKVHARLEK_1_0 {
class tDefault;

// What a product is and can do. A record that it lacks is null, a list empty, the name of a class "".
// Unless told otherwise, ticks are periods of the product's own timebase.
struct tProductDescriptor {
  u32 productNumber = 0;
  const char *name = "", *model = "";  // model: without "_Bank"
  const char* pinouts = "";            // help topic
  const tChannelTable* channels = nullptr;
  const tTimebaseRecord* timebases = nullptr;
  const tTransferRecord* transfer = nullptr;
  const tTypicalRates* typicalRates = nullptr;
  const tInputRecord* analogInput = nullptr;
  const tOutputRecord* analogOutput = nullptr;
  const tCounterRecord* counters = nullptr;
  const tDigitalRecord* digital = nullptr;
  bool isOnDemandOnly = false;  // without a timing engine for lines and counters

  // Only a chassis has these
  const tChassisRecord* chassis = nullptr;
  const nKVQRT5R100::tTimingEngineCapabilities* timingEngine = nullptr;
  const tDriverClassNames* drivers = nullptr;
  const tFlashRecord* flash = nullptr;

  // and only a module these
  const tProcessorRecord* processor = nullptr;
  const tEEPROMRecord* eeprom = nullptr;
  const tCalibrationRecord* calibration = nullptr;
  const tTEDSRecord* teds = nullptr;
  const tChannelLEDRecord* channelLEDs = nullptr;
  const tPoweredSensorRecord* poweredSensors = nullptr;
};

// Both write -223747 when no product fits, and give null. Descriptors stay valid.
const tProductDescriptor* findProductDescriptor(u32 productNumber, i32& status);
const tProductDescriptor* findProductDescriptorByName(std::string_view name, i32& status);
// Any letter case; unknown: -223749. A null name: null without an error.
const tFirmwareRecord* findFirmwareByName(const char* name, tStatus2& status);

struct tAttributeDefaults {  // for each kind of expert; empty: the product has none
  u32 productNumber = 0;
  std::span<const tDefault> deviceAI, timingAI, channelAI;
  std::span<const tDefault> deviceAO, timingAO, channelAO;
  std::span<const tDefault> deviceCI, timingCI, channelCI;
  std::span<const tDefault> eventCounting, frequency, position, dutyCycle, pulseWidth, velocity;
  std::span<const tDefault> deviceDIO, channelDIO;
  std::span<const tDefault> deviceCDIO, inputTimingCDIO, outputTimingCDIO, channelCDIO;  // on the timing engine
  std::span<const tDefault> deviceWatchdog;
};

// A product and its defaults that stand in front of the tables while this exists. The descriptor must outlive its users.
class tAddedProduct {
 public:
  tAddedProduct(const tProductDescriptor& product, const tAttributeDefaults& defaults);
  ~tAddedProduct();
  tAddedProduct(const tAddedProduct&) = delete;
  tAddedProduct& operator=(const tAddedProduct&) = delete;
  static const tAddedProduct* getLatest();  // null in the library; test programs bring their own, and the constructor
  const tAddedProduct* getPrevious() const { return previous; }

  const tProductDescriptor& product;
  const tAttributeDefaults defaults;

 private:
  mutable const tAddedProduct* previous;
};
}
