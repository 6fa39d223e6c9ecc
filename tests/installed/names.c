/* A name belongs to one device or bank, in whatever letters it is written. */
#include <kvsimulated.h>
#include <stdio.h>

int main(void) {
  static const struct {
    const char* name;
    uint32_t product; /* 0x7941 has one bank, 0x7945 two */
    int32_t status;
  } rows[] = {
      {"Dev1", 0x7941, 0},      {"Dev1", 0x7941, -200003}, {"DEV1", 0x7945, -200003}, {"dev1bank1", 0x7941, -200003},
      {"Dev2Bank2", 0x7941, 0}, {"Dev2", 0x7945, -200003}, {"Dev2", 0x7941, 0},
  };
  int failures = 0;
  for (unsigned i = 0; i < sizeof rows / sizeof *rows; ++i) {
    int32_t status = addSimulatedDevice(rows[i].name, rows[i].product, NULL);
    if (status == rows[i].status) continue;
    printf("%s gives status %d, not %d\n", rows[i].name, status, rows[i].status);
    ++failures;
  }
  return failures;
}
