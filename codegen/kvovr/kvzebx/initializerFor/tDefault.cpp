/*
 * Runs default rows in order; setTable and applyDefaults call each other, so a fatal status inside
 * a nested table ends the outer ones too.
 */
#include "tDefault.h"

namespace nKVHARLEK_1_0 {
void tDefault::setTable(const tDefault& row, iAttributeProvider& expert, tStatus2& status) {
  const tTable& table = std::get<tTable>(row.value);
  applyDefaults({table.rows, table.count}, expert, status);
}

void applyDefaults(std::span<const tDefault> rows, iAttributeProvider& expert, tStatus2& status) {
  for (const tDefault& row : rows) {
    if (status.isFatal()) return;
    row.apply(expert, status);
  }
}
}
