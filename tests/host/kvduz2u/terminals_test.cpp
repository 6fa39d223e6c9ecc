/*
 * Covers terminal names, line keys, listing the terminals of a device, and the compressed form of
 * the terminal table. The first group goes through iTerminalUtilities over a configured device,
 * whose banks can be named like devices of their own. Listing finds a topography class by the name
 * stored for the device's class and borrows its table between acquire and release. The last tests
 * build, compress and read such a table, then feed the decompressor data that is cut short or
 * altered.
 */
#include <gmock/gmock.h>
#include "kvduz/iTerminalUtilities.h"
#include "kvduz/topography.h"
#include "kvzodcf/hostTest.h"

using namespace nKVDUZ210;
using namespace nKVDUZ220;
using namespace nKVDUZ230;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using testing::ElementsAre;

namespace {
struct tTerminalTest : testing::Test {
  // The utilities go first, while the configuration they were created over still exists.
  ~tTerminalTest() override {
    tTerminalUtilitiesFactory::destroyTerminalUtilities(terminals, status);
    nHostTest::clearConfiguration();
  }
  // Returns the code and clears it, so that one expected error doesn't reach the next check.
  i32 takeCode() {
    const i32 code = status;
    status.clear();
    return code;
  }
  tStatus2 status;
  const nHostTest::tConfiguredDevice dev = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
  iTerminalUtilities* terminals = tTerminalUtilitiesFactory::createTerminalUtilities(status);
};

// A topography with two terminals that shows its table only while it is acquired. A caller that
// forgets to acquire gets null.
class tTopography : public iReferenceCountingTopography {
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tTopography>(status); }
  void writeExternal(nKVVUX100::iObjectWriter&, i32&) const override {}
  void readExternal(nKVVUX100::iObjectReader&, i32&) override {}
  const tTopographyInformation* getTopographyInformation() override { return references > 0 ? &information : nullptr; }
  void acquireTopography(i32&) override { ++references; }
  void releaseTopography(i32&) override { --references; }
  // Static because the library makes its own instance from the registered class, which the test
  // can't reach. Zero after a listing means that acquire and release were balanced.
  static inline int references = 0;

 private:
  tTopographyInformation information{{{"PFI0", 1}, {"te0/StartTrigger", 2}}};
};

constexpr u32 kVersion = 0x1004012;
}
KV_REGISTER_CLASS(tTopography);

TEST_F(tTerminalTest, QualifiesAndResolvesNames) {
  const struct {
    const char16_t *name, *full;
    // A name that begins with a slash must contain a device: "/PFI0" has none, and Dev2 isn't
    // configured. Names already complete keep their spelling, and "?" passes unchanged.
    i32 code = 0;
  } cases[] = {{u"PFI0", u"/Dev1/PFI0"},
               {u"?/SampleClock", u"/Dev1/?/SampleClock"},
               {u"/dev1Bank1/Convert", u"/dev1Bank1/Convert"},
               {u"", u""},
               {u"/PFI0", u"old", -200040},
               {u"/Dev2/PFI0", u"old", -200220}};
  for (const auto& one : cases) {
    // The preset text shows that a failing call leaves the result as it was.
    tCIWString full = u"old";
    terminals->expandTerminalName(one.name, dev.device, full, status);
    EXPECT_TRUE(tWString(full) == one.full) << toNarrow(full).c_str();
    EXPECT_EQ(takeCode(), one.code);
  }
  tGUID owner;
  tNString localName;
  // The first part names bank 0 in a different case, so the owner is the bank and the rest becomes
  // the local name.
  terminals->resolveTerminal(u"/dev1bank1/ai/SampleClock", dev.device, owner, localName, status);
  EXPECT_EQ(owner, dev.banks[0]);
  EXPECT_EQ(localName, "ai/SampleClock");
  terminals->resolveTerminal(u"PFI3", dev.device, owner, localName, status);
  EXPECT_EQ(owner, dev.device);
  EXPECT_TRUE(terminals->isSameTerminal(u"pfi3", u"/DEV1/PFI3", dev.device, status));
  EXPECT_FALSE(terminals->isSameTerminal(u"", u"PFI3", dev.device, status));
  EXPECT_EQ(takeCode(), 0);
  // Unlike resolveTerminal, this takes no default device, so the bare PFI3 that was accepted above
  // is an error.
  terminals->resolveQualifiedTerminal(u"PFI3", owner, localName, status);
  EXPECT_EQ(takeCode(), -200040);
}

