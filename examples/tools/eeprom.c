/* A manufacturing tool in C: asks a bank for its product number, and leaves a note in its EEPROM. */
#include <kvovru.h>
#include <kvsimulated.h>
#include <stdio.h>

int main(void) {
  int32_t status = addSimulatedDevice("Dev1", 0x7941, NULL);

  uint8_t product[2] = {0, 0}, note = 0;
  if (status >= 0) status = readEEPROM_MultiByte("Dev1Bank1", 6, product, 2);
  if (status >= 0) status = writeEEPROM("Dev1Bank1", 1000, 42);
  if (status >= 0) status = readEEPROM("Dev1Bank1", 1000, &note);
  printf("Dev1Bank1 is product %02X%02X and keeps the note %d, status %d\n", product[0], product[1], note, status);

  tStatusRecord record = {.size = sizeof(record)}; /* most other functions tell their status this way */
  destroyRoutingSession(createRoutingSession(&record), &record);
  return status < 0 || record.code < 0;
}
