/*
 * Answers queries for one channel by passing them along a chain of experts. An attribute or
 * interface that an expert lacks is sought at its parent, or at its child when the search goes
 * down. A null pointer ends the search, so both neighbours must be linked before the queries
 * begin.
 */
#include "tChannelExpert.h"

namespace nKVHARLEK_1_0 {
void tChannelExpert::initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status) {
  name = newName;
  name.checkAllocation(status);
  task = newTask;
  parent = newParent;
}

iAttribute* tChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  return parent && !status.isFatal() ? parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  // The result stays null when the look-up leaves a fatal status: the parent is then not asked,
  // and the caller sees the first error.
  iAttribute* own = attributes.getAttributePtr(id, status);
  return own || !parent || status.isFatal() ? own : parent->queryChannelAttributePtr(id, status);
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tObject* own = queryExpertInterface(wanted, status);
  return own || !parent ? own : parent->queryChannelExpertInterfaceChainToParent(wanted, status);
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tObject* own = queryExpertInterface(wanted, status);
  return own || !child ? own : child->queryChannelExpertInterfaceChainToChild(wanted, status);
}

void tChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  attributes.exportAttributes(writer, status);
  // Own attributes come first, so the writer receives the chain from this expert up to its topmost
  // parent.
  if (parent && !status.isFatal()) parent->exportChannelAttributes(writer, status);
}
}
