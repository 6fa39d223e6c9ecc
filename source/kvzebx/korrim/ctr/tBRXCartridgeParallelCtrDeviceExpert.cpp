/*
 * Links the counter channels of a module to the chassis channels behind them. `makeChannel`
 * initializes and places a channel and puts it into the list that the later steps walk.
 * `analyzeChannels` hands the terminal names up to the parent channels, `analyzeTiming` only
 * passes the call to the child experts, and `compile` fetches the coerced names back. The chassis
 * therefore has to analyze after the first and compile before the last.
 */
#include "tBRXCartridgeCITerminalSubExpert.h"
#include "tBRXCartridgeParallelCtrChannelExpert.h"
#include "tDeviceExpert.h"

namespace nKVOVX100 {
// A digital module whose lines serve the counters of its chassis. The host makes it by name, below the expert of those counters.
// It has neither attributes nor settings: its channels only tell the chassis's which lines to use.
class tBRXCartridgeParallelCtrDeviceExpert : public tDeviceExpert {
 public:
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) override {
    if (!parent) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return nullptr;
    iChannelExpert* channel = tDeviceExpert::createChannel(name, place, status);
    // The clean-up gets a status of its own, since `status` may already hold the error that
    // stopped the creation.
    tLocalStatus own(status);
    if (!channel) tDeviceExpert::disableChannel(name, own);  // the chassis's half, which `disableChannel` has passed over
    return channel;
  }

  void disableChannel(const tCIWString& name, tStatus2& status) override {
    // A name that isn't in the list is passed over without an error. That is why `createChannel`
    // calls the base class directly after a failure, when the name was never added.
    if (channels.find(name)) tDeviceExpert::disableChannel(name, status);
  }

  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override {
    const bool isOffered = isOneOf<iDeviceExpert, iDeviceExpertAccessor>(wanted);
    return isOffered && !status.isFatal() ? this : nullptr;
  }

  void analyzeChannels(tStatus2& status) override {
    const tNamingScope errorsNameTheDevice(identity.device, status);
    for (const auto& channel : channels.getAll()) channel->pushTerminalsToParent(status);
  }

  void analyzeTiming(tStatus2& status) override {
    const tNamingScope errorsNameTheDevice(identity.device, status);
    for (iDeviceExpert* child : children) child->analyzeTiming(status);
  }

  void compile(tStatus2& status) override {
    const tNamingScope errorsNameTheDevice(identity.device, status);
    for (const auto& channel : channels.getAll()) channel->pullTerminalsFromParent(status);
  }

 private:
  void setUp(tStatus2&) override {}

  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override {
    std::unique_ptr<tBRXCartridgeParallelCtrChannelExpert> channel(newObject<tBRXCartridgeParallelCtrChannelExpert>(status));
    if (!channel) return nullptr;
    // `initialize` has to come first, because `place` uses the channel's name for its errors.
    channel->initialize(name, task, parentChannel, status);
    channel->place(identity, *terminals, getPhysicalName(place, status), status);
    return channels.add(std::move(channel), name, status);
  }

  void removeChannel(const tCIWString& name, tStatus2&) override { channels.remove(name); }

  tChannelList<tBRXCartridgeParallelCtrChannelExpert> channels;
};
}

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeParallelCtrDeviceExpert);
