#pragma once
#include <list>
#include <utility>
#include "kvzodcf/physicalChannels.h"
#include "kvzodcf/storageObjects.h"

namespace nKVZODCF100 {
// The devices of a configuration and their channels. An unknown name or GUID: -200220; an unknown channel: -200170.
class tDeviceConfiguration {
 public:
  // A supplier lists all channels of a device at each question. While one of these lives, each is asked only once: for a caller who looks up
  // many channels in a row.
  class tChannelCache {
   public:
    explicit tChannelCache(tDeviceConfiguration& devices) : devices(devices), outer(std::exchange(devices.cache, this)) {}
    ~tChannelCache() { devices.cache = outer; }
    tChannelCache(const tChannelCache&) = delete;
    tChannelCache& operator=(const tChannelCache&) = delete;

   private:
    friend class tDeviceConfiguration;
    tDeviceConfiguration& devices;
    tChannelCache* outer;
    std::list<std::pair<nKVVUX100::tGUID, tVector<tPhysicalChannelInfo>>> lists;
  };

  void getDevices(tVector<nKVVUX100::tGUID>& devices, u32 flag, nKVJOXT100::tStatus2& status) const;  // flag 1; all devices and modules
  nKVVUX100::tGUID getDeviceGuidByDeviceIdentifier(const tCIWString& name, nKVJOXT100::tStatus2& status) const;
  tCIWString getDeviceIdentifier(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) const;  // its name
  u32 getProductNumber(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) const;
  bool getDevicePresentState(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) const;
  void getConnectedAccessoriesForDevice(const nKVVUX100::tGUID& device, tVector<nKVVUX100::tGUID>& accessories,
                                        tVector<nKVVUX100::tGUID>& accessorySides, nKVJOXT100::tStatus2& status) const;  // parallel lists

  void getPhysicalChannels(const nKVVUX100::tGUID& device, tVector<tPhysicalChannelInfo>& channels, nKVJOXT100::tStatus2& status) const;
  // The record of the channels that a text names: "ai0:3", "port0".
  void getComponentList(const nKVVUX100::tGUID& device, const tCIWString& channels, tVector<tPhysicalChannelRecord>& components,
                        nKVJOXT100::tStatus2& status) const;
  // The records of all devices that serve these channels, the outermost first. This is how a task finds its experts.
  void getChannelRecords(const tPhysicalChannelRecord& channel, tVector<tPhysicalChannelRecord>& records, nKVJOXT100::tStatus2& status) const;
  void expandPortPhysicalChannel(const nKVVUX100::tGUID& device, const tCIWString& port, tVector<tCIWString>& lines,
                                 nKVJOXT100::tStatus2& status) const;
  u32 getNumLinesInPort(const nKVVUX100::tGUID& device, const tCIWString& port, nKVJOXT100::tStatus2& status) const;
  void getFilteredDevicePhysicalChannelsFromUsageType(const nKVVUX100::tGUID& device, i32 usageType, tVector<tCIWString>& channels,
                                                      nKVJOXT100::tStatus2& status) const;

 private:
  friend class tZODConfiguration;
  explicit tDeviceConfiguration(tZODConfiguration& configuration) : configuration(configuration) {}
  const tVector<tPhysicalChannelInfo>& listChannels(const nKVVUX100::tGUID& device, tVector<tPhysicalChannelInfo>& room,
                                                    nKVJOXT100::tStatus2& status) const;

  tZODConfiguration& configuration;
  tChannelCache* cache = nullptr;
};
// Which chassis holds a module.
class tBRXConfiguration {
 public:
  nKVVUX100::tGUID getBRXChassisGUIDFromBRXModule(const nKVVUX100::tGUID& module, nKVJOXT100::tStatus2& status) const;
};

// What a host knows of its hardware. Use it between `initialize` and `finalize`, which takes back what wasn't saved.
class tZODConfiguration {
 public:
  tZODConfiguration() = default;
  ~tZODConfiguration();  // takes back what is not saved
  tZODConfiguration(const tZODConfiguration&) = delete;
  tZODConfiguration& operator=(const tZODConfiguration&) = delete;

  void initialize(const tWString& hostNameOrURL, u32 flag, nKVJOXT100::tStatus2& status);
  void initialize2(const IkojStorageEZPtr& openStorage, nKVJOXT100::tStatus2& status);
  void saveConfiguration(nKVJOXT100::tStatus2& status);
  void revertConfiguration(nKVJOXT100::tStatus2& status);
  void finalize(nKVJOXT100::tStatus2& status);

  tDeviceConfiguration& getDeviceConfiguration() { return deviceConfiguration; }
  const tBRXConfiguration& getBRXConfiguration() const { return brxConfiguration; }
  tWString getSystemHostname() const;                               // as given to `initialize`, or the storage's URL
  IkojStorageEZPtr getStorage(nKVJOXT100::tStatus2& status) const;  // null before `initialize` and after `finalize`
  IkojStorageEZPtr getSecondaryStorage(nKVJOXT100::tStatus2& status) const { return getStorage(status); }

  // True when the object has the capability.
  static bool getCapabilityByCLSID(const IkojObjectEZPtr& object, const nKVVUX100::tGUID& classID, IkojObjectEZPtr& capability,
                                   nKVJOXT100::tStatus2& status);

 private:
  IkojStorageEZPtr storage;
  tDeviceConfiguration deviceConfiguration{*this};
  tBRXConfiguration brxConfiguration;
};

tZODConfiguration* getZODConfigInstanceNoDelay(const tWString& url, nKVJOXT100::tStatus2& status);  // one for the process, never deleted
}
