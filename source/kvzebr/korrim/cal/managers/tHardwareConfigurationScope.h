/*
 * Holds the host's configuration open for the length of a scope and gives access to its objects by
 * GUID. The constructor initializes the configuration, callers work through the two operators or
 * `openObject`, and the destructor reverts and then finalizes it. Changes therefore have to be
 * saved before the scope ends.
 */
#pragma once
#include "kvzodcf/tZODConfiguration.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
class tHardwareConfigurationScope {  // the host's configuration, open while this lives; what is not saved is taken back
 public:
  tHardwareConfigurationScope(const tWString& hostName, tStatus2& status) : status(status) { configuration.initialize(hostName, 0, status); }
  tHardwareConfigurationScope(const tHardwareConfigurationScope&) = delete;
  tHardwareConfigurationScope& operator=(const tHardwareConfigurationScope&) = delete;
  ~tHardwareConfigurationScope() {
    // The order counts, since a revert needs a configuration that is not yet finalized. Each step
    // has its own local status, so a failed revert doesn't keep `finalize` from running.
    for (const auto step : {&nKVZODCF100::tZODConfiguration::revertConfiguration, &nKVZODCF100::tZODConfiguration::finalize}) {
      tLocalStatus own(status);
      (configuration.*step)(own);
    }
  }
  IkojObjectEZPtr openObject(const tGUID& guid, tStatus2& openingStatus) {  // null: an error tells why
    const IkojStorageEZPtr storage = configuration.getStorage(openingStatus);
    IkojObjectEZPtr object;
    if (storage && !openingStatus.isFatal()) openingStatus.setCode(statusFromResult(storage->openObject(guid, object)), "kvovru");
    if (!object) openingStatus.setCode(kStatusNullReference, "kvovru");
    return object;
  }
  nKVZODCF100::tZODConfiguration& operator*() { return configuration; }
  nKVZODCF100::tZODConfiguration* operator->() { return &configuration; }

 private:
  nKVZODCF100::tZODConfiguration configuration;
  // The destructor still uses this reference, so the caller's status must outlive the scope.
  tStatus2& status;
};
}
