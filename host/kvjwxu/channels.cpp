#include <algorithm>
#include "kvjwx/tChannelGroup.h"
#include "kvviq/tMultiAttributePersister.h"

namespace nKVJWX100 {
using namespace nKVRVTA100;
using nKVVIQ200::iChannelExpert;
using nKVVUX100::tClass, nKVVUX100::tObject, nKVVUX100::classOf;

namespace {
constexpr char kComponent[] = "kvjwxu";
constexpr i32 kUnknownLine = -200170;
constexpr u32 kLinesPerByte = 8;
}

bool tTristateCommittal::commit(iAttribute& attribute, tStatus2& status) {
  auto* tristate = nKVVIQ200::castToAttribute<u32>(&attribute, status);
  if (!tristate) return true;
  for (tEntry& entry : entries)
    if (entry.attribute == &attribute) entry.tristate = tristate->getCoercedValue();
  return false;
}

void tTristateCommittal::addEntry(tLineNode& line, const iAttribute& attribute, u32 tristate, tStatus2& status) {
  tSubdeviceNode* port = line.getSubdeviceNode();
  const auto place =
      std::ranges::find_if(entries, [&](const tEntry& one) { return one.subdevice->getSubdeviceNumber() >= port->getSubdeviceNumber(); });
  tryAllocating(status, [&] { entries.insert(place, {&line, port, 1u << line.getLineNumber() % 32, tristate, &attribute}); });
}

void tDigChannelExpert::tDigLineInfo::setLineNode(tLineNode* value) {
  if (lineNode) --lineNode->userCount;
  lineNode = value;
  if (lineNode) ++lineNode->userCount;
}

tDigChannelExpert::~tDigChannelExpert() {
  for (tDigLineInfo* line : lineInfos) delete line;
}

void tDigChannelExpert::initialize(nKVVIQ200::iTaskFacade* newTask, tDigDeviceCapabilities* newCapabilities, iChannelExpert* newParent,
                                   tLineTree* newLineTree, const tCIWString& newName, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                   nKVVIQ200::iDeviceExpert*, iTristateHelper* tristateHelper, tStatus2& status) {
  if (status.isFatal()) return;
  task = newTask;
  capabilities = newCapabilities;
  parent = newParent;
  lineTree = newLineTree;
  name = newName;
  name.checkAllocation(status);

  const tVector<tCIWString>& lineNames = place.getPhysicalChannelConfigurationRef().getPhysicalChannelNameVtrRef();
  channelTypeAttribute.setAllValues(kDigitalInput, status);
  channelTypeAttribute.setObserver(this);
  physicalLines.setAllValues(lineNames, status);
  mayBeBuffered.setAllValues(1, status);
  for (nKVVIQ200::tAttributeBase* own : std::initializer_list<nKVVIQ200::tAttributeBase*>{&channelTypeAttribute, &physicalLines, &mayBeBuffered})
    own->setOwner(task);

  tristateCommittal.reset(_createTristateCommittal(task, lineTree, tristateHelper, status));
  for (const tCIWString& lineName : lineNames) addLine(lineName, status);
}

void tDigChannelExpert::addLine(const tCIWString& lineName, tStatus2& status) {
  u32 port = 0, number = 0;
  if (!capabilities->findPhysicalChannelByName(lineName, port, number, status)) status.setCode(kUnknownLine, kComponent);
  if (status.isFatal()) return;
  std::unique_ptr<tDigLineInfo> made(_createLineInfo(status));
  if (made) lineInfos.push_back(made.get());
  lineInfos.checkAllocation(status);
  if (status.isFatal()) return;

  tDigLineInfo& line = *made.release();
  line.setLineNode(lineTree->findOrInsert(port, number, status));
  if (status.isFatal()) return;
  line.getLineNode()->setName(lineName, status);
  nKVVIQ200::tAttribute<u32>& tristate = *line.getTristateAttribute();
  tristate.setAllValues(0, status);
  tristate.setOwner(task);
  tristate.setCommittalStrategy(tristateCommittal.get());
  tristateCommittal->addEntry(*line.getLineNode(), tristate, 0, status);
}

void tDigChannelExpert::removeNodesFromLineTree() {
  for (tDigLineInfo* line : lineInfos) {
    tLineNode* node = line->getLineNode();
    line->setLineNode(nullptr);
    lineTree->removeLine(node);
  }
}

// Users set the timing before anything is verified, and its expert depends on the direction.
void tDigChannelExpert::attributeChanged(const iAttribute&, iAttribute&, tStatus2&) {
  isDirectionResolvable = true;
  resolveDirection();
}

void tDigChannelExpert::resolveDirection() {
  const i32 type = channelTypeAttribute.getCoercedValue();
  isDirectionPending = type != kDigitalInput && type != kDigitalOutput;
  if (!isDirectionPending) direction = type == kDigitalOutput ? kOutput : kInput;
}

void tDigChannelExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  resolveDirection();
  if (isDirectionPending) status.setCode(kStatusUnexpected, kComponent);
}

