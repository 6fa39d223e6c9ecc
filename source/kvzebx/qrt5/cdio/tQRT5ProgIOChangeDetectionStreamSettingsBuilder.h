#pragma once
#include "tCDIOStreamBuilder.h"

namespace nKVOVX100 {
// The stream of change detection without a buffer: at each change a reader for each port gives its lines, and another one puts them
// together. This base has the readers, the terminal and the masks; only a chassis's builder hands settings to the task.
class tQRT5ProgIOChangeDetectionStreamSettingsBuilder : public tCDIOStreamBuilder {
 public:
  void compile(tStatus2& status) override;
  void addTerminals(tTerminalAdder& adder, u32& changed, tStatus2& status) override;
  void removeAllSettingsFromRuntime(tStatus2& status) override;

 protected:
  void setUp(tStatus2& status) override;
  virtual void compileStreamSettings(tStatus2&) {}
  virtual void compileChangeDetection(tVector<tChangeMasks> /*byPort*/, tStatus2&) {}

  u32 commitReaders(tStatus2& status);  // of the task's ports, and the combining one; gives the bytes of a sample
  u32 getCombiningReaderID() const { return combiner.getPrimitiveID(); }
  void setTerminal(u32 rawDataWidth, u32 primitiveID, tStatus2& status);

 private:
  void withdrawReaders(tStatus2& status);

  using tReader = tSettingsManager<nKVJWR100::tImmedDigStreamSettings>;
  std::unique_ptr<tReader[]> readers;  // by port
  u32 readerCount = 0;
  tSettingsManager<nKVJWR100::tSplittingCombiningSettings> combiner;
  tStreamFlavor flavor;
  nKVQYEL200::tTerminal terminal;
};
}
