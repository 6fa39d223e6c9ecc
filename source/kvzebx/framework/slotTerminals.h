#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "tDeviceIdentity.h"
#include "terminalNames.h"

namespace nKVHARLEK_1_0 {
using nKVDUZ220::iTerminalUtilities;

struct tSlot {
  u32 segment = 0, number = 0;  // segment from 0, number within it from 1
};
tSlot slotOf(u32 slotIndex, const tChassisRecord& chassis, tStatus2& status);  // not in the chassis: -50150

// The slots of one segment among those of the chassis. In all masks bit 0 is the first slot.
u32 getSlotsInSegment(const tChassisRecord& chassis, u32 slotMask, u32 segment);
struct tSegmentUse {
  std::optional<u32> first;  // that has one of the slots; a task takes its timing engine
  bool isSpanning = false;   // both have some
};
tSegmentUse findSegments(const tChassisRecord& chassis, u32 slotMask);

enum tEngine : u32 { kEngine0, kEngine1, kEngineAI, kEngineUnknown = kAllOnes };  // as attributes and the runtime tell it
// "te0/StartTrigger", "ai/SampleClock", "?/SampleEnd"; another engine or signal: "" and -50150.
tCIWString engineTerminal(u32 engine, std::string_view signal, tStatus2& status);

// Gives the synchronization strategies the first word of an `engineTerminal`: "te0", "te1", "ai" or "?".
class tTimingEngineTerminalNameMap {
 public:
  static tCIWString getTimingEngineName(u32 engine, tStatus2& status);
};

// The host's two ways to read a name. One without a device belongs to `device`.
struct tResolvedTerminal {
  tGUID owner;
  tCIWString localName;
};
tResolvedTerminal resolveTerminal(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status);
tCIWString expandTerminal(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status);  // "" stays

inline bool namesNothing(const tVector<tCIWString>& names) { return std::ranges::all_of(names, &tCIWString::empty); }

// Full names. A slot's terminal: "/Dev1/Slot2/Timer", to which routes add the segment that they are in;
// any terminal of a device: also "/Dev1/Segment2/te0/StartTrigger" where each segment has one.
tCIWString slotTerminal(iTerminalUtilities& terminals, const tGUID& chassis, tSlot slot, const char* signal, tStatus2& status);
tCIWString fullTerminal(iTerminalUtilities& terminals, const tDeviceIdentity& device, u32 segment, const tCIWString& terminal, tStatus2& status);

void addFastSuffix(tCIWString& terminal);  // "HF", once: the twin for the timebases of oversampling converters

// The group that a filtered trigger or clock of the chassis passes; a segment above 1: -50150.
const char* filterableTriggerGroup(const tProductDescriptor& chassis, u32 segment, tStatus2& status);

class tTerminalNameBuilder {  // for a chassis whose timing hardware has two segments; names without a device belong to `defaultDevice`
 public:
  struct tEnds {
    tCIWString source, destination;
    bool isParallel;  // comes from the route's own source, not from where the route ends
  };
  tTerminalNameBuilder(iTerminalUtilities& terminals, const tGUID& defaultDevice, const tGUID& chassis)
      : terminals(terminals), defaultDevice(defaultDevice), chassis(chassis) {}
  void addSegmentPrefix(tCIWString& terminal, u32 segment, tStatus2& status) const;  // where each segment has one and none is named
  bool isCrossSegmentSignal(const tCIWString& destination, tStatus2& status) const;  // does a task on both segments need it in either?
  tEnds buildCrossSegmentRouteTerminals(const tCIWString& source, const tCIWString& destination, u32 segment, tStatus2& status) const;
  static void insertSegmentPrefix(tCIWString& terminal, u32 segment, tStatus2& status);  // behind the device's name

 private:
  tCIWString getOwnName(const tCIWString& terminal, tStatus2& status) const;

  iTerminalUtilities& terminals;
  const tGUID &defaultDevice, &chassis;
};
}
