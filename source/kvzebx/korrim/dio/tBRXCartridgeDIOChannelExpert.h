#pragma once
#include "scaleExpressions.h"
#include "tBRXCartridgeParallelDIODirectionSubExpert.h"
#include "tChannelExpert.h"

namespace nKVOVX100 {
// A channel of lines on a module, below the chassis's expert of the same channel. It has the module's names of the lines, their filters
// and their tristate, and turns the channel's values into the lines of a parallel port. The module's device expert makes and drives it.
class tBRXCartridgeDIOChannelExpert : public tChannelExpert,
                                      public virtual nKVVIQ200::iChannelExpertMultiAttributeAccessor,
                                      public virtual iAttributeProvider,
                                      public virtual nKVQYEL200::iInputProviderExpert,
                                      public virtual nKVQYEL200::iOutputProviderExpert {
 public:
  struct tModule {  // what the channel needs of its module; all of it outlives the channel
    const tDeviceIdentity* identity = nullptr;
    tBRXCartridgeParallelDIODirectionSubExpert* directions = nullptr;  // null: a serial module
    u32 busID = kAllOnes;
    bool hasLineFilter = false;
  };
  struct tSerialPlace {  // of a serial module in the samples of a clocked output
    u32 bitCount = 0, index = 0;
  };

  class tDIOLine : public nKVVIQ200::iAttributeCommittalStrategy {
   public:
    tDIOLine(const tChannelRecord& record, const tPortRecord& port) : record(record), port(port) {}
    bool commit(iAttribute& attribute, tStatus2& status) override;  // of its tristate
    u32 getNumberInModule() const { return port.firstLine + record.line; }
    u32 getBit() const { return getNumberInModule() < 32 ? 1u << getNumberInModule() : 0; }  // in the module's masks

    const tChannelRecord& record;
    const tPortRecord& port;
    tCIWString lineName, parentLineName;
    tAttribute<u32> tristate{kLineTristate};
    tAttribute<u32>* parentTristate = nullptr;
    tBRXCartridgeParallelDIODirectionSubExpert* directions = nullptr;
  };

  // `lineNames` are single lines of the module; `parentLineNames` the same lines as the chassis calls them.
  void initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, const tModule& newModule,
                  const tVector<tCIWString>& lineNames, const tVector<tCIWString>& parentLineNames, tStatus2& status);
  void analyzeChannel(tStatus2& status);
  // At each compile, behind the chassis's: adds its lines to the masks, and brings its expressions up to date.
  void collectLineMasks(tLineMasks& masks, bool isOnDemand, const tSerialPlace& serialPlace, tStatus2& status);
  bool isOutput() const { return direction == kDigitalOutput; }  // once it is analyzed
  std::span<const std::unique_ptr<tDIOLine>> getLines() const { return {lines.data(), lines.size()}; }

  using tChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  void queryChannelAttributePtr(u32 id, tVector<iAttribute*>& found, tStatus2& status) override;
  void queryChannelAttributePtr(u32 id, const tCIWString& given, tVector<iAttribute*>& found, tStatus2& status) override;
  void expandChannelContext(u32 id, const tCIWString& given, tVector<tCIWString>& names, tStatus2& status) override;
  void expandEmptyChannelContext(u32 id, tVector<tCIWString>& names, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  iAttribute* getAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override { return id == kPhysicalLines ? nullptr : attributes.getAttributePtr(id, status); }
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;
  nKVQYEL200::iOutputExpression* getScaledOutputExpression(u32& changed, tStatus2& status) override;

  // The module's filter analysis reads and coerces these, whatever the channel's direction.
  tAttribute<tVector<tCIWString>> physicalLines{kPhysicalLines};
  tAttribute<f64> filterWidth{kModuleLineFilterWidth}, moduleFilterInterval{kModuleFilterInterval}, lineFilterInterval{kLineFilterInterval};
  tAttribute<u32> moduleFilterEnable{kModuleFilterEnable}, lineFilterEnable{kLineFilterEnable};

 private:
  using tChannelExpert::initialize;
  using tLineList = tVector<tDIOLine*>;

  const tDigitalRecord& getRecord() const { return *module.identity->product->digital; }
  bool isSerial() const { return getRecord().ports[0].kind == tPortKind::kSerial; }
  bool hasFiltersPerLine() const { return getRecord().filter && getRecord().filter->isPerLine; }
  void addLine(const tCIWString& lineName, const tCIWString& parentLineName, iAttribute* parentTristate, tStatus2& status);
  void resolveDirection(tStatus2& status);
  void checkUsages(tStatus2& status);

  void rebuildExpressions(bool usesOutputPath, bool isOnDemand, const tSerialPlace& serialPlace, tStatus2& status);
  void describePort(bool usesOutputPath, tStatus2& status);
  void placeInSerialSample(const tSerialPlace& place, tStatus2& status);

  // In moduleLineNames.cpp.
  tVector<tCIWString> expandPhysicalChannel(const tCIWString& physicalName, tStatus2& status) const;
  bool collectLines(const tCIWString& given, tLineList& found, tStatus2& nameStatus, tStatus2& status) const;
  bool namesChannel(const tCIWString& given, tStatus2& status) const;
  iAttribute* queryWholeChannel(u32 id, bool& isPerLine, tStatus2& status);
  std::optional<tLineList> findTristateLines(const tCIWString& given, tStatus2& status) const;
  tLineList getAllLines(tStatus2& status) const;
  tCIWString getFullName(const tCIWString& lineName) const { return module.identity->name + u"/" + lineName; }

  tModule module;
  tVector<std::unique_ptr<tDIOLine>> lines;
  nKVVIQ200::iChannelExpertMultiAttributeAccessor* parentLines = nullptr;
  tAttribute<i32>* channelType = nullptr;  // the parent's, like the next
  tAttribute<u32>* mayBeBuffered = nullptr;
  std::optional<i32> direction;  // kDigitalInput or kDigitalOutput; none: the type has not been read yet

  tBRXCartridgeParallelDIScaleExpression parallelInput;
  tBRXCartridgeParallelDOScaleExpression parallelOutput;
  nKVQYEL200::iInputExpression* inputExpression = nullptr;
  nKVQYEL200::iOutputExpression* outputExpression = nullptr;
  bool haveExpressionsChanged = false, usedOutputPath = false;
};

inline constexpr char kLineChannelFile[] = "source/kvzebx/korrim/dio/tBRXCartridgeDIOChannelExpert";
inline constexpr i32 kErrorAttributeIsPerLine = -229651;
}
