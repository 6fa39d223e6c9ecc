#include "eepromFields.h"
#include "kvpuqrl/tUserKernelProxyPrimitiveSettings.h"
#include "kvqyrl/streams.h"
#include "numbers.h"
#include "outputSettings.h"
#include "tBRXCartridgeBaseAORuntimeManager.h"

namespace nKVOVR100 {
namespace {
using nKVPUQRL100::tUserKernelProxyPrimitiveSettings, nKVQYRL100::tNetworkProxyPrimitiveSettings;

template <class S>
struct tStreamEnds {  // codes go into the proxy in this process, and come out of the dispatcher on the kernel side
  tSettingsManager<S> dispatcher, proxy;
};

// The code at which the constants at this address, offset and gain, put an output at zero.
u16 findZeroCode(const tProductDescriptor& product, const tVector<u8>& image, u32 address, tStatus2& status) {
  const tConstantFormat& format = *product.calibration->outputConstants;
  const tScaledConstant offset{static_cast<i64>(readField(image, address, kI32, status)), format.offsetExponent, format.isOffsetNegated};
  const tScaledConstant gain{static_cast<i64>(readField(image, address + sizeof(i32), kU32, status)), format.gainExponent};
  if (gain.code == 0) return 0;
  const f64 code = -offset.toF64() / gain.toF64();
  return code < 0 && !product.analogOutput->isBipolar ? 0 : truncateTo<u16>(code + std::copysign(0.5, code));
}

// The converters of a module, and the way by which one code reaches each.
class tConverterRuntime : public tOutputRuntime {
 public:
  tConverterRuntime(const tNString& hostName, const tDeviceIdentity& module, tStatus2& status) : tOutputRuntime(hostName, module, status) {
    setUpProcessor(status);
    setUpConverters(status);
    setUpTransfer(status);
    setUpConvertRoutes(status);
    addRouteToSlot(u"ao/SampleClock", "ActionBitZero", status);
    if (!status.isFatal()) setUpStream(hostName, status);
  }

  void loadValues(u32 address, const tVector<u8>& image, tStatus2& status) {
    constexpr u32 kPairSize = sizeof(i32) + sizeof(u32);
    for (u32 channel = 0; channel < module.product->analogOutput->channelCount; ++channel)
      addChannel(channel, findZeroCode(*module.product, image, address + kPairSize * channel, status), status);
  }

  void addChannel(u32 channel, u16 code, tStatus2& status) {
    constexpr i32 kImmediateTiming = 2;  // of kOutputTimingMode
    if (status.isFatal()) return;
    tVector<tAODACChannelRecord>& channels = converters.getSettings().channels;
    channels.push_back({.address = outputChannelAddress(module.slotIndex, channel),
                        .timingMode = kImmediateTiming,
                        .identifier = tGeneralIdentifier(module.device, kOutputConverterKind, static_cast<i32>(channel), status)});
    codes.push_back(code);
    checkAllocations(status, channels, codes);
    converters.commit(status, kUpdateFlagClear);
  }

  void start(tStatus2& status) {
    using namespace nKVWAJ100;
    constexpr std::array<u32, 128> kEmptyMemory{};
    commit(status);
    getTarget(dataMemory).send(kWriteDataMemory, std::tuple(u32{0}, u32{kEmptyMemory.size()}, kEmptyMemory), status);
    connectRoutes(status);
    if (isLoaded()) return;
    tVector<tControlOperation> operations = program.getLoadOperations(), unload = program.getUnloadOperations();
    operations.insert(operations.begin(), {scanList.getPrimitiveID(), kControlCommit});
    operations.insert(operations.begin(), {converters.getPrimitiveID(), kControlCommit});
    unload.push_back({converters.getPrimitiveID(), kControlUncommit});
    load(operations, unload, status);
  }

  void write(tStatus2& status) {
    auto* supervisor = holder.getRuntime()->getPrimitiveSupervisor(proxyID, status);
    if (!supervisor) return;  // not started yet: the codes wait
    auto* streams = objectCast<nKVQYRL100::iOutputStreamPrimitiveSupervisor>(supervisor, status);
    nKVQYRL100::iOutputStream* stream = streams ? streams->getOutputStream(status) : nullptr;
    if (!stream) return;
    stream->write(1, 0, codes, 0, status);
    codes.clear();
  }

