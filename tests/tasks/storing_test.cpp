// A task on streams: a host saves what the user has set and loads it into a new task, and it sends the settings to another machine.
#include <gmock/gmock.h>
#include <set>
#include "kvqyai/hostTest.h"
#include "kvvux/typedStreams.h"
#include "savedAttributes.h"
#include "tArrayReader.h"

namespace nHostTest {
namespace {
using nKVVUX100::tTypedStream;

class aStoredTask : public testing::TestWithParam<tTaskKind> {};

// Sets one topic after another on a verified task, saves each owner, loads that into the matching
// owner of a second task and saves again. Earlier topics are not taken back, so later rounds
// compare their attributes too.
TEST_P(aStoredTask, hasAllThatItsUserHasSet) {
  if (GetParam().channelType == tTaskKind::kWatchdog) return;  // it saves nothing
  tTaskRig rig(GetParam());
  tStatus2 status;
  tUserTask task(rig, status), loaded(rig, status);
  task.setUp(status);
  while (loaded.getChannelCount() < task.getChannelCount() && !status.isFatal()) loaded.addChannel(status);
  task.run(&nKVTOQ100::iTask::verify, status);
  ASSERT_GE(status, 0);
  const std::vector<tOwner> owners = listOwners(rig, task), newOwners = listOwners(rig, loaded);

  for (const tTopic& topic : rig.kind.topics) {
    for (const tChoice& choice : topic) {
      tStatus2 refused;  // a kind has topics that not all of its channels know
      // The comparison serves as an index: the second value where there is one, else the only one.
      task.set(choice, choice.values.size() > 1, tUserTask::kAllChannels, refused);
    }
    for (std::size_t i = 0; i < owners.size(); ++i) {
      const std::map<u32, tSavedValues> saved = save(owners[i]);
      for (const tChoice& choice : topic) {
        if (choice.scope != owners[i].scope) continue;
        tStatus2 lacking;
        for (iAttribute* attribute : owners[i].find(choice.id, lacking)) {
          // Only an attribute in the user's state has to be among the saved ones, so a choice that
          // was refused above does no harm.
          const bool isSet = objectCast<nKVVIQ200::tAttributeBase>(attribute)->getState() == nKVVIQ200::kStateUser;
          EXPECT_TRUE(!isSet || saved.contains(choice.id)) << choice.id << " of owner " << i;
        }
      }
      for (const auto& [id, values] : saved) {
        const tVector<iAttribute*> attributes = newOwners[i].find(id, status);
        EXPECT_FALSE(attributes.empty()) << id << " of owner " << i;
        for (iAttribute* attribute : attributes) {
          // A new stream for each attribute, since several lines may take the same values. They
          // begin with the state, as save has cut off the ID. Anything left unread means that
          // export and import disagree about the format.
          tTypedStream stream(values);
          attribute->importUserDesiredValue(stream, status);
          EXPECT_TRUE(stream.isAtEnd()) << id << " of owner " << i;
        }
      }
      ASSERT_EQ(status, 0) << "in the topic of " << topic[0].id;
      // Saving again compares states and values in one go, and also shows attributes that the
      // loading set beyond those saved.
      EXPECT_TRUE(save(newOwners[i]) == saved) << "owner " << i << " in the topic of " << topic[0].id;
    }
  }
}

// Writes each of the settings to bytes, reads an object back and writes that one again. Equal
// bytes show that nothing was lost on the way, without a comparison of the objects themselves.
TEST_P(aStoredTask, sendsItsSettingsAsBytes) {
  tTaskRig rig(GetParam());
  tStatus2 status;
  tUserTask task(rig, status);
  task.setUp(status);
  task.run(&nKVTOQ100::iTask::verify, status);
  ASSERT_GE(status, 0);
  for (const auto& one : getTaskObject(*task.get()).getTaskSettings()) {
    SCOPED_TRACE(one->supervisorClassName.c_str());
    // One code goes through writing, reading and writing again, and is checked once at the end.
    i32 code = 0;
    nKVVUX100::tArrayWriter sent, sentOn;
    nKVVUX100::writeObject(sent, one->settings.get(), code);
    tArrayReader bytes(sent.getBytes());
    nKVVUX100::tSafeObjectReader reader(bytes);
    const std::unique_ptr<tObject> received(nKVVUX100::readObject(reader, code));
    nKVVUX100::writeObject(sentOn, objectCast<nKVWAJ100::iPrimitiveSettings>(received.get()), code);
    EXPECT_EQ(code, 0);
    EXPECT_TRUE(sentOn.getBytes() == sent.getBytes());
  }
}
INSTANTIATE_TEST_SUITE_P(ofEachKind, aStoredTask, testing::ValuesIn(getTaskKinds()), testing::PrintToStringParamName());

// The timing expert of the chassis also looks up attributes by a device name: its own or that of
// one of its banks.
TEST(theTimingOfAModule, isReachedByTheNameOfTheModule) {
  for (const std::string_view name : {"P4410", "counters"}) {
    SCOPED_TRACE(name);
    tTaskRig rig(*std::ranges::find(getTaskKinds(), name, &tTaskKind::name));
    tStatus2 status;
    tUserTask task(rig, status);
    task.setUp(status);
    iTimingExpert* chassis = getTiming(task, rig.devices[0].device, status);
    const auto findOn = [&](const tCIWString& device, u32 id) { return chassis->queryTimingAttributePtr(id, device, status); };
    // Case does not matter in the name, and the chassis's own name leads to the same attribute as
    // no name.
    EXPECT_EQ(findOn(u"DEV1", kSampleRate), chassis->queryTimingAttributePtr(kSampleRate, status));
    // A set drops equal pointers, so a size of 3 proves that the chassis and both banks each have
    // a sample rate of their own.
    const std::set rates{findOn(u"Dev1", kSampleRate), findOn(u"Dev1Bank1", kSampleRate), findOn(u"Dev1Bank2", kSampleRate)};
    EXPECT_THAT(rates, testing::AllOf(testing::SizeIs(3), testing::Each(testing::NotNull())));
    EXPECT_FALSE(findOn(u"Dev2", kSampleRate));
    // With a name, an attribute that is not there gives null and leaves the status at 0, while the
    // lookup without a name below reports -201126 for the same ID.
    EXPECT_FALSE(findOn(u"Dev1", kModuleChannelCount));
    EXPECT_EQ(status, 0);
    chassis->queryTimingAttributePtr(kModuleChannelCount, status);
    EXPECT_EQ(status, -201126);
  }
}
}
}
