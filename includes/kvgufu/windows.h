#pragma once
#include "kvgufu/tString.h"

using tModule = void*;
u32 GetModuleFileNameA(tModule module, char* buffer, u32 size);  // length; 0 on failure
void OutputDebugStringA(const char* text);

enum tRegistryView : u32 { kRegistry64 = 0, kRegistry32 = 0x0200 };
enum tRegistryType : u32 { kRegistryText = 1, kRegistryDword = 4 };
inline constexpr i32 kRegistryNotFound = 2;    // results of open and query; 0 is success
inline constexpr i32 kRegistryMoreData = 234;  // the value is longer than the buffer

class tRegistryKey {  // a key under HKEY_LOCAL_MACHINE, for reading; closes itself
 public:
  i32 open(std::u16string_view path, tRegistryView view = kRegistry64);
  i32 query(std::u16string_view name, u32* type, void* data, u32* size) const;  // null data: size query; size in bytes

 private:
  tWString path;
};

using tLibraryEntry = i32 (*)(tModule module, u32 reason, void* reserved);
class tLoadedLibrary {  // calls a library's entry as the operating system would
 public:
  tLoadedLibrary(tLibraryEntry entry, const char* fileName);  // reason 1
  ~tLoadedLibrary();                                          // reason 0; a library that refused to load got it at once
  tLoadedLibrary(const tLoadedLibrary&) = delete;
  tLoadedLibrary& operator=(const tLoadedLibrary&) = delete;
  bool isLoaded() const;
  bool attachThread();  // reason 2
  void detachThread();  // reason 3

 private:
  void unload();

  tLibraryEntry entry;
  bool loaded = false;
};

namespace nHostTest {
void setRegistryDword(std::u16string_view path, std::u16string_view name, u32 value);
void setRegistryText(std::u16string_view path, std::u16string_view name, std::u16string_view text);
void setRegistryError(std::u16string_view path, i32 result);  // open of this key gives the result; 0 ends it
void clearRegistry();
tNString takeDebugOutput();
}