 private:
  void setUpConverters(tStatus2& status) {
    const tOutputRecord& output = *module.product->analogOutput;
    const u32 busID = program.bus.getPrimitiveID();
    converters.initialize(holder.getHost(), {}, {.supervisor = output.converterSupervisor}, status);
    converters.getSettings().module = {program.misc.getPrimitiveID(), program.processor.getPrimitiveID(), busID};
    converters.commit(status, kUpdateFlagClear);

    timing.initialize(holder.getHost(), module.device, {output.timingControllerSupervisor, kOutputTimingKind}, status);
    timing.getSettings().busID = busID;
    timing.commit(status, kUpdateFlagClear);

    scanList.initialize(holder.getHost(), module.device, {output.scanListSupervisor, kOutputScanListKind}, status);
    scanList.getSettings().busID = busID;
    for (u32 channel = 0; channel < output.channelCount; ++channel) scanList.getSettings().addresses.push_back(channel);
    scanList.getSettings().addresses.checkAllocation(status);
    scanList.commit(status, kUpdateFlagClear);
  }

  void setUpTransfer(tStatus2& status) {
    transfer.initialize(holder.getHost(), {}, {.supervisor = "nKVOVR100::tAOImmedTransferSupervisor"}, status);
    tAOImmedTransferSettings& settings = transfer.getSettings();
    settings.transferKind = module.product->analogOutput->coefficientSize;
    settings.isHardwareTimed = 1;
    settings.converterID = converters.getPrimitiveID();
    settings.timingID = timing.getPrimitiveID();
    settings.factoryName = "nKVOVR100::tPolyWriteAOImmedTransferPrimitiveFactory";
    settings.factoryName.checkAllocation(status);
    transfer.commit(status, kUpdateFlagClear);
  }

  void setUpStream(const tNString& hostName, tStatus2& status) {
    if (!holder.getHost()->isRemote(status))
      return join(local, tUserKernelProxyPrimitiveSettings::getOutputStreamDispatcherPrimitiveSupervisorClassName(),
                  {.supervisor = tUserKernelProxyPrimitiveSettings::getOutputStreamProxyPrimitiveSupervisorClassName(), .where = kInProcess}, status);
    constexpr u32 kNetworkStream = 2, kOtherHost = 10;
    for (tNetworkProxyPrimitiveSettings* end : {&remote.dispatcher.getSettings(), &remote.proxy.getSettings()}) {
      end->kind = kNetworkStream;
      end->hostName = hostName;
      end->hostName.checkAllocation(status);
    }
    const char* proxy = tNetworkProxyPrimitiveSettings::getOutputStreamNetworkProxyPrimitiveSupervisorClassName();
    join(remote, tNetworkProxyPrimitiveSettings::getOutputStreamNetworkDispatcherPrimitiveSupervisorClassName(),
         {.supervisor = proxy, .where = kInProcess, .second = kOtherHost}, status);
  }

  template <class S>
  void join(tStreamEnds<S>& ends, const char* dispatcherSupervisor, const tSupervisorPlace& proxyPlace, tStatus2& status) {
    ends.dispatcher.initialize(holder.getHost(), {}, {.supervisor = dispatcherSupervisor}, status);
    ends.proxy.initialize(holder.getHost(), {}, proxyPlace, status);
    proxyID = ends.proxy.getPrimitiveID();
    ends.dispatcher.getSettings().peerPrimitiveID = transfer.getPrimitiveID();
    for (tSettingsManager<S>* end : {&ends.dispatcher, &ends.proxy}) {
      end->getSettings().streamName = tNString("nKVOVR100::tBRXCartridgeAORuntimeManager::") + module.device.toString();
      end->getSettings().streamName.checkAllocation(status);
      end->commit(status, kUpdateFlagClear);
    }
  }

  tSettingsManager<tAORefactorDACSettings> converters;
  tSettingsManager<tOutputTimingControllerSettings> timing;
  tSettingsManager<tBRXCartridgeAOScanlistSettings> scanList;
  tSettingsManager<tAOImmedTransferSettings> transfer;
  tStreamEnds<tUserKernelProxyPrimitiveSettings> local;  // only one of the two is used
  tStreamEnds<tNetworkProxyPrimitiveSettings> remote;
  u32 proxyID = kAllOnes;
  tVector<u16> codes;  // not written yet
};
}

// Puts the outputs of a module with a converter for each channel at zero, as its constants have it. The module's bring-up calls it.
class tBRXCartridgeAORuntimeManager : public tAORuntimeManagerOf<tConverterRuntime> {};
}

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeAORuntimeManager);