TEST_F(tTerminalTest, NumbersLines) {
  EXPECT_EQ(terminals->getLineKey(dev.device, "pfi12", status), 12u);
  EXPECT_TRUE(terminals->belongsToTerminalSet(dev.device, 12, "Q706PFI", status));
  // Names other than numbered lines get keys from 0x10000 up, which keeps them apart from line
  // numbers such as 12.
  const u32 clock = terminals->getLineKey(dev.device, "ai/SampleClock", status);
  EXPECT_GE(clock, 0x10000u);
  EXPECT_FALSE(terminals->belongsToTerminalSet(dev.device, clock, "Q706PFI", status));
  // None of these counts as a line: a missing number, a trailing letter, and 70000, which would
  // reach into the range above 0xFFFF. Their keys are greater because they are handed out later
  // than that of the clock.
  for (const char* name : {"PFI", "PFI1x", "PFI70000"}) EXPECT_GT(terminals->getLineKey(dev.device, name, status), clock);
  // A key belongs to a name on one device, so the same name on a bank has another. Upper and lower
  // case share one key.
  EXPECT_NE(terminals->getLineKey(dev.banks[0], "ai/SampleClock", status), clock);
  EXPECT_EQ(terminals->getLineKey(dev.device, "AI/SampleClock", status), clock);
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tTerminalTest, ListsTheTerminalsOfADevice) {
  // The device's class holds the name of its topography class, here the one registered above.
  nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7941), nKVZODCF100::kClassTopography, tWString(u"tTopography"));
  tVector<tNString> names;
  QueryTerminals2("", u"Dev1", dev.device, 0, 2, 2, names, status);
  EXPECT_THAT(names, ElementsAre("/Dev1/PFI0", "/Dev1/te0/StartTrigger"));
  EXPECT_EQ(tTopography::references, 0);
  EXPECT_EQ(takeCode(), 0);
  // Once the class names no topography, the listing fails with kStatusNotFound; an unknown device
  // has a code of its own.
  nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7941), nKVZODCF100::kClassTopography, tWString());
  QueryTerminals2("", u"Dev1", dev.device, 0, 2, 2, names, status);
  EXPECT_EQ(takeCode(), kStatusNotFound);
  QueryTerminals2("", u"Dev9", tGUID::createNew(0), 0, 2, 2, names, status);
  EXPECT_EQ(takeCode(), -200220);
}

TEST(tDecompressor, ReadsWhatTheToolMade) {
  i32 status = 0;
  tVector<tTerminalName> names;
  // Two names share each ID: i = 0 and 1 give 1, i = 2 and 3 give 2, up to 1500 without a gap. The
  // names repeat enough to be compressed below a quarter.
  for (u32 i = 0; i < 3000; ++i) names.push_back({formatText("te%u/Terminal%u", i % 2, i * i), 1 + i / 2});
  const tVector<u8> inflated = buildTopography(names, status);
  const tVector<u8> compressed = compressTopography(inflated, status);
  EXPECT_LT(compressed.size(), inflated.size() / 4);
  void* buffer = nullptr;
  const auto inflatedSize = static_cast<u32>(inflated.size()), compressedSize = static_cast<u32>(compressed.size());
  const tTopographyInformation* topography =
      tDecompressor::decompressTopography(kVersion, inflatedSize, compressed.data(), compressedSize, nullptr, 0, nullptr, buffer, status);
  ASSERT_EQ(status, 0);
  ASSERT_EQ(topography->names.size(), names.size());
  EXPECT_EQ(topography->names[0].name, "te0/Terminal0");
  EXPECT_EQ(topography->names[0].terminalID, 1u);
  // Takes both pointers by reference and sets them to null, so they can't be used after the memory
  // is given back.
  tDecompressor::cleanupTopographyDecompression(topography, buffer, status);
  EXPECT_EQ(topography, nullptr);
  EXPECT_EQ(buffer, nullptr);

  {
    const nHostTest::tFailAllocations failing;
    compressTopography(inflated, status);
    // The exchange also resets the status, so the code of the next call isn't mixed up with this
    // one.
    EXPECT_EQ(std::exchange(status, 0), kStatusNoMemory);
  }
  // ID 1 remains in use by names[1], but 4000 is far beyond 1500, and buildTopography demands
  // consecutive IDs.
  names[0].terminalID = 4000;  // leaves a gap
  buildTopography(names, status);
  EXPECT_EQ(status, kStatusUnexpected);
}

