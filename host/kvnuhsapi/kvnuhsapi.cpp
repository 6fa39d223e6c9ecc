/*
 * Acts as a time synchronization service held in memory, whose behaviour tests can steer and
 * inspect. One process-wide record, guarded by a mutex, keeps the loaded resources, sync domains,
 * correlators, planned failures and a log of calls. The API functions hand a step to serve, which
 * logs the call, then either uses up a planned failure or runs the step on the record, and writes
 * a bad result into the caller's error buffer. Order matters: a device can join a domain only once
 * the domain exists and the device's address is loaded, and times correlate only between
 * timescales with a live correlator.
 */
#include "kvnuhsapi/kvnuhsapi.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "kvgufu/clock.h"
#include "kvgufu/hostTest.h"
#include "kvgufu/text.h"
#include "kvnuhsapi/hostTest.h"

namespace {
constexpr i32 kNotCorrelated = -52020;
// 369 years with 89 leap days are 134774 days, times 86400 seconds.
constexpr u64 kSecondsFrom1601To1970 = 11644473600;
constexpr std::string_view kDevicePath = "/kvnuhwebs/syncableDevices/timeSync/timekeeper/genericTk";

struct tResult {
  i32 code = 0;
  const char* text = "";
};
constexpr tResult kBadParameters{kStatusUnexpected, "unexpected parameters"}, kUnknownDomain{kStatusUnexpected, "unknown sync domain"};

struct tDomain {
  std::set<std::string> devices;
  bool isStarted = false;
};
struct tFailure {
  i32 code = 0;
  u32 times = 0;
};
using tPair = std::pair<std::string, std::string>;

struct tService {
  std::map<std::string, u32> resources;  // loads by address
  std::map<std::string, tDomain> domains;
  std::map<tPair, u32> correlators;  // by their timescales in ascending order
  bool areDomainsCoherent = true;
  std::map<std::string, tFailure, std::less<>> failures;
  tVector<nHostTest::tSyncServiceCall> calls;
};
// The mutex stays outside tService so that resetSyncService can replace the whole service while
// holding the lock.
struct tLockedService {
  std::mutex mutex;
  tService service;
};
// The object is never deleted, so a call made while other statics are being destroyed still finds
// a live mutex.
tLockedService& getService() {
  static tLockedService& service = *new tLockedService;
  return service;
}

// Sets the code first, so the caller gets it even when the buffer cannot grow and the text is
// dropped. The two extra bytes are for a terminating zero and the 'J' that marks the last byte.
// For "no correlator" the text has 25 characters, so 27 bytes are asked for.
void report(tJsonTextBuffer& error, const tResult& result) {
  error.code = result.code;
  const tNString text = formatText(R"({"error":"%s"})", result.text);
  if (!error.grow || !error.grow(&error, static_cast<u32>(text.size()) + 2)) return;
  std::fill_n(error.text, error.size - 1, '\0');
  text.view().copy(error.text, text.size());
  error.text[error.size - 1] = 'J';
}

// Keeps the call, then runs its step: step(service) gives the result.
template <class tStep>
void serve(const char* function, std::initializer_list<const char*> arguments, tJsonTextBuffer* error, const tStep& step) {
  // An error left from an earlier call turns this one into a no-op that is not even logged, so
  // callers can chain calls and check once at the end.
  if (error->code < 0) return;
  tResult result;
  {
    tLockedService& locked = getService();
    // The mutex is not recursive, so a step must not call back into this API. The lock ends before
    // report, which runs the caller's grow function.
    const std::lock_guard lock(locked.mutex);
    tService& service = locked.service;
    nHostTest::addToLog(service.calls, {function, tVector<tNString>(arguments.begin(), arguments.end())});
    // The lookup adds an entry with zero times for a function without a planned failure, and then
    // the step runs. With times at 2, the next two calls fail without touching the service and the
    // third runs its step.
    if (tFailure& failure = service.failures[function]; failure.times > 0) {
      --failure.times;
      result = {failure.code, "failure asked for by a test"};
    } else {
      result = step(service);
    }
  }
  if (result.code != 0) report(*error, result);
}

// One domain, by its URI.
template <class tStep>
void serveDomain(const char* function, const char* uri, tJsonTextBuffer* error, const tStep& step) {
  serve(function, {uri}, error, [&](tService& service) {
    const auto found = service.domains.find(uri);
    if (found == service.domains.end()) return kUnknownDomain;
    // Nothing may use the found entry after the step, since the step of syncDomain_delete erases
    // it.
    step(service, found->second);
    return tResult();
  });
}

// Compares a text with a form; each "*" takes the characters up to the one behind it in the form.
bool match(std::string_view text, std::string_view form, std::vector<std::string>& values) {
  values.clear();
  for (std::size_t i = 0; i < form.size(); ++i) {
    if (form[i] == '*') {
      // A "*" must have a character behind it in the form, which is a quote in the forms below. If
      // the text lacks that character, the value takes the whole rest and the next comparison then
      // fails on the empty text.
      const std::size_t length = std::min(text.find(form[i + 1]), text.size());
      values.emplace_back(text.substr(0, length));
      text.remove_prefix(length);
    } else if (text.starts_with(form[i])) {
      text.remove_prefix(1);
    } else {
      return false;
    }
  }
  // Characters left over behind the end of the form also make the match fail.
  return text.empty();
}

// Spaces count, including the one at the very end: the same parameters without it do not match. A
// remoteHost of "abc" gives the single value abc.
constexpr const char* kResourcesForm = R"({ "remoteHost" : "*" } )";
// Gives the values uri, timescaleUri and maxOffset_ns, in this order. The minimum duration is
// fixed text, so a value other than 2 is refused.
constexpr const char* kDomainForm = R"({ "uri" : "*" , "timescaleUri" : "*" , "maxOffset_ns" : "*" , "minSyncDuration_ms" : 2  } )";
constexpr const char* kCorrelatorForm =
    R"({ "subType" : "linearCorrelatorParams" , "timescaleUri1" : "*" , "timescaleUri2" : "*" , "samplingIntervalMs" : 200 , "maxSampleSize" : 200 } )";

// Makes a correlator created for (a, b) also be found as (b, a). minmax gives references, but the
// return type copies both strings, so temporaries may be passed in.
tPair inOrder(const std::string& first, const std::string& second) { return std::minmax(first, second); }
// The epoch follows from the end of the URI alone; other timescales, such as the chassis one,
// count from 1970.
bool countsFrom1601(std::string_view timescaleURI) { return timescaleURI.ends_with("/kvnuhs/timescales/system"); }
}

