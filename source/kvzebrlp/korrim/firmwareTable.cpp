#include <array>
#include "errorCodes.h"
#include "kvgufu/text.h"
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
namespace {
// Instructions of the modules' processor: 18 bits.
constexpr u32 kJump = 0x34000, kEnableInterrupts = 0x3C001, kReturnFromInterrupt = 0x38001;  // a jump has its address in the low 10 bits
constexpr u32 kInterruptVector = 0x1FF, kNoInstruction = 0x3FFFF;

// A program that waits and returns from each interrupt; unused words lead back to the wait.
template <std::size_t wordCount>
constexpr std::array<u32, wordCount> makeProgram(u32 interruptHandler) {
  std::array<u32, wordCount> program{};
  program.fill(kJump | 1);
  program[0] = kEnableInterrupts;
  program.at(interruptHandler) = kReturnFromInterrupt;
  return program;
}
constexpr u32 kP4410Handler = 0x4A, kP4420Handler = 0x3E, kP4450Handler = 0x4B;
constexpr auto kP4410Program = makeProgram<152>(kP4410Handler);
constexpr auto kP4420Program = makeProgram<374>(kP4420Handler);
constexpr auto kP4450Program = makeProgram<157>(kP4450Handler);
constexpr auto kEEPROMProgram = makeProgram<222>(221);
constexpr auto kTEDSProgram = makeProgram<217>(216);

constexpr tFirmwareRecord kFirmware[] = {{"kvP4410korrim2firmware", kP4410Program, kInterruptVector, kJump | kP4410Handler},
                                         {"kvP4420korrim2firmware", kP4420Program, kInterruptVector, kJump | kP4420Handler},
                                         {"kvP4450korrim2firmware", kP4450Program, kInterruptVector, kJump | kP4450Handler},
                                         {"kveepromkorrimfirmware", kEEPROMProgram, 0, kNoInstruction},
                                         {"kvtedskorrimfirmware", kTEDSProgram, 0, kNoInstruction}};
}

const tFirmwareRecord* findFirmwareByName(const char* name, tStatus2& status) {
  if (status.isFatal() || !name) return nullptr;
  for (const tFirmwareRecord& firmware : kFirmware)
    if (gufStriCmp(firmware.name, name) == 0) return &firmware;
  status.setCode(kErrorFirmwareNotInTable, "kvovru");
  return nullptr;
}
}
