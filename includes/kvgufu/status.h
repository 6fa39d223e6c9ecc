#pragma once
#include "kvgufu/types.h"

// Codes that every library uses. Name all others where they are raised.
enum tStatusCode : i32 {
  kStatusNotSupportedValue = -50003,  // selector, kind, unit or mode outside its table
  kStatusNullReference = -50004,
  kStatusWrongState = -50006,  // a timer started twice, a thread that cannot sleep
  kStatusMissing = -50104,     // an earlier step or a property is missing
  kStatusUnexpected = -50150,  // unexpected value or state
  kStatusOverflow = -50175,    // a count or value does not fit
  kStatusNotFound = -50202,    // device-tree node, registry value or library entry
  kStatusNotSupported = -50256,
  kStatusNoMemory = -50352,
  kStatusStorageGone = -50401,
  kStatusAbstractClass = -88306,
  kStatusNoInterface = -89000,  // object missing, or without the wanted class or interface
  kStatusNodeNotFound = 50002,  // warning
  kStatusDataRanOut = 88800     // warning of a byte reader
};

// THE rule for storing a code: an error stays, a warning gives way only to an error, 0 takes anything.
// Gives true when the code was stored.
constexpr bool mergeStatus(i32& status, i32 code) noexcept {
  if (code == 0 || status < 0 || (status > 0 && code > 0)) return false;
  status = code;
  return true;
}

inline constexpr i32 kResultStorageGone = static_cast<i32>(0x80040309u);  // result codes of the configuration storage
inline constexpr i32 kResultNoObject = static_cast<i32>(0x80040303u);

// Storage result code as status code: success 0, "gone" -50401, any other failure unchanged.
constexpr i32 statusFromResult(i32 result) noexcept { return result >= 0 ? 0 : result == kResultStorageGone ? i32{kStatusStorageGone} : result; }