void kvnuhsapi_getCurrentTimescale(const char* address, char* timescaleURI, u32 size, tJsonTextBuffer* error) {
  serve("getCurrentTimescale", {address}, error, [&](tService&) -> tResult {
    const std::string uri = std::string(address) + "/kvnuhs/timescales/chassis";
    // The URI and its terminating zero must fit into size and, however large the buffer is, into
    // 100 bytes. The suffix takes 26 characters, which leaves at most 73 for the address.
    if (uri.size() >= std::min(size, 100u)) return {kStatusOverflow, "timescale too long"};
    std::strcpy(timescaleURI, uri.c_str());
    return {};
  });
}

void kvnuhsapi_loadResources(const char* kind, const char* parameters, tJsonTextBuffer* error) {
  serve("loadResources", {kind, parameters}, error, [&](tService& service) {
    std::vector<std::string> values;
    if (std::string_view(kind) != "networkDeviceParams" || !match(parameters, kResourcesForm, values)) return kBadParameters;
    // Loads are counted, so an address loaded twice stays known until it is unloaded twice.
    ++service.resources[values[0]];
    return tResult();
  });
}

void kvnuhsapi_unloadResources(const char* kind, const char* parameters, tJsonTextBuffer* error) {
  serve("unloadResources", {kind, parameters}, error, [&](tService& service) {
    std::vector<std::string> values;
    if (std::string_view(kind) != "networkDeviceParams" || !match(parameters, kResourcesForm, values)) return kBadParameters;
    // Unloading an unknown address or one already at zero is no error. The entry stays in the map
    // at zero, which is why addSyncableDevice checks the count as well as the presence.
    if (u32& loads = service.resources[values[0]]; loads > 0) --loads;
    return tResult();
  });
}

