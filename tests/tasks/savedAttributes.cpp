/*
 * Finds the owners of a task's attributes and moves what they save into a map or into another
 * task. listOwners wraps each channel, each device and each device's timing in a pair of closures,
 * one to export and one to look up by ID, and save and copySaved work through these. copySaved
 * matches owners by position, so both tasks must belong to the same rig. The timing of the
 * synchronization strategy belongs to no owner and is copied last.
 */
#include "savedAttributes.h"
#include <gtest/gtest.h>
#include "kvqyai/hostTest.h"
#include "kvtoq/iSynchronizationStrategy.h"

namespace nHostTest {
// The expert for the timing is reached through the device's expert, by asking that for another
// interface.
iTimingExpert* getTiming(const tUserTask& task, const tGUID& device, tStatus2& status) {
  return objectCast<iTimingExpert>(getDeviceExpert(*task.get(), device)->queryExpertInterface(nKVVUX100::classOf<iTimingExpert>(), status));
}

// Channels come first in the order of the kind, then for each device its own attributes followed
// by its timing. Two channels and one device give channels at 0 and 1, the device at 2 and its
// timing at 3. The closures hold plain pointers to experts of the task, so the list must not be
// used after the task is gone.
std::vector<tOwner> listOwners(const tTaskRig& rig, const tUserTask& task) {
  std::vector<tOwner> owners;
  tStatus2 status;
  // Turns a null pointer into an empty list, so callers need only one test for an attribute that
  // is lacking.
  const auto listOf = [](iAttribute* found) { return found ? tVector<iAttribute*>{found} : tVector<iAttribute*>(); };
  for (const tTaskKind::tChannel& channel : rig.kind.channels) {
    iChannelExpert* expert = getTaskObject(*task.get()).getChannelExpert(channel.name, status);
    // The name is copied into the closure, but the task is held by reference.
    const auto findOnChannel = [&task, name = tCIWString(channel.name)](u32 id, tStatus2& own) {
      tVector<iAttribute*> found;
      getChannelAttributeList(task.get(), id, {name}, found, own);
      return found;
    };
    owners.push_back({kOnChannel, [=](auto& to, tStatus2& own) { expert->exportChannelAttributes(to, own); }, findOnChannel});
  }
  for (const tConfiguredDevice& device : rig.devices) {
    nKVVIQ200::iDeviceExpert* expert = getDeviceExpert(*task.get(), device.device);
    iTimingExpert* timing = getTiming(task, device.device, status);
    owners.push_back({kOnDevice, [=](auto& to, tStatus2& own) { expert->exportDeviceAttributes(to, own); },
                      [=](u32 id, tStatus2& own) { return listOf(expert->queryDeviceAttributePtr(id, own)); }});
    owners.push_back({kOnTiming, [=](auto& to, tStatus2& own) { timing->exportTimingAttributes(to, own); },
                      [=](u32 id, tStatus2& own) { return listOf(timing->queryTimingAttributePtr(id, own)); }});
  }
  EXPECT_EQ(status, 0);
  return owners;
}

std::map<u32, tSavedValues> save(const tOwner& owner) {
  tStatus2 status;
  nKVVUX100::tTypedStream stream;
  owner.save(stream, status);
  EXPECT_EQ(status, 0);
  std::map<u32, tSavedValues> saved;
  const tSavedValues& values = stream.getValues();
  // Goes from back to front, because the length of a value is not stored: it ends where the next
  // attribute begins. With ID, state, u16, value twice over, the u16 at 6 gives the ID at 4 and
  // saves 5 to 7, then the one at 2 gives the ID at 0 and saves 1 to 3. Stopping at 2 keeps mark -
  // 2 from going below zero.
  for (std::size_t end = values.size(), mark = end; mark-- > 2;)
    if (std::holds_alternative<u16>(values[mark])) {
      saved[std::get<u32>(values[mark - 2])] = tSavedValues(values.begin() + mark - 1, values.begin() + end);
      end = mark - 2;
    }
  return saved;
}

namespace {
using tList = tVector<iAttribute*>;

// Reads attributes one behind the other. The lines of a channel have one for all, or a list with one for each.
void load(nKVVUX100::tTypedStream& stream, const std::function<tList(u32 id)>& find, tStatus2& status) {
  constexpr u32 kListTag = 16, kEndTag = 65535;
  constexpr i32 kNoAttribute = -200452;
  while (!stream.isAtEnd() && !status.isFatal()) {
    u32 id = stream.readU32(status);
    if (id != kListTag) {
      // Each attribute found reads the same values from this copy of the position, and the last
      // one leaves the stream behind them.
      const nKVVUX100::tTypedStream start = stream;
      const tList attributes = find(id);
      if (attributes.empty()) status.setCode(kNoAttribute, "test");
      for (iAttribute* attribute : attributes) (stream = start), attribute->importUserDesiredValue(stream, status);
      continue;
    }
    stream.readU32(status);  // its size
    for (std::size_t line = 0; (id = stream.readU32(status)) != kEndTag && !status.isFatal(); ++line) {
      const tList attributes = find(id);
      // A list with more entries than the channel has lines gives the same code as an unknown ID,
      // instead of an access past the end.
      if (line >= attributes.size()) return (void)status.setCode(kNoAttribute, "test");
      attributes[line]->importUserDesiredValue(stream, status);
    }
  }
}
}

void copySaved(const tTaskRig& rig, const tUserTask& from, const tUserTask& to, tStatus2& status) {
  const std::vector<tOwner> owners = listOwners(rig, from), newOwners = listOwners(rig, to);
  for (std::size_t i = 0; i < owners.size(); ++i) {
    nKVVUX100::tTypedStream stream;
    owners[i].save(stream, status);
    const auto find = [&](u32 id) {
      // The error of a failed lookup is dropped here; load sees the empty list and reports its own
      // code.
      tStatus2 lacking;
      return newOwners[i].find(id, lacking);
    };
    load(stream, find, status);
  }
  nKVVUX100::tTypedStream stream;
  // Without a strategy the stream stays empty, and load has nothing to do.
  if (auto* strategy = getSyncStrategy(*from.get())) strategy->exportTimingAttributes(stream, status);
  load(
      stream, [&](u32 id) { return to.find(kOnTiming, id, tUserTask::kAllChannels); }, status);
}
}
