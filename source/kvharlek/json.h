#pragma once
#include "kvnuhsapi/kvnuhsapi.h"

// Texts for the sync-domain service, built and scanned in place. A text area holds the NUL-terminated text, zero bytes as room for
// more, and the marker "J" in its last byte.
namespace nKVHARLEK_1_0 {
char* jsonSetText(char* area, u32 size, const char* text);  // null text: keeps what is there. Gives the last character; null: too small
bool jsonGrowBuffer(tJsonTextBuffer* buffer, u32 needed);   // the buffers' grow function
char* jsonStartObject(tJsonTextBuffer& buffer);             // "{}"; gives its closing brace, or null
const char* jsonFindContainerEnd(const char* text);         // the closing bracket of the object or array; null when it is not well-formed
char* jsonFindContainerEnd(char* text);

struct tJsonGrowContext {
  char* (*grow)(char* position, void* data);  // makes more room, gives the same position in the new area or null
  void* data;
};
char* growJsonTextAt(char* position, void* buffer);  // for a tJsonTextBuffer

// Insert a member behind an opening bracket or before a closing one, and give the place behind it. Null, without a change: no room.
// Without a key it is an array's element.
char* jsonAddStringMember(char* position, const char* key, const char* value, const tJsonGrowContext* context);
char* jsonAddIntegerMember(char* position, const char* key, i32 value, const tJsonGrowContext* context);

enum tJsonKind : u32 { kJsonError, kJsonNull, kJsonBoolean, kJsonNumber, kJsonString, kJsonArray, kJsonObject };
enum tJsonError : u32 {
  kJsonNoError = 0,
  kJsonNoString = 2,  // or none that ends; also where no value at all starts
  kJsonNoObject = 3,
  kJsonNoArray = 4,
  kJsonNoColon = 5,
  kJsonNoSeparator = 6,
  kJsonBadEscape = 7,
  kJsonTrailingComma = 8
};
struct tJsonToken {
  tJsonKind kind = kJsonError;
  const char* position = nullptr;  // first character, of a string behind its quote; of an error where it was found
  u64 length = 0;                  // of a string without its quotes, and of a number
  bool isTrue = false;
  bool isFractional = false;  // a number with a fraction or an exponent
  tJsonError error = kJsonNoError;
};
// Each gives the place behind the token, or null; the token may be null.
const char* jsonScanValue(const char* text, tJsonToken* token);
const char* jsonScanString(const char* text, tJsonToken* token);
const char* jsonScanNumber(const char* text, tJsonToken* token);
const char* jsonScanBoolean(const char* text, tJsonToken* token);
const char* jsonScanNull(const char* text, tJsonToken* token);
const char* jsonScanObject(const char* text, tJsonToken* token);
const char* jsonScanArray(const char* text, tJsonToken* token);
}
