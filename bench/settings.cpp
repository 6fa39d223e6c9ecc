// packages: libcereal-dev
#include "analogInputSettings.h"
#include "comparison.h"
#include "kvvux/typedStreams.h"
#include "settingsForm.h"

#include <cereal/archives/binary.hpp>
#include <cereal/types/array.hpp>
#include <cstring>
#include <sstream>

using namespace nKVOVR100;

namespace cereal {  // the same members for the peer
// Serves both directions: the archive type decides whether archive(member...) writes or reads. The
// constraint leaves types without fields to the overloads below.
template <class tArchive, tHasFields T>
void serialize(tArchive& archive, T& record) {
  T::fields(record)([&](auto&... member) { archive(member...); });
}
template <class tArchive, class T>
void save(tArchive& archive, const tVector<T>& list) {
  // The count goes first, because load must know it before it can make room for the elements.
  archive(make_size_tag(static_cast<size_type>(list.size())));
  for (const T& element : list) archive(element);
}
template <class tArchive, class T>
void load(tArchive& archive, tVector<T>& list) {
  size_type size = 0;
  archive(make_size_tag(size));
  // The elements have to exist before they are read into.
  list.resize(size);
  for (T& element : list) archive(element);
}
template <class tArchive>
void save(tArchive& archive, const tNString& text) {
  // The characters go out as one block, unlike the elements of a list, which go one by one.
  archive(make_size_tag(static_cast<size_type>(text.size())), binary_data(text.data(), text.size()));
}
template <class tArchive>
void load(tArchive& archive, tNString& text) {
  size_type size = 0;
  archive(make_size_tag(size));
  // Must come before data() is taken, since resizing may move the text.
  text.resize(size);
  archive(binary_data(text.data(), size));
}
template <class tArchive>
void serialize(tArchive& archive, tGUID& guid) {
  archive(binary_data(&guid, sizeof guid));
}
template <class tArchive>
void serialize(tArchive& archive, tGeneralIdentifier& identifier) {
  archive(identifier.device.value, identifier.kind.value, identifier.index.value);
}
}

namespace {
// Writer and reader over one buffer: putBytes appends at end, takeBytes reads on from position,
// which doesn't pass end. Values carry no type or name, so they must be read in the order and with
// the types in which they were written. After an error both do nothing, and the status keeps the
// failure.
class tBytes : public iObjectWriter, public nKVVUX100::tValueReader<tBytes> {  // values as they lie in memory
 public:
  void writeString(const tNString& value, i32& status) override { putText(value, status); }
  void writeWideString(const tWString& value, i32& status) override { putText(value, status); }
  void writeU8(u8 value, i32& status) override { put(value, status); }
  void writeI8(i8 value, i32& status) override { put(value, status); }
  void writeU16(u16 value, i32& status) override { put(value, status); }
  void writeI16(i16 value, i32& status) override { put(value, status); }
  void writeU32(u32 value, i32& status) override { put(value, status); }
  void writeI32(i32 value, i32& status) override { put(value, status); }
  void writeU64(u64 value, i32& status) override { put(value, status); }
  void writeI64(i64 value, i32& status) override { put(value, status); }
  void writeF32(f32 value, i32& status) override { put(value, status); }
  void writeF64(f64 value, i32& status) override { put(value, status); }
  template <class T>
  T take(i32& status) {
    if constexpr (!std::is_arithmetic_v<T>) {
      // The counterpart of putText: first the length, then the characters. If the length can't be
      // read, take<u32> returns 0 and the text is empty.
      T text(take<u32>(status), 0);
      takeBytes(text.data(), text.size() * sizeof text[0], status);
      return text;
    } else {
      // Zeroed, because takeBytes leaves it untouched on failure.
      T value{};
      takeBytes(&value, sizeof value, status);
      return value;
    }
  }

 private:
  void putBytes(const void* data, std::size_t size, i32& status) {
    if (status < 0) return;
    // Doubling keeps reallocations rare, and adding size makes even an empty buffer large enough.
    // Two writes of 4 bytes grow it from 0 to 4 and then to 12; another 8 bytes find 4 free and
    // grow it to 32.
    if (bytes.size() - end < size) bytes.resize(2 * bytes.size() + size);
    std::memcpy(bytes.data() + end, data, size);
    end += size;
  }
  void takeBytes(void* data, std::size_t size, i32& status) {
    // Checked against end and not bytes.size(), since the buffer is mostly larger than what has
    // been written.
    if (status >= 0 && end - position < size) mergeStatus(status, kStatusUnexpected);
    if (status < 0) return;
    std::memcpy(data, bytes.data() + position, size);
    position += size;
  }
  template <class T>
  void put(T value, i32& status) {
    putBytes(&value, sizeof value, status);
  }
  template <class T>
  void putText(const T& text, i32& status) {
    // The length counts characters, not bytes; take multiplies by the size of a character again.
    put(static_cast<u32>(text.size()), status);
    putBytes(text.data(), text.size() * sizeof text[0], status);
  }
  std::vector<char> bytes;
  std::size_t end = 0, position = 0;
};

const tKorrimAISubsystemSettings& getSubsystem() {
  // Filled once, in the first call, so that later rounds time just the writing and reading.
  static const tKorrimAISubsystemSettings subsystem = [] {
    tKorrimAISubsystemSettings filled;
    filled.subsystem.scan.channels.resize(64);
    return filled;
  }();
  return subsystem;
}

// Both sides write the same settings into a new buffer and read them back into a new object. The
// returned count, 64 if all went well, keeps the work from being dropped.
const tComparison roundTrip(
    "Write and read the settings of 64 analog inputs",
    [] {
      i32 status = 0;
      tBytes bytes;
      getSubsystem().writeExternal(bytes, status);
      tKorrimAISubsystemSettings read;
      read.readExternal(bytes, status);
      return read.subsystem.scan.channels.size();
    },
    [] {
      std::stringstream bytes;
      // The archive is a temporary that ends with this statement, so its output is complete before
      // the reading starts.
      cereal::BinaryOutputArchive{bytes}(getSubsystem());
      tKorrimAISubsystemSettings read;
      cereal::BinaryInputArchive{bytes}(read);
      return read.subsystem.scan.channels.size();
    });
}
