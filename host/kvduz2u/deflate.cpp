/*
 * Packs bytes into a zlib stream and unpacks such streams. inflate checks the header, lets one
 * function per block type append to the same output, and at the end compares size and checksum.
 * The block functions share a bit reader, which counts on behind its end so that they can notice a
 * truncated stream. deflate writes a single block with the fixed codes, taking repetitions from a
 * match finder that has to be told of each place passed.
 */
#include "deflate.h"
#include <algorithm>
#include <iterator>

namespace nKVDUZ230 {
namespace {
constexpr u32 kEndOfBlock = 256;
constexpr u32 kNoSymbol = 0xFFFF;
constexpr u32 kShortestMatch = 3;
constexpr u32 kLongestMatch = 258;
constexpr u32 kLongestDistance = 32768;
enum tBlockType : u32 { kStored, kFixed, kDynamic };

struct tRange {  // a symbol for several lengths or distances: the first, and how many bits tell which
  u16 first;
  u8 extraBits;
};
// clang-format off
constexpr tRange kLengths[] = {  // symbols from 257
    {3, 0}, {4, 0}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {9, 0}, {10, 0}, {11, 1}, {13, 1}, {15, 1}, {17, 1}, {19, 2}, {23, 2}, {27, 2}, {31, 2},
    {35, 3}, {43, 3}, {51, 3}, {59, 3}, {67, 4}, {83, 4}, {99, 4}, {115, 4}, {131, 5}, {163, 5}, {195, 5}, {227, 5}, {258, 0}};
constexpr tRange kDistances[] = {
    {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 1}, {7, 1}, {9, 2}, {13, 2}, {17, 3}, {25, 3}, {33, 4}, {49, 4}, {65, 5}, {97, 5}, {129, 6}, {193, 6},
    {257, 7}, {385, 7}, {513, 8}, {769, 8}, {1025, 9}, {1537, 9}, {2049, 10}, {3073, 10}, {4097, 11}, {6145, 11}, {8193, 12}, {12289, 12},
    {16385, 13}, {24577, 13}};
// clang-format on

constexpr u32 fixedLength(u32 symbol) { return symbol < 144 ? 8 : symbol < 256 ? 9 : symbol < 280 ? 7 : 8; }

// The remainder at each step keeps both sums below 65521, so they fit into 16 bits each. The
// single byte 0x61 gives a = 98 and b = 98, thus 0x00620062.
u32 computeChecksum(const tVector<u8>& bytes) {
  u32 a = 1, b = 0;
  for (const u8 byte : bytes) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  return b << 16 | a;
}

// Bits from the lowest of each byte on, as the format has them.
class tBitReader {
 public:
  tBitReader(const u8* bytes, std::size_t size) : bytes(bytes), bitCount(8 * size) {}
  u32 take(u32 count) {  // zeros behind the end
    u32 value = 0;
    // position moves on even where there are no bits left; hasRunOut relies on that. Having read
    // exactly the last bit isn't running out.
    for (u32 i = 0; i < count; ++i, ++position)
      if (position < bitCount) value |= (bytes[position / 8] >> position % 8 & 1u) << i;
    return value;
  }
  // A position on a byte boundary stays: 8 remains 8, while 9 becomes 16.
  void skipToByte() { position = (position + 7) / 8 * 8; }
  bool hasRunOut() const { return position > bitCount; }

