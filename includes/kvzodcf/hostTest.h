#pragma once
#include "kvzodcf/tZODConfiguration.h"

namespace nHostTest {
struct tConfiguredDevice {
  nKVVUX100::tGUID device;
  tVector<nKVVUX100::tGUID> banks;  // in the order of their slot numbers
};
tCIWString makeBankName(const tCIWString& device, u32 slot);  // "<device>Bank1"; slots count from 1
// A network device of the family, 0x7941, 0x7943 or 0x7945, with its banks.
tConfiguredDevice addConfiguredDevice(const tCIWString& name, u32 productNumber, bool isSimulated = false);
// A chassis with other modules, in its slots from 1 on. Classes of unknown products are made like those of the family.
tConfiguredDevice addConfiguredChassis(const tCIWString& name, u32 productNumber, const tVector<u32>& modules, bool isSimulated = false);
nKVVUX100::tGUID getDeviceClass(u32 productNumber);  // its class in the table; made when it is new
nKVVUX100::tGUID addAccessory(u32 productNumber, const nKVVUX100::tGUID& device, u32 connector = 0);
void setStoredValue(const nKVVUX100::tGUID& object, u32 id, const nKVZODCF100::tStoredValue& value);  // saved at once
IkojObjectEZPtr openStorageObject(const nKVVUX100::tGUID& object);                                    // as experts get it; null: no such object
void failStorage(const nKVVUX100::tGUID& object, u32 id, i32 result);                                 // id 0: opening the object; result 0 ends it
void clearConfiguration();                                                                            // no devices, the six classes, no failures
}
