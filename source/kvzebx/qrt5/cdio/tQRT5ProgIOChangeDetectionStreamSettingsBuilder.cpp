/*
 * Builds the readers for unbuffered change detection: one per port number and a combining one that
 * joins their bytes into a sample. setUp allocates and initializes them once; compile then runs
 * two hooks that a derived builder fills in, the stream settings before the change masks. The
 * derived builder calls commitReaders and setTerminal, and addTerminals hands over the terminal
 * prepared there.
 */
#include "tQRT5ProgIOChangeDetectionStreamSettingsBuilder.h"

namespace nKVOVX100 {
void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::setUp(tStatus2& status) {
  const auto& ports = capabilities->getSubdeviceCapsList();
  // Readers are indexed by port number, so the array needs the highest number plus one: a last
  // port numbered 2 gives 3 readers. This relies on the list being ordered by number.
  const u32 count = ports.empty() ? 0 : ports.back().subdeviceNumber + 1;
  if (!tryAllocating(status, [&] { readers = std::make_unique<tReader[]>(count); })) return;
  // Set only after the allocation has succeeded, so the spans over the readers stay empty after a
  // failure.
  readerCount = count;
  flavor = tStreamFlavor(nKVQYEL200::tStreamFlavorFactory::createInputStreamFlavor(status));
  for (tReader& reader : std::span(readers.get(), readerCount)) reader.initialize(task, {}, {nKVJWR100::kImmedDigReaderSupName}, status);
  combiner.initialize(task, {}, {nKVJWR100::kDigCombiningReaderSupName}, status);
}

void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::compile(tStatus2& status) {
  if (status.isFatal()) return;
  compileStreamSettings(status);
  compileChangeDetection(collectChangeMasks(status), status);
}

u32 tQRT5ProgIOChangeDetectionStreamSettingsBuilder::commitReaders(tStatus2& status) {
  // Readers of an earlier commit are withdrawn first, or a port that has since left the task would
  // keep its settings.
  withdrawReaders(status);
  nKVJWR100::tSplittingCombiningSettings& combined = combiner.getSettings();
  combined.streams = {};
  combined.option = nKVJWR100::kReaderOption;
  u32 sampleSize = 0;
  for (const auto& [number, port] : lineTree->getSubdevices()) {
    // The number is checked before it is used as an index. A failure returns 0 bytes, and the
    // combining reader is not committed.
    if (number >= readerCount) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return 0;
    commitReader(readers[number], *port, port->byteCount, status);
    combined.streams.push_back({readers[number].getPrimitiveID(), port->byteCount});
    // The sample is the sum of the port widths: ports of 1 and 4 bytes give 5.
    sampleSize += port->byteCount;
  }
  combined.streams.checkAllocation(status);
  combiner.commit(status, kUpdateFlagSet);
  return sampleSize;
}

void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::withdrawReaders(tStatus2& status) {
  for (tReader& reader : std::span(readers.get(), readerCount)) withdrawAll({&reader}, status);
}

void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::setTerminal(u32 rawDataWidth, u32 primitiveID, tStatus2& status) {
  terminal.setEnvironment(environment, status);
  if (status.isFatal()) return;
  terminal.setRawDataWidth(rawDataWidth);
  terminal.setPrimitiveID(primitiveID);
  terminal.setStreamFlavorPtr(flavor.get());
}

void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) {
  adder.add(&terminal, status);
  // The flag is raised on success and never cleared here, so what the caller already had in it
  // survives.
  if (!status.isFatal()) changed = 1;
}

void tQRT5ProgIOChangeDetectionStreamSettingsBuilder::removeAllSettingsFromRuntime(tStatus2& status) {
  deviceNode->multiChangeDetectionID = kAllOnes;
  deviceNode->isMultiChangeDetectionCommitted = false;
  // The combining reader refers to the port readers by primitive ID, so it goes before them.
  withdrawAll({&combiner}, status);
  withdrawReaders(status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5ProgIOChangeDetectionStreamSettingsBuilder);
