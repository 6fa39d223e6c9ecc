/*
 * Keeps a channel's auto-zero mode, its hold on the hidden ground channel and its subtraction
 * expression in step. A change of mode arrives through the observer, which takes or gives up the
 * hold at once. Later the mode is compared across the scan and turned into a code, and the
 * expression is wrapped first and given its ground input second. The mode must not change between
 * those two steps, since both ask `isOn` anew.
 */
#include "tAIAutoZeroSubExpert.h"
#include "attributeAccess.h"
#include "codeTable.h"
#include "expertInterfaces.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorAutoZeroModesDiffer = -201098;
constexpr tCodeRow<i32> kCodes[] = {{kNone, tAIAutoZeroSubExpert::kOffCode},
                                    {kOnce, tAIAutoZeroSubExpert::kOnceCode},
                                    {kEverySample, tAIAutoZeroSubExpert::kEverySampleCode}};
}

// If the channel still holds the ground channel, the task is called here, so it must still exist.
tAIAutoZeroSubExpert::~tAIAutoZeroSubExpert() {
  tStatus2 dropped;  // nobody is left to hear of it
  releaseZeroReference(dropped);
}

void tAIAutoZeroSubExpert::initialize(tZEBAttributeMap& attributes, const tFrontEndRecord& frontEnd, nKVVIQ200::iChannelTaskFacade& newTask,
                                      const tNames& newNames, tStatus2& status) {
  task = &newTask;
  names = newNames;
  isSupported = frontEnd.autoZeroCount > 0;
  attributes.add(std::tie(mode, referenceName), status);
  if (isSupported) mode.setObserver(this);
}

// The ground input would otherwise be zeroed against itself.
bool tAIAutoZeroSubExpert::isNeverZeroed() const {
  return findInName(*names.physicalChannel, kColdJunctionPrefix) >= 0 || *names.physicalChannel == kGroundInput;
}

bool tAIAutoZeroSubExpert::isOn(i32 errorForUnknownMode, tStatus2& status) {
  return isSupported && codeOf(kCodes, mode.getValue(status), errorForUnknownMode, status) != kOffCode;
}

// A reference is taken only when none is named and none is held. A change from once to every
// sample therefore keeps the present one, and a name given by the user is not replaced.
void tAIAutoZeroSubExpert::attributeChanged(const iAttribute&, iAttribute& attribute, tStatus2& status) {
  if (&attribute != &mode) status.setCode(kStatusNotSupported, "kvovru");
  if (isNeverZeroed() && !isSetByUser(mode)) mode.setCoercedValue(kNone, status);  // what the user asks for is refused at the next verify
  if (isOn(kStatusNotSupported, status)) {
    if (referenceName.getValue(status).empty() && heldName.empty()) holdZeroReference(status);
    return;
  }
  pushValue(referenceName, tCIWString(), status);
  releaseZeroReference(status);
}

// The name depends on the device alone, so for "Dev1" it is "_Dev1/" and the ground input. The
// first channel to need it creates the hidden channel; later ones only join as users.
void tAIAutoZeroSubExpert::holdZeroReference(tStatus2& status) {
  tCIWString name = tWString(u"_") + *names.device + u"/" + kGroundInput;
  name.checkAllocation(status);
  if (status.isFatal()) return;
  if (task->hasChannel(name, status)) {
    task->addChannelUser(name, *names.channel, status);
  } else {
    const nKVVIQ200::tLocalChannelSpecification ground{name, *names.device, {kGroundInput}, {u"_AICustomScale"}};
    checkAllocations(status, ground.name, ground.endpointDevice, ground.physicalChannelNames, ground.scaleNames);
    if (!status.isFatal()) task->addHiddenChannel(ground, *names.channel, status);
  }
  if (status.isFatal()) return;

  // The name is recorded before the steps that can still fail, because `releaseZeroReference`
  // finds what to undo by it. The undoing needs its own status, as a fatal one would make it
  // return at once.
  heldName = std::move(name);
  reference = task->getChannelExpert(heldName, status);
  if (!reference) status.setCode(kStatusUnexpected, "kvovru");
  pushValue(referenceName, heldName, status);
  if (!status.isFatal()) return;
  tLocalStatus own(status);  // the mode will be what it was
  releaseZeroReference(own);
}

void tAIAutoZeroSubExpert::releaseZeroReference(tStatus2& status) {
  if (status.isFatal() || heldName.empty()) return;
  const tCIWString name = std::move(heldName);
  reference = nullptr;
  if (task->hasChannel(name, status)) task->releaseChannelUser(name, *names.channel, status);
}

// Channels without a mode do not count. In the order none, once, none, every sample, the second
// channel sets the scan's mode and the fourth is refused.
void tAIAutoZeroSubExpert::verify(i32& modeOfScan, tStatus2& status) {
  const i32 own = mode.getValue(status);
  if (status.isFatal() || own == kNone) return;
  if (modeOfScan == kNone) modeOfScan = own;
  if (own == modeOfScan) return;
  tError error(kErrorAutoZeroModesDiffer);
  error.header().newline().property(kAutoZeroMode, kUsageListedProperty).enumeration(kAutoZeroMode, modeOfScan);
  error.newline().attribute(mode).raise(status);
}

// This asks for the requested value because coercion may hide what the user wanted. On an input
// that is never zeroed, a mode set by the user is refused, while a default is quietly coerced to
// none.
tAIAutoZeroSubExpert::tCode tAIAutoZeroSubExpert::getAutoZeroCode(tStatus2& status) {
  const i32 requested = mode.getRequestedValue();
  if (!isNeverZeroed()) return static_cast<tCode>(codeOf(kCodes, requested, kStatusUnexpected, status));
  if (isSetByUser(mode) && requested != kNone) refuseValue<i32>(kAutoZeroMode, requested, {kNone}, status);
  mode.setCoercedValue(kNone, status);
  return kOffCode;
}

// The caller's pointer then leads to a member of this object, which must therefore outlive the use
// of the expression.
void tAIAutoZeroSubExpert::wrapInputExpression(nKVQYEL200::iInputExpression*& expression, tStatus2& status) {
  if (!isOn(kStatusUnexpected, status)) return;
  subtraction.setLeftInputPtr(expression);
  expression = &subtraction;
}

// The ground reading goes in on the right: 1.002 V on the channel less 0.002 V on the ground gives
// 1.000 V.
void tAIAutoZeroSubExpert::attachZeroReferenceExpression(u32& changed, tStatus2& status) {
  if (!isOn(kStatusUnexpected, status)) return;
  if (!reference) status.setCode(kStatusUnexpected, "kvovru");  // the user has named a channel of their own
  auto* provider = queryChainToParent<nKVQYEL200::iInputProviderExpert>(reference, status);
  if (!provider) status.setCode(kStatusNoInterface, "kvovru");
  if (!status.isFatal()) subtraction.setRightInputPtr(provider->getInputExpression(changed, status));
}
}
