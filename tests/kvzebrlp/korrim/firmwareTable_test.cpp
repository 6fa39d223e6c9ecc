#include <gtest/gtest.h>
#include "errorCodes.h"
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
namespace {
TEST(firmwareTable, findsProgramsInAnyLetterCase) {
  struct {
    const char* name;
    std::size_t wordCount;
    u32 address, instruction;
  } const rows[] = {{"kvP4410korrim2firmware", 152, 511, 0x3404A},
                    {"KVP4420KORRIM2FIRMWARE", 374, 511, 0x3403E},
                    {"kvP4450korrim2firmware", 157, 511, 0x3404B},
                    {"kveepromkorrimfirmware", 222, 0, 0x3FFFF},
                    {"KVTEDSKorrimFirmware", 217, 0, 0x3FFFF}};
  for (const auto& row : rows) {
    tStatus2 status;
    const tFirmwareRecord* firmware = findFirmwareByName(row.name, status);
    ASSERT_TRUE(firmware) << row.name;
    EXPECT_EQ(firmware->program.size(), row.wordCount);
    EXPECT_EQ(firmware->address, row.address);
    EXPECT_EQ(firmware->instruction, row.instruction);
    for (const u32 instruction : firmware->program) EXPECT_LT(instruction, 0x40000u);
  }
}

TEST(firmwareTable, reportsUnknownNamesOnly) {
  tStatus2 status;
  EXPECT_FALSE(findFirmwareByName(nullptr, status));
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_FALSE(findFirmwareByName("kvtedskorrimfirmwar", status));
  EXPECT_EQ(status.getCode(), kErrorFirmwareNotInTable);
  EXPECT_FALSE(findFirmwareByName("kvtedskorrimfirmware", status));
}
}
}
