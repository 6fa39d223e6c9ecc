/*
 * Compares resource identifiers and sends each kind through a parameter block to a new object
 * created by class name. An identifier is its kind plus a number; only the number is written, so
 * the receiver must already know the kind.
 */
#include "resourceIdentifiers.h"
#include <gtest/gtest.h>
#include "kvwaj/tFixedSizeControlParameterBlock.h"

using namespace nKVOVR100;

TEST(resourceIdentifiers, compareByKindAndNumber) {
  tBRXCartridgeLineFilterIdentifier filter, same, other;
  tChangeDetectionResourceIdentifier changeDetection;
  filter.number = same.number = changeDetection.number = 3;
  EXPECT_TRUE(filter.equalTo(&same));
  EXPECT_FALSE(filter.equalTo(&other));
  EXPECT_FALSE(filter.equalTo(&changeDetection));
  EXPECT_FALSE(filter.equalTo(nullptr));
  // The hash comes from the number alone. Different kinds may share it, because equalTo tells them
  // apart.
  EXPECT_EQ(filter.getHashCode(), changeDetection.getHashCode());
}

template <class T>
static void send(const char* className, u32 size, decltype(T::number) received) {
  tStatus2 status;
  // The block has exactly the size the kind needs. One byte keeps only the low part of the number:
  // 300 - 256 = 44.
  nKVWAJ100::tFixedSizeControlParameterBlock stored(size, status);
  T sent;
  sent.number = 300;
  sent.writeExternal(stored, status);
  T* read = nKVVUX100::newInstanceAs<T>(className, status);
  ASSERT_TRUE(read);
  read->readExternal(stored, status);
  EXPECT_EQ(read->number, received) << className;
  const std::unique_ptr<nKVVUX100::iCloneable> copy(read->clone(status));
  EXPECT_TRUE(read->equalTo(objectCast<T>(copy.get())));
  nKVVUX100::deleteObject(read, status);
  EXPECT_EQ(status, 0);
}
TEST(resourceIdentifiers, travelByNameAndNumber) {
  send<tBRXCartridgeLineFilterIdentifier>("nKVOVR100::tBRXCartridgeLineFilterIdentifier", 4, 300);
  send<tChangeDetectionResourceIdentifier>("nKVOVR100::tChangeDetectionResourceIdentifier", 4, 300);
  send<tReaderWriterResourceIdentifier>("nKVOVR100::tReaderWriterResourceIdentifier", 1, 44);
}