void tDigChannelExpert::setCoercedAndMarkVerified(tStatus2& status) {
  if (status.isFatal()) return;
  channelTypeAttribute.setVerified(true);
  physicalLines.setVerified(true);
  mayBeBuffered.setVerified(true);
  for (tDigLineInfo* line : lineInfos) line->getTristateAttribute()->setVerified(true);
}

// A stream is set once the lines have their final places in its samples.
void tDigChannelExpert::setInputPrimitiveID(u32, tStatus2& status) {
  placeLines(input, status);
  isInputNew = true;
}

void tDigChannelExpert::setOutputPrimitiveID(u32, tStatus2& status) {
  placeLines(output, status);
  isOutputNew = true;
}

void tDigChannelExpert::placeLines(nKVQYEL200::tDigitalDataSpecification& specification, tStatus2& status) const {
  tVector<u32> portBytes, lineBits;
  for (const auto& [portNumber, port] : lineTree->getSubdevices()) {
    const std::size_t countBefore = lineBits.size();
    for (const auto& [number, line] : port->getLines())
      if (std::ranges::find(lineInfos, line.get(), &tDigLineInfo::getLineNode) != lineInfos.end()) lineBits.push_back(line->streamBitOffset);
    if (lineBits.size() > countBefore) portBytes.insert(portBytes.end(), port->streamByteOffsets, port->streamByteOffsets + port->byteCount);
  }
  specification.setPortByteOffsetVtr(portBytes, status);
  specification.setLineBitOffsetVtr(lineBits, status);
}

nKVQYEL200::iInputExpression* tDigChannelExpert::getInputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (std::exchange(isInputNew, false)) changed = 1;
  return &input;
}

nKVQYEL200::iOutputExpression* tDigChannelExpert::getScaledOutputExpression(u32& changed, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (std::exchange(isOutputNew, false)) changed = 1;
  return &output;
}

// Attributes

iAttribute* tDigChannelExpert::getAttributePtr(u32 id, tStatus2& status) {
  for (iAttribute* own : std::initializer_list<iAttribute*>{&channelTypeAttribute, &physicalLines, &mayBeBuffered})
    if (own->getID() == id && !status.isFatal()) return own;
  return nullptr;
}

iAttribute* tDigChannelExpert::getAttributePtr(u32, const tCIWString&, tStatus2&) { return nullptr; }

iAttribute* tDigChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  iAttribute* own = tDigChannelExpert::getAttributePtr(id, status);
  return own || !parent || status.isFatal() ? own : parent->queryChannelAttributePtr(id, status);
}

