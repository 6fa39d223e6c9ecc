#pragma once
#include <stdint.h>

#ifdef __cplusplus
#define KV_INITIALLY(value) = value
#else
#define KV_INITIALLY(value)
typedef struct tStatusRecord tStatusRecord;
#endif

struct tStatusRecord {              // a status as plain memory; in C begin with tStatusRecord status = {.size = sizeof(status)};
  uint32_t size KV_INITIALLY(208);  // what the writer provides; below 208 it ends with the code
  int32_t code KV_INITIALLY(0);     // negative: error, positive: warning
  char component[10] KV_INITIALLY({});
  char file[101] KV_INITIALLY({});
  uint8_t reserved1 KV_INITIALLY(0);
  uint32_t line KV_INITIALLY(0);
  uint32_t reserved2 KV_INITIALLY(0);
  uint64_t extra[10] KV_INITIALLY({});  // ends at the first zero
};
#undef KV_INITIALLY
