#include "kvjoxt/tStatus2Description.h"

#include "kvjoxt/tPlainTranslator.h"

namespace nKVJOXT100 {
namespace {
std::unique_ptr<iReportable> cloneOf(const iReportable* value, i32& status) {
  return std::unique_ptr<iReportable>(value ? dynamic_cast<iReportable*>(value->clone(status)) : nullptr);
}
}

tStatus2Description::tStatus2Description(const tStatus2Description& other) { *this = other; }

tStatus2Description& tStatus2Description::operator=(const tStatus2Description& other) {
  if (this == &other) return *this;
  entries.clear();
  i32 own = 0;  // an item without memory is missing in the copy
  for (const tEntry& entry : other.entries) {
    auto value = cloneOf(entry.value.get(), own);
    if (own >= 0) entries.push_back({entry.usage, std::move(value)});
  }
  return *this;
}

void tStatus2Description::addReportItem(u32 usage, const iReportable& value, i32& status) {
  auto copy = cloneOf(&value, status);
  if (status < 0) return;
  entries.push_back({usage, std::move(copy)});
  entries.checkAllocation(status);
}

void tStatus2Description::addHeader(u32 usage, i32& status) {
  if (status < 0) return;
  entries.push_back({usage, nullptr});
  entries.checkAllocation(status);
}

void tStatus2Description::addNewline(i32& status) { addHeader(kUsageNewline, status); }

bool tStatus2Description::findMatchingUsageType(u32 usage, u32& index, i32& status, u32 startIndex) const {
  if (status < 0) return false;
  for (u32 i = startIndex; i < entries.size(); ++i)
    if (entries[i].usage == usage) {
      index = i;
      return true;
    }
  return false;
}

void tStatus2Description::replaceReportItemAtIndex(u32 index, u32 usage, const iReportable& value, i32& status) {
  if (index >= entries.size()) mergeStatus(status, kStatusUnexpected);
  auto copy = cloneOf(&value, status);
  if (status >= 0) entries[index] = {usage, std::move(copy)};
}

bool tStatus2Description::hasReportItem(u32 usage) const {
  u32 index = 0;
  i32 own = 0;
  return findMatchingUsageType(usage, index, own);
}
u32 tStatus2Description::getReportItemCount() const { return static_cast<u32>(entries.size()); }
u32 tStatus2Description::getReportItemUsage(u32 index) const { return index < entries.size() ? entries[index].usage : kAllOnes; }
const iReportable* tStatus2Description::getReportItem(u32 index) const { return index < entries.size() ? entries[index].value.get() : nullptr; }

void tStatus2Description::toString(char* buffer, std::size_t size) const {
  if (size > 0) buffer[toText().view().copy(buffer, size - 1)] = '\0';
}

tNString tStatus2Description::toText() const {
  tPlainTranslator translator;
  tWString text;
  i32 own = 0;
  for (const tEntry& entry : entries) {
    if (entry.usage == kUsageNewline) {
      text += u"\n";
      continue;
    }
    if (!text.empty() && text.back() != u'\n') text += u", ";
    text += formatWide(entry.value ? "%u=" : "[%u]", entry.usage);
    if (entry.value) entry.value->toString(translator, text, own);
  }
  return toNarrow(text);
}

nKVVUX100::iCloneable* tStatus2Description::clone(i32& status) const { return newObject<tStatus2Description>(status, *this); }

void tStatus2Description::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  writer.writeU32(getReportItemCount(), status);
  for (const tEntry& entry : entries) {
    writer.writeU32(entry.usage, status);
    writeObject(writer, entry.value.get(), status);
  }
}

void tStatus2Description::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  const auto readOne = [&reader](i32& own) {
    tEntry entry;
    entry.usage = reader.readU32(own);
    nKVVUX100::tObject* object = nKVVUX100::readObject(reader, own);
    entry.value.reset(nKVVUX100::objectCast<iReportable>(object));
    if (object && !entry.value) {
      mergeStatus(own, kStatusNoInterface);
      nKVVUX100::deleteObject(object, own);
    }
    return entry;
  };
  nKVVUX100::readList(reader, entries, readOne, status);
}
}
KV_REGISTER_CLASS(nKVJOXT100::tStatus2Description);