 private:
  const u8* bytes;
  std::size_t bitCount;
  std::size_t position = 0;
};

class tHuffmanCode {  // canonical: the lengths of the symbols' codes tell all
 public:
  // Takes up to 288 symbols with lengths up to 15. symbols gets sorted by code length, then by
  // symbol: the lengths 2, 1, 3, 3 give the order 1, 0, 2, 3 for the codes 0, 10, 110, 111.
  tHuffmanCode(const u8* lengths, u32 count) {
    for (u32 i = 0; i < count; ++i) ++counts[lengths[i]];
    // Length 0 means that a symbol has no code; counted, such symbols would match in take before a
    // bit is read.
    counts[0] = 0;
    u16 places[16] = {};
    for (u32 length = 1; length < 15; ++length) places[length + 1] = static_cast<u16>(places[length] + counts[length]);
    for (u32 i = 0; i < count; ++i)
      if (lengths[i] != 0) symbols[places[lengths[i]]++] = static_cast<u16>(i);
  }
  // first is the lowest code of the current length and place its index in symbols. With the
  // lengths 2, 1, 3, 3, the bits 110 pass length 1 (code 1, first 0) and length 2 (code 3, first
  // 2); at length 3 code and first are both 6, which gives symbols[2] = 2.
  u32 take(tBitReader& reader) const {
    u32 code = 0, first = 0, place = 0;
    for (const u32 count : counts) {
      if (code - first < count) return symbols[place + code - first];
      place += count;
      first = (first + count) << 1;
      code = code << 1 | reader.take(1);
    }
    // Larger than any symbol the callers accept, so their range checks refuse it too.
    return kNoSymbol;
  }

 private:
  u16 counts[16] = {};  // of symbols with codes of this length
  u16 symbols[288] = {};
};

// Copies symbols and repetitions until the block ends.
bool inflateSymbols(tBitReader& reader, const tHuffmanCode& literals, const tHuffmanCode& distances, std::size_t limit, tVector<u8>& inflated) {
  // At exactly limit bytes the loop must go on, since the end-of-block symbol is still to come. A
  // last repetition can exceed limit by up to 258 bytes before the loop stops.
  while (inflated.size() <= limit && !reader.hasRunOut()) {
    const u32 symbol = literals.take(reader);
    if (symbol == kEndOfBlock) return true;
    if (symbol < kEndOfBlock) {
      inflated.push_back(static_cast<u8>(symbol));
      continue;
    }
    if (symbol - 257 >= std::size(kLengths)) return false;
    const tRange& lengths = kLengths[symbol - 257];
    const u32 length = lengths.first + reader.take(lengths.extraBits);
    const u32 distanceSymbol = distances.take(reader);
    if (distanceSymbol >= std::size(kDistances)) return false;
    const std::size_t distance = kDistances[distanceSymbol].first + reader.take(kDistances[distanceSymbol].extraBits);
    // A repetition may reach back into earlier blocks, as inflated holds the output of all of
    // them, but not before the first byte.
    if (distance > inflated.size()) return false;
    // Copied byte by byte because a repetition may overlap its own output: after "ab", distance 2
    // and length 5 append "ababa".
    for (u32 i = 0; i < length; ++i) inflated.push_back(inflated[inflated.size() - distance]);
  }
  return false;
}

bool inflateStored(tBitReader& reader, std::size_t limit, tVector<u8>& inflated) {
  reader.skipToByte();
  const u32 length = reader.take(16);
  // The length is followed by its complement: 5 goes with 0xFFFA.
  if ((length ^ reader.take(16)) != 0xFFFF) return false;
  for (u32 i = 0; i < length && inflated.size() <= limit && !reader.hasRunOut(); ++i) inflated.push_back(static_cast<u8>(reader.take(8)));
  return !reader.hasRunOut();
}

bool inflateFixed(tBitReader& reader, std::size_t limit, tVector<u8>& inflated) {
  // The symbols 286 and 287 take part in the fixed code, which shapes the other codes, but
  // inflateSymbols refuses them.
  u8 lengths[288 + std::size(kDistances)];
  for (u32 i = 0; i < 288; ++i) lengths[i] = static_cast<u8>(fixedLength(i));
  std::fill(lengths + 288, std::end(lengths), u8{5});
  return inflateSymbols(reader, {lengths, 288}, {lengths + 288, std::size(kDistances)}, limit, inflated);
}

bool inflateDynamic(tBitReader& reader, std::size_t limit, tVector<u8>& inflated) {
  const u32 literalCount = 257 + reader.take(5);
  const u32 distanceCount = 1 + reader.take(5);
  const u32 orderCount = 4 + reader.take(4);
  // Five bits can give up to 288 literals and 32 distances, more than lengths has room for.
  if (literalCount > 286 || distanceCount > std::size(kDistances)) return false;
  u8 lengths[286 + std::size(kDistances)] = {};
  constexpr u8 kOrder[] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
  // lengths serves twice: first for the code that the real lengths are written in. lengthCode
  // takes over what it needs, and the loop below overwrites all 19 entries, as it fills at least
  // 258.
  for (u32 i = 0; i < orderCount; ++i) lengths[kOrder[i]] = static_cast<u8>(reader.take(3));
  const tHuffmanCode lengthCode(lengths, std::size(kOrder));

  // Literal and distance lengths form one sequence, so a repetition may run from the first into
  // the second.
  for (u32 i = 0; i < literalCount + distanceCount;) {
    u32 symbol = lengthCode.take(reader);
    u32 repeat = 1;
    if (symbol == 16) {
      if (i == 0) return false;
      symbol = lengths[i - 1];
      repeat = 3 + reader.take(2);
    } else if (symbol == 17 || symbol == 18) {
      repeat = symbol == 17 ? 3 + reader.take(3) : 11 + reader.take(7);
      symbol = 0;
    }
    // Keeps repetitions within the announced counts, and refuses kNoSymbol, which is above 15.
    if (symbol > 15 || repeat > literalCount + distanceCount - i || reader.hasRunOut()) return false;
    while (repeat-- > 0) lengths[i++] = static_cast<u8>(symbol);
  }
  return inflateSymbols(reader, {lengths, literalCount}, {lengths + literalCount, distanceCount}, limit, inflated);
}

// The counterpart of tBitReader.
class tBitWriter {
 public:
  explicit tBitWriter(tVector<u8>& bytes) : bytes(bytes) {}
  void put(u32 value, u32 count) {
    for (u32 i = 0; i < count; ++i, ++bitCount) {
      if (bitCount % 8 == 0) bytes.push_back(0);
      if (!bytes.empty()) bytes.back() |= static_cast<u8>((value >> i & 1) << bitCount % 8);  // empty: no memory
    }
  }
  void putCode(u32 code, u32 count) {  // the highest bit first
    while (count-- > 0) put(code >> count & 1, 1);
  }
  void putSymbol(u32 symbol) {  // of a fixed block
    // Each constant is the first code of its group minus its first symbol. The unsigned wrap
    // cancels out: symbol 256 gives code 0 in 7 bits, 65 gives 0x71 in 8, and 144 gives 0x190 in
    // 9.
    const u32 firstCode = symbol < 144 ? 0x30 : symbol < 256 ? 0x190 - 144 : symbol < 280 ? 0u - 256 : 0xC0 - 280;
    putCode(firstCode + symbol, fixedLength(symbol));
  }

