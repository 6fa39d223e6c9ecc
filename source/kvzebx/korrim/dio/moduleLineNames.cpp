// How a module's channel of lines answers those who ask for the attributes of several lines, or name lines in place of the channel.
#include "digitalErrors.h"
#include "kvjwx/tDigDeviceCapabilities.h"
#include "tBRXCartridgeDIOChannelExpert.h"
#include "tBRXCartridgePhysicalChannelMapper.h"

namespace nKVOVX100 {
using tMapper = tBRXCartridgePhysicalChannelMapper;

// A single line gives its name, a port those of its lines.
tVector<tCIWString> tBRXCartridgeDIOChannelExpert::expandPhysicalChannel(const tCIWString& physicalName, tStatus2& status) const {
  const tChannelRecord* record = tMapper::findLineRecord(*module.identity->product, physicalName, status);
  if (!record) return {};
  tVector<tCIWString> names =
      record->lineCount == 0 ? tVector<tCIWString>{physicalName} : tVector<tCIWString>(record->lineNames.begin(), record->lineNames.end());
  names.checkAllocation(status);
  return names;
}

// The channel's lines among those of a full name, each once. True: it names no others. Of another device: an error in `nameStatus`.
bool tBRXCartridgeDIOChannelExpert::collectLines(const tCIWString& given, tLineList& found, tStatus2& nameStatus, tStatus2& status) const {
  tCIWString device, linePart;
  nKVJWX100::parseFullyQualifiedPhysicalChannel(given, device, linePart, status);
  if (status.isFatal()) return false;
  if (device != module.identity->name)
    errorOf(kLineChannelFile, kErrorChannelOfOtherDevice).value(module.identity->device, kUsageDevice).value(given, kUsageLineName).raise(nameStatus);
  tVector<tCIWString> physicalNames;
  nKVZODCF100::expandChannelNames(linePart, false, physicalNames, nameStatus);

  bool areAllOwn = true;
  for (const tCIWString& physicalName : physicalNames) {
    tStatus2 lookUp;  // a name that the module lacks is no line of the channel
    for (const tCIWString& lineName : expandPhysicalChannel(physicalName, lookUp)) {
      const tChannelRecord* record = tMapper::findLineRecord(*module.identity->product, lineName, lookUp);
      const auto line =
          std::ranges::find_if(lines, [&](const auto& one) { return &one->record == record && std::ranges::count(found, one.get()) == 0; });
      areAllOwn = areAllOwn && line != lines.end();
      if (line != lines.end()) found.push_back(line->get());
    }
    areAllOwn = areAllOwn && !lookUp.isFatal();
    if (lookUp == kStatusNoMemory) status.merge(lookUp);
  }
  if (nameStatus == kStatusNoMemory) status.merge(nameStatus);
  found.checkAllocation(status);
  return areAllOwn && !nameStatus.isFatal() && !status.isFatal();
}

bool tBRXCartridgeDIOChannelExpert::namesChannel(const tCIWString& given, tStatus2& status) const {
  tLineList found;
  tStatus2 nameStatus;  // another name is no fault here
  return given == name || (collectLines(given, found, nameStatus, status) && found.size() == lines.size());
}

tBRXCartridgeDIOChannelExpert::tLineList tBRXCartridgeDIOChannelExpert::getAllLines(tStatus2& status) const {
  tLineList all;
  for (const auto& line : lines) all.push_back(line.get());
  all.checkAllocation(status);
  return all;
}

// None, without an error: the parent may know the name.
std::optional<tBRXCartridgeDIOChannelExpert::tLineList> tBRXCartridgeDIOChannelExpert::findTristateLines(const tCIWString& given,
                                                                                                         tStatus2& status) const {
  if (given == name) return getAllLines(status);  // first: the name of a channel may also read as that of some of its lines
  tLineList found;
  tStatus2 nameStatus;
  collectLines(given, found, nameStatus, status);
  if (!nameStatus.isFatal()) return found;
  if (!parentLines) status.merge(nameStatus);
  return std::nullopt;
}

// The one attribute of the whole channel. That an attribute exists only for each line is no error here.
iAttribute* tBRXCartridgeDIOChannelExpert::queryWholeChannel(u32 id, bool& isPerLine, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tLocalStatus own(status);
  iAttribute* attribute = queryChannelAttributePtr(id, own);
  isPerLine = own == kErrorAttributeIsPerLine;
  if (isPerLine) own.clear();
  return attribute;
}

void tBRXCartridgeDIOChannelExpert::queryChannelAttributePtr(u32 id, tVector<iAttribute*>& found, tStatus2& status) {
  if (status.isFatal()) return;
  bool isPerLine = false;
  if (id == kLineTristate) {
    for (const auto& line : lines) found.push_back(&line->tristate);
  } else if (iAttribute* attribute = queryWholeChannel(id, isPerLine, status)) {
    found.push_back(attribute);
  }
  if (isPerLine && parentLines) parentLines->queryChannelAttributePtr(id, found, status);
  found.checkAllocation(status);
}

void tBRXCartridgeDIOChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString& given, tVector<iAttribute*>& found, tStatus2& status) {
  if (status.isFatal()) return;
  bool isPerLine = false;
  const std::optional<tLineList> named = id == kLineTristate ? findTristateLines(given, status) : std::nullopt;
  iAttribute* attribute = id != kLineTristate && namesChannel(given, status) ? queryWholeChannel(id, isPerLine, status) : nullptr;
  if (named) {
    for (tDIOLine* line : *named) found.push_back(&line->tristate);
  } else if (attribute) {
    found.push_back(attribute);
  } else if (parentLines && !status.isFatal()) {
    parentLines->queryChannelAttributePtr(id, given, found, status);
  }
  found.checkAllocation(status);
}

void tBRXCartridgeDIOChannelExpert::expandChannelContext(u32 id, const tCIWString& given, tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  bool isPerLine = false;
  if (const std::optional<tLineList> named = id == kLineTristate ? findTristateLines(given, status) : std::nullopt) {
    for (const tDIOLine* line : *named) names.push_back(getFullName(line->lineName));
  } else if (id != kLineTristate && namesChannel(given, status) && queryWholeChannel(id, isPerLine, status)) {
    names.push_back(given);
  } else if (parentLines && !status.isFatal()) {
    parentLines->expandChannelContext(id, given, names, status);
  }
  names.checkAllocation(status);
}

void tBRXCartridgeDIOChannelExpert::expandEmptyChannelContext(u32 id, tVector<tCIWString>& names, tStatus2& status) {
  if (status.isFatal()) return;
  bool isPerLine = false;
  if (id == kLineTristate) {
    for (const auto& line : lines) names.push_back(getFullName(line->lineName));
  } else if (id == kLineOrder) {
    for (const tCIWString& physicalName : physicalLines.getValue(status)) {
      const tVector<tCIWString> expanded = expandPhysicalChannel(physicalName, status);
      for (std::size_t i = expanded.size(); i-- > 0;) names.push_back(getFullName(expanded[i]));
    }
  } else if (queryWholeChannel(id, isPerLine, status)) {
    names.push_back(name);
  }
  if (isPerLine && parentLines) parentLines->expandEmptyChannelContext(id, names, status);
  names.checkAllocation(status);
}
}
