/* What a manufacturing tool in C does with a bank. */
#include <kvovru.h>
#include <stdio.h>

int main(void) {
  uint8_t product[2] = {0, 0}, note = 0;
  int32_t status = readEEPROM_MultiByte("Orvel1Bank", 6, product, 2);
  if (status >= 0) status = writeEEPROM("Orvel1Bank", 1000, 42);
  if (status >= 0) status = readEEPROM("Orvel1Bank", 1000, &note);

  tStatusRecord record = {.size = sizeof(record)};
  destroyRoutingSession(createRoutingSession(&record), &record);
  printf("product %02X%02X, note %d, status %d; session %d\n", product[0], product[1], note, status, record.code);
  return product[0] == 0x79 && product[1] == 0x40 && note == 42 && status == 0 && record.code == 0 ? 0 : 1;
}
