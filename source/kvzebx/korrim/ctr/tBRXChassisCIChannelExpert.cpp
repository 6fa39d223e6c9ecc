/*
 * Gives a chassis's counter channel its one own attribute and product default, and lets it supply
 * transfer values to a scan in place of counting channels.
 */
#include "tBRXChassisCIChannelExpert.h"
#include "attributeHashes.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisCIChannelExpert);

namespace nKVOVX100 {
const iAttributeHash& tBRXChassisCIChannelExpert::getKeys() const { return kBRXChassisCIChannelExpertAttributeHash; }

void tBRXChassisCIChannelExpert::setUp(tStatus2& status) {
  attributes.addAttribute(counter11986, status);
  applyDefaults(*product, &tAttributeDefaults::channelCI, attributes, status);
}

void tBRXChassisCIChannelExpert::lendTransferValues(tScanTransfer& scan, tStatus2& status) {
  compareWithScan(scan, status);
  // Cleared last, so the flags stay down whatever the comparison did.
  scan.isMechanismSet = scan.isBulkSizeSet = scan.isBulkCountSet = false;
}
}
