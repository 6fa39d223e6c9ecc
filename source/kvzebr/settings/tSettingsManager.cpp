/*
 * Carries one primitive's settings to the host: initialize gets an ID and notes the place, commit
 * adds or updates, uncommit removes, and release gives the ID back. Settings that were added need
 * uncommit before release, which forgets the host but removes no settings.
 */
#include "tSettingsManager.h"

namespace nKVHARLEK_1_0 {
tPrimitiveRegistration::~tPrimitiveRegistration() {
  tStatus2 dropped;  // nobody is left to hear of it
  release(dropped);
}

void tPrimitiveRegistration::initialize(iSettingsHost* newHost, const tGUID& device, const tSupervisorPlace& place, tStatus2& status) {
  if (status.isFatal()) return;
  supervisor = place.supervisor;
  supervisor.checkAllocation(status);
  if (status.isFatal()) return;
  // The host is set only after the supervisor's name is known to be whole; until then commit does
  // nothing.
  host = newHost;
  environment = nKVWAJ100::tEnvironmentID(place.where, place.second);
  primitiveID = host->createRuntimePrimitiveID(status);
  getPrimitiveSettings(status)->setRuntimePrimitiveID(primitiveID, status);
  tGeneralIdentifier* identifier = getIdentifier();
  if (identifier && *place.kind) *identifier = tGeneralIdentifier(device, place.kind, place.index, status);
}

void tPrimitiveRegistration::commit(tStatus2& status, u32 updateFlag) {
  if (status.isFatal() || !host) return;
  const nKVWAJ100::iPrimitiveSettings& settings = *getPrimitiveSettings(status);
  if (isAdded) return host->updatePrimitiveSettings(settings, environment, updateFlag, status);
  host->addPrimitiveSettings(settings, supervisor, environment, status);
  isAdded = status != kStatusNoMemory;  // without memory the host has kept nothing that it could update
}

void tPrimitiveRegistration::uncommit(tStatus2& status) {
  // A fatal status leaves isAdded as it is, so a later call can still remove the settings.
  if (!status.isFatal() && std::exchange(isAdded, false)) host->removePrimitiveSettings(primitiveID, environment, status);
}

void tPrimitiveRegistration::release(tStatus2& status) {
  tLocalStatus own(status);
  // With the ID taken out here, a second release, such as the destructor's, gives nothing back.
  const u32 id = std::exchange(primitiveID, kAllOnes);
  if (id != kAllOnes) host->releaseRuntimePrimitiveID(id, own);
  host = nullptr;
}
}
