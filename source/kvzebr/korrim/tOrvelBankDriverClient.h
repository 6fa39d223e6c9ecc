#pragma once
#include "tBRXCartridgeDriverClient.h"
#include "tOrvelChannelLEDController.h"

namespace nKVOVR100 {
// The driver client of a bank: that of any module, with the LEDs at the bank's channels.
class tOrvelBankDriverClient : public tBRXCartridgeDriverClient {
 public:
  void initialize(nKVWAJ120::tDriverProxy& newProxy, tStatus2& status) override;
  void reset(tStatus2& status) override;
  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;

 private:
  std::unique_ptr<tOrvelChannelLEDController> leds;  // null: this bank has none
};
}
