#pragma once
#include "tStatusRecord.h"

namespace nKVHARLEK_1_0 {
namespace nString {  // by the code page; on an error the output stays
void convertMultiByteToWide(const tNString& text, tWString& wide, tStatusRecord& record);
void convertWideToMultiByte(const tWString& text, tNString& narrow, tStatusRecord& record);
}
void convertToWideString(const tNString& text, tWString& wide, tStatus2& status);
void convertToNarrowString(const tWString& text, tNString& narrow, tStatus2& status);

// Byte by byte: the first as signed values, which moves bytes from 128 on to U+FF80, the second as unsigned ones.
void convertAsciiToWideString(const tNString& text, tWString& wide, i32& status);
void widenString(const tNString& text, tWString& wide, i32& status);
}