 private:
  tVector<u8>& bytes;
  std::size_t bitCount = 0;
};

template <std::size_t n>
u32 findRange(const tRange (&ranges)[n], u32 value) {
  // Takes the last range that starts at or below value, which must not be less than the first
  // start. Length 14 gives index 9 (from 13, one extra bit), 258 the last one, without extra bits.
  return static_cast<u32>(std::upper_bound(ranges, ranges + n, value, [](u32 wanted, const tRange& one) { return wanted < one.first; }) - ranges - 1);
}

struct tMatch {
  u32 length = 0;
  u32 distance = 0;
};
class tMatchFinder {  // looks at the latest places where the next three bytes stood
 public:
  explicit tMatchFinder(const tVector<u8>& bytes) : bytes(bytes), latest(1 << 15, kNone), previous(bytes.size(), kNone) {}
  tMatch find(std::size_t place) const {
    tMatch best;
    if (place + kShortestMatch > bytes.size()) return best;
    const auto longest = static_cast<u32>(std::min<std::size_t>(kLongestMatch, bytes.size() - place));
    std::size_t other = latest[keyOf(place)];
    // The chain runs from the newest place to older ones, so the first that is too far away ends
    // it. 64 tries bound the time on repetitive data. Of equally long matches the nearest stays,
    // as only a longer one replaces it.
    for (u32 tries = 0; tries < 64 && other != kNone && place - other <= kLongestDistance; ++tries, other = previous[other]) {
      u32 length = 0;
      while (length < longest && bytes[other + length] == bytes[place + length]) ++length;
      if (length > best.length) best = {length, static_cast<u32>(place - other)};
    }
    return best;
  }
  // To be called for each place in ascending order and after find there; otherwise find would meet
  // the place itself at distance 0.
  void pass(std::size_t place) {
    if (place + kShortestMatch <= bytes.size()) previous[place] = std::exchange(latest[keyOf(place)], place);
  }

