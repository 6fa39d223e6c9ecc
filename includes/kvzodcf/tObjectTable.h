#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <variant>
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVZODCF100 {
enum tStorageClass : u32 { kStorageClassDevice = 16149, kStorageClassModule = 16150, kStorageClassOther = 0 };

enum tStorageID : u32 {  // attributes have small numbers; the top byte of a property tells its type
  // classes
  kClassSupplier = 1,     // text: class name of the physical-channel supplier
  kClassMapper = 2,       // text: class name of the parent physical-channel mapper
  kClassTopography = 3,   // text: class name of the routing topography
  kClassAccessories = 4,  // GUIDs of the accessory classes that its connectors take
  kClassProductNumber = 8989,
  kClassAccessoryName = 10690,          // text
  kClassSynchronizationSource = 12295,  // above 0: can be the source of its chassis
  // devices, banks and modules
  kDeviceTreeValue = 1586,              // copied to property 3 of the device's node
  kBankNotReset = 10685,                // 1: left out when a simulated chassis is reset
  kReservedFlag = 12233,                // 1: this host holds the reservation
  kReservationRequest = 12234,          // 15954 none, 15955 reserve, 15956 unreserve
  kSyncConnections = 12296,             // texts, one for each sync port: "None", or a device name with its port
  kSlotNumber = 12656,                  // from 1
  kPropertyProductNumber = 0x58C00010,  // = kClassProductNumber of its class
  kPropertyIsModule = 0x5AC00011,       // 1: a module of a chassis
  kPropertyPresent = 0x58C00023,        // 0: not there, or not detected again after a reset
  kPropertySimulated = 0x58C00025,
  kPropertyEEPROMStatus = 0x5AC00024,  // status code that an earlier EEPROM access left; normally 0
  kPropertyChassisText = 0xB8C0001E,
  kPropertyNetworkObject = 0x20C00012,  // object that has the next three
  kPropertyChassisValue = 0x58C0000B,
  kPropertyReservationRequest = 0x5AC00018,  // = kReservationRequest
  kPropertyNetworkChildren = 0xEEC00015,
  // a chassis's network interface
  kPropertyChildKind = 0x5AC00014,    // 15947: network interface
  kPropertyIPv4Address = 0xB8C00015,  // text: "10.0.0.1"
  // an accessory's side of its connection
  kPropertyConnectedDevice = 0x20C0001E,
  kPropertyAccessory = 0x20C0001F,
  kPropertyConnectorNumber = 0x58C00021,
  kPropertySensors = 0xEEC00020,      // its child objects
  kPropertySensorValue = 0x58C00015,  // of a child; 0: no cold-junction sensor
  // capabilities
  kPropertyEEPROMImage = 0xE2C00014,     // bytes
  kPropertySyncConnections = 0xE2C08014  // = kSyncConnections
};

inline constexpr nKVVUX100::tGUID kCalibrationCapability = tJZGUID{0xD516205E, 0x2FE4, 0x3803, {0x11, 0x5B, 0x8B, 0xEF, 0x28, 0x87, 0x5D, 0x96}};
inline constexpr nKVVUX100::tGUID kSyncCapability = tJZGUID{0xC07ACCB2, 0x5760, 0x3BA3, {0xE1, 0xCA, 0xEF, 0xD7, 0xCF, 0x76, 0xD1, 0x34}};
inline constexpr nKVVUX100::tGUID kBankInterface = tJZGUID{0xF39B43AD, 0x97EF, 0x3AFC, {0x6A, 0x55, 0xA7, 0x4A, 0xE9, 0xA6, 0xB4, 0x59}};
inline constexpr nKVVUX100::tGUID kPlainSensorClass = tJZGUID{0xF217FAF1, 0x4D84, 0x3FD9, {0x39, 0xE8, 0xCF, 0x0A, 0xF3, 0xA0, 0xEE, 0x83}};

// Numbers and flags; text; texts; bytes; an object; objects.
using tStoredValue = std::variant<i64, tWString, tVector<tWString>, tVector<u8>, nKVVUX100::tGUID, tVector<nKVVUX100::tGUID>>;

struct tStoredObject {
  nKVVUX100::tGUID guid;
  nKVVUX100::tGUID classID;  // classes are objects of the table as well; their attributes are their values
  nKVVUX100::tGUID parent;   // null: none
  tStorageClass storageClass = kStorageClassOther;
  tCIWString name;
  tVector<nKVVUX100::tGUID> interfaces;  // interfaces and capabilities that it offers
  std::map<u32, tStoredValue> values;    // by tStorageID
};

class tObjectTable {  // the calls lock by themselves; pointers stay valid only while the caller holds the lock
 public:
  static tObjectTable& getInstance();
  std::recursive_mutex& getLock();
  const tStoredObject* find(const nKVVUX100::tGUID& object) const;  // null: none
  const tStoredObject* findByName(u32 storageClass, const tCIWString& name) const;
  // Of the object, else of its class; null: neither has it.
  const tStoredValue* findValue(const nKVVUX100::tGUID& object, u32 id) const;
  void getChildren(const nKVVUX100::tGUID& parent, tVector<nKVVUX100::tGUID>& children) const;  // appends, in the order of their making
  void clear();

 private:
  friend class tTableEdit;
  tObjectTable() = default;
  mutable std::recursive_mutex lock;
  std::vector<std::unique_ptr<tStoredObject>> objects;
};

class tTableEdit {  // the changes of one writer: seen by everyone at once, taken back in the end unless saved
 public:
  tTableEdit() = default;
  ~tTableEdit() { revert(); }
  tTableEdit(const tTableEdit&) = delete;
  tTableEdit& operator=(const tTableEdit&) = delete;
  void setValue(const nKVVUX100::tGUID& object, u32 id, const tStoredValue& value, nKVJOXT100::tStatus2& status);
  void addObject(const tStoredObject& object, nKVJOXT100::tStatus2& status);
  // An accessory of a class, connected to a device; gives the accessory. Its side of the connection is an object of its own.
  nKVVUX100::tGUID addAccessory(const nKVVUX100::tGUID& classID, const nKVVUX100::tGUID& device, u32 connector, nKVJOXT100::tStatus2& status);
  void save();
  void revert();

 private:
  struct tChange {
    nKVVUX100::tGUID object;
    u32 id;  // kAllOnes: the object was added
    std::optional<tStoredValue> before;
  };
  std::vector<tChange> changes;
};
}
