/*
 * Turns the one `fields` list of a settings class into its stream form, its allocation check and
 * the search for its identifier. `tSettings` hands itself as `S` to the function templates, which
 * descend through nested records down to numbers, strings, lists and objects with a form of their
 * own. Writing and reading visit the same list in the same order, so a member moved or added there
 * changes both at once, and streams written before no longer fit. Errors travel in `status`, which
 * is negative once something has failed.
 */
#pragma once
#include "kvvux/tClass.h"
#include "tSettings.h"
#include <memory>

// How settings are written, read and copied, member by member.
namespace nKVHARLEK_1_0 {
using nKVVUX100::iDataReader, nKVVUX100::iDataWriter;

template <class T>
concept tHasFields = requires(T& value) {
  T::fields(value);
};
// `kStreamOperations` has a row for `tWString` but none for types derived from it, so the lookup
// needs this mapping.
template <class T>
using tOnStream = std::conditional_t<std::is_base_of_v<tWString, T>, tWString, T>;  // names go without their way to compare
// An arithmetic type without a row in `kStreamOperations`, such as bool, passes this test but then
// does not compile at `std::get`.
template <class T>
concept tIsStreamValue = std::is_arithmetic_v<T> || std::is_same_v<T, tNString> || std::is_base_of_v<tWString, T>;
template <class T>
inline constexpr bool kIsList = false;  // goes with its count, an array without
template <class T>
inline constexpr bool kIsList<tVector<T>> = true;

template <tIsStreamValue T>
struct tStreamOperations {
  void (iDataWriter::*write)(std::conditional_t<std::is_arithmetic_v<T>, T, const T&>, i32&);
  T (iDataReader::*read)(i32&);
};
// Looked up by type, so a type may have only one row here.
inline constexpr std::tuple kStreamOperations{
    tStreamOperations<tNString>{&iDataWriter::writeString, &iDataReader::readString},
    tStreamOperations<tWString>{&iDataWriter::writeWideString, &iDataReader::readWideString},
    tStreamOperations<u8>{&iDataWriter::writeU8, &iDataReader::readU8},
    tStreamOperations<i16>{&iDataWriter::writeI16, &iDataReader::readI16},
    tStreamOperations<u16>{&iDataWriter::writeU16, &iDataReader::readU16},
    tStreamOperations<i32>{&iDataWriter::writeI32, &iDataReader::readI32},
    tStreamOperations<u32>{&iDataWriter::writeU32, &iDataReader::readU32},
    tStreamOperations<i64>{&iDataWriter::writeI64, &iDataReader::readI64},
    tStreamOperations<u64>{&iDataWriter::writeU64, &iDataReader::readU64},
    tStreamOperations<f64>{&iDataWriter::writeF64, &iDataReader::readF64},
};

// The order of the branches matters: a settings class has both `fields` and `writeExternal`, and
// `tSettings::writeExternal` calls this function. Were `writeExternal` tried first, the two would
// call each other without end.
template <class T>
void writeMember(iObjectWriter& writer, const T& member, i32& status) {
  if constexpr (tHasFields<T>) {
    T::fields(member)([&](const auto&... part) { (writeMember(writer, part, status), ...); });
  } else if constexpr (tIsStreamValue<T>) {
    (writer.*std::get<tStreamOperations<tOnStream<T>>>(kStreamOperations).write)(member, status);
  } else if constexpr (requires { member.writeExternal(writer, status); }) {
    member.writeExternal(writer, status);
  } else if constexpr (requires { member->writeExternal(writer, status); }) {
    // The stream has no mark for an absent object, so the pointer must be set.
    member->writeExternal(writer, status);
  } else {
    // A `tVector` of 5 and 6 goes out as 2, 5, 6; a `std::array` of the same as 5, 6, since its
    // type fixes the length.
    if constexpr (kIsList<T>) {
      if (member.size() > kAllOnes) mergeStatus(status, kStatusOverflow);
      writer.writeU32(static_cast<u32>(member.size()), status);
    }
    for (const auto& element : member) writeMember(writer, element, status);
  }
}

template <class T>
void readMember(iObjectReader& reader, T& member, i32& status) {
  // After a failure the remaining members keep the values they had.
  if (status < 0) return;
  if constexpr (tHasFields<T>) {
    T::fields(member)([&](auto&... part) { (readMember(reader, part, status), ...); });
  } else if constexpr (tIsStreamValue<T>) {
    nKVVUX100::readInto(member, (reader.*std::get<tStreamOperations<tOnStream<T>>>(kStreamOperations).read)(status), status);
  } else if constexpr (requires { member.readExternal(reader, status); }) {
    member.readExternal(reader, status);
  } else if constexpr (requires { member->readExternal(reader, status); }) {
    // Reads into a new object, so other holders of the old pointer do not see theirs change.
    T fresh;
    if (tryAllocating(status, [&] { fresh = std::make_shared<typename T::element_type>(); })) fresh->readExternal(reader, status);
    nKVVUX100::readInto(member, std::move(fresh), status);
  } else if constexpr (kIsList<T>) {
    const auto readOne = [&reader](i32& own) {
      typename T::value_type element{};
      readMember(reader, element, own);
      return element;
    };
    nKVVUX100::readList(reader, member, readOne, status);
  } else {
    // Reads in place as many elements as the type has; a changed array length would shift all that
    // follows in the stream.
    for (auto& element : member) readMember(reader, element, status);
  }
}

// Looks into the elements of a list only if they have fields; of a list of plain numbers, only its
// own flag counts.
template <class T>
bool hasFailedToGrow(const T& member) {
  if constexpr (tHasFields<T>) return T::fields(member)([](const auto&... part) { return (hasFailedToGrow(part) || ...); });
  if constexpr (kIsList<T>)
    if constexpr (tHasFields<typename T::value_type>)
      for (const auto& element : member)
        if (hasFailedToGrow(element)) return true;
  if constexpr (tHasAllocationFlag<T>) return member.allocationFailed();
  return false;
}

// Searches depth first in the order of `fields` and stops at the first hit, or gives null. In
// `tKorrimSubsystemResourceRecord` that is `identifier`, not `inputSubsystem`. Identifiers inside
// list elements, such as those of `tAODACChannelRecord`, are not found.
template <class T>
tGeneralIdentifier* findIdentifier(T& member) {
  tGeneralIdentifier* found = nullptr;
  if constexpr (std::is_same_v<T, tGeneralIdentifier>) found = &member;
  if constexpr (tHasFields<T>) T::fields(member)([&](auto&... part) { (void)((found = findIdentifier(part)) || ...); });
  return found;
}

template <class S, class tBase>
void tSettings<S, tBase>::checkStatus(i32& status) const {
  if constexpr (requires(const tBase& base) { base.checkAllocation(status); }) tBase::checkAllocation(status);
  if (hasFailedToGrow(static_cast<const S&>(*this))) mergeStatus(status, kStatusNoMemory);
}

template <class S, class tBase>
tGeneralIdentifier* tSettings<S, tBase>::getIdentifier() {
  return findIdentifier(static_cast<S&>(*this));
}

// Checks the source and then the copy, whose own lists may fail to grow. On an error the copy is
// destroyed and the result is null; otherwise the caller owns it.
template <class S, class tBase>
nKVVUX100::iCloneable* tSettings<S, tBase>::clone(i32& status) const {
  checkStatus(status);
  std::unique_ptr<S> copy(newObject<S>(status, static_cast<const S&>(*this)));
  if (copy) copy->checkStatus(status);
  return status < 0 ? nullptr : copy.release();
}

// The runtime primitive ID closes the form; a base with a form of its own begins it.
template <class tBase>
inline constexpr bool kIsBaseFirst = !std::is_same_v<decltype(&tBase::writeExternal), decltype(&nKVWAJ100::tPrimitiveSettings::writeExternal)>;

template <class S, class tBase>
void tSettings<S, tBase>::writeExternal(iObjectWriter& writer, i32& status) const {
  checkStatus(status);
  // `tSharedPrimitiveSettings` declares no `writeExternal`, so for `tEEPROMSettings` the base's
  // part comes last.
  if (kIsBaseFirst<tBase>) tBase::writeExternal(writer, status);
  writeMember(writer, static_cast<const S&>(*this), status);
  if (!kIsBaseFirst<tBase>) tBase::writeExternal(writer, status);
}

// Must keep the base's place as `writeExternal` has it. The second check catches lists that failed
// to grow while they were read.
template <class S, class tBase>
void tSettings<S, tBase>::readExternal(iObjectReader& reader, i32& status) {
  checkStatus(status);
  if (kIsBaseFirst<tBase>) tBase::readExternal(reader, status);
  readMember(reader, static_cast<S&>(*this), status);
  if (!kIsBaseFirst<tBase>) tBase::readExternal(reader, status);
  checkStatus(status);
}
}