void kvnuhsapi_syncDomain_create(const char* kind, const char* parameters, tJsonTextBuffer* error) {
  serve("syncDomain_create", {kind, parameters}, error, [&](tService& service) -> tResult {
    std::vector<std::string> values;
    if (std::string_view(kind) != "syncDomainParams" || !match(parameters, kDomainForm, values)) return kBadParameters;
    if (!service.domains.try_emplace(values[0]).second) return {kStatusUnexpected, "sync domain exists"};
    return {};
  });
}

void kvnuhsapi_syncDomain_addSyncableDevice(const char* domainURI, const char* deviceURI, tJsonTextBuffer* error) {
  serve("syncDomain_addSyncableDevice", {domainURI, deviceURI}, error, [&](tService& service) -> tResult {
    const auto domain = service.domains.find(domainURI);
    if (domain == service.domains.end()) return kUnknownDomain;
    std::string address = deviceURI;
    // The device may be given by its bare address or with the timekeeper path behind it; resources
    // are known by the bare address. The domain keeps the URI as it was given.
    if (address.ends_with(kDevicePath)) address.resize(address.size() - kDevicePath.size());
    const auto loads = service.resources.find(address);
    if (loads == service.resources.end() || loads->second == 0) return {kStatusUnexpected, "unknown device"};
    if (!domain->second.devices.insert(deviceURI).second) return {kStatusUnexpected, "device added twice"};
    return {};
  });
}

bool kvnuhsapi_syncDomain_start(const char* domainURI, u32, tJsonTextBuffer* error) {
  bool isStarted = false;
  // The flag is set only inside the step, so a skipped or failed call returns false.
  serveDomain("syncDomain_start", domainURI, error, [&](tService&, tDomain& domain) { isStarted = domain.isStarted = true; });
  return isStarted;
}

bool kvnuhsapi_syncDomain_isCoherent(const char* domainURI, tJsonTextBuffer* error) {
  bool isCoherent = false;
  serveDomain("syncDomain_isCoherent", domainURI, error,
              [&](tService& service, tDomain& domain) { isCoherent = domain.isStarted && service.areDomainsCoherent; });
  return isCoherent;
}

void kvnuhsapi_syncDomain_stop(const char* domainURI, tJsonTextBuffer* error) {
  serveDomain("syncDomain_stop", domainURI, error, [](tService&, tDomain& domain) { domain.isStarted = false; });
}

void kvnuhsapi_syncDomain_delete(const char* domainURI, tJsonTextBuffer* error) {
  // This destroys the tDomain that the step was handed, along with its devices, whether or not it
  // is started.
  serveDomain("syncDomain_delete", domainURI, error, [&](tService& service, tDomain&) { service.domains.erase(domainURI); });
}

void kvnuhsapi_timestampCorrelator_create(const char* kind, const char* parameters, tJsonTextBuffer* error) {
  serve("timestampCorrelator_create", {kind, parameters}, error, [&](tService& service) {
    std::vector<std::string> values;
    if (std::string_view(kind) != "cachingCorrelatorParams" || !match(parameters, kCorrelatorForm, values)) return kBadParameters;
    // Creating the same pair again raises its count, and each delete takes back one; the
    // correlator goes with the last.
    ++service.correlators[inOrder(values[0], values[1])];
    return tResult();
  });
}

