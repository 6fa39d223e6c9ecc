// Loads the library as the host does, checks its version and shows the classes that it offers, by kind.
#include "kvgufu/package.h"
#include "kvvux/hostTest.h"
#include "libraryEntry.h"
#include "version.h"

#include <cctype>
#include <cstdio>
#include <map>
#include <vector>

namespace {
constexpr const char* kVersion = "17.6.0f0";
constexpr const char* kNamespaces[] = {"nKVOVR", "nKVOVX", "nKVOVP", "nKVWEZPR", "nOrvel_", "nOvq_"};  // of the library

bool isOfLibrary(const tNString& name) {
  for (const char* one : kNamespaces)
    if (name.starts_with(one)) return true;
  return false;
}
tNString kindOf(const tNString& name) {  // the last word: "Settings" of "tAI_ADCSettings", "ARI" of "tSensorChannelARI"
  const auto isUpper = [&](std::size_t i) { return std::isupper(static_cast<u8>(name[i])) != 0; };
  std::size_t start = name.size() - 1;
  while (start > 0 && !(isUpper(start) && (!isUpper(start - 1) || (start + 1 < name.size() && !isUpper(start + 1))))) --start;
  return name.substr(start);
}
}

int main() {
  const tLoadedLibrary library(DllMain, "kvovru.dll");
  i32 status = 0;
  const tNString version = tJZVersion(nKVOVR100::getCurrentVersion(status)).toString();
  if (!library.isLoaded() || status != 0 || version != kVersion) {
    std::fprintf(stderr, "kvovru %s can't be used: status %d, expected version %s\n", version.c_str(), status, kVersion);
    return 1;
  }
  std::map<tNString, std::vector<tNString>> kinds;
  std::size_t count = 0;
  for (const tNString& name : nHostTest::getClassNames())
    if (isOfLibrary(name)) kinds[kindOf(name)].push_back(name), ++count;

  std::printf("kvovru %s is loaded and offers %zu classes.\n", version.c_str(), count);
  for (const auto& [kind, names] : kinds) {
    std::printf("\n%s (%zu)\n", kind.c_str(), names.size());
    for (const tNString& name : names) std::printf("  %s\n", name.c_str());
  }
}
