#include <algorithm>
#include "kvjwx/tDigDeviceExpert.h"
#include "tPrimitive.h"

namespace nKVJWX100 {
using nKVVIQ200::iChannelExpert, nKVVUX100::classOf;

namespace {
// The stream of a task without a clock, in both directions: a reader for each port, and one that puts their bytes together.
class tOnDemandStreamBuilder : public iDigStreamBuilder {
 public:
  void initialize(nKVVIQ200::iTaskFacade* newTask, iDigControlProviderExpert*, tDigDeviceCapabilities*, tLineTree* newLineTree,
                  tChannelGroup* newChannelGroup, tStatus2&) override {
    task = newTask;
    lineTree = newLineTree;
    channelGroup = newChannelGroup;
  }

  void compile(tStatus2& status) override {
    using namespace nKVJWR100;
    tSplittingCombiningSettings combined;
    tDigStreamSettings whole;
    for (const auto& [number, port] : lineTree->getSubdevices()) {
      tPrimitive* reader = nullptr;
      if (!tryAllocating(status, [&, key = number] { reader = &readers[key]; })) return;
      tImmedDigStreamSettings lines;
      lines.lineMask = port->getLineMask();
      lines.immediatePrimitiveID = port->immediatePrimitiveID;
      lines.width = port->byteCount;
      lines.option = kReaderOption;
      reader->commit(*task, lines, kImmedDigReaderSupName, status);
      combined.streams.push_back({reader->getID(), port->byteCount});
      whole.width += port->byteCount;
    }
    combined.option = whole.option = kReaderOption;
    combiner.commit(*task, combined, kDigCombiningReaderSupName, status);
    whole.readerPrimitiveID = combiner.getID();
    whole.secondOption = kStreamOption;
    stream.commit(*task, whole, kDigInputStreamSupName, status);

    terminal.setEnvironment(stream.environment, status);
    terminal.setPrimitiveID(stream.getID());
    terminal.setRawDataWidth(whole.width);
    channelGroup->setInputStreamID(stream.getID(), status);
    channelGroup->setOutputStreamID(stream.getID(), status);
  }

  void removeSubdevice(tSubdeviceNode* subdevice, tStatus2& status) override {
    const auto found = readers.find(subdevice->getSubdeviceNumber());
    if (found == readers.end()) return;
    found->second.withdraw(status);
    if (!status.isFatal()) readers.erase(found);
  }

  void removeAllSettingsFromRuntime(tStatus2& status) override {
    stream.withdraw(status);
    combiner.withdraw(status);
    for (auto& [number, reader] : readers) reader.withdraw(status);
  }

  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override {
    adder.add(&terminal, status);
    changed = 1;
  }

 private:
  nKVVIQ200::iTaskFacade* task = nullptr;
  tLineTree* lineTree = nullptr;
  tChannelGroup* channelGroup = nullptr;
  std::map<u32, tPrimitive> readers;  // by port
  tPrimitive combiner, stream;
  nKVQYEL200::tTerminal terminal;
};
}

tDigDeviceExpert::~tDigDeviceExpert() {
  for (tDigChannelExpert* channel : channels) delete channel;
}

iDigStreamBuilder* tDigDeviceExpert::_createStreamBuilder(tStatus2& status) { return newObject<tOnDemandStreamBuilder>(status); }

void tDigDeviceExpert::initialize(nKVVIQ200::iTaskFacade* newTask, IkojObjectEZPtr device, tStatus2& status) {
  if (!newTask) status.setCode(kStatusNoInterface, "kvjwxu");
  if (status.isFatal()) return;
  task = newTask;
  storageObject = std::move(device);
  capabilities.reset(_createDeviceCapabilities(status));
  if (capabilities) capabilities->initialize(storageObject, status);
  lineTree.reset(_createLineTree(status));
  channelGroup.reset(_createChannelGroup(status));
  if (channelGroup) channelGroup->initialize(capabilities.get(), &channels, lineTree.get(), status);
  controlProviderHost.reset(_createControlProviderExpert(status));
  immediateBuilder.reset(_createImmedDigSettingsBuilder(status));
  if (immediateBuilder)
    immediateBuilder->initialize(task, controlProviderHost.get(), capabilities.get(), lineTree.get(), channelGroup.get(), {}, status);
  streamBuilder.reset(_createStreamBuilder(status));
  if (streamBuilder) streamBuilder->initialize(task, controlProviderHost.get(), capabilities.get(), lineTree.get(), channelGroup.get(), status);
  tristateHelper.reset(_createTristateHelper(status));
}

void tDigDeviceExpert::setParentExpert(iDeviceExpert* parent, tStatus2& status) {
  if (!status.isFatal()) parentExpert = parent;
}

void tDigDeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) {
  if (status.isFatal()) return;
  childExperts.push_back(child);
  childExperts.checkAllocation(status);
  childExperts.clearAllocationFailed();
}

iChannelExpert* tDigDeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  iChannelExpert* parent = parentExpert ? parentExpert->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
  std::unique_ptr<tDigChannelExpert> channel(_createChannelExpert(status));
  if (channel) channel->initialize(task, capabilities.get(), parent, lineTree.get(), name, place, this, tristateHelper.get(), status);
  if (parent && !status.isFatal()) parent->setChildChannelExpert(*channel, status);
  if (!status.isFatal()) channels.push_back(channel.get());
  channels.checkAllocation(status);
  if (!status.isFatal()) return channel.release();

  channels.clearAllocationFailed();
  if (channel) channel->removeNodesFromLineTree();
  nKVJOXT100::tLocalStatus own(status);
  if (parent) parentExpert->disableChannel(name, own);
  return nullptr;
}

void tDigDeviceExpert::disableChannel(const tCIWString& name, tStatus2& status) {
  const auto found = std::ranges::find_if(channels, [&](const tDigChannelExpert* one) { return one->getChannelName() == name; });
  if (status.isFatal() || found == channels.end()) return;
  const std::unique_ptr<tDigChannelExpert> channel(*found);
  channels.erase(found);
  channel->removeNodesFromLineTree();
  if (parentExpert) parentExpert->disableChannel(name, status);
}

void tDigDeviceExpert::removeUnusedSubdevices(tStatus2& status) {
  tVector<tSubdeviceNode*> unused;
  lineTree->getUnusedSubdevices(unused, status);
  for (tSubdeviceNode* subdevice : unused) {
    immediateBuilder->removeSubdevice(subdevice, status);
    streamBuilder->removeSubdevice(subdevice, status);
  }
  lineTree->removeUnusedSubdevices(status);
}

nKVVUX100::tObject* tDigDeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (wanted == classOf<iDigControlProviderExpert>() || wanted == classOf<nKVVIQ200::iControlProviderExpert>()) return controlProviderHost.get();
  if (wanted == classOf<nKVQYEL200::iTerminalProviderExpert>()) return streamBuilder.get();
  return wanted == classOf<iDeviceExpert>() || wanted == classOf<nKVVIQ200::iDeviceExpertAccessor>() ? this : nullptr;
}
}
