/*
 * Finds kernel entries in a map by library path and entry name, without loading a library.
 * setKernelEntry fills the map, libLoad requires an entry for the path and returns a link, and the
 * link's lookup searches the map anew at each call. The map holds plain pointers, so an entry has
 * to outlive its registration.
 */
#include "kvgufu/libraryLink.h"

#include <map>
#include <mutex>
#include <string>

#include "kvgufu/allocation.h"

namespace {
struct tEntries {
  std::mutex mutex;
  std::map<std::string, std::map<std::string, iKernelEntry*>> byPath;
};
tEntries& getEntries() {
  static tEntries& entries = *new tEntries;
  return entries;
}

// "gufktp://localhost/kvovrk" gives "/kvovrk"; another scheme "".
std::string pathOf(const char* uri) {
  constexpr std::string_view kScheme = "gufktp://";
  const std::string_view text = uri ? uri : "";
  // The search starts behind the scheme, so the slashes in "://" are not taken for the start of
  // the path.
  const std::size_t path = text.find('/', kScheme.size());
  return text.starts_with(kScheme) && path != text.npos ? std::string(text.substr(path)) : std::string();
}

// Loads nothing: it finds the entries that were registered for its path.
class tLink : public iLibraryLink {
 public:
  explicit tLink(std::string path) : path(std::move(path)) {}
  iKernelEntry* lookup(const char* entryName, u32, u32, i32& status) override {
    if (status < 0) return nullptr;
    tEntries& entries = getEntries();
    const std::lock_guard lock(entries.mutex);
    // The access creates an empty map for an unknown path, which is why libLoad tests for
    // emptiness and not for presence.
    const auto& ofPath = entries.byPath[path];
    const auto found = ofPath.find(entryName ? entryName : "");
    if (found != ofPath.end()) return found->second;
    mergeStatus(status, kStatusNotFound);
    return nullptr;
  }
  // Nothing to give back, as lookup hands out the registered pointer itself.
  void release(iKernelEntry*, i32&) override {}

 private:
  std::string path;
};
}

iLibraryLink* libLoad(const tLibLoadParameters& parameters, i32& status) {
  if (status < 0) return nullptr;
  std::string path = pathOf(parameters.uri);
  {
    tEntries& entries = getEntries();
    const std::lock_guard lock(entries.mutex);
    if (entries.byPath[path].empty()) mergeStatus(status, kStatusNotFound);
  }
  return newObject<tLink>(status, std::move(path));
}
void libUnload(iLibraryLink* link, i32& status) {
  if (status >= 0) delete link;
}

namespace nHostTest {
// A null entry removes the name. Once the last name of a path is gone, libLoad reports
// kStatusNotFound for it again, and links made earlier no longer find the entry.
void setKernelEntry(const char* path, const char* entryName, iKernelEntry* entry) {
  tEntries& entries = getEntries();
  const std::lock_guard lock(entries.mutex);
  if (entry)
    entries.byPath[path][entryName] = entry;
  else
    entries.byPath[path].erase(entryName);
}
}
