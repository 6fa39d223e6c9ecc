/*
 * Drives a C interface for time synchronisation with JSON parameters: sync domains, their devices,
 * and correlators between timescales. Domains and correlators are addressed by the URIs given in
 * their parameters. Each test passes one error record through its calls; while it holds an error,
 * a create does nothing, so the code is set back to 0 before the next attempt. The service keeps
 * its state between calls, so the fixture resets it after each test.
 */
#include "kvnuhsapi/kvnuhsapi.h"

#include <gmock/gmock.h>

#include "kvgufu/clock.h"
#include "kvnuhsapi/hostTest.h"

namespace {
// The record brings its own storage: text stays null until growTo is called for room, and a need
// above 64 bytes is refused. The cast holds because the buffer passed in is the base of a
// tErrorRecord.
struct tErrorRecord : tJsonTextBuffer {
  char area[64] = {};
  tErrorRecord() : tJsonTextBuffer{0, 0, &growTo, nullptr} {}
  static bool growTo(tJsonTextBuffer* buffer, u32 neededSize) {
    if (neededSize > sizeof area) return false;
    buffer->text = static_cast<tErrorRecord*>(buffer)->area;
    buffer->size = sizeof area;
    return true;
  }
};
constexpr const char* kDomain = R"({ "uri" : "D" , "timescaleUri" : "T" , "maxOffset_ns" : "200000" , "minSyncDuration_ms" : 2  } )";
constexpr const char* kResources = R"({ "remoteHost" : "10.1.2.3" } )";
constexpr const char* kDevice = "10.1.2.3/kvnuhwebs/syncableDevices/timeSync/timekeeper/genericTk";

struct syncService : testing::Test {
  ~syncService() override { nHostTest::resetSyncService(); }
  tErrorRecord error;
};

TEST_F(syncService, runsADomainOfLoadedDevices) {
  kvnuhsapi_syncDomain_create("syncDomainParams", kDomain, &error);
  kvnuhsapi_loadResources("networkDeviceParams", kResources, &error);
  // The device path starts with the host whose resources were loaded just before; without them
  // this call fails, as the next test shows.
  kvnuhsapi_syncDomain_addSyncableDevice("D", kDevice, &error);
  EXPECT_FALSE(kvnuhsapi_syncDomain_isCoherent("D", &error));
  EXPECT_TRUE(kvnuhsapi_syncDomain_start("D", 10, &error));
  EXPECT_TRUE(kvnuhsapi_syncDomain_isCoherent("D", &error));
  EXPECT_EQ(nHostTest::getSyncServiceObjectCount(), 1u);
  kvnuhsapi_syncDomain_stop("D", &error);
  kvnuhsapi_syncDomain_delete("D", &error);
  EXPECT_EQ(error.code, 0);
  EXPECT_EQ(nHostTest::getSyncServiceObjectCount(), 0u);
  EXPECT_THAT(nHostTest::takeSyncServiceCalls()[2].arguments, testing::ElementsAre("D", kDevice));
}

TEST_F(syncService, tellsWhyItRefuses) {
  kvnuhsapi_syncDomain_delete("D", &error);
  EXPECT_EQ(error.code, kStatusUnexpected);
  EXPECT_STREQ(error.text, R"({"error":"unknown sync domain"})");
  EXPECT_EQ(error.area[sizeof error.area - 1], 'J');
  kvnuhsapi_syncDomain_create("syncDomainParams", kDomain, &error);  // not while the record holds an error
  EXPECT_EQ(nHostTest::getSyncServiceObjectCount(), 0u);

  error.code = 0;
  kvnuhsapi_syncDomain_create("syncDomainParams", R"({"uri":"D"})", &error);
  EXPECT_EQ(error.code, kStatusUnexpected);

  error.code = 0;
  // The failure planned here hits one call: the same create succeeds further down.
  nHostTest::failSyncService("syncDomain_create", -52031);
  kvnuhsapi_syncDomain_create("syncDomainParams", kDomain, &error);
  EXPECT_EQ(error.code, -52031);
  error.code = 0;
  kvnuhsapi_syncDomain_create("syncDomainParams", kDomain, &error);
  kvnuhsapi_syncDomain_addSyncableDevice("D", kDevice, &error);  // its resources are not loaded
  EXPECT_EQ(error.code, kStatusUnexpected);
}

TEST_F(syncService, convertsBetweenTimescales) {
  const nHostTest::tManualClock clock({u64{1} << 63, kSecondsFrom1904To1970 + 5});
  char chassis[100];
  kvnuhsapi_getCurrentTimescale("10.1.2.3", chassis, sizeof chassis, &error);
  EXPECT_STREQ(chassis, "10.1.2.3/kvnuhs/timescales/chassis");
  const char* system = "127.0.0.1/kvnuhs/timescales/system";
  const char* parameters = R"({ "subType" : "linearCorrelatorParams" , "timescaleUri1" : "10.1.2.3/kvnuhs/timescales/chassis" , )"
                           R"("timescaleUri2" : "127.0.0.1/kvnuhs/timescales/system" , "samplingIntervalMs" : 200 , "maxSampleSize" : 200 } )";
  kvnuhsapi_timestampCorrelator_create("cachingCorrelatorParams", parameters, &error);
  tSyncServiceTime here, there, back;
  kvnuhsapi_timescale_getTime(system, &here, &error);
  // The clock stands 5.5 s after the start of 1970. The system timescale counts from 1601,
  // 11644473600 s earlier, while the chassis gives just 5.
  EXPECT_EQ(here.seconds, 11644473605u);
  EXPECT_EQ(here.nanoseconds, 500000000u);
  kvnuhsapi_timestampCorrelator_correlate(system, chassis, &here, &there, &error);
  EXPECT_EQ(there.seconds, 5u);
  kvnuhsapi_timestampCorrelator_correlate(chassis, system, &there, &back, &error);
  EXPECT_EQ(back.seconds, here.seconds);
  // One correlator serves both directions, and it is found here with its names in the reverse
  // order of its creation.
  kvnuhsapi_timestampCorrelator_delete(system, chassis, &error);
  EXPECT_EQ(error.code, 0);
  kvnuhsapi_timestampCorrelator_correlate(chassis, system, &there, &back, &error);
  EXPECT_EQ(error.code, -52020);
}
}
