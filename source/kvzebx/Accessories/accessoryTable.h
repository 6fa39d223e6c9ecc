#pragma once
#include "tProductDescriptor.h"

namespace nKVOVX100 {
// What can be attached to a module's connector: terminal blocks, cable adapters and kinds of plugs.
// The physical-channel mappers learn here which experts serve its channels, and those experts what they tell.
struct tAccessoryPin {
  u32 key;  // pin of the module's connector
  const char16_t* terminal;
};
struct tSensorTable {           // of a cold-junction sensor, one point for each degree
  f64 firstTemperature;         // degrees Celsius
  std::span<const f64> values;  // V, falling
};
struct tAccessoryEntry {  // a channel behind an accessory with a cold-junction sensor
  const char16_t* channel;
  const char* rangeInitializer;       // class that gives the channel's attributes their ranges
  const char16_t* sensorClass = u"";  // the same for its sensor
  const tSensorTable* sensorTable = nullptr;
};
struct tAccessoryDescriptor {
  const char16_t* name;
  u32 productNumber;  // 0: a kind of connector, not a product
  u32 pinCount;
  std::span<const i32> groundPins = {};           // by channel number
  u32 connectorFamily = 0;                        // a module that names one takes no other
  bool isConnection = true;                       // it renames the module's terminals
  std::span<const tAccessoryPin> pins = {};       // ascending; empty: the module's names hold
  std::span<const tAccessoryEntry> entries = {};  // the first also serves channels that none names

  bool hasColdJunctionSensor() const { return !entries.empty(); }
};

inline constexpr char kConnectionExpert[] = "nKVOVX100::tConnectionDeviceExpert", kColdJunctionExpert[] = "nKVOVX100::tCJCAccessoryDeviceExpert";

// Both give null without an error when there is none. `module`: the product that the accessory is attached to; null: any.
const tAccessoryDescriptor* findAccessoryDescriptor(u32 productNumber, const tProductDescriptor* module, tStatus2& status);
const tAccessoryEntry* findAccessoryEntry(u32 productNumber, const tCIWString& channel, const tProductDescriptor* module, tStatus2& status);
}
