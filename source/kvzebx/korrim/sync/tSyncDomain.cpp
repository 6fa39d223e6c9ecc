/*
 * Keeps track of what a set-up has created in the sync-domain service, so that exactly this is
 * taken away again. Three flags record the domain, its start and the correlator; each is set only
 * after its step succeeded, and clean-up looks at nothing else. `join` runs the whole sequence for
 * a single chassis and publishes the result in the attributes, from which the time triggers read
 * their timescales.
 */
#include "tSyncDomain.h"
#include "attributeAccess.h"
#include "tSyncDomainCoordinator.h"

namespace nKVOVX100 {
tSyncDomain::~tSyncDomain() {
  tStatus2 dropped;  // nobody is left to hear of it
  end(dropped);
}

void tSyncDomain::create(const tWString& hostName, const tGUID& timekeeper, tStatus2& status) {
  if (status.isFatal()) return;
  end(status);
  if (status.isFatal()) return;
  tSyncDomainCoordinator::createSyncDomain(hostName, timekeeper, uri, deviceTimescale, systemTimescale, status);
  hasDomain = !status.isFatal();
}

bool tSyncDomain::start(const tWString& hostName, std::span<const tGUID> devices, tStatus2& status) {
  if (status.isFatal()) return false;
  for (const tGUID& device : devices) tSyncDomainCoordinator::addSyncableDevice(hostName, device, uri, status);
  // If the start fails, `hasDomain` stays set, so a later `stop` still deletes the domain.
  hasStarted = tSyncDomainCoordinator::startSyncDomain(uri, status) && !status.isFatal();
  return hasStarted;
}

void tSyncDomain::createCorrelator(tStatus2& status) {
  if (status.isFatal() || hasCorrelator) return;
  tSyncDomainCoordinator::createTimestampCorrelator(deviceTimescale, systemTimescale, status);
  hasCorrelator = !status.isFatal();
}

void tSyncDomain::stop(tStatus2& status) {
  hasStarted = false;
  // The flag falls before the call, so a second `stop` or the destructor won't delete the domain
  // again, even if this call fails.
  if (std::exchange(hasDomain, false)) tSyncDomainCoordinator::stopSyncDomain(uri, status);
}

void tSyncDomain::end(tStatus2& status) {
  stop(status);
  if (std::exchange(hasCorrelator, false)) tSyncDomainCoordinator::deleteTimestampCorrelator(deviceTimescale, systemTimescale, status);
}

bool tSyncDomain::isCoherent(tStatus2& status) const { return hasStarted && tSyncDomainCoordinator::isSyncDomainCoherent(uri, status); }

void tDeviceSyncDomain::initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, tZEBAttributeMap& attributes, tStatus2& status,
                                   bool canBeForbidden) {
  if (canBeForbidden) attributes.addAttribute(isForbidden, status);
  attributes.add(std::tie(isUncorrelated, isStarted, uri, deviceTimescale, systemTimescale), status);
  if (status.isFatal()) return;
  task = newTask;
  device = chassis.device;
  canJoin = chassis.carrier->chassis->timeSync && !chassis.isSimulated && !task->isRemote(status);
}

void tDeviceSyncDomain::join(tStatus2& status) {
  if (status.isFatal() || !canJoin) return;
  // If the attributes name another domain than the one made here, the own one ends, correlator
  // included. If they still name the own one, it is kept and the next check returns.
  if (wasCreatedHere && isStarted.getCoercedValue() && uri.getCoercedValue() != domain.getURI()) {  // a strategy has taken the chassis over
    wasCreatedHere = false;
    domain.end(status);
  }
  if (isForbidden.getCoercedValue() || isStarted.getCoercedValue()) return;

  wasCreatedHere = true;
  tWString hostName;
  task->getHostName(hostName);
  domain.create(hostName, device, status);
  // A domain that doesn't start is deleted at once, but the correlator is made all the same, so
  // times can still be converted.
  if (!domain.start(hostName, {&device, 1}, status)) domain.stop(status);
  domain.createCorrelator(status);  // a chassis has a time of its own also outside a domain

  // The flag comes last: after an error the next verify starts over.
  deviceTimescale.setCoercedValue(domain.getDeviceTimescale(), status);
  systemTimescale.setCoercedValue(domain.getSystemTimescale(), status);
  if (domain.isStarted()) uri.setCoercedValue(domain.getURI(), status);
  // From here on time triggers convert host times through the correlator instead of taking them as
  // chassis times.
  isUncorrelated.setCoercedValue(0, status);
  isStarted.setCoercedValue(domain.isStarted(), status);
  if (status.isFatal()) domain.end(status);
}

bool isInCoherentDomain(iTimingExpert& timing, tStatus2& status) {
  // The service is asked only if the domain has started; otherwise the URI may be empty.
  return readValue(timing, kSyncDomainStarted, status) &&
         tSyncDomainCoordinator::isSyncDomainCoherent(readValue(timing, kSyncDomainURI, status), status);
}
}
