#include "nString.h"

namespace nKVHARLEK_1_0 {
// `convert(output, size)` fills the output, or tells the size that it needs when there is none.
template <class tText, class tConvert>
static void convertByCodePage(tText& output, bool isEmpty, i32 error, u32 sizeLine, u32 memoryLine, tStatusRecord& record, const tConvert& convert) {
  if (record.code < 0) return;
  const auto fail = [&](i32 code, u32 line) { mergeStatusRecord(record, code, "kvovru", "includes/kvharlek/qwa/nString", line); };
  if (isEmpty) return output.clear();
  const i32 size = convert(nullptr, 0);
  if (size <= 0) return fail(error, sizeLine);
  tText buffer;
  buffer.resize(size);
  if (buffer.allocationFailed()) return fail(kStatusNoMemory, memoryLine);
  convert(buffer.data(), size);
  output = buffer.c_str();  // ends at a NUL within the text
  if (output.allocationFailed()) fail(kStatusNoMemory, memoryLine);
}

void nString::convertMultiByteToWide(const tNString& text, tWString& wide, tStatusRecord& record) {
  convertByCodePage(wide, text.empty(), -200811, 166, 172, record,
                    [&](char16_t* output, i32 size) { return MultiByteToWideChar(0, 0, text.c_str(), -1, output, size); });
}

void nString::convertWideToMultiByte(const tWString& text, tNString& narrow, tStatusRecord& record) {
  convertByCodePage(narrow, text.empty(), -200810, 232, 238, record,
                    [&](char* output, i32 size) { return WideCharToMultiByte(0, 0, text.c_str(), -1, output, size, nullptr, nullptr); });
}

void convertToWideString(const tNString& text, tWString& wide, tStatus2& status) {
  callWithRecord(status, [&](tStatusRecord& record) { nString::convertMultiByteToWide(text, wide, record); });
}

void convertToNarrowString(const tWString& text, tNString& narrow, tStatus2& status) {
  callWithRecord(status, [&](tStatusRecord& record) { nString::convertWideToMultiByte(text, narrow, record); });
}

template <class tByte>
static void widenBytes(const tNString& text, tWString& wide, i32& status) {
  if (status < 0) return;
  wide.clear();
  wide.resize(text.size());
  wide.checkAllocation(status);
  for (std::size_t i = 0; i < wide.size(); ++i) wide[i] = static_cast<char16_t>(static_cast<tByte>(text[i]));
}

void convertAsciiToWideString(const tNString& text, tWString& wide, i32& status) { widenBytes<i8>(text, wide, status); }
void widenString(const tNString& text, tWString& wide, i32& status) { widenBytes<u8>(text, wide, status); }
}
