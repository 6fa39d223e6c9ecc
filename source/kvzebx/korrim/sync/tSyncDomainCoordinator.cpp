/*
 * Wraps the C interface of the sync service: wide strings are narrowed, parameters are written as
 * JSON text, and errors of the service become driver status codes. Nearly all calls go through
 * `callService`, which does nothing once the status is fatal, so the steps of a method can follow
 * each other without checks in between. Deletions work on a status of their own and on fixed
 * buffers, so that neither an earlier error nor a lack of memory holds them back. The class keeps
 * no state here: callers hold the URIs and pass them in again.
 */
#include "tSyncDomainCoordinator.h"
#include "kvyif/networkChassis.h"
#include "nString.h"
#include "statusDescriptions.h"
#include "syncService.h"
#include "tGlobalDriverParameters.h"
#include "times.h"
#include "version.h"
#include <algorithm>

namespace nKVOVX100 {
namespace {
constexpr char kTimekeeperPath[] = "/kvnuhwebs/syncableDevices/timeSync/timekeeper/genericTk";  // behind the address of a chassis
constexpr char16_t kSystemTimescale[] = u"/localhost/kvnuhs/timescales/system";
constexpr u32 kDefaultMaximumOffset = 200000;  // ns between the devices of a coherent domain
constexpr u32 kStartArgument = 10;             // the service knows what it means
// Room for 99 characters and the terminating zero.
constexpr u32 kTimescaleURISize = 100;

u32 readParameter(const tWString& name, u32 defaultValue, bool reread, tStatus2& status) {
  // Starts as the default, so a lookup that writes nothing still gives a usable value.
  u32 value = defaultValue;
  name.checkAllocation(status);
  nKVYOSK100::tGlobalDriverParameters::getInstance().getParameter(name, defaultValue, value, status, reread);
  return value;
}

// The service's own text is for developers: a final release tells it only where the registry asks for it.
void setServiceErrorStatus(const tSyncServiceError& error, std::source_location where, tStatus2& status) {
  constexpr u32 kFinalPhase = 0xC000;
  // Both bits must be set: a phase of 0x8000 alone gives 0x8000, not 0xC000, and doesn't count as
  // final.
  constexpr bool kIsFinalRelease = (nKVOVR100::kCurrentVersion & kFinalPhase) == kFinalPhase;
  tStatus2 own;  // a text that can't be had is left out
  nKVHARLEK_1_0::tGenericStatusDescription description;
  if (readParameter(u"OrvelAddRawSyncInfoToErrorDescription", !kIsFinalRelease, false, own)) {
    tWString text;
    convertToWideString(error.text, text, own);
    if (!own.isFatal()) description.addStringReportItem(kUsageServiceText, text);
  }
  status.setCode(kErrorSyncService, "kvovru", &description, where);
}

// The default argument is evaluated at the call, so the status names the method that asked the
// service and not this helper.
template <class tCall>  // void(tSyncServiceError*)
void callService(const tCall& call, tStatus2& status, std::source_location where = std::source_location::current()) {
  if (status.isFatal()) return;
  tSyncServiceError error;
  call(&error);
  if (error.hasFailed()) setServiceErrorStatus(error, where, status);
}

tNString narrow(const tWString& text, tStatus2& status) {
  tNString converted;
  text.checkAllocation(status);
  convertToNarrowString(text, converted, status);
  return converted;
}

struct tCleanUpURI {  // needs no memory: what can't be deleted would stay in the service for good
  tCleanUpURI(const tWString& uri, tStatus2& status) {
    constexpr i32 kErrorTextNotConverted = -200810;
    // The length -1 makes the call convert the terminating zero too. It returns 0 if the text
    // doesn't fit into the buffer, so a cut-off URI is reported and not passed to the service as
    // if it were whole.
    if (!WideCharToMultiByte(0, 0, uri.c_str(), -1, text, sizeof text, nullptr, nullptr)) status.setCode(kErrorTextNotConverted, "kvovru");
  }
  char text[kTimescaleURISize] = {};  // a domain's is shorter
};

tNString findAddress(const tWString& hostName, const tGUID& chassis, tStatus2& status) {
  tNString address;
  hostName.checkAllocation(status);
  if (!status.isFatal()) nKVYIF100::tChassisIPAddressRetriever::getChassisIPAddressString(hostName, chassis, address, status, 0);
  address.checkAllocation(status);
  return address;
}

tNString askCurrentTimescale(const tNString& address, tStatus2& status) {
  char uri[kTimescaleURISize] = {};
  callService(
      [&](tSyncServiceError* error) {
        kvnuhsapi_getCurrentTimescale(address.c_str(), uri, sizeof uri, error);
        // A buffer without a zero in it has been filled to the brim, and reading it as a string
        // would run past its end. Setting the code here lets `callService` report it like an error
        // of the service.
        if (std::ranges::find(uri, '\0') == std::end(uri)) error->code = kStatusOverflow;
      },
      status);
  return status.isFatal() ? "" : uri;
}

tNString makeUniqueSyncDomainURI(tStatus2& status) {
  if (status.isFatal()) return {};
  const tGUID guid = tGUID::createNew(0);
  if (guid.isNull()) status.setCode(kStatusUnexpected, "kvovru");
  const i64 now = convertAbsoluteTimeToEpochTicks(tGUFSysInfo::getTime(), kSince1970, kNanoseconds, kToNearestEven, status.getCodePointer());
  // The name is the GUID, an underscore and the nanoseconds since 1970, such as
  // 1700000000000000000 for a moment in November 2023.
  return guid.toString() + formatText("_%lld", static_cast<long long>(now));
}
}

void tSyncDomainCoordinator::createSyncDomain(const tWString& hostName, const tGUID& chassis, tWString& domainURI, tWString& deviceTimescaleURI,
                                              tWString& systemTimescaleURI, tStatus2& status) {
  const tNString timescale = askCurrentTimescale(findAddress(hostName, chassis, status), status);
  // Read afresh for each domain, so a changed setting counts from the next set-up on.
  const u32 maximumOffset = readParameter(u"OrvelSyncCoherencyMaxOffset", kDefaultMaximumOffset, true, status);
  const tNString uri = makeUniqueSyncDomainURI(status);
  const tNString parameters = formatText(R"({ "uri" : "%s" , "timescaleUri" : "%s" , "maxOffset_ns" : "%u" , "minSyncDuration_ms" : 2  } )",
                                         uri.c_str(), timescale.c_str(), maximumOffset);

  // All that needs memory comes first: an error must mean that there is no domain.
  tWString device, system = kSystemTimescale;
  checkAllocations(status, timescale, uri, parameters, system);
  convertToWideString(timescale, device, status);
  // `domainURI` is written before the domain exists and may hold a new name after an error. The
  // two timescales change only on success, and by moves, which need no memory.
  convertToWideString(uri, domainURI, status);
  callService([&](auto* error) { kvnuhsapi_syncDomain_create("syncDomainParams", parameters.c_str(), error); }, status);
  if (status.isFatal()) return;
  deviceTimescaleURI = std::move(device);
  systemTimescaleURI = std::move(system);
}

void tSyncDomainCoordinator::addSyncableDevice(const tWString& hostName, const tGUID& chassis, const tWString& domainURI, tStatus2& status) {
  const tNString address = findAddress(hostName, chassis, status), domain = narrow(domainURI, status);
  const tNString parameters = makeNetworkDeviceParameters(address), device = address + kTimekeeperPath;
  checkAllocations(status, parameters, device);
  // The service has to load the chassis as a network device before the domain can refer to its
  // timekeeper. If loading fails, the second call is skipped.
  callService([&](auto* error) { kvnuhsapi_loadResources(kNetworkDeviceParameters, parameters.c_str(), error); }, status);
  callService([&](auto* error) { kvnuhsapi_syncDomain_addSyncableDevice(domain.c_str(), device.c_str(), error); }, status);
}

bool tSyncDomainCoordinator::startSyncDomain(const tWString& domainURI, tStatus2& status) {
  const tNString domain = narrow(domainURI, status);
  bool isStarted = false;
  // False can mean an error or a plain refusal by the service; only the status tells them apart.
  callService([&](auto* error) { isStarted = kvnuhsapi_syncDomain_start(domain.c_str(), kStartArgument, error); }, status);
  return isStarted;
}

bool tSyncDomainCoordinator::isSyncDomainCoherent(const tWString& domainURI, tStatus2& status) {
  const tNString domain = narrow(domainURI, status);
  bool isCoherent = false;
  callService([&](auto* error) { isCoherent = kvnuhsapi_syncDomain_isCoherent(domain.c_str(), error); }, status);
  return isCoherent;
}

void tSyncDomainCoordinator::stopSyncDomain(const tWString& domainURI, tStatus2& status) {
  // `callService` skips its call on a fatal status, so an error that the caller already has must
  // not be in the one used here.
  tLocalStatus own(status);
  const tCleanUpURI domain(domainURI, own);
  callService(
      [&](tSyncServiceError* error) {
        // A domain that was created but never started comes here too, so stopping it may well
        // fail.
        kvnuhsapi_syncDomain_stop(domain.text, error);
        error->clear();  // only the deletion counts
        kvnuhsapi_syncDomain_delete(domain.text, error);
      },
      own);
}

void tSyncDomainCoordinator::createTimestampCorrelator(const tWString& firstURI, const tWString& secondURI, tStatus2& status) {
  const tNString first = narrow(firstURI, status), second = narrow(secondURI, status);
  // At one sample every 200 ms, 200 samples span about 40 s.
  const tNString parameters = formatText(R"({ "subType" : "linearCorrelatorParams" , "timescaleUri1" : "%s" , "timescaleUri2" : "%s" , )"
                                         R"("samplingIntervalMs" : 200 , "maxSampleSize" : 200 } )",
                                         first.c_str(), second.c_str());
  parameters.checkAllocation(status);
  callService([&](auto* error) { kvnuhsapi_timestampCorrelator_create("cachingCorrelatorParams", parameters.c_str(), error); }, status);
}

tTimescaleTime tSyncDomainCoordinator::correlateTimestamp(tTimescaleTime time, const tWString& fromURI, const tWString& toURI, tStatus2& status) {
  const tNString from = narrow(fromURI, status), to = narrow(toURI, status);
  const tSyncServiceTime in{time.seconds, time.nanoseconds, 0, 0};
  tSyncServiceTime out{};
  callService(
      [&](tSyncServiceError* error) {
        kvnuhsapi_timestampCorrelator_correlate(from.c_str(), to.c_str(), &in, &out, error);
        // Set before `callService` turns the same error into its general code, because
        // `computeTicks` looks for this one to tell the user that the times can't be correlated
        // yet.
        if (error->code == kStatusCorrelationNotPossible) status.setCode(kStatusCorrelationNotPossible, "kvovru");
      },
      status);
  return status.isFatal() ? tTimescaleTime() : tTimescaleTime{out.seconds, out.nanoseconds};
}

void tSyncDomainCoordinator::deleteTimestampCorrelator(const tWString& firstURI, const tWString& secondURI, tStatus2& status) {
  tLocalStatus own(status);
  // The pair must be the one given at creation; `tSyncDomain` passes the device's timescale first
  // both times.
  const tCleanUpURI first(firstURI, own), second(secondURI, own);
  callService([&](auto* error) { kvnuhsapi_timestampCorrelator_delete(first.text, second.text, error); }, own);
}

tTimescaleTime tSyncDomainCoordinator::getTimescaleTime(const tWString& timescaleURI, tStatus2& status) {
  const tNString timescale = narrow(timescaleURI, status);
  tSyncServiceTime now{};
  callService([&](auto* error) { kvnuhsapi_timescale_getTime(timescale.c_str(), &now, error); }, status);
  // After an error the result is a zero time, so callers must look at the status before they trust
  // it.
  return status.isFatal() ? tTimescaleTime() : tTimescaleTime{now.seconds, now.nanoseconds};
}
}