TEST(tDecompressor, RefusesDamagedData) {
  constexpr u32 kInflatedSize = 444;
  // Ten terminals, PFI0 to PFI9, in a block with codes of its own.
  tVector<u8> stream{0x78, 0xda, 0x7d, 0xcd, 0x49, 0x0a, 0x80, 0x30, 0x10, 0x44, 0xd1, 0x0c, 0x9d, 0xd1, 0xcb, 0x38, 0x0f, 0x17, 0x10,
                     0xdc, 0x79, 0xff, 0xcb, 0x68, 0x44, 0xa5, 0x36, 0xa1, 0x0a, 0x1a, 0x7e, 0x78, 0x8b, 0x68, 0xf5, 0x2e, 0x97, 0x93,
                     0x72, 0xe7, 0x7e, 0xb4, 0x1a, 0xdd, 0x19, 0x74, 0x6f, 0xd1, 0x83, 0xa0, 0x47, 0x87, 0x9e, 0x3c, 0x7a, 0x0e, 0xe8,
                     0x25, 0xa2, 0xd7, 0x84, 0xde, 0x9e, 0x7f, 0x1b, 0x55, 0xdf, 0xf5, 0xed, 0x7f, 0x6b, 0x62, 0x86, 0x98, 0x25, 0x26,
                     0xc4, 0x1c, 0x31, 0x4f, 0x2c, 0x10, 0x8b, 0xc4, 0x12, 0xb1, 0x5c, 0xb1, 0x1b, 0xe3, 0x80, 0x63, 0x18};
  // Returns the number of names, or 0 if the data was refused. It also checks that a null table
  // and kStatusUnexpected come together, and runs the cleanup after a refusal too.
  const auto read = [&](u32 inflatedSize, std::size_t size) {
    i32 status = 0;
    void* buffer = nullptr;
    const tVector<u8> exact(stream.begin(), stream.begin() + static_cast<std::ptrdiff_t>(size));  // the sanitizer sees its end
    const auto* topography =
        tDecompressor::decompressTopography(kVersion, inflatedSize, exact.data(), static_cast<u32>(size), nullptr, 0, nullptr, buffer, status);
    EXPECT_EQ(topography == nullptr, status == kStatusUnexpected);
    const std::size_t count = topography ? topography->names.size() : 0;
    tDecompressor::cleanupTopographyDecompression(topography, buffer, status);
    return count;
  };
  EXPECT_EQ(read(kInflatedSize, stream.size()), 10u);
  // The inflated size has to match exactly: one byte less is refused although the stream is whole.
  EXPECT_EQ(read(kInflatedSize - 1, stream.size()), 0u);
  for (std::size_t size = 0; size < stream.size(); ++size) EXPECT_EQ(read(kInflatedSize, size), 0u);
  std::size_t refusals = 0;
  for (u8& byte : stream) {
    for (const u8 bit : {0x01, 0x10, 0x80}) {
      // Flips one bit, reads, and flips it back, so that a single bit is wrong at a time.
      byte ^= bit;
      refusals += read(kInflatedSize, stream.size()) == 0;
      byte ^= bit;
    }
  }
  // Three flips a byte are tried, and fewer than eight of them may go unnoticed.
  EXPECT_GT(refusals, 3 * stream.size() - 8);                                                           // a few bits change nothing
  stream = {0x78, 0x01, 0x01, 0x04, 0x00, 0xfb, 0xff, 0x00, 0x00, 0x00, 0x00, 0x00, 0x04, 0x00, 0x01};  // stored, but no table
  EXPECT_EQ(read(4, stream.size()), 0u);
}
