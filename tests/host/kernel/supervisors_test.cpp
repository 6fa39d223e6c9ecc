#include <gmock/gmock.h>

#include <fstream>

#include "kernel/tSimulatedHardware.h"
#include "kernel/wireForms.h"
#include "kvgufu/clock.h"
#include "kvjwr/digitalSettings.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvqyrl/streams.h"

using namespace nHostTest;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using nKVVUX100::tTypedValue;
using tBlock = nKVWAJ100::tFixedSizeControlParameterBlock;

namespace nKVOVR100 {  // settings that write what a test tells
struct tToldSettings : nKVWAJ100::tPrimitiveSettings {
  tVector<tTypedValue> values;
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<std::decay_t<decltype(*this)>>(status, *this); }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override {
    auto& stream = dynamic_cast<nKVVUX100::tValueWriter&>(writer);
    for (const tTypedValue& value : values) stream.writeValue(value, status);
    tPrimitiveSettings::writeExternal(writer, status);
  }
};
}

namespace {
struct tDeviceFixture : testing::Test {
  tStatus2 status;
  tSimulatedHardware hardware;
  const tConfiguredDevice dev = hardware.addDevice(u"Dev1", 0x7941);
  nKVWAJ110::iRuntime* runtime = nKVWAJ110::tRuntimeFactory::createRuntime("", status);
  ~tDeviceFixture() override { nKVWAJ110::tRuntimeFactory::destroyRuntime(runtime, status); }

  // A primitive with settings registered as the given class.
  u32 add(const char* settingsClass, const char* supervisor, const tVector<tTypedValue>& values) {
    const nKVVUX100::tClassImplementation named(settingsClass, &nKVVUX100::createAbstractInstance, &nKVVUX100::destroyInstance,
                                                nKVVUX100::typeTokenOf<nKVOVR100::tToldSettings>());
    nKVOVR100::tToldSettings settings;
    settings.values = values;
    return add(settings, supervisor);
  }
  u32 add(nKVWAJ100::iPrimitiveSettings& settings, const char* supervisor) {
    const u32 id = runtime->createRuntimePrimitiveID(status);
    ids.push_back(id);
    settings.setRuntimePrimitiveID(id, status);
    auto* changes = nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    changes->addPrimitiveSettings(settings, supervisor, {2, 0}, status);
    runtime->applyChangeList(changes, status);
    nKVWAJ100::tRuntimeSpecificationChangeListFactory::destroyChangeList(changes, status);
    return id;
  }
  tVector<tTypedValue> identify(const tGUID& device, const char* kind) {
    return {device.getWord(0), device.getWord(1), device.getWord(2), device.getWord(3), tNString(kind), i32{0}};
  }
  void send(u32 id, u32 code, std::initializer_list<u32> words = {}, tBlock* reply = nullptr) {
    tBlock request(static_cast<u32>(4 * words.size()), status);
    for (const u32 word : words) request.writeU32(word, status);
    runtime->performControlOperation({id, code}, &request, reply, status);
  }
  tVector<u32> ids;
};
}
