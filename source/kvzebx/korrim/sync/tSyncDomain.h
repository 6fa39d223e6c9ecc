#pragma once
#include "tDeviceIdentity.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// Owns a domain of the sync-domain service, whose devices keep the time of one of them, and the correlator between that time and
// this host's. Strategies have one for the devices of their task; the timing expert of a chassis has a `tDeviceSyncDomain`.
class tSyncDomain {
 public:
  tSyncDomain() = default;
  tSyncDomain(const tSyncDomain&) = delete;
  tSyncDomain& operator=(const tSyncDomain&) = delete;
  ~tSyncDomain();  // ends it, and drops an error

  // The steps of a set-up, in their order. `create` first ends what an earlier set-up has left.
  void create(const tWString& hostName, const tGUID& timekeeper, tStatus2& status);
  bool start(const tWString& hostName, std::span<const tGUID> devices, tStatus2& status);  // false: it did not start
  void createCorrelator(tStatus2& status);

  // Both run whatever the status holds, and take away only what exists. The timescales stay known.
  void stop(tStatus2& status);  // the domain
  void end(tStatus2& status);   // the domain and the correlator

  bool isStarted() const { return hasStarted; }
  bool isCoherent(tStatus2& status) const;  // asks the service; false unless started
  const tWString& getURI() const { return uri; }
  const tWString& getDeviceTimescale() const { return deviceTimescale; }
  const tWString& getSystemTimescale() const { return systemTimescale; }

 private:
  tWString uri, deviceTimescale, systemTimescale;
  bool hasDomain = false, hasStarted = false, hasCorrelator = false;
};

// A member of the timing expert of a chassis: the attributes that tell which domain the chassis is in, and a domain of its own for
// when no strategy has put it into one. That domain ends with this object, whatever the attributes say by then.
class tDeviceSyncDomain {
 public:
  // Adds the attributes below to the map, before the defaults are applied. `canBeForbidden` false: kNoSyncDomain is no key of the map.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, tZEBAttributeMap& attributes, tStatus2& status, bool canBeForbidden = true);
  // At each verify. Does nothing where the chassis keeps no time, is simulated, remote or in a domain, or where a strategy forbids it.
  void join(tStatus2& status);
  bool isOwn() const { return wasCreatedHere; }  // `join` has made a domain, or tried to

  tAttribute<u32> isStarted{kSyncDomainStarted}, isForbidden{kNoSyncDomain}, isUncorrelated{kResetCorrelator};
  tAttribute<tCIWString> uri{kSyncDomainURI}, deviceTimescale{kDeviceTimescaleURI}, systemTimescale{kSystemTimescaleURI};

 private:
  iTaskFacade* task = nullptr;
  tGUID device;
  bool canJoin = false, wasCreatedHere = false;
  tSyncDomain domain;
};

// Is the chassis of this timing expert in a domain whose devices agree on the time? Asks the service.
bool isInCoherentDomain(iTimingExpert& timing, tStatus2& status);
}