iAttribute* tDigChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) {
  if (channel == name) return queryChannelAttributePtr(id, status);
  return parent && !status.isFatal() ? parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

void tDigChannelExpert::queryChannelAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (status.isFatal()) return;
  if (id == kLineTristate) {
    for (tDigLineInfo* line : lineInfos) attributes.push_back(line->getTristateAttribute());
  } else if (iAttribute* attribute = queryChannelAttributePtr(id, status)) {
    attributes.push_back(attribute);
  }
  attributes.checkAllocation(status);
}

void tDigChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) {
  if (channel == name) queryChannelAttributePtr(id, attributes, status);
}

void tDigChannelExpert::expandEmptyChannelContext(u32 id, tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  if (id == kLineTristate) {
    for (const tDigLineInfo* line : lineInfos) names.push_back(capabilities->getDeviceName() + u"/" + line->getLineNode()->getName());
  } else if (queryChannelAttributePtr(id, status)) {
    names.push_back(name);
  }
  names.checkAllocation(status);
}

void tDigChannelExpert::expandChannelContext(u32 id, const tCIWString& channel, tVector<tCIWString>& names, tStatus2& status) {
  if (channel == name) expandEmptyChannelContext(id, names, status);
}

void tDigChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  for (const iAttribute* own : std::initializer_list<const iAttribute*>{&channelTypeAttribute, &physicalLines, &mayBeBuffered})
    if (!status.isFatal()) own->exportUserDesiredValue(writer, status);
  tVector<nKVVIQ200::tAttribute<u32>*> tristates;
  for (tDigLineInfo* line : lineInfos) tristates.push_back(line->getTristateAttribute());
  tristates.checkAllocation(status);
  if (!status.isFatal()) nKVVIQ200::tMultiAttributePersister<u32>::exportUserDesiredValues(tristates, writer, status);
  if (parent && !status.isFatal()) parent->exportChannelAttributes(writer, status);
}

void tDigChannelExpert::beginAttributeTransaction(u32, tStatus2&) {}
void tDigChannelExpert::endAttributeTransaction(u32, tStatus2&) {}

// The chain of experts

static bool isFaceOfChannel(const tClass& wanted) {
  return wanted == classOf<iChannelExpert>() || wanted == classOf<nKVVIQ200::iChannelExpertMultiAttributeAccessor>() ||
         wanted == classOf<nKVVIQ200::iAttributeTransaction>() || wanted == classOf<nKVQYEL200::iInputProviderExpert>() ||
         wanted == classOf<nKVQYEL200::iOutputProviderExpert>();
}

void tDigChannelExpert::setChildChannelExpert(iChannelExpert& newChild, tStatus2& status) {
  if (!status.isFatal()) child = &newChild;
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isFaceOfChannel(wanted)) return this;
  return parent ? parent->queryChannelExpertInterfaceChainToParent(wanted, status) : nullptr;
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isFaceOfChannel(wanted)) return this;
  return child ? child->queryChannelExpertInterfaceChainToChild(wanted, status) : nullptr;
}

void tChannelGroup::compile(tStatus2& status) {
  for (tDigChannelExpert* channel : *channels) channel->compile(status);
  tDeviceNode* device = lineTree->getDeviceNodeRef(status);
  if (status.isFatal()) return;
  if (!channels->empty()) direction = channels->front()->getChannelType();

  device->byteCounter = 0;
  for (const auto& [portNumber, port] : lineTree->getSubdevices()) {
    const tSubdeviceCaps* caps = capabilities->findSubdeviceCapsByNumber(portNumber, status);
    if (!caps || caps->lineCount > kLinesPerByte * std::size(port->streamByteOffsets)) return void(status.setCode(kStatusUnexpected, kComponent));
    for (const auto& [number, line] : port->getLines()) line->streamBitOffset = device->byteCounter * kLinesPerByte + number;
    port->byteCount = (caps->lineCount + kLinesPerByte - 1) / kLinesPerByte;
    for (u32 byte = 0; byte < port->byteCount; ++byte) port->streamByteOffsets[byte] = device->byteCounter++;
  }
}
}
