#pragma once
#include "kvduz/tRouteSpecifier.h"
#include "kvqrt5x/counterInitializers.h"
#include "kvqyel/expressions.h"
#include "kvqyel/tTerminal.h"
#include "kvviq/iChannelExpert.h"
#include "kvviq/iDeviceExpert.h"
#include "kvviq/iTimingExpert.h"
#include "kvviq/tAttribute.h"

namespace nKVQRT5X100 {
using nKVVIQ200::iAttribute;
class tCounterChannelExpert;

struct tCounterDevice {  // what the experts of one device share
  nKVVIQ200::iTaskFacade* task = nullptr;
  IkojObjectEZPtr storageObject;
  nKVVUX100::tGUID guid;
  tCIWString name;
  tVector<tCounterChannelExpert*> channels;  // in the order of their making
  iCounterLEQInitializer* initializer = nullptr;
  const nKVQRT5R100::tTimingEngineCapabilities* timingEngine = nullptr;
};
struct tCounterChannelParameters {
  tCounterDevice* device = nullptr;
  tCIWString name;
  u32 counter = 0;
};
struct tCounterAttributes;  // the attributes of one counter expert

// One counter. It gives the kernel side a primitive; as an input it has a u32 in the frames of its device.
class tCounterChannelExpert : public virtual nKVVIQ200::iChannelExpert,
                              public virtual iAttributeProvider,
                              public virtual nKVQYEL200::iInputProviderExpert {
 public:
  explicit tCounterChannelExpert(const tCounterChannelParameters& parameters);
  ~tCounterChannelExpert() override;
  virtual void initialize(tStatus2& status);
  u32 getPrimitiveID(tStatus2& status) const;  // from `initialize` on
  const tCIWString& getChannelName() const { return parameters.name; }
  void getStartTriggerDestinationTerminal(tCIWString& terminal, tStatus2& status) const;     // "/Dev1/_Ctr0StartTrigger"
  void getStartArmTriggerDestinationTerminal(tCIWString& terminal, tStatus2& status) const;  // "/Dev1/_Ctr0ArmStartTrigger"

  void setChildChannelExpert(iChannelExpert& child, tStatus2& status) override;
  iAttribute* queryChannelAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;  // through getAttributePtr; a method only for its own usage
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  iAttribute* getAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;

 protected:
  tCounterChannelParameters parameters;

 private:
  friend class tCounterTimingExpert;
  friend class tCounterDeviceExpert;
  bool isInput() const;
  tCIWString getTerminal(const char* signal, tStatus2& status) const;
  void applyMeasurementDefaults(tStatus2& status);
  void compile(u32 streamID, u32 frameOffset, tStatus2& status);  // the place of an input
  void compilePulsesRoute(const tCIWString& terminal, tStatus2& status);

  u32 primitiveID = kAllOnes;
  bool isAdded = false;                    // the task has its settings
  nKVDUZ220::tRouteSpecifier pulsesRoute;  // of an output whose pulses go to another terminal than its own
  nKVQYEL200::tInputDataSpecification count;
  bool hasCountMoved = true;
  iChannelExpert* child = nullptr;
  std::unique_ptr<tCounterAttributes> attributes;
};

class tUnimplementedMethodsTimingExpert : public virtual nKVVIQ200::iTimingExpert, public virtual iAttributeProvider {  // all -50256
 public:
  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) override;
  iAttribute* queryTimingAttributePtr(u32 id, u32 container, tStatus2& status) override;
  u32 createTimingAttributeContainer(u32 id, tStatus2& status) override;
  void destroyTimingAttributeContainer(u32 container, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
};
// The clock and triggers of a device's own counters. Its device expert makes it, owns it and passes the steps of the task on to it.
class tCounterTimingExpert : public tUnimplementedMethodsTimingExpert {
 public:
  tCounterTimingExpert();  // for creation by name; not to be used
  explicit tCounterTimingExpert(tCounterDevice& device);
  ~tCounterTimingExpert() override;
  virtual void initialize(tStatus2& status);
  virtual void analyzeTiming(tStatus2& status);
  virtual void compile(tStatus2& status);
  virtual void addCommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status);
  virtual void addStartControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status);
  virtual void addStopControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status);
  virtual void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status);
  tCounterChannelExpert* _findFirstChannel(tStatus2& status) const;  // null: no channel

  using tUnimplementedMethodsTimingExpert::getAttributePtr;
  using tUnimplementedMethodsTimingExpert::queryTimingAttributePtr;
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;
  void exportTimingAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;

 protected:
  tCounterDevice* device = nullptr;

 private:
  void addControlOperations(u32 code, nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) const;  // one for each compiled channel

  std::unique_ptr<tCounterAttributes> attributes;
};

// The base of the expert of a device's own counters. A derived class registers its attributes before it calls this `initialize`, which gives all
// of them their defaults, and asks its own before it passes a query on.
class tCounterDeviceExpert : public virtual nKVVIQ200::iDeviceExpert,
                             public virtual nKVVIQ200::iControlProviderExpert,
                             public virtual iAttributeProvider,
                             public virtual nKVQYEL200::iTerminalProviderExpert {
 public:
  tCounterDeviceExpert();
  ~tCounterDeviceExpert() override;
  virtual tCounterTimingExpert* allocateTimingExpert(nKVVIQ200::iTaskFacade* task, tStatus2& status);
  virtual tCounterChannelExpert* allocateChannelExpert(const tCounterChannelParameters& parameters, tStatus2& status);

  nKVVUX100::tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;
  void initialize(nKVVIQ200::iTaskFacade* task, IkojObjectEZPtr storageObject, tStatus2& status) override;
  void setParentExpert(iDeviceExpert* parent, tStatus2& status) override;
  void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
  nKVVIQ200::iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                           tStatus2& status) override;
  void disableChannel(const tCIWString& name, tStatus2& status) override;
  void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;
  void addCommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addStartControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addStopControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;  // through the virtual queryDeviceAttributePtr
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;

 protected:
  tCounterDevice device;
  tCounterTimingExpert* timingExpert = nullptr;  // owned

 private:
  void findDevice(tStatus2& status);

  tVector<iDeviceExpert*> children;  // modules whose lines the counters use
  nKVQYEL200::tTerminal terminal;
  std::unique_ptr<tCounterAttributes> attributes;
};
}
