/*
 * Converts line places between slot ports and the chassis's own ports, and gives ports and lines
 * their offsets in the data stream. Slots are grouped in segments; a segment spans two chassis
 * ports, the odd one with its first lines and the even one with the rest. The layout walks the
 * ports with one byte counter, kept in the device node, and starts new segments on word
 * boundaries.
 */
#include "chassisLinePlaces.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
constexpr u32 kWordSize = 4;

struct tPortSizes {
  tPortSizes(const tCDIODeviceCapabilities& device, tStatus2& status)
      : chassis(*device.getIdentity().product->chassis),
        ofOddPort(device.getLane(1).lineCount),
        ofSlot(device.getLane(chassis.firstModulePort).lineCount) {
    // Both are divisors later on, so zero is refused here, and the callers then return the place
    // unchanged.
    if (ofOddPort == 0 || ofSlot == 0) status.setCode(kStatusUnexpected, "kvovru");
  }
  // Must be declared before ofSlot, whose initializer reads it.
  const tChassisRecord& chassis;
  const u32 ofOddPort, ofSlot;  // lines
};

u32 roundUp(u32 value, u32 step) { return (value + step - 1) / step * step; }

// Ports of up to 16 lines take only as much room as their lines in the task need.
bool takesByte(u32 lineCount, u32 lineMask, u32 byte) {
  if (lineCount <= 8) return (lineMask >> kBitsPerByte * byte & 0xFF) != 0;
  if (lineCount <= 16) return (lineMask >> 16 * (byte / 2) & 0xFFFF) != 0;
  return lineCount > 24 || byte < 3;
}

void layOutPort(tSubdeviceNode& port, u32 lineCount, u32& byteCounter) {
  auto line = port.getLines().begin();
  for (u32 byte = 0; byte < std::size(port.streamByteOffsets); ++byte) {
    for (; line != port.getLines().end() && line->first < kBitsPerByte * (byte + 1); ++line)
      line->second->streamBitOffset = byteCounter * kBitsPerByte + line->first % kBitsPerByte;
    if (takesByte(lineCount, port.getLineMask(), byte)) port.streamByteOffsets[byte] = byteCounter++;
  }
}
}

tLinePlace placeOnChassisPort(const tCDIODeviceCapabilities& device, tLinePlace inSlot, tStatus2& status) {
  const tPortSizes sizes(device, status);
  if (status.isFatal()) return inSlot;
  const u32 lane = inSlot.port - sizes.chassis.firstModulePort, perSegment = sizes.chassis.slotsPerSegment;
  const u32 firstInSegment = lane * device.getLane(inSlot.port).lineCount % (sizes.ofSlot * perSegment);
  return {lane / perSegment * 2 + (firstInSegment < sizes.ofOddPort), firstInSegment % sizes.ofOddPort + inSlot.line};
}

tLinePlace placeOnSlotPort(const tCDIODeviceCapabilities& device, tLinePlace onChassis, tStatus2& status) {
  const tPortSizes sizes(device, status);
  if (status.isFatal()) return onChassis;
  const u32 inSegment = (onChassis.port % 2 == 0 ? sizes.ofOddPort : 0) + onChassis.line;
  return {sizes.chassis.firstModulePort + onChassis.port / 2 * sizes.chassis.slotsPerSegment + inSegment / sizes.ofSlot,
          onChassis.line % sizes.ofSlot};
}

void layOutSegments(const tCDIODeviceCapabilities& device, const nKVJWX100::tLineTree& lines, tCDIODeviceNode& node) {
  const tChassisRecord& chassis = *device.getIdentity().product->chassis;
  u32 &counter = node.byteCounter, lastSegment = 0, segmentStart = 0;
  bool wasEvenPort = false;  // a segment that ends with that one fills two words
  counter = 0;
  // A new segment is noticed only by comparing with the port before, so the ports of a segment
  // must come together.
  for (const auto& [number, port] : lines.getSubdevices()) {
    const tPortRecord& record = device.getLane(number);
    if (record.kind == tPortKind::kSlot) {
      const u32 segment = (number - chassis.firstModulePort) / chassis.slotsPerSegment;
      // After 5 bytes the next segment starts at byte 8; the last one isn't padded.
      if (std::exchange(lastSegment, segment) != segment) counter = roundUp(counter, kWordSize);
    } else if (record.kind == tPortKind::kChassis) {
      const u32 segment = number / chassis.segmentCount, step = wasEvenPort ? 2 * kWordSize : kWordSize;
      if (std::exchange(lastSegment, segment) != segment) {
        if ((counter - segmentStart) % step != 0) counter = roundUp(counter, step);
        segmentStart = counter;
      }
      wasEvenPort = number == 2 * segment;
    } else {
      // Ports of other kinds get no offsets and don't move the counter.
      continue;
    }
    layOutPort(*port, record.lineCount, counter);
  }
}
}
