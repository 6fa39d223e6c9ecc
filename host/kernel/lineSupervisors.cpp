#include "lineSupervisors.h"

#include <algorithm>
#include "kvjwr/digitalSettings.h"
#include "watchdogSupervisors.h"

namespace nHostTest {
namespace {
const tKernelSupervisor* findSupervisor(const tSimulatedHost& host, u64 primitiveID) {
  const auto found = std::ranges::find(host.supervisors, primitiveID, &tKernelSupervisor::getID);
  return found == host.supervisors.end() ? nullptr : *found;
}

// A digital primitive is a port, a reader of one, or several readers whose bytes stand one behind the other. For each port:
// work(port's identifier, mask of the lines that take part, bytes). With the host locked.
template <class tWork>
void visitPorts(const tSimulatedHost& host, u64 primitiveID, std::span<u8> bytes, const tWork& work, u32 mask = kAllOnes) {
  const tKernelSupervisor* supervisor = findSupervisor(host, primitiveID);
  if (!supervisor) return;
  if (const auto* port = supervisor->getSettings<nKVJWR110::tImmedDigSettings>()) {
    work(port->identifier, mask & port->lineMask, bytes.first(std::min(bytes.size(), sizeof mask)));
  } else if (const auto* reader = supervisor->getSettings<nKVJWR100::tImmedDigStreamSettings>()) {
    visitPorts(host, reader->immediatePrimitiveID, bytes, work, reader->lineMask);
  } else if (const auto* combined = supervisor->getSettings<nKVJWR100::tSplittingCombiningSettings>()) {
    for (const auto& stream : combined->streams) {
      const std::size_t size = std::min<std::size_t>(stream.byteCount, bytes.size());
      visitPorts(host, stream.primitiveID, bytes.first(size), work);
      bytes = bytes.subspan(size);
    }
  }
}

void readLines(tSimulatedHost& host, u64 primitiveID, std::span<u8> bytes) {
  visitPorts(host, primitiveID, bytes, [&](const auto& port, u32 mask, std::span<u8> own) {
    const u32 states = host.chassis[port.device.value].lines[port.index.value] & mask;
    std::memcpy(own.data(), &states, own.size());
  });
}
}

u64 tDigitalStreamSupervisor::read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2& status) {
  checkTask(status);
  const std::lock_guard lock(host->mutex);
  const auto* settings = getSettings<nKVJWR100::tDigStreamSettings>();
  if (status.isFatal() || !settings) return 0;
  std::memset(frames, 0, frameSize * frameCount);
  for (u64 i = 0; i < frameCount; ++i) readLines(*host, settings->readerPrimitiveID, {static_cast<u8*>(frames) + i * frameSize, frameSize});
  return frameCount;
}

void tDigitalStreamSupervisor::write(u32 frameCount, u32, const tVector<u16>& codes, u32, tStatus2& status) {
  checkTask(status);
  const std::lock_guard lock(host->mutex);
  const auto* settings = getSettings<nKVJWR100::tDigStreamSettings>();
  if (!settings || u64{frameCount} * settings->width > codes.size() * sizeof(u16)) status.setCode(kStatusUnexpected, kComponent);
  if (status.isFatal()) return;
  u8* frames = reinterpret_cast<u8*>(const_cast<u16*>(codes.data()));  // writing lines leaves them as they are
  tWatchdogSupervisor* keeper = findKeeper(*host, *this);
  const auto writePort = [&](const auto& port, u32 mask, std::span<const u8> bytes) {
    u32 states = 0;
    std::memcpy(&states, bytes.data(), bytes.size());
    if (keeper) return keeper->keepLines(port.index.value, mask, states, status);
    u32& lines = host->chassis[port.device.value].lines[port.index.value];
    lines = (lines & ~mask) | (states & mask);
  };
  for (u64 i = 0; i < frameCount; ++i) visitPorts(*host, settings->readerPrimitiveID, {frames + i * settings->width, settings->width}, writePort);
}

void tChangeDetectionSupervisor::answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) {
  if (code == nKVWAJ100::kControlStart) samples.clear();
  tKernelSupervisor::answer(code, request, reply, status);
}

void tChangeDetectionSupervisor::noteChange(i32 port, u32 linesBefore, u32 lines) {
  const u32 firstSlotPort = getMarked("hasSegments") ? 4 : 2;  // each segment has two ports of its own
  const auto isWatched = [&](u64 laneID) {
    const tKernelSupervisor* lane = findSupervisor(*host, laneID);
    if (!lane || !lane->isRunning() || lane->getIndex() + firstSlotPort != static_cast<u32>(port)) return false;
    return (lines & ~linesBefore & lane->getMarked("rising")) != 0 || (linesBefore & ~lines & lane->getMarked("falling")) != 0;
  };
  if (!isRunning() || std::ranges::none_of(getAllMarked("lanes"), isWatched)) return;
  const std::size_t start = samples.size();
  samples.resize(start + getMarked("width"));
  readLines(*host, getMarked("reader"), {samples.data() + start, samples.size() - start});
}

u64 tChangeDetectionSupervisor::read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2& status) {
  checkTask(status);
  const std::lock_guard lock(host->mutex);
  if (status.isFatal() || frameSize == 0) return 0;
  frameCount = std::min<u64>(frameCount, samples.size() / frameSize);
  const auto end = samples.begin() + static_cast<std::ptrdiff_t>(frameCount * frameSize);
  std::copy(samples.begin(), end, static_cast<u8*>(frames));
  samples.erase(samples.begin(), end);
  return frameCount;
}
}
