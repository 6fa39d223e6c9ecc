/*
 * Converts a topography's terminal names to and from a compressed block of 32-bit words and text.
 * buildTopography lays out the block and compressTopography deflates it; decompressTopography
 * inflates it again and lets readNames check it before anything is handed out. Both directions
 * share the same rules for IDs, order and node count, so a change to the layout has to be made on
 * both sides. The caller owns the decompressed information until it gives it to
 * cleanupTopographyDecompression.
 */
#include "kvduz/topography.h"
#include <algorithm>
#include <cstring>
#include <memory>
#include "deflate.h"
#include "kvgufu/text.h"

namespace nKVDUZ230 {
using nKVDUZ210::tTerminalName;
using nKVDUZ210::tTopographyInformation;

namespace {
constexpr u32 kVersion = 0x1004012;
constexpr u32 kNodeWords = 7;

class tWordReader {  // 32-bit words and text; zeros behind the end
 public:
  explicit tWordReader(const tVector<u8>& bytes) : bytes(bytes) {}
  // The position moves on even when nothing could be read. Once the end is passed, has stays
  // false, so callers may test for it after several reads.
  u32 take() {
    u32 word = 0;
    if (has(sizeof word)) std::memcpy(&word, bytes.data() + position, sizeof word);
    position += sizeof word;
    return word;
  }
  tNString takeText(u32 length) {
    tNString text;
    if (has(length)) text.assign({reinterpret_cast<const char*>(bytes.data()) + position, length});
    position += length;
    return text;
  }
  bool has(u64 count) const { return position + count <= bytes.size(); }

 private:
  const tVector<u8>& bytes;
  u64 position = 0;
};

// Lowest byte first: 0x1004012 becomes 12 40 00 01.
void putWord(tVector<u8>& bytes, u32 word) {
  for (u32 shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<u8>(word >> shift));
}

bool isBefore(const tTerminalName& a, const tTerminalName& b) { return gufStriCmp(a.name.c_str(), b.name.c_str()) < 0; }

// Duplicates are allowed, since several names may share a terminal: 1, 2, 2, 3 passes, while 1, 3
// fails with a step of 2 and a list starting at 2 fails against the initial 0. An empty list
// passes, so callers test for that themselves.
bool hasAllTerminals(const tVector<tTerminalName>& names) {  // IDs from 1 without gaps
  std::vector<u32> ids;
  for (const tTerminalName& name : names) ids.push_back(name.terminalID);
  std::ranges::sort(ids);
  u32 latest = 0;
  return std::ranges::all_of(ids, [&](u32 id) { return id - std::exchange(latest, id) <= 1 && id > 0; });
}
u32 countNodes(const tVector<tTerminalName>& names) {  // one for ID 0
  u32 largestID = 0;
  for (const tTerminalName& name : names) largestID = std::max(largestID, name.terminalID);
  return largestID + 1;
}

bool readNames(const tVector<u8>& inflated, tVector<tTerminalName>& names) {
  tWordReader reader(inflated);
  const u32 valueCount = reader.take();
  u32 previous = 0;
  // The test for remaining bytes ends the loop early when a damaged count is far larger than the
  // data.
  for (u32 i = 0; i < valueCount && reader.has(4); ++i) {
    const u32 value = reader.take();
    // The values must start at 0 and rise strictly.
    if (i == 0 ? value != 0 : value <= previous) return false;
    previous = value;
  }
  const u32 nameCount = reader.take();
  // An entry takes at least 8 bytes, its length and its ID, even with an empty name.
  for (u32 i = 0; i < nameCount && reader.has(8); ++i) {
    const u32 length = reader.take();
    // Taken in a statement of its own, because the text lies before the ID and both reads move the
    // same position.
    tNString name = reader.takeText(length);
    names.push_back({std::move(name), reader.take()});
  }
  // A loop that stopped early shows up here as too few names. This must come before the next take,
  // as it also proves that the node count is there.
  const bool isWhole = reader.has(4) && names.size() == nameCount && nameCount > 0;
  const u32 nodeCount = reader.take();
  // The product is formed in 64 bits, so a huge node count cannot wrap to a small size. The node
  // words themselves are not looked at.
  return isWhole && hasAllTerminals(names) && std::is_sorted(names.begin(), names.end(), isBefore) && nodeCount == countNodes(names) &&
         reader.has(u64{4} * kNodeWords * nodeCount);
}
}

const tTopographyInformation* tDecompressor::decompressTopography(u32 version, u32 inflatedSize, const u8* compressed, u32 compressedSize, const u32*,
                                                                  u32, const char* const*, void*& buffer, i32& status) {
  tVector<u8> inflated;
  std::unique_ptr<tTopographyInformation> information(newObject<tTopographyInformation>(status));
  if (!information) return nullptr;
  const bool isReadable =
      version == kVersion && inflate(compressed, compressedSize, inflatedSize, inflated) && readNames(inflated, information->names);
  inflated.checkAllocation(status);
  for (const tTerminalName& terminal : information->names) terminal.name.checkAllocation(status);
  information->names.checkAllocation(status);
  if (!isReadable) mergeStatus(status, kStatusUnexpected);
  // The unique_ptr still owns the information here, so a failure frees it.
  if (status < 0) return nullptr;
  // The buffer is the same object as the result, which is why the cleanup deletes one of them and
  // just clears the other.
  buffer = information.get();
  return information.release();
}

void tDecompressor::cleanupTopographyDecompression(const tTopographyInformation*& topography, void*& buffer, i32&) {
  delete topography;
  topography = nullptr;
  buffer = nullptr;
}

// One terminal "PFI0" with ID 1 gives the words 1, 0, 1, then 4, the four characters and 1, then
// the node count 2 and two nodes of seven words: 84 bytes in all. The text is not padded, so later
// words may be unaligned.
tVector<u8> buildTopography(const tVector<tTerminalName>& names, i32& status) {
  tVector<u8> bytes;
  if (names.empty() || !hasAllTerminals(names)) mergeStatus(status, kStatusUnexpected);
  if (status < 0) return bytes;
  tVector<tTerminalName> sorted = names;
  // readNames refuses names that are not in this order.
  std::ranges::sort(sorted, isBefore);
  for (const u32 word : {1u, 0u, static_cast<u32>(sorted.size())}) putWord(bytes, word);
  for (const tTerminalName& terminal : sorted) {
    putWord(bytes, static_cast<u32>(terminal.name.size()));
    bytes.insert(bytes.end(), terminal.name.begin(), terminal.name.end());
    putWord(bytes, terminal.terminalID);
  }
  const u32 nodeCount = countNodes(sorted);
  putWord(bytes, nodeCount);
  for (u32 node = 0; node < nodeCount; ++node)
    for (const u32 word : {0u, 0u, node, 0u, 0u, kAllOnes, kAllOnes}) putWord(bytes, word);
  sorted.checkAllocation(status);
  bytes.checkAllocation(status);
  return bytes;
}

tVector<u8> compressTopography(const tVector<u8>& inflated, i32& status) {
  tVector<u8> stream;
  if (status >= 0) deflate(inflated, stream);
  stream.checkAllocation(status);
  return stream;
}
}
