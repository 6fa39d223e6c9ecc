/*
 * Builds a configuration in the object table for tests: classes of products, devices with their
 * modules and network address, and accessories. addConfiguredDevice looks up which modules a
 * product has and leaves the rest to addConfiguredChassis, which adds the objects one by one. Each
 * change is an edit of its own that is saved at once, so the next step can find what the last one
 * added.
 */
#include "kvzodcf/hostTest.h"
#include <algorithm>
#include "kernel/simulatedProducts.h"
#include "kvgufu/iDeviceTree.h"

namespace nHostTest {
using namespace nKVZODCF100;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

namespace {
struct tClassNames {  // of the library's classes that serve a product
  const char16_t *supplier, *mapper, *topography;
};
// A null name means that the class gets no such entry; a chassis, for one, has no mapper.
constexpr tClassNames kNoClasses{}, kChassisClasses{u"nKVOVX100::tPhysicalChannelSupplier", nullptr, u"nOrvel_AI::tTopography"},
    kModuleClasses{u"nKVOVX100::tBRXCartridgePhysicalChannelSupplier", u"nKVOVX100::tBRXCartridgePhysicalChannelMapper", u"nOvq_DSA_AI::tTopography"};

// Looks for the number among devices first, then among their modules. A known module gets the
// topography of its own product; an unknown number gets the names that the caller chose.
tClassNames findClassNames(u32 productNumber, const tClassNames& otherwise) {
  if (findSimulatedProduct(&tSimulatedProduct::deviceNumber, productNumber)) return kChassisClasses;
  const tSimulatedProduct* product = findSimulatedProduct(&tSimulatedProduct::bankNumber, productNumber);
  return product ? tClassNames{kModuleClasses.supplier, kModuleClasses.mapper, product->bankTopography} : otherwise;
}

// Builders can't report; a test sees what is missing.
void add(const tStoredObject& object) {
  tStatus2 own;
  tTableEdit edit;
  edit.addObject(object, own);
  edit.save();
}

tGUID makeClass(u32 productNumber, const tClassNames& otherwise) {
  // The product number is part of the GUID, so the same product leads to the same class each time.
  const tGUID classID = tJZGUID{productNumber, 0x4B56, 0x4F44, {0x43, 0x4C, 0x41, 0x53, 0x53}};
  // The first call for a product decides: a class that exists is returned as it is, whatever
  // `otherwise` says this time.
  if (tObjectTable::getInstance().find(classID)) return classID;
  const tClassNames row = findClassNames(productNumber, otherwise);
  tStoredObject object{.guid = classID, .values = {{kClassProductNumber, i64{productNumber}}, {kClassSynchronizationSource, i64{0}}}};
  if (row.supplier) object.values[kClassSupplier] = tWString(row.supplier);
  if (row.mapper) object.values[kClassMapper] = tWString(row.mapper);
  if (row.topography) object.values[kClassTopography] = tWString(row.topography);
  add(object);
  return classID;
}
}

// An unknown product gets a class without helper names here, unlike in addConfiguredChassis.
tGUID getDeviceClass(u32 productNumber) { return makeClass(productNumber, kNoClasses); }

// Slots count from 1, so slot 2 of "Dev1" is "Dev1Bank2".
tCIWString makeBankName(const tCIWString& device, u32 slot) { return device + formatWide("Bank%u", slot); }

tConfiguredDevice addConfiguredDevice(const tCIWString& name, u32 productNumber, bool isSimulated) {
  const tSimulatedProduct* product = findSimulatedProduct(&tSimulatedProduct::deviceNumber, productNumber);
  // The list repeats the module's number once per bank; a product that isn't simulated gets an
  // empty list and so no modules.
  return addConfiguredChassis(name, productNumber, product ? tVector<u32>(product->bankCount, product->bankNumber) : tVector<u32>(), isSimulated);
}

tConfiguredDevice addConfiguredChassis(const tCIWString& name, u32 productNumber, const tVector<u32>& modules, bool isSimulated) {
  const tObjectTable& table = tObjectTable::getInstance();
  // Held over the counting and the adding, so two threads can't give their devices the same
  // number.
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  tVector<tGUID> objects;
  table.getChildren(tGUID(), objects);
  const auto isDevice = [&](const tGUID& one) { return table.find(one)->storageClass == kStorageClassDevice; };
  const auto number = static_cast<u32>(1 + std::ranges::count_if(objects, isDevice));

  // The GUID has to exist before the objects do, because the device refers to itself and its
  // modules name it as their parent.
  tConfiguredDevice result{.device = tGUID::createNew(0), .banks = {}};
  const tGUID network = tGUID::createNew(0);
  // The kind 15947 is what networkChassis.cpp looks for when it needs the address. The device
  // lists this object among its network children.
  add({.guid = network, .values = {{kPropertyChildKind, i64{15947}}, {kPropertyIPv4Address, formatWide("10.0.%u.%u", number / 256, number % 256)}}});
  add({.guid = result.device,
       .classID = makeClass(productNumber, kChassisClasses),
       .storageClass = kStorageClassDevice,
       .name = name,
       .interfaces = {kSyncCapability},
       .values = {{kPropertyPresent, i64{1}},
                  {kPropertySimulated, i64{isSimulated}},
                  {kDeviceTreeValue, i64{1}},
                  {kReservedFlag, i64{1}},
                  {kReservationRequest, i64{15954}},
                  {kSyncConnections, tVector<tWString>()},
                  {kPropertyNetworkObject, result.device},
                  {kPropertyNetworkChildren, tVector<tGUID>{network}}}});
  addDeviceNode(result.device.getValue());

  for (u32 slot = 1; slot <= modules.size(); ++slot) {
    // The banks are returned in the order of `modules`, so slot n has index n - 1.
    result.banks.push_back(tGUID::createNew(0));
    add({.guid = result.banks.back(),
         .classID = makeClass(modules[slot - 1], kModuleClasses),
         .parent = result.device,
         .storageClass = kStorageClassModule,
         .name = makeBankName(name, slot),
         .interfaces = {kBankInterface, kCalibrationCapability},
         .values = {{kPropertyPresent, i64{1}},
                    {kPropertySimulated, i64{isSimulated}},
                    {kPropertyIsModule, i64{1}},
                    {kSlotNumber, i64{slot}},
                    {kPropertyEEPROMStatus, i64{0}},
                    {kPropertyEEPROMImage, tVector<u8>()},
                    {kSyncConnections, tVector<tWString>()}}});
  }
  return result;
}

tGUID addAccessory(u32 productNumber, const tGUID& device, u32 connector) {
  tStatus2 own;
  tTableEdit edit;
  // The accessory's class is made first if the table lacks it; an error in `own` isn't passed on
  // to the test.
  const tGUID accessory = edit.addAccessory(getDeviceClass(productNumber), device, connector, own);
  edit.save();
  return accessory;
}
void setStoredValue(const tGUID& object, u32 id, const tStoredValue& value) {
  tStatus2 own;
  tTableEdit edit;
  edit.setValue(object, id, value, own);
  edit.save();
}
}