void kvnuhsapi_timestampCorrelator_correlate(const char* fromTimescaleURI, const char* toTimescaleURI, const tSyncServiceTime* in,
                                             tSyncServiceTime* out, tJsonTextBuffer* error) {
  serve("timestampCorrelator_correlate", {fromTimescaleURI, toTimescaleURI}, error, [&](tService& service) -> tResult {
    if (!service.correlators.contains(inOrder(fromTimescaleURI, toTimescaleURI))) return {kNotCorrelated, "no correlator"};
    // Goes through seconds since 1601 as the common base. Chassis second 0 becomes system second
    // 11644473600, while system second 11644473599 lies before 1970 and is refused for the
    // chassis. Nanoseconds pass unchanged, and a refusal leaves out untouched.
    const u64 seconds = in->seconds + (countsFrom1601(fromTimescaleURI) ? 0 : kSecondsFrom1601To1970);
    const u64 epoch = countsFrom1601(toTimescaleURI) ? 0 : kSecondsFrom1601To1970;
    if (seconds < epoch) return {kNotCorrelated, "time before the epoch"};
    *out = {seconds - epoch, in->nanoseconds, 0, 0};
    return {};
  });
}

void kvnuhsapi_timestampCorrelator_delete(const char* timescaleURI1, const char* timescaleURI2, tJsonTextBuffer* error) {
  serve("timestampCorrelator_delete", {timescaleURI1, timescaleURI2}, error, [&](tService& service) -> tResult {
    const auto found = service.correlators.find(inOrder(timescaleURI1, timescaleURI2));
    if (found == service.correlators.end()) return {kStatusUnexpected, "unknown correlator"};
    if (--found->second == 0) service.correlators.erase(found);
    return {};
  });
}

void kvnuhsapi_timescale_getTime(const char* timescaleURI, tSyncServiceTime* out, tJsonTextBuffer* error) {
  serve("timescale_getTime", {timescaleURI}, error, [&](tService&) -> tResult {
    const tJZTimeAbsolute now = tGUFSysInfo::getTime();
    // The base is 1970 here, so it is the 1601 timescale that needs the offset, the reverse of
    // correlate.
    const u64 epoch = countsFrom1601(timescaleURI) ? kSecondsFrom1601To1970 : 0;
    *out = {static_cast<u64>(now.seconds - kSecondsFrom1904To1970) + epoch, nanosecondsOf(now), 0, 0};
    return {};
  });
}

namespace nHostTest {
tVector<tSyncServiceCall> takeSyncServiceCalls() {
  tLockedService& locked = getService();
  const std::lock_guard lock(locked.mutex);
  // Empties the log as it is read, so each call is handed out once. Calls that failed are in it
  // too.
  return std::exchange(locked.service.calls, {});
}
void setSyncDomainsCoherent(bool coherent) {
  tLockedService& locked = getService();
  const std::lock_guard lock(locked.mutex);
  locked.service.areDomainsCoherent = coherent;
}
void failSyncService(const char* function, i32 code, u32 times) {
  tLockedService& locked = getService();
  const std::lock_guard lock(locked.mutex);
  // The function is named as in its serve call, for example "syncDomain_start" without the prefix.
  // A new plan replaces what was left of an earlier one.
  locked.service.failures[function] = {code, times};
}
u32 getSyncServiceObjectCount() {
  tLockedService& locked = getService();
  const std::lock_guard lock(locked.mutex);
  std::size_t count = locked.service.domains.size();
  // A pair created twice counts as two, matching the deletes it still needs. Loaded resources are
  // not counted.
  for (const auto& [timescales, uses] : locked.service.correlators) count += uses;
  return static_cast<u32>(count);
}
void resetSyncService() {
  tLockedService& locked = getService();
  const std::lock_guard lock(locked.mutex);
  // Also drops planned failures and makes started domains coherent again.
  locked.service = tService();
}
}