 private:
  static constexpr std::size_t kNone = ~std::size_t{0};
  // Different triples can share a key, so find compares the bytes themselves and may return a
  // match shorter than three.
  u32 keyOf(std::size_t place) const { return (bytes[place] << 10 ^ bytes[place + 1] << 5 ^ bytes[place + 2]) & 0x7FFF; }
  const tVector<u8>& bytes;
  std::vector<std::size_t> latest, previous;
};
}

// inflated must come in empty, since its whole content counts for distances, size and checksum.
// After false it may hold a part of the data.
bool inflate(const u8* stream, std::size_t streamSize, std::size_t inflatedSize, tVector<u8>& inflated) {
  // Method 8, no preset dictionary, and a multiple of 31 as a big-endian number: deflate's own
  // 0x78DA is 30938 = 31 * 998.
  const bool hasHeader = streamSize > 2 && (stream[0] & 0x0F) == 8 && (stream[1] & 0x20) == 0 && (stream[0] << 8 | stream[1]) % 31 == 0;
  if (!hasHeader) return false;
  tBitReader reader(stream + 2, streamSize - 2);
  for (bool isLast = false; !isLast;) {
    isLast = reader.take(1);
    const u32 type = reader.take(2);
    const auto step = type == kStored ? inflateStored : type == kFixed ? inflateFixed : type == kDynamic ? inflateDynamic : nullptr;
    if (!step || !step(reader, inflatedSize, inflated)) return false;
  }
  reader.skipToByte();
  u32 checksum = 0;
  for (int i = 0; i < 4; ++i) checksum = checksum << 8 | reader.take(8);
  return !reader.hasRunOut() && inflated.size() == inflatedSize && computeChecksum(inflated) == checksum;
}

// bytes and stream must be different vectors, since stream is overwritten before bytes is read.
void deflate(const tVector<u8>& bytes, tVector<u8>& stream) {
  stream = {0x78, 0xDA};
  tBitWriter writer(stream);
  writer.put(1, 1);
  writer.put(kFixed, 2);
  tMatchFinder finder(bytes);
  for (std::size_t place = 0; place < bytes.size();) {
    const tMatch match = finder.find(place);
    const bool isWorthIt = match.length >= kShortestMatch;
    if (isWorthIt) {
      const u32 length = findRange(kLengths, match.length), distance = findRange(kDistances, match.distance);
      writer.putSymbol(257 + length);
      writer.put(match.length - kLengths[length].first, kLengths[length].extraBits);
      // The distance code goes out highest bit first like the other codes, but its extra bits
      // lowest first.
      writer.putCode(distance, 5);
      writer.put(match.distance - kDistances[distance].first, kDistances[distance].extraBits);
    } else {
      writer.putSymbol(bytes[place]);
    }
    // The places inside a match are passed too, so that later matches can start there.
    for (const std::size_t end = place + (isWorthIt ? match.length : 1); place < end; ++place) finder.pass(place);
  }
  writer.putSymbol(kEndOfBlock);
  const u32 checksum = computeChecksum(bytes);
  // The writer has filled up its last byte with zeros, so the checksum starts on a byte boundary,
  // highest byte first.
  for (int shift = 24; shift >= 0; shift -= 8) stream.push_back(static_cast<u8>(checksum >> shift));
}
}
