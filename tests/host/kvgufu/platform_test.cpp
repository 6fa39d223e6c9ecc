/*
 * Checks the platform layer on the host: failing allocations, the clock, threads and locks, the
 * device tree, library links, the registry, module loading and the event log. Much of this state
 * is shared by the process, so a test installs what it needs, runs the ordinary calls against it
 * and takes it away again. Scoped objects confine planned allocation failures and the manual clock
 * to a block. A status that holds an expected error is set back to 0 by hand before the test goes
 * on with it.
 */
#include <dlfcn.h>
#include <gmock/gmock.h>

#include "kvgufu/clock.h"
#include "kvgufu/iDeviceTree.h"
#include "kvgufu/iThread.h"
#include "kvgufu/libraryLink.h"
#include "kvgufu/package.h"
#include "kvgufu/sync.h"
#include "kvgufu/windows.h"

namespace {
// The plan lets one allocation through and then fails two. For "b" the text is allocated and the
// growth of the list fails, which leaves the size at 1. The first newObject is the second failure,
// and the next one succeeds because the plan is used up.
TEST(allocation, failsAsPlannedAndIsReportedOnce) {
  i32 status = 0;
  tVector<tNString> names{"a"};
  {
    const nHostTest::tFailAllocations failing(1, 2);
    names.push_back("b");  // the text, then the list
    EXPECT_EQ(failing.getFailureCount(), 1u);
    EXPECT_EQ(newObject<int>(status), nullptr);
    delete newObject<int>(status = 0);
    EXPECT_EQ(failing.getFailureCount(), 2u);
    EXPECT_EQ(names.size(), 1u);
  }
  EXPECT_EQ(status, 0);
  names.checkAllocation(status);
  EXPECT_EQ(status, kStatusNoMemory);
}

TEST(allocation, refusesWhatTheMachineLacks) {
  tVector<u8> bytes{1};
  bytes.resize(std::size_t{1} << 46);
  EXPECT_TRUE(bytes.allocationFailed());
  EXPECT_EQ(bytes.size(), 1u);
}

#ifdef __SANITIZE_ADDRESS__
TEST(allocation, keepsTheSanitizersBoundsChecks) {
  void* inUse = dlsym(RTLD_DEFAULT, "_Znwm");  // what shared libraries call
  EXPECT_EQ(inUse, reinterpret_cast<void*>(static_cast<void* (*)(std::size_t)>(&operator new)));
  EXPECT_DEATH(
      {
        volatile u8* bytes = new u8[8];
        bytes[8] = 1;
      },
      "heap-buffer-overflow");
}
#endif

TEST(clock, standsUntilSomebodySleeps) {
  nHostTest::tManualClock clock({0, 100}, 1, 100);
  i32 status = 0;
  const tTimerTimebaseEfficient timer(status);
  const u64 start = timer.read(status);
  clock.advance(250);
  tThreadUtility::sleep(1250);
  // 250 and 1250 ms make 1.5 s: 100 becomes 101 seconds, and the half is 2^63 of the 2^64 parts of
  // a second.
  EXPECT_EQ(tGUFSysInfo::getTime(), (tJZTimeAbsolute{u64{1} << 63, 101}));
  EXPECT_EQ(timer.read(status) - start, 1500000000u);
  EXPECT_EQ(convertTimerUnit(1999, 2, 3), 1u);
  // The product would not fit in 64 bits, so the result stops at the largest value instead of
  // wrapping.
  EXPECT_EQ(convertTimerUnit(UINT64_MAX / 10, 4, 0), UINT64_MAX);
}

// Body of the second thread. Its acquire has to come back with an error while the test holds the
// lock, or waitForCompletion would never return. The test reads status only after that wait.
struct tLockUser : iThread {
  explicit tLockUser(iSyncObject& lock) : lock(lock) {}
  u32 run() override {
    lock.release();  // not its own
    lock.acquire(1, status);
    return 0;
  }
  iSyncObject& lock;
  i32 status = 0;
};
TEST(sync, countsTheHoldsOfItsThread) {
  i32 status = 0;
  iSyncObject* lock = syncOpen({}, status);
  tLockUser user(*lock);
  {
    const tAutoMutex outer(lock, status), inner(lock, status);
    iThreadController* thread = tThreadControllerFactory::create({.body = &user}, &status);
    thread->waitForCompletion(&status);
    tThreadControllerFactory::destroy(thread, &status);
  }
  EXPECT_EQ(user.status, kStatusUnexpected);
  EXPECT_EQ(status, 0);
  lock->acquire(0, status);
  lock->release();
  syncClose(lock);
  EXPECT_FALSE(tAutoMutex(nullptr, status).isLocked());
  EXPECT_EQ(status, kStatusNullReference);
}

TEST(deviceTree, holdsTheGUIDWhereReadersLookForIt) {
  i32 status = 0;
  EXPECT_EQ(iDeviceTree::getDeviceTree(status), nullptr);
  const tJZGUID device{1, 2, 3, {4}};
  nHostTest::addDeviceNode(device);
  tVector<iDeviceNode*> nodes;
  iDeviceTree::getDeviceTree(status)->getNodes(kDeviceTreeAllNodes, nodes, status);
  ASSERT_EQ(nodes.size(), 1u);
  tVector<u8> block;
  EXPECT_TRUE(nodes[0]->getProperty(kDeviceNodeGUID, block, status));
  ASSERT_EQ(block.size(), 24u);
  EXPECT_EQ(memcmp(block.data() + 8, &device, 16), 0);
  EXPECT_FALSE(nodes[0]->getProperty(kDeviceNodeAttribute, block, status));
  nHostTest::clearDeviceTree();
  EXPECT_EQ(status, 0);
}

TEST(libraryLink, findsRegisteredEntriesOnly) {
  struct tEntry : iKernelEntry {
    void call(const void*, u32, u32, u32, u32, u32, u32, i32&) override {}
  } entry;
  i32 status = 0;
  EXPECT_EQ(libLoad({.uri = "gufktp://localhost/test"}, status), nullptr);
  EXPECT_EQ(status, kStatusNotFound);
  nHostTest::setKernelEntry("/test", "control", &entry);
  status = 0;
  iLibraryLink* link = libLoad({.uri = "gufktp://localhost/test"}, status);
  EXPECT_EQ(link->lookup("control", 0, 0, status), &entry);
  EXPECT_EQ(link->lookup("other", 0, 0, status), nullptr);
  EXPECT_EQ(status, kStatusNotFound);
  libUnload(link, status = 0);
  // The registration points at an object in this stack frame, so it has to go before the test
  // returns.
  nHostTest::setKernelEntry("/test", "control", nullptr);
}

TEST(registry, readsBothViews) {
  nHostTest::setRegistryText(u"SOFTWARE\\Wow6432Node\\Corvessa\\Test", u"Path", u"C:\\");
  tRegistryKey key;
  EXPECT_EQ(key.open(u"Software\\Corvessa\\Test"), kRegistryNotFound);
  ASSERT_EQ(key.open(u"Software\\Corvessa\\Test", kRegistry32), 0);
  u32 type = 0, size = 0;
  EXPECT_EQ(key.query(u"path", &type, nullptr, &size), 0);
  EXPECT_EQ(size, 8u);
  char16_t text[4];
  // Three characters and the terminator take 8 bytes. With 6 the query fails but writes the needed
  // size back, which lets the next call succeed with the same variable.
  EXPECT_EQ(key.query(u"Path", &type, text, &(size = 6)), kRegistryMoreData);
  EXPECT_EQ(key.query(u"Path", &type, text, &size), 0);
  EXPECT_EQ(std::u16string_view(text), u"C:\\");
  EXPECT_EQ(type, kRegistryText);
  nHostTest::setRegistryError(u"SOFTWARE\\Wow6432Node\\Corvessa\\Test", 5);
  EXPECT_EQ(key.open(u"Software\\Corvessa\\Test", kRegistry32), 5);
  nHostTest::clearRegistry();
}

// Kept outside the test because the entry function is a plain function pointer and can't capture
// anything.
tVector<u32> reasons;
i32 refuse(tModule module, u32 reason, void*) {
  char name[8];
  EXPECT_EQ(GetModuleFileNameA(module, name, sizeof name), 7u);
  EXPECT_STREQ(name, "refused");
  reasons.push_back(reason);
  return 0;
}
TEST(loader, detachesALibraryThatRefusesToLoad) {
  reasons.clear();
  { EXPECT_FALSE(tLoadedLibrary(&refuse, "refused.dll").isLoaded()); }
  // 1 is attach and 0 is detach: the refusal is followed by one detach, and destroying the object
  // adds no second.
  EXPECT_THAT(reasons, testing::ElementsAre(1, 0));
}

TEST(package, logsStepsAndMessages) {
  nHostTest::takeEventLog();
  pkgModulePackageEventLog(2, "a.dll", "1.0", "main", nullptr);
  _gufLogEvent("facility", "file:84 - ", 10, "", "failed with %d", -1);
  const auto events = nHostTest::takeEventLog();
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0].step, 2);
  EXPECT_EQ(events[1].text, "file:84 - failed with -1");
  EXPECT_EQ(tJZVersion(0x1160C000).toString(), "17.6.0f0");
}
}
