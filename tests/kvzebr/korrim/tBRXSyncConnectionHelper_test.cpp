/*
 * Sends a list of cables to a sync device and reads back the one request this makes. The place of
 * a name in the list is the port it belongs to, and a bad list must give an error and send
 * nothing.
 */
#include "tBRXSyncConnectionHelper.h"
#include <gmock/gmock.h>
#include "tTestWorld.h"

using namespace nHostTest;
using namespace nKVOVR100;

TEST(aSyncConnectionHelper, tellsWhereTheCablesGo) {
  tSimulatedHardware hardware;
  const tConfiguredDevice device = hardware.addDevice(u"Dev1", 0x7945);
  tStatus2 status;
  const auto send = [&](std::initializer_list<tWString> cables) {
    // A new recorder for each call returns only the requests of that call.
    const tRecorder recorder;
    tBRXSyncConnectionHelper::sendConnections(device.banks[0], "", tVector<tWString>(cables.begin(), cables.end()), status);
    return recorder.getRequests();
  };
  const auto requests = send({u"none", u"dev1bank2/port3", u"None"});
  ASSERT_EQ(requests.size(), 1u);
  EXPECT_EQ(requests[0].code, 73u);
  EXPECT_EQ(requests[0].request.size(), 264u);
  nKVWAJ100::tFixedSizeControlParameterBlock block(const_cast<u8*>(requests[0].request.data()), 264);
  const auto readWords = [&](u32 count) {
    tVector<u32> words;
    while (words.size() < count) words.push_back(block.readU32(status));
    return words;
  };
  const tGUID& peer = device.banks[1];
  // A count of 3, then four words of peer GUID per port: only port 1 has a cable, so the others
  // are zero.
  EXPECT_THAT(readWords(13), testing::ElementsAre(3, 0, 0, 0, 0, peer.getWord(0), peer.getWord(1), peer.getWord(2), peer.getWord(3), 0, 0, 0, 0));
  // The own ports 0, 1, 2 and the peer ports 0, 3, 0, each after a count of 3.
  EXPECT_THAT(readWords(8), testing::ElementsAre(3, 0, 1, 2, 3, 0, 3, 0));
  EXPECT_EQ(status, 0);

  const auto expectRefusal = [&](std::initializer_list<tWString> cables, i32 code) {
    EXPECT_TRUE(send(cables).empty());
    EXPECT_EQ(status, code);
    status.clear();
  };
  expectRefusal({u"Dev1Bank2"}, -201449);
  expectRefusal({u"Dev9/port1"}, -200220);
  expectRefusal({}, -50175);
}
