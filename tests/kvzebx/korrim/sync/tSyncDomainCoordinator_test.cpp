/*
 * Checks the texts and codes that pass between the sync classes and a simulated time service. A
 * domain is created, started, given a correlator and ended, and the calls that the service
 * recorded are compared word by word. The coordinator's static functions are then called with
 * names that the service doesn't know, to see which codes come back. The record and the registry
 * outlast a single step, so the tests empty or set them before the calls that they check.
 */
#include "tSyncDomainCoordinator.h"
#include <gmock/gmock.h>
#include "kvgufu/windows.h"
#include "kvnuhsapi/hostTest.h"
#include "tSyncDomain.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
using nKVOVX100::tSyncDomain, nKVOVX100::tSyncDomainCoordinator;
constexpr char16_t kParameters[] = u"SYSTEM\\CurrentControlSet\\Services\\kvovrk\\Parameters";

// Joins each call to one text, the function and then its arguments, with "|" between them. Taking
// also empties the record, so a call whose result is dropped serves to forget what came before.
std::vector<std::string> takeCalls() {
  std::vector<std::string> texts;
  for (const tSyncServiceCall& call : takeSyncServiceCalls()) {
    texts.emplace_back(call.function.view());
    for (const tNString& argument : call.arguments) texts.back() += "|" + std::string(argument.view());
  }
  return texts;
}

TEST(tSyncDomain, speaksTheTextsOfTheService) {
  tManualClock clock;
  tSimulatedHardware hardware;
  const tGUID device = hardware.addDevice(u"Dev1", 0x7945).device;
  tStatus2 status;
  tSyncDomain domain;
  domain.create(u"", device, status);
  EXPECT_THAT(takeCalls().back(), testing::HasSubstr(R"("maxOffset_ns" : "200000")"));  // unless the registry tells another limit
  domain.end(status);
  takeCalls();

  setRegistryDword(kParameters, u"OrvelSyncCoherencyMaxOffset", 1500);
  // The limit is read at each creation: the domain above got 200000, this one gets the 1500 that
  // was stored in between.
  domain.create(u"", device, status);
  EXPECT_TRUE(domain.start(u"", {&device, 1}, status));
  domain.createCorrelator(status);
  failSyncService("syncDomain_stop", -52031);  // only the deletion counts
  domain.end(status);
  EXPECT_EQ(status, 0);

  const std::string uri(toNarrow(domain.getURI()).view()), chassis = "10.0.0.1/kvnuhs/timescales/chassis",
                                                           host = "/localhost/kvnuhs/timescales/system";
  // The first 36 characters aren't compared. Behind them stands the clock's time in nanoseconds
  // since 1970: 3800000000 s since 1904 less 2082844800 s are 1717155200 s.
  EXPECT_EQ(uri.substr(36), "_1717155200000000000");
  EXPECT_THAT(takeCalls(), testing::ElementsAre(
                               "getCurrentTimescale|10.0.0.1",
                               R"(syncDomain_create|syncDomainParams|{ "uri" : ")" + uri + R"(" , "timescaleUri" : ")" + chassis +
                                   R"(" , "maxOffset_ns" : "1500" , "minSyncDuration_ms" : 2  } )",
                               R"(loadResources|networkDeviceParams|{ "remoteHost" : "10.0.0.1" } )",
                               "syncDomain_addSyncableDevice|" + uri + "|10.0.0.1/kvnuhwebs/syncableDevices/timeSync/timekeeper/genericTk",
                               "syncDomain_start|" + uri,
                               R"(timestampCorrelator_create|cachingCorrelatorParams|{ "subType" : "linearCorrelatorParams" , "timescaleUri1" : ")" +
                                   chassis + R"(" , "timescaleUri2" : ")" + host + R"(" , "samplingIntervalMs" : 200 , "maxSampleSize" : 200 } )",
                               "syncDomain_stop|" + uri, "syncDomain_delete|" + uri, "timestampCorrelator_delete|" + chassis + "|" + host));
}

TEST(tSyncDomainCoordinator, passesOnOneCodeOfTheServiceAndCleansUpAfterErrors) {
  tSimulatedHardware hardware;
  tStatus2 status;
  tSyncDomainCoordinator::correlateTimestamp({}, u"a", u"b", status);
  EXPECT_EQ(status, -52020);
  tSyncDomainCoordinator::stopSyncDomain(u"none", status);
  tSyncDomainCoordinator::deleteTimestampCorrelator(u"a", u"b", status);
  tSyncDomainCoordinator::getTimescaleTime(u"a", status);
  EXPECT_EQ(status, -52020);
  // All four calls have reached the service, although the status held an error from the first one
  // on. Cleaning up depends on that.
  EXPECT_EQ(takeCalls().size(), 4u);

  failSyncService("timescale_getTime", -52020);
  tSyncDomainCoordinator::getTimescaleTime(u"a", status.clear());
  EXPECT_EQ(status, -209836);
  EXPECT_EQ(status.getDescription()->getReportItemCount(), 0u);
}

TEST(tSyncDomainCoordinatorDeathTest, tellsTheServicesTextWhereTheRegistryAsks) {  // which is read once in a process
  // This style runs the test again in a process of its own, where the registry value hasn't been
  // read yet. The lambda stores the value there before its first call, and the exit code carries
  // the answer back.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto hasText = [] {
    setRegistryDword(kParameters, u"OrvelAddRawSyncInfoToErrorDescription", 1);
    tStatus2 status;
    tSyncDomainCoordinator::isSyncDomainCoherent(u"none", status);
    return status == -209836 && status.getDescription()->hasReportItem(kUsageServiceText);
  };
  EXPECT_EXIT(std::_Exit(hasText() ? 0 : 1), testing::ExitedWithCode(0), "");
}
}
}
