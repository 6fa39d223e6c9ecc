/*
 * Checks a stream of typed values against a textual form and, if asked, collects marked integers
 * and identifiers from it. The form is cut into items at its outer blanks; groups, lists and named
 * records lead back into matchSequence, while all levels share one position in the values. Nothing
 * goes back after a mismatch, so the first one fails the whole form.
 */
#include "kernel/wireForms.h"

#include <algorithm>
#include <charconv>

using nKVVUX100::tTypedValue;

namespace nHostTest {
namespace {
constexpr std::string_view kTypes[] = {"text", "wide", "u8", "i8", "u16", "i16", "u32", "i32", "u64", "i64", "f32", "f64"};  // of tTypedValue
// matchName looks up a value's name by its variant index, so the order must be that of the
// alternatives too; the assertion proves just the count.
static_assert(std::size(kTypes) == std::variant_size_v<tTypedValue>);

// Walks the values of a stream along a form, and notes the fields that the form names.
class tFormMatcher {
 public:
  tFormMatcher(const tVector<tTypedValue>& values, tWireFields* fields) : values(values), fields(fields) {}
  bool isAtEnd() const { return position == values.size(); }

  bool matchSequence(std::string_view form) {
    for (std::string_view item = takeItem(form); !item.empty(); item = takeItem(form))
      if (!matchItem(item)) return false;
    return true;
  }

 private:
  static bool opens(char one) { return one == '(' || one == '['; }
  static bool closes(char one) { return one == ')' || one == ']'; }

  static std::string_view takeItem(std::string_view& form) {  // up to the next blank outside of brackets
    form.remove_prefix(std::min(form.find_first_not_of(' '), form.size()));
    std::size_t length = 0;
    // Blanks within brackets don't end an item: "u32 [text u8] f64" gives "u32", "[text u8]" and
    // "f64".
    for (i32 depth = 0; length < form.size() && (depth > 0 || form[length] != ' '); ++length) depth += opens(form[length]) - closes(form[length]);
    const std::string_view item = form.substr(0, length);
    form.remove_prefix(length);
    return item;
  }

  bool matchItem(std::string_view item) {
    std::string_view mark;
    // The search ends at the first bracket, so a colon inside belongs to an inner item: in
    // "a:[b:u32]" the mark is "a".
    if (const auto end = std::ranges::find_if(item, [](char one) { return one == ':' || opens(one); }); end != item.end() && *end == ':') {
      mark = {item.begin(), end};
      item.remove_prefix(mark.size() + 1);
    }
    u32 count = 1;
    // Without digits from_chars leaves count at 1 and consumes nothing; "3u8" stands for three
    // values of type u8.
    const char* atom = std::from_chars(item.data(), item.data() + item.size(), count).ptr;
    item.remove_prefix(static_cast<std::size_t>(atom - item.data()));
    const std::string_view inner = item.substr(1, item.size() - 2);
    for (; count > 0; --count)
      if (!(item[0] == '(' ? matchSequence(inner) : item[0] == '[' ? matchList(inner, mark) : matchName(item, mark))) return false;
    return true;
  }

  bool matchList(std::string_view element, std::string_view mark) {
    // A list starts with its u32 count, which is also what its mark keeps. "[u8]" matches the
    // values 2, 7, 9 if the first is a u32 and the others are u8.
    const u32* count = isAtEnd() ? nullptr : std::get_if<u32>(&values[position]);
    if (!count) return false;
    if (fields && !mark.empty()) keepMarked(mark, *count);
    ++position;
    for (u32 i = 0; i < *count; ++i)
      if (!matchSequence(element)) return false;
    return true;
  }

  bool matchName(std::string_view name, std::string_view mark) {
    if (!isAtEnd() && kTypes[values[position].index()] == name) {
      if (fields && !mark.empty()) std::visit([&](const auto& value) { keepMarked(mark, value); }, values[position]);
      ++position;
      return true;
    }
    const std::size_t start = position;
    const auto record = std::ranges::find(kWireRecords, name, &tWireForm::name);
    if (record == std::end(kWireRecords) || !matchSequence(record->form)) return false;
    if (fields && name == "ID") keepIdentifier(start);
    return true;
  }

  void keepIdentifier(std::size_t start) {
    // Reads the matched values once more from a copy, so the matcher's own position stays behind
    // the identifier.
    nKVVUX100::tTypedStream stream(
        tVector<tTypedValue>(values.begin() + static_cast<std::ptrdiff_t>(start), values.begin() + static_cast<std::ptrdiff_t>(position)));
    nKVWAJ100::tGeneralIdentifier identifier;
    i32 own = 0;  // the values have just been matched: only memory can fail
    identifier.readExternal(stream, own);
    fields->identifiers.push_back(std::move(identifier));
    fields->isIncomplete |= own < 0 || fields->identifiers.allocationFailed();
  }
  template <class T>
  void keepMarked(std::string_view mark, const T& value) {
    // Texts and floating-point values are matched but not kept. Signed values are sign-extended:
    // -1 becomes a u64 with all bits set. A mark inside a list gathers one entry per element.
    if constexpr (std::is_integral_v<T>) {
      tVector<u64>& kept = fields->marked[std::string(mark)];
      kept.push_back(static_cast<u64>(value));
      fields->isIncomplete |= kept.allocationFailed();
    }
  }

  const tVector<tTypedValue>& values;
  tWireFields* fields;
  std::size_t position = 0;
};
}

// Values left over at the end are a mismatch. Fields noted before a mismatch stay in fields, so
// they count only if the result is true.
bool matchWireForm(const char* form, const tVector<tTypedValue>& values, tWireFields* fields) {
  tFormMatcher matcher(values, fields);
  return matcher.matchSequence(form) && matcher.isAtEnd();
}
}
