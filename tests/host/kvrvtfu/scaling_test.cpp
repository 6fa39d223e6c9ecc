#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include "kvqyel/expressions.h"
#include "kvqyel/tTerminal.h"
#include "kvqyrl/scalingStrategies.h"
#include "kvqyrl/streams.h"
#include "kvwaj/iPrimitiveSupervisor.h"

using namespace nKVQYRL100;
using namespace nKVQYEL200;
using nKVJOXT100::tStatus2;

namespace {
tInputDataSpecification inputAt(u32 byteOffset, i32 rawSampleFormat) {
  tInputDataSpecification result;
  result.setSampleByteOffset(byteOffset);
  result.setRawSampleFormat(rawSampleFormat);
  return result;
}

template <class T = f64, std::size_t n>
std::vector<T> readAll(iScaler* scaler, u8 (&frames)[n], u32 frameSize, iScaler::tScaledDataFormat format, tStatus2& status) {
  const std::unique_ptr<iScaler> owned(scaler);
  std::vector<T> values(n / frameSize);
  if (owned) owned->scale(values.data(), sizeof(T), frames, frameSize, 0, values.size(), format, status);
  return values;
}

TEST(inputs, readEachRawFormat) {
  u8 frame[] = {0xAA, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};  // not aligned
  struct {
    i32 format;
    f64 scaled;
    i32 raw;
  } const rows[] = {{1, 254, 254},         {2, -2, -2}, {3, 65534, 65534},     {4, -2, -2},
                    {5, 4294967294.0, -2}, {6, -2, -2}, {7, 4294967294.0, -2}, {8, 0x1p64, -2}};
  for (const auto& row : rows) {
    tStatus2 status;
    tInputDataSpecification data = inputAt(1, row.format);
    EXPECT_EQ(readAll(data.createScaler(nullptr, status), frame, 9, iScaler::kScaledF64, status)[0], row.scaled) << row.format;
    EXPECT_EQ(readAll<i32>(data.createScaler(nullptr, status), frame, 9, iScaler::kRawI32, status)[0], row.raw) << row.format;
    EXPECT_EQ(status, 0);
    readAll<i16>(data.createScaler(nullptr, status), frame, 9, iScaler::kRawI16, status);
    EXPECT_EQ(status, row.format <= 4 ? 0 : -299004) << row.format;  // wider codes would lose their upper bits
  }
  tStatus2 outside, unknown;
  readAll(inputAt(6, 5).createScaler(nullptr, outside), frame, 9, iScaler::kScaledF64, outside);
  EXPECT_EQ(outside, -50175);
  readAll(inputAt(0, 9).createScaler(nullptr, unknown), frame, 9, iScaler::kScaledF64, unknown);
  EXPECT_EQ(unknown, -50003);
}

TEST(inputs, scaleAlongTheirChain) {
  tStatus2 status;
  u8 frames[] = {2, 1, 3, 1, 4, 2};  // two channels of one byte
  tInputDataSpecification first = inputAt(0, 1), second = inputAt(1, 1);
  tInputPolynomialScaleExpression calibration;
  tInputSubtractExpression difference;
  tInputLinearScaleExpression linear;
  tInputReciprocalScaleExpression reciprocal;
  calibration.setInputPtr(&first);
  calibration.setScalingValues({1.0, 2.0, 3.0}, status);
  difference.setLeftInputPtr(&calibration);
  difference.setRightInputPtr(&second);
  linear.setInputPtr(&difference);
  linear.setScalingValues(0.5, -7.0);
  reciprocal.setInputPtr(&linear);
  iScaler* scaler = reciprocal.createScaler(nullptr, status);
  linear.setScalingValues(0.0, 0.0);  // too late for this scaler
  EXPECT_EQ(readAll(scaler, frames, 2, iScaler::kScaledF64, status), (std::vector{1.0, 1 / 9.5, 1 / 20.5}));
  EXPECT_EQ(readAll<i16>(linear.createScaler(nullptr, status), frames, 2, iScaler::kRawI16, status), (std::vector<i16>{2, 3, 4}));
  EXPECT_EQ(status, 0);

  difference.setRightInputPtr(nullptr);
  EXPECT_EQ(reciprocal.createScaler(nullptr, status), nullptr);
  EXPECT_EQ(status, -50004);
}

TEST(inputs, areCalibratedByPolynomialsOfAnyLength) {
  u8 frames[] = {9, 2, 9, 0xFD, 9, 0, 9, 1, 9, 0x80};
  tInputDataSpecification codes = inputAt(1, 2);
  tInputPolynomialScaleExpression calibration;
  calibration.setInputPtr(&codes);
  const std::pair<tVector<f64>, std::vector<f64>> rows[] = {
      {{7}, {7, 7, 7, 7, 7}}, {{1, 0.5}, {2, -0.5, 1, 1.5, -63}}, {{1, 0.5, 0, 0}, {2, -0.5, 1, 1.5, -63}}, {{1, 0, 0, 1}, {9, -26, 1, 2, -2097151}}};
  for (const auto& [coefficients, values] : rows) {
    tStatus2 status;
    calibration.setScalingValues(coefficients, status);
    EXPECT_EQ(readAll(calibration.createScaler(nullptr, status), frames, 2, iScaler::kScaledF64, status), values);
    EXPECT_EQ(readAll<i16>(calibration.createScaler(nullptr, status), frames, 2, iScaler::kRawI16, status), (std::vector<i16>{2, -3, 0, 1, -128}));
    EXPECT_EQ(status, 0);
    readAll(calibration.createScaler(nullptr, status), frames, 1, iScaler::kScaledF64, status);
    EXPECT_EQ(status, -50175);  // the code lies outside the frame
  }
}

TEST(inputs, ofTwoWordsHoldInLongReads) {
  tStatus2 status;
  constexpr u32 kCount = 1000;  // more than a scaler holds at a time
  static u8 frames[kCount * 8];
  for (u32 i = 0; i < kCount; ++i) {
    const u32 words[] = {i, i + 1};
    std::memcpy(frames + i * 8, words, 8);
  }
  tInputDataSpecification count = inputAt(0, 5), ticks = inputAt(4, 5);
  tInputDividingExpression quotient;
  quotient.setLeftInputPtr(&count);
  quotient.setRightInputPtr(&ticks);
  const std::vector<f64> values = readAll(quotient.createScaler(nullptr, status), frames, 8, iScaler::kScaledF64, status);
  for (u32 i = 0; i < kCount; ++i) ASSERT_EQ(values[i], f64{1.0} * i / (i + 1));
}

TEST(inputs, completeAQuarterBridge) {
  tStatus2 status;
  u8 frames[] = {0, 50, 0xFF};
  EXPECT_EQ(readAll(tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(350.0, inputAt(0, 2).createScaler(nullptr, status), status), frames,
                    1, iScaler::kScaledF64, status),
            (std::vector{0.5, 0.375, 0.5}));
}

TEST(inputs, maskCountsByTheirStatus) {
  tStatus2 status;
  u64 words[] = {0x1FF, u64{1} << 58 | 2, 0x1FF, u64{1} << 58, 0x101, ~u64{0}};  // counts of 9 bits, each with its status
  u8 frames[sizeof words];
  std::memcpy(frames, words, sizeof words);
  const auto makeScaler = [&] {
    iScaler* bits = tScalerFactory::createCounterStatusScaler(u64{1} << 58 | 2, inputAt(8, 8).createScaler(nullptr, status), status);
    return tScalerFactory::createInputMaskingScaler(8, inputAt(0, 5).createScaler(nullptr, status), bits, status);
  };
  const std::vector<f64> scaled = readAll(makeScaler(), frames, 16, iScaler::kScaledF64, status);
  EXPECT_EQ(scaled[0], 255.0);
  EXPECT_TRUE(std::isnan(scaled[1]));
  EXPECT_EQ(scaled[2], 1.0);
  EXPECT_EQ(readAll<u32>(makeScaler(), frames, 16, iScaler::kRawU32, status), (std::vector<u32>{255, 0, 1}));
  EXPECT_EQ(status, 0);
}

TEST(lines, ofPortsStandAtTheirOffsets) {
  tStatus2 status, tooFew;
  const tVector<u32> ports{0, 2}, offsets{0, 1, 3, 2};
  const tVector<u8> masks{0b00000110, 0b10000001};
  u8 read[] = {0b00000100, 0xFF, 0b00000001, 0};
  EXPECT_EQ(readAll<u32>(tScalerFactory::createPortSplittingDIScaler(ports, masks, offsets, inputAt(0, 5).createScaler(nullptr, status), status),
                         read, 4, iScaler::kLineStatesU32, status)[0],
            0b1010u);

  tOutputDataSpecification data;
  data.setRawSampleFormat(5);
  u32 lines = 0b1010, written = 0;
  std::unique_ptr<iScaler> plain(tScalerFactory::createPortSplittingDOScaler(ports, masks, offsets, data.createScaler(nullptr, status), status));
  std::unique_ptr<iScaler> shifting(
      tScalerFactory::createPortSplittingShiftingDOScaler(ports, masks, offsets, {4, 0}, data.createScaler(nullptr, status), status));
  plain->scale(&lines, 4, &written, 4, 0, 1, iScaler::kLineStatesU32, status);
  EXPECT_EQ(written, 0x00010004u);
  shifting->scale(&lines, 4, &written, 4, 0, 1, iScaler::kLineStatesU32, status);
  EXPECT_EQ(written, 0x00010040u);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(tScalerFactory::createPortSplittingDOScaler(ports, masks, {0}, data.createScaler(nullptr, tooFew), tooFew), nullptr);
  EXPECT_EQ(tooFew, -50175);
}

TEST(lines, ofAChannelLeaveOthersAlone) {
  tStatus2 status, outside;
  tOutputDigitalDataSpecification channel;
  channel.setLineBitOffsetVtr({9, 2}, status);
  u8 frames[] = {0xFF, 0xF0, 0, 0};
  const u32 values[] = {0b01, 0b10};
  const std::unique_ptr<iScaler> scaler(channel.createScaler(nullptr, status));
  scaler->scale(const_cast<u32*>(values), 4, frames, 2, 0, 2, iScaler::kLineStatesU32, status);
  EXPECT_EQ(tVector<u8>(frames, frames + 4), (tVector<u8>{0xFB, 0xF2, 0x04, 0x00}));
  EXPECT_EQ(status, 0);
  scaler->scale(const_cast<u32*>(values), 4, frames, 1, 0, 2, iScaler::kLineStatesU32, outside);
  EXPECT_EQ(outside, -50175);
}

TEST(outputs, verifyScaleRoundAndClamp) {
  tStatus2 status;
  tOutputDataSpecification data;
  data.setRawSampleFormat(4);
  tOutputLinearScaleExpression calibration;
  tOutputLimitVerifyingExpression limits;
  limits.setOutputPtr(&calibration);
  limits.setScaledLimits(-11.0, 11.0);
  limits.setCoercedScaledLimits(-10.0, 10.0);
  calibration.setOutputPtr(&data);
  calibration.setScalingValues(3276.8, 0.4);
  const std::unique_ptr<iScaler> scaler(limits.createScaler(nullptr, status));
  const f64 values[] = {0.0, 10.5, -10.5, 1.0};
  i16 codes[4] = {};
  scaler->scale(const_cast<f64*>(values), 8, codes, 2, 0, 4, iScaler::kScaledF64, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ((std::vector<i16>(codes, codes + 4)), (std::vector<i16>{0, 32767, -32768, 3277}));
  for (const f64 refused : {11.5, -11.5, std::numeric_limits<f64>::quiet_NaN()}) {
    tStatus2 own;
    scaler->scale(const_cast<f64*>(&refused), 8, codes, 2, 0, 1, iScaler::kScaledF64, own);
    EXPECT_EQ(own, -200077);
    EXPECT_EQ(codes[0], 0);
  }
}

struct tTwoChannels {  // u16 codes side by side
  tStatus2 status;
  std::unique_ptr<iScaler> first{inputAt(0, 3).createScaler(nullptr, status)}, second{inputAt(2, 3).createScaler(nullptr, status)};
  tVector<iScaler*> scalers{first.get(), second.get()};
  tVector<u32> ids{1, 0};
  u16 samples[3][2] = {{10, 20}, {11, 21}, {12, 22}};

  void read(iScalingStrategy& strategy, u64 blockLength) {
    strategy.setChannelIDVtr(&ids);
    strategy.setScalerVtr(&scalers);
    const u32 frameSize = 4;
    for (u64 i = 0; i < 3; ++i) {
      void* frame = samples[i];
      strategy.scale(blockLength, i, &frame, &frameSize, 1, status);
    }
    strategy.endScaling(blockLength, 3, status);
  }
};

TEST(strategies, placeSamplesByChannelOrTime) {
  tTwoChannels channels;
  u32 interleaved[6] = {};
  tInterleavedInputScalingStrategy<u32> byTime(iScaler::kRawU32, interleaved);
  channels.read(byTime, 3);
  EXPECT_EQ((std::vector<u32>(interleaved, interleaved + 6)), (std::vector<u32>{20, 10, 21, 11, 22, 12}));
  f64 blocks[10] = {};
  tNoninterleavedInputScalingStrategy<f64> byChannel(iScaler::kScaledF64, blocks);
  channels.read(byChannel, 5);  // two samples fewer than asked for
  EXPECT_EQ((std::vector<f64>(blocks, blocks + 6)), (std::vector<f64>{20, 21, 22, 10, 11, 12}));
  EXPECT_EQ(channels.status, 0);
}

TEST(streamFlavors, tellBuffersApart) {
  tStatus2 status;
  iStreamFlavor* const flavors[] = {tStreamFlavorFactory::createInputStreamFlavor(status),
                                    tStreamFlavorFactory::createBufferInputStreamFlavor(status)};
  EXPECT_EQ(nKVVUX100::objectCast<iBufferInputStreamFlavor>(flavors[0]), nullptr);
  EXPECT_NE(nKVVUX100::objectCast<iBufferInputStreamFlavor>(flavors[1]), nullptr);
  for (iStreamFlavor* flavor : flavors) tStreamFlavorFactory::destroyStreamFlavor(flavor, status);
}

TEST(outputStreams, reachTheDispatcherOfTheirName) {
  struct tDispatcher : iOutputStream {
    tVector<u16> codes;
    void write(u32, u32, const tVector<u16>& newCodes, u32, tStatus2&) override { codes = newCodes; }
  } dispatcher;
  tStatus2 status, missing;
  tNetworkProxyPrimitiveSettings settings;
  settings.streamName = "Dev1 outputs";
  auto* supervisor = nKVVUX100::newInstanceAs<nKVWAJ100::iPrimitiveSupervisor>(
      tNetworkProxyPrimitiveSettings::getOutputStreamNetworkProxyPrimitiveSupervisorClassName(), status);
  supervisor->initialize(settings, nullptr, status);
  iOutputStream* stream = nKVVUX100::objectCast<iOutputStreamPrimitiveSupervisor>(supervisor, status)->getOutputStream(status);
  offerOutputStream("Dev1 outputs", &dispatcher, status);
  stream->write(1, 0, {7, 8}, 0, status);
  EXPECT_EQ(dispatcher.codes, (tVector<u16>{7, 8}));
  offerOutputStream("Dev1 outputs", nullptr, status);
  stream->write(1, 0, {9}, 0, missing);
  EXPECT_EQ(missing, -50150);
  nKVVUX100::deleteObject(supervisor, status);
  EXPECT_EQ(status, 0);
}
}
