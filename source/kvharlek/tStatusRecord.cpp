#include "tStatusRecord.h"
#include <cstring>

namespace nKVHARLEK_1_0 {
static bool isFull(const tStatusRecord& record) { return record.size >= sizeof(tStatusRecord); }

template <std::size_t n>
static void copyText(char (&target)[n], std::string_view text) {  // clipped, always terminated
  const std::size_t length = std::min(text.size(), n - 1);
  std::memcpy(target, text.data(), length);
  target[length] = 0;
}

template <std::size_t n>
static std::string_view readText(const char (&text)[n]) {  // of a caller, who may have left out the NUL
  return {text, strnlen(text, n)};
}

static void copyFileName(tStatusRecord& record, std::string_view file) {
  constexpr std::size_t kKept = 49;
  if (file.size() < sizeof(record.file)) return copyText(record.file, file);
  char shortened[2 * kKept + 2];
  std::memcpy(shortened, file.data(), kKept);
  std::memcpy(shortened + kKept, "..", 2);
  std::memcpy(shortened + kKept + 2, file.data() + file.size() - kKept, kKept);
  copyText(record.file, std::string_view(shortened, sizeof(shortened)));
}

bool mergeStatusRecord(tStatusRecord& record, i32 code, std::string_view component, std::string_view file, u32 line) {
  if (!mergeStatus(record.code, code)) return false;
  if (!isFull(record)) return true;
  copyText(record.component, component);
  copyFileName(record, file);
  record.line = line;
  record.extra[0] = 0;
  return true;
}

bool mergeStatusRecordInto(tStatusRecord& target, const tStatusRecord& source) {
  if (!isFull(source)) return mergeStatusRecord(target, source.code, "", "", 0);
  if (!mergeStatusRecord(target, source.code, readText(source.component), readText(source.file), source.line)) return false;
  if (!isFull(target)) return true;
  for (std::size_t i = 0; i < std::size(source.extra); ++i)
    if ((target.extra[i] = source.extra[i]) == 0) break;
  return true;
}

void mergeStatusIntoRecord(const tStatus2& status, tStatusRecord& record) {
  mergeStatusRecord(record, status.getCode(), status.getComponent(), status.getSourceFile(), static_cast<u32>(status.getLine()));
}

void mergeRecordIntoStatus(const tStatusRecord& record, tStatus2& status) {
  if (!isFull(record)) {
    status.setCode(record.code, "", "", 0);
    return;
  }
  const tNString component(readText(record.component)), file(readText(record.file));
  status.setCode(record.code, component.c_str(), file.c_str(), static_cast<i32>(record.line));
}
}
