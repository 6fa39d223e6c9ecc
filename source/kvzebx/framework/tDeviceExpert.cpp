/*
 * Sets up a device's expert and builds its channels as linked chains. Creating a channel first has
 * the parent create its part, then makes the own one on top and links the two; a failure takes
 * both away again. The parent must therefore be set before the first channel is created. Child
 * experts serve to collect control operations.
 */
#include "tDeviceExpert.h"

#include "controlOperations.h"
#include "lists.h"

namespace nKVHARLEK_1_0 {
void tDeviceExpert::initialize(iTaskFacade* newTask, IkojObjectEZPtr device, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  storageObject = std::move(device);
  const tNamingScope errorsNameTheDevice(identity.device, status);
  identity = identify(status);
  terminals = openTerminals(task, status);
  if (!status.isFatal()) setUp(status);
}

void tDeviceExpert::setParentExpert(iDeviceExpert* newParent, tStatus2& status) {
  if (!status.isFatal()) parent = newParent;
}

void tDeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) { append(children, child, status); }

iChannelExpert* tDeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) {
  name.checkAllocation(status);
  if (status.isFatal()) return nullptr;
  iChannelExpert* parentChannel = parent ? parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
  if (status.isFatal()) return nullptr;
  iChannelExpert* channel = makeChannel(name, place.getPhysicalChannelConfigurationRef(), parentChannel, status);
  if (channel && parentChannel && !status.isFatal()) parentChannel->setChildChannelExpert(*channel, status);
  if (!status.isFatal()) return channel;
  // The status is already fatal here, and `disableChannel` would return at once with it, so the
  // clean-up gets one of its own.
  tLocalStatus own(status);
  disableChannel(name, own);
  return nullptr;
}

void tDeviceExpert::disableChannel(const tCIWString& name, tStatus2& status) {
  if (status.isFatal()) return;
  removeChannel(name, status);
  // A failure to remove the own channel must not keep the parent's from being removed.
  tLocalStatus own(status);
  if (parent) parent->disableChannel(name, own);
}

void tDeviceExpert::addChildOperations(u32 code, bool isBackwards, tControlOperationAdder& adder, tStatus2& status) const {
  for (std::size_t place = 0; place < children.size() && !status.isFatal(); ++place) {
    // With three children, going backwards visits places 2, 1, 0.
    iDeviceExpert& child = *children[isBackwards ? children.size() - 1 - place : place];
    tControlList(adder, status).add(queryInterface<nKVVIQ200::iControlProviderExpert>(child, status), code);
  }
}
}
