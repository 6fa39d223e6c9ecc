/*
 * Gives a digital channel its transfer attributes and a set of attributes for each line, and
 * answers queries by ID before the base class does. Compiling hands each line's attributes to its
 * node in the line tree. The agreed transfer comes back the other way: the group writes it to the
 * device node, and setCoercedAndMarkVerified copies it into the channel's attributes, so the group
 * has to compile first.
 */
#include "tCDIOChannelExpert.h"

#include "kvviq/tMultiAttributePersister.h"
#include "tDefault.h"
#include "tError.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorLaneNotAccessible = -201130, kErrorNoLineChannelType = -223752;

tLineAttributes* getLineAttributes(tCDIOChannelExpert::tDigLineInfo* line, tStatus2& status) {
  auto* own = objectCast<tCDIOChannelExpert::tCDIOLineInfo>(line, status);
  return own ? &own->attributes : nullptr;
}
}

void tCDIOChannelExpert::initialize(iTaskFacade* newTask, nKVJWX100::tDigDeviceCapabilities* newCapabilities, iChannelExpert* parent,
                                    nKVJWX100::tLineTree* newLineTree, const tCIWString& name,
                                    const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                                    nKVJWX100::iTristateHelper* tristateHelper, tStatus2& status) {
  // The IDs must be in place before the defaults are applied below, because getAttributePtr finds
  // these attributes by ID.
  for (std::size_t row = 0; row < std::size(kTransferAttributes); ++row) transferAttributes[row].initialize(kTransferAttributes[row], newTask);
  device = objectCast<tCDIODeviceCapabilities>(newCapabilities, status);
  const tProductDescriptor* product = device ? device->getProductDescriptor(status) : nullptr;
  tDigChannelExpert::initialize(newTask, newCapabilities, parent, newLineTree, name, place, deviceExpert, tristateHelper, status);
  if (status.isFatal()) return;
  deviceNode = getCDIODeviceNode(*lineTree, status);

  for (tDigLineInfo* line : getLineInfos())
    if (tLineAttributes* attributes = getLineAttributes(line, status))
      std::apply([&](auto&... one) { ((one.setOwner(task), one.setAllValues({}, status)), ...); }, attributes->all());
  applyDefaults(*product, &tAttributeDefaults::channelCDIO, *this, status);
}

void tCDIOChannelExpert::compile(tStatus2& status) {
  tDigChannelExpert::compile(status);
  // The node only borrows the pointer, so the line info must outlive its use. If two channels
  // share a line, the one compiled later replaces the other's attributes.
  for (tDigLineInfo* line : getLineInfos())
    if (tCDIOLineNode* node = castToCDIOLineNode(line->getLineNode(), status)) node->lineAttributes = getLineAttributes(line, status);
  // Lanes are checked for memory map type 0 only.
  if (getMemMapType(status) != 0) return;
  for (const tDigLineInfo* line : getLineInfos()) checkLane(*line->getLineNode(), status);
}

void tCDIOChannelExpert::checkLane(const nKVJWX100::tLineNode& line, tStatus2& status) const {
  // An error raised for one line makes the status fatal, so the lines after it return here and
  // only the first inaccessible one is reported.
  if (status.isFatal() || device->getLane(line.getSubdeviceNode()->getSubdeviceNumber()).isAccessible) return;
  tError(kErrorLaneNotAccessible)
      .value(device->getDeviceName() + u"/" + line.getName(), kUsageLineName)
      .property(direction == kInput ? kLineInputProperty : kLineOutputProperty)
      .raise(status);
}

void tCDIOChannelExpert::setCoercedAndMarkVerified(tStatus2& status) {
  tDigChannelExpert::setCoercedAndMarkVerified(status);
  if (status.isFatal()) return;
  // Rows of the other direction are filled too, from that direction's entry in the node.
  for (tTransferAttribute& attribute : transferAttributes) attribute.takeAgreedValue(*deviceNode, status);
  for (tDigLineInfo* line : getLineInfos())
    if (tLineAttributes* attributes = getLineAttributes(line, status))
      std::apply([](auto&... one) { (one.setVerified(true), ...); }, attributes->all());
}

tTransferAttribute* tCDIOChannelExpert::findTransferAttribute(u32 id) {
  const auto found = std::ranges::find(transferAttributes, id, [](const tTransferAttribute& one) { return one.get().getID(); });
  return id == 0 || found == std::end(transferAttributes) ? nullptr : found;
}

iAttribute* tCDIOChannelExpert::getAttributePtr(u32 id, tStatus2& status) {
  tTransferAttribute* own = status.isFatal() ? nullptr : findTransferAttribute(id);
  return own ? &own->get() : tDigChannelExpert::getAttributePtr(id, status);
}

iAttribute* tCDIOChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tTransferAttribute* own = findTransferAttribute(id);
  // The bulk attributes depend on the connection alone, so they are answered before the direction
  // is resolved. Off the bus the caller gets null.
  if (own && own->getRow().needsBus()) return device->isOnBus() ? &own->get() : nullptr;

  if (isDirectionResolvable && isDirectionPending) {
    resolveDirection();
    // If resolveDirection leaves the flag set, the query fails. The exchange clears the flag, so a
    // later query skips this block and goes by the direction as it stands.
    if (std::exchange(isDirectionPending, false)) status.setCode(kErrorNoLineChannelType, "kvovru");
    if (status.isFatal()) return nullptr;
  }
  // While the direction is still pending, attributes of both directions are offered. Once it is
  // settled, an input channel no longer finds kDigitalOutputTransferMechanism here, and the base
  // class decides.
  if (own && (isDirectionPending || own->getRow().direction == direction)) return &own->get();
  return tDigChannelExpert::queryChannelAttributePtr(id, status);
}

tObject* tCDIOChannelExpert::queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) {
  // The answer follows the node's current access mode: an output with a sample clock hides its
  // input provider, while on demand the request goes up the chain as usual.
  const bool isClockedOutput = direction == kOutput && deviceNode && deviceNode->accessMode == tAccessMode::kBuffered;
  if (isClockedOutput && wanted == nKVVUX100::classOf<nKVQYEL200::iInputProviderExpert>()) return nullptr;
  return queryChannelExpertInterfaceChainToParent(wanted, status);
}

template <class T>
void tCDIOChannelExpert::exportLineAttribute(tAttribute<T> tLineAttributes::*member, nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  // Collects the same attribute of each line, so that the persister gets the values of the whole
  // channel in one call.
  tVector<tAttribute<T>*> ofAllLines;
  for (tDigLineInfo* line : getLineInfos())
    if (tLineAttributes* attributes = getLineAttributes(line, status)) ofAllLines.push_back(&(attributes->*member));
  if (ofAllLines.allocationFailed()) status.setCode(kStatusNoMemory, "kvovru", "includes/kvviq/tMultiAttributePersister", 0);
  if (!status.isFatal()) nKVVIQ200::tMultiAttributePersister<T>::exportUserDesiredValues(ofAllLines, writer, status);
}

void tCDIOChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  for (const tTransferAttribute& attribute : transferAttributes)
    if (!status.isFatal()) attribute.get().exportUserDesiredValue(writer, status);
  exportLineAttribute(&tLineAttributes::filterEnable, writer, status);
  exportLineAttribute(&tLineAttributes::filterInterval, writer, status);
  exportLineAttribute(&tLineAttributes::line11990, writer, status);
  exportLineAttribute(&tLineAttributes::line11989, writer, status);
  exportLineAttribute(&tLineAttributes::line12030, writer, status);
  tDigChannelExpert::exportChannelAttributes(writer, status);
}
}

KV_REGISTER_CLASS(nKVOVX100::tCDIOChannelExpert);
