/*
 * Holds the constant descriptions of accessories and finds the right one for a product number and
 * channel. A descriptor ties number and name to pins, ground pins and entries; an entry names the
 * classes that serve a channel and may point to the curve of its cold-junction sensor. A lookup
 * goes from the product number, or failing that the module's connector, to a descriptor, and from
 * there by channel name to an entry. The results point into these constants, so they stay valid
 * and callers must not free them.
 */
#include "accessoryTable.h"
#include <algorithm>
#include <array>

namespace nKVOVX100 {
namespace {
// Ground pins
template <std::size_t count, std::size_t n>
constexpr std::array<i32, count> repeat(const i32 (&pattern)[n]) {
  std::array<i32, count> pins{};
  // The pattern starts over after n pins, and a count that is no multiple of n cuts the last round
  // short. With 32 entries and eight pins, entry 9 gets pattern[1].
  for (std::size_t i = 0; i < count; ++i) pins[i] = pattern[i % n];
  return pins;
}
// A pattern of one pin fills the whole list, here 32 times pin 17. Repeated pins are kept on
// purpose in these lists: dropping a duplicate would move every later entry to another position.
constexpr auto k36PinGrounds = repeat<32>({17});
constexpr i32 k16PinGrounds[] = {2, 6, 10, 14};
constexpr auto k4PinGrounds = repeat<4>({4});
constexpr auto k10PinGrounds = repeat<8>({9});
constexpr i32 k25PinGrounds[] = {1, 3, 4, 6, 7, 9, 10, 11};
// The sixteen pins go in twice: entries 0 to 7 and 16 to 23 are pin 10, entries 8 to 15 and 24 to
// 31 are pin 29.
constexpr auto k37PinGrounds = repeat<32>({10, 10, 10, 10, 10, 10, 10, 10, 29, 29, 29, 29, 29, 29, 29, 29});
// The doubled 67 at the start pushes the run along by one, so 56 comes only at entries 15 and 31.
// In kTQM22Grounds it comes at entry 7 already, so the two lists cannot stand in for each other.
constexpr auto kPKJ60Grounds = repeat<32>({67, 67, 32, 64, 29, 27, 59, 24, 67, 32, 64, 29, 27, 59, 24, 56});
constexpr auto kYRN80Grounds = repeat<32>({67, 32, 64, 29, 27, 59, 24, 56, 32, 67, 32, 64, 59, 27, 59, 24});
// The same eight pins as in kTQM22Grounds, but in another order: entry 0 is 24 here and 67 there.
constexpr auto kPKJ70Grounds = repeat<32>({24, 27, 29, 32, 67, 64, 59, 56});
constexpr auto kTQM22Grounds = repeat<32>({67, 32, 64, 29, 27, 59, 24, 56});
// Written out because the halves differ: the first sixteen entries lie within pins 3 to 30, the
// others within 35 to 62. The 64-pin and the 128-pin USB rows both use this list.
constexpr i32 kUSBGrounds[] = {3,  6,  9,  12, 19, 22, 25, 28, 3,  6,  9,  14, 19, 22, 25, 30,
                               38, 41, 44, 51, 54, 57, 60, 35, 38, 41, 44, 51, 54, 57, 60, 62};

// Terminals
constexpr tAccessoryPin kQ614Pins[] = {{9, u"CH3-"},  {12, u"CH3+"}, {17, u"CH2-"}, {20, u"CH2+"}, {24, u"CH7-"}, {26, u"CH6-"},
                                       {27, u"CH7+"}, {29, u"CH6+"}, {33, u"CH1-"}, {35, u"CH5-"}, {36, u"CH1+"}, {38, u"CH5+"},
                                       {42, u"CH0-"}, {44, u"CH4-"}, {45, u"CH0+"}, {47, u"CH4+"}};
// Sixteen inputs with a plus and a minus side make 32 terminals. The keys are not bounded by
// pinCount: they go up to 47 in both pin lists, while the rows that use them give 34 and 21 pins.
constexpr tAccessoryPin kQ617Pins[] = {
    {10, u"CH15 +"}, {11, u"CH15 -"}, {13, u"CH13 -"}, {14, u"CH14 -"}, {16, u"CH13 +"}, {17, u"CH14 +"}, {19, u"CH11 -"}, {20, u"CH12 -"},
    {22, u"CH11 +"}, {23, u"CH12 +"}, {25, u"CH9 -"},  {26, u"CH10 -"}, {28, u"CH9 +"},  {29, u"CH10 +"}, {30, u"CH6 -"},  {31, u"CH7 -"},
    {32, u"CH8 -"},  {33, u"CH6 +"},  {34, u"CH7 +"},  {35, u"CH8 +"},  {36, u"CH3 -"},  {37, u"CH4 -"},  {38, u"CH5 -"},  {39, u"CH3 +"},
    {40, u"CH4 +"},  {41, u"CH5 +"},  {42, u"CH0 -"},  {43, u"CH1 -"},  {44, u"CH2 -"},  {45, u"CH0 +"},  {46, u"CH1 +"},  {47, u"CH2 +"}};
// Stops the build when a pin is entered out of order. Equal neighbours would pass, since is_sorted
// only asks that no key is lower than the one before it.
static_assert(std::ranges::is_sorted(kQ614Pins, {}, &tAccessoryPin::key) && std::ranges::is_sorted(kQ617Pins, {}, &tAccessoryPin::key));

// Cold-junction sensors: a thermistor in a divider at 2.5 V. The ends, and 25 degrees of the TB-Q617, are the sensors' own data.
// The points between them follow the Steinhart-Hart curve through these.
// clang-format off
constexpr f64 kQ617Values[] = {
    2.449179, 2.445373, 2.441320, 2.437006, 2.432418, 2.427542, 2.422365, 2.416871, 2.411045, 2.404873, 2.398339, 2.391427, 2.384121, 2.376406,
    2.368264, 2.359679, 2.350635, 2.341117, 2.331107, 2.320590, 2.309550, 2.297972, 2.285842, 2.273144, 2.259866, 2.245996, 2.231520, 2.216428,
    2.200712, 2.184361, 2.167369, 2.149730, 2.131441, 2.112498, 2.092901, 2.072650, 2.051750, 2.030204, 2.008020, 1.985207, 1.961776, 1.937741,
    1.913117, 1.887922, 1.862175, 1.835899, 1.809118, 1.781856, 1.754143, 1.726008, 1.697481, 1.668596, 1.639385, 1.609885, 1.580130, 1.550159,
    1.520007, 1.489714, 1.459317, 1.428855, 1.398365, 1.367885, 1.337452, 1.307102, 1.276872, 1.246796, 1.216907, 1.187237, 1.157818, 1.128678,
    1.099846, 1.071348, 1.043207, 1.015448, 0.988090, 0.961153, 0.934655, 0.908611, 0.883035, 0.857939, 0.833333, 0.809228, 0.785629, 0.762543,
    0.739975, 0.717926, 0.696400, 0.675395, 0.654913, 0.634950, 0.615504, 0.596572, 0.578148, 0.560228, 0.542805, 0.525874, 0.509425, 0.493453,
    0.477948, 0.462903, 0.448308, 0.434153, 0.420431, 0.407130, 0.394242, 0.381756, 0.369663, 0.357953, 0.346615, 0.335640, 0.325018, 0.314740,
    0.304795, 0.295173, 0.285867, 0.276865, 0.268159, 0.259740, 0.251600, 0.243728, 0.236118, 0.228760, 0.221647, 0.214771, 0.208123, 0.201697,
    0.195485, 0.189480, 0.183676, 0.178064, 0.172640, 0.167396, 0.162326, 0.157425, 0.152687, 0.148106, 0.143677, 0.139395, 0.135254, 0.131249,
    0.127377, 0.123631, 0.120009, 0.116505, 0.113116, 0.109838, 0.106666, 0.103597, 0.100628, 0.097754, 0.094974, 0.092283, 0.089678, 0.087156,
    0.084715, 0.082352, 0.080063, 0.077847, 0.075701, 0.073623, 0.071610, 0.069659, 0.067770, 0.065939, 0.064165, 0.062446, 0.060780, 0.059165,
    0.057599, 0.056081, 0.054609, 0.053182, 0.051798, 0.050456, 0.049154, 0.047890, 0.046665, 0.045476, 0.044321, 0.043201, 0.042114, 0.041059,
    0.040035, 0.039040, 0.038074, 0.037136, 0.036225, 0.035340, 0.034481, 0.033646, 0.032834, 0.032046, 0.031279, 0.030534, 0.029810, 0.029107,
    0.028422, 0.027757, 0.027110, 0.026480, 0.025868, 0.025273, 0.024694, 0.024130, 0.023582, 0.023048};
// A curve of its own, not interchangeable with the one above: it runs from 2.429424 down to
// 0.016506 V, the other from 2.449179 down to 0.023048 V.
constexpr f64 kQ614Values[] = {
    2.429424, 2.424185, 2.418612, 2.412688, 2.406397, 2.399722, 2.392644, 2.385147, 2.377211, 2.368819, 2.359953, 2.350594, 2.340723, 2.330323,
    2.319376, 2.307864, 2.295770, 2.283078, 2.269771, 2.255835, 2.241254, 2.226017, 2.210111, 2.193526, 2.176252, 2.158281, 2.139609, 2.120230,
    2.100144, 2.079349, 2.057848, 2.035646, 2.012750, 1.989169, 1.964914, 1.940001, 1.914446, 1.888268, 1.861490, 1.834135, 1.806231, 1.777807,
    1.748894, 1.719524, 1.689734, 1.659561, 1.629041, 1.598217, 1.567127, 1.535815, 1.504322, 1.472691, 1.440966, 1.409190, 1.377405, 1.345653,
    1.313977, 1.282417, 1.251012, 1.219801, 1.188821, 1.158107, 1.127692, 1.097609, 1.067886, 1.038553, 1.009634, 0.981154, 0.953133, 0.925593,
    0.898549, 0.872018, 0.846013, 0.820545, 0.795624, 0.771258, 0.747452, 0.724211, 0.701537, 0.679432, 0.657895, 0.636925, 0.616518, 0.596672,
    0.577382, 0.558640, 0.540441, 0.522777, 0.505640, 0.489022, 0.472912, 0.457301, 0.442179, 0.427536, 0.413361, 0.399642, 0.386370, 0.373532,
    0.361117, 0.349114, 0.337512, 0.326300, 0.315465, 0.304998, 0.294888, 0.285123, 0.275692, 0.266586, 0.257794, 0.249306, 0.241112, 0.233202,
    0.225568, 0.218199, 0.211087, 0.204223, 0.197598, 0.191205, 0.185035, 0.179080, 0.173333, 0.167787, 0.162434, 0.157268, 0.152282, 0.147469,
    0.142823, 0.138339, 0.134010, 0.129831, 0.125796, 0.121901, 0.118139, 0.114507, 0.110999, 0.107612, 0.104340, 0.101179, 0.098126, 0.095177,
    0.092327, 0.089574, 0.086913, 0.084341, 0.081856, 0.079453, 0.077130, 0.074885, 0.072713, 0.070614, 0.068583, 0.066619, 0.064719, 0.062881,
    0.061102, 0.059382, 0.057716, 0.056104, 0.054544, 0.053034, 0.051572, 0.050156, 0.048785, 0.047457, 0.046171, 0.044925, 0.043718, 0.042548,
    0.041415, 0.040316, 0.039252, 0.038220, 0.037219, 0.036249, 0.035308, 0.034396, 0.033511, 0.032652, 0.031819, 0.031011, 0.030227, 0.029466,
    0.028728, 0.028011, 0.027315, 0.026639, 0.025983, 0.025345, 0.024726, 0.024125, 0.023541, 0.022974, 0.022422, 0.021887, 0.021366, 0.020860,
    0.020368, 0.019889, 0.019424, 0.018972, 0.018532, 0.018104, 0.017688, 0.017283, 0.016890, 0.016506};
// clang-format on
static_assert(std::ranges::is_sorted(kQ617Values, std::greater()) && std::ranges::is_sorted(kQ614Values, std::greater()));
// The number is the temperature at the first value. From there kQ617Values goes up one degree per
// value: index 80 holds 0.833333 V, a third of the 2.5 V, and belongs to -55 + 80 = 25 degrees.
// Voltages fall as it gets warmer, so a value added or left out in the middle would shift all
// temperatures after it, which the order check cannot notice.
constexpr tSensorTable kQ617Sensor{-55, kQ617Values}, kQ614Sensor{-55.0706, kQ614Values};

// Channels
constexpr tAccessoryEntry kPKJ60Entries[] = {{u"", "nKVOVX100::tPKJ_60AIChanARI"},
                                             {u"ai0", "nKVOVX100::tPKJ_60CJCChanARI", u"nKVOVX100::tPKJ_60CJCSensorARI"},
                                             {u"ai16", "nKVOVX100::tPKJ_60CJCChanARI", u"nKVOVX100::tPKJ_60CJCSensorARI"}};
// Laid out like kPKJ60Entries, with ai0 and ai16 set apart, but with classes of its own. YRN-80T
// and PKJ-60A, in contrast, share the PKJ-60 list, so a change there reaches them too.
constexpr tAccessoryEntry kVKA430Entries[] = {{u"", "nKVOVX100::tVKA_430AIChanARI"},
                                              {u"ai0", "nKVOVX100::tVKA_430CJCChanARI", u"nKVOVX100::tVKA_430CJCSensorARI"},
                                              {u"ai16", "nKVOVX100::tVKA_430CJCChanARI", u"nKVOVX100::tVKA_430CJCSensorARI"}};
// The channels set apart are ai7 and ai23 here. The row with the empty name has to stay first,
// because findAccessoryEntry falls back on the front row for channels such as ai0.
constexpr tAccessoryEntry kPKJ70Entries[] = {{u"", "nKVOVX100::tPKJ_70AIChanARI"},
                                             {u"ai7", "nKVOVX100::tPKJ_70CJCChanARI", u"nKVOVX100::tPKJ_70CJCSensorARI"},
                                             {u"ai23", "nKVOVX100::tPKJ_70CJCChanARI", u"nKVOVX100::tPKJ_70CJCSensorARI"}};

// The index equals the number after CJC in the class name, and the rows below choose by it, so the
// order matters.
constexpr const char* kQ617Inputs[] = {  // by the sensor that lies next to the input
    "nKVOVX100::tTB_Q617AIChanCJC0ARI", "nKVOVX100::tTB_Q617AIChanCJC1ARI", "nKVOVX100::tTB_Q617AIChanCJC2ARI"};
constexpr tAccessoryEntry makeQ617Sensor(const char16_t* channel) {
  // The sensor channels share classes and curve and differ only in name. Taking the address of
  // kQ617Sensor is allowed in a constant because the sensor has static storage.
  return {channel, "nKVOVX100::tTB_Q617CJCChanARI", u"nKVOVX100::nTVRQ617CJTempSensor::tSensorChannelARI", &kQ617Sensor};
}
// The inputs are not split into plain blocks: ai0, ai1, ai5 and ai6 take index 2, ai2 to ai4 and
// ai7 to ai9 index 0, and ai10 to ai15 index 1. So ai5 gets tTB_Q617AIChanCJC2ARI. A channel that
// is not listed gets the auto-zero class of the first row.
constexpr tAccessoryEntry kQ617Entries[] = {{u"", "nKVOVX100::tTB_Q617AutoZeroChanARI"},
                                            {u"ai0", kQ617Inputs[2]},
                                            {u"ai1", kQ617Inputs[2]},
                                            {u"ai2", kQ617Inputs[0]},
                                            {u"ai3", kQ617Inputs[0]},
                                            {u"ai4", kQ617Inputs[0]},
                                            {u"ai5", kQ617Inputs[2]},
                                            {u"ai6", kQ617Inputs[2]},
                                            {u"ai7", kQ617Inputs[0]},
                                            {u"ai8", kQ617Inputs[0]},
                                            {u"ai9", kQ617Inputs[0]},
                                            {u"ai10", kQ617Inputs[1]},
                                            {u"ai11", kQ617Inputs[1]},
                                            {u"ai12", kQ617Inputs[1]},
                                            {u"ai13", kQ617Inputs[1]},
                                            {u"ai14", kQ617Inputs[1]},
                                            {u"ai15", kQ617Inputs[1]},
                                            makeQ617Sensor(u"_cjtemp0"),
                                            makeQ617Sensor(u"_cjtemp1"),
                                            makeQ617Sensor(u"_cjtemp2")};

constexpr const char* kQ614Inputs[] = {"nKVOVX100::tTB_Q614AIChanCJC0ARI", "nKVOVX100::tTB_Q614AIChanCJC1ARI"};
constexpr tAccessoryEntry makeQ614Sensor(const char16_t* channel) {
  // Class names and curve belong together: with kQ617Sensor the same voltage would stand for
  // another temperature.
  return {channel, "nKVOVX100::tTB_Q614CJCChanARI", u"nKVOVX100::nTVRQ614CJTempSensor::tSensorChannelARI", &kQ614Sensor};
}
// An even split: ai0 to ai3 take the first class, ai4 to ai7 the second. There is no row with an
// empty name, so the front row that serves unlisted channels is ai0. TB-Q614 and TB-Q614 MiniTC
// share this list.
constexpr tAccessoryEntry kQ614Entries[] = {
    {u"ai0", kQ614Inputs[0]}, {u"ai1", kQ614Inputs[0]}, {u"ai2", kQ614Inputs[0]}, {u"ai3", kQ614Inputs[0]},    {u"ai4", kQ614Inputs[1]},
    {u"ai5", kQ614Inputs[1]}, {u"ai6", kQ614Inputs[1]}, {u"ai7", kQ614Inputs[1]}, makeQ614Sensor(u"_cjtemp0"), makeQ614Sensor(u"_cjtemp1")};

// Set for TQM-11 to TQM-14. A module that asks for this family gets no row of another one, even if
// the product number agrees.
constexpr u32 k37PinBlocks = 3;  // connector family
// Searched from the top, so the first of several matching rows wins. Product numbers other than 0
// occur once, which leaves the order of their rows free. Rows with number 0 can be told apart only
// by name.
constexpr tAccessoryDescriptor kAccessories[] = {
    {u"36PinWeidmuller", 0, 36, k36PinGrounds},
    {u"16PinCombicon2", 0, 16, k16PinGrounds},
    {u"6PinWeidmuller", 0, 6},
    {u"2PinCombicon", 0, 2},
    {u"4PinCombicon", 0, 4, k4PinGrounds},
    {u"KV-Q651", 0, 10},
    {u"24PinWeidmuller", 0, 24},
    {u"DoubleRingLug", 0, 2},
    {.name = u"PKJ-60", .productNumber = 0x44A, .pinCount = 68, .groundPins = kPKJ60Grounds, .entries = kPKJ60Entries},
    {u"TQM-21", 0x454, 68, kPKJ60Grounds},
    {.name = u"VKA-410", .productNumber = 0x45F, .pinCount = 68, .isConnection = false},
    {.name = u"WDL-41", .productNumber = 0x46C, .pinCount = 68, .isConnection = false},
    {.name = u"WDL-42", .productNumber = 0x46D, .pinCount = 68, .isConnection = false},
    {.name = u"WDL-43", .productNumber = 0x46E, .pinCount = 68, .isConnection = false},
    {u"YRN-80", 0x492, 68, kYRN80Grounds},
    {.name = u"YRN-80T", .productNumber = 0x493, .pinCount = 68, .isConnection = false, .entries = kPKJ60Entries},
    {.name = u"VKA-420", .productNumber = 0x4D8, .pinCount = 68, .isConnection = false},
    {.name = u"TQM-23", .productNumber = 0x4D9, .pinCount = 68, .isConnection = false},
    {.name = u"VKA-430", .productNumber = 0x4E7, .pinCount = 68, .isConnection = false, .entries = kVKA430Entries},
    {u"10PinCombicon", 0x70A4, 10, k10PinGrounds},
    {u"TQM-12", 0x7184, 37, k37PinGrounds, k37PinBlocks},
    {u"TQM-13", 0x7185, 37, k37PinGrounds, k37PinBlocks},
    {u"TQM-14", 0x7186, 37, k37PinGrounds, k37PinBlocks},
    {u"25PinDSub", 0x71A1, 25, k25PinGrounds},
    {u"37PinDSub", 0x71B3, 37, k37PinGrounds},
    {.name = u"PKJ-70", .productNumber = 0x71C8, .pinCount = 68, .groundPins = kPKJ70Grounds, .entries = kPKJ70Entries},
    {u"TQM-22", 0x71F7, 68, kTQM22Grounds},
    {u"USB64Pin", 0x7252, 64, kUSBGrounds},
    {u"USB128Pin", 0x7253, 128, kUSBGrounds},
    {u"TQM-11", 0x7286, 37, k37PinGrounds, k37PinBlocks},
    {u"Quillo", 0, 11},
    {.name = u"PKJ-60A", .productNumber = 0x76B4, .pinCount = 68, .groundPins = kPKJ60Grounds, .entries = kPKJ60Entries},
    {.name = u"TB-Q617", .productNumber = 0x753E, .pinCount = 34, .pins = kQ617Pins, .entries = kQ617Entries},
    {.name = u"TB-Q614", .productNumber = 0x77B7, .pinCount = 21, .pins = kQ614Pins, .entries = kQ614Entries},
    {.name = u"TB-Q614 MiniTC", .productNumber = 0x781B, .pinCount = 21, .pins = kQ614Pins, .entries = kQ614Entries},
    {u"KV Q811L", 0x7796, 10},
    {u"KV Q811D", 0x7797, 9},
    {u"KV Q812L", 0x7798, 10},
    {u"KV Q812D", 0x7799, 9},
    {u"KV Q813L", 0x779A, 10},
    {u"KV Q813D", 0x779B, 9},
    {u"KV Q814L", 0x779C, 10},
    {u"KV Q814D", 0x779D, 9},
    {u"KV Q815L", 0x779E, 10},
    {u"KV Q815D", 0x779F, 9},
    {u"KV Q816L", 0x77A0, 10},
    {u"KV Q816D", 0x77A1, 9},
    {u"KV Q811F", 0x7815, 9},
    {u"KV Q812F", 0x7816, 9},
    {u"KV Q813F", 0x7817, 9},
    {u"KV Q814F", 0x7818, 9},
    {u"KV Q815F", 0x7819, 9},
    {u"KV Q816F", 0x781A, 9}};

template <class tTest>
const tAccessoryDescriptor* findFitting(u32 connectorFamily, const tTest& isWanted) {
  // A requested family of 0 lifts the restriction instead of asking for rows with family 0. The
  // loop must bind by reference, since the address of the row itself is handed out and a copy
  // would be gone after the return.
  for (const tAccessoryDescriptor& row : kAccessories)
    if (isWanted(row) && (connectorFamily == 0 || row.connectorFamily == connectorFamily)) return &row;
  return nullptr;
}
}

// Tries the product number first and then, if the module's channel table asks for it, the name of
// the module's connector. The module may be null. Finding nothing gives null and is not reported
// as an error here.
const tAccessoryDescriptor* findAccessoryDescriptor(u32 productNumber, const tProductDescriptor* module, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  const tChannelTable* channels = module ? module->channels : nullptr;
  // Without a module or channel table the family is 0, and the product number alone decides.
  const u32 family = channels ? channels->connectorFamily : 0;
  const auto* found = findFitting(family, [&](const tAccessoryDescriptor& row) { return row.productNumber == productNumber; });
  // A match by number always beats the connector. The null test has to come before the flag is
  // read, as a module may lack a channel table.
  if (found || !channels || !channels->findsAccessoryByConnector) return found;

  // Row names are wide strings, so the connector is widened before the comparison. A connector
  // "16PinCombicon2" in a channel table with family 0 finds that row, although its number 0 says
  // nothing about the product asked for.
  const tCIWString connector = toWide(channels->connector);
  connector.checkAllocation(status);
  // The family still applies in this second search, so a row with the right name but another
  // family is passed over.
  return findFitting(family, [&](const tAccessoryDescriptor& row) { return connector == row.name; });
}

// Gives null if the channel name is empty, or if the accessory is not found or has no entries, as
// with TQM-21. Callers must expect that even when the status shows no error.
const tAccessoryEntry* findAccessoryEntry(u32 productNumber, const tCIWString& channel, const tProductDescriptor* module, tStatus2& status) {
  const tAccessoryDescriptor* accessory = findAccessoryDescriptor(productNumber, module, status);
  if (channel.empty() || !accessory || accessory->entries.empty()) return nullptr;
  // The channel name is not empty at this point, so the row with the empty name cannot match by
  // accident, and a named row is found wherever it stands.
  for (const tAccessoryEntry& entry : accessory->entries)
    if (channel == entry.channel) return &entry;
  // On a PKJ-60, ai16 has found its own row above, while ai5 ends up here and gets
  // tPKJ_60AIChanARI. The list is known to have a front row, as empty ones were turned away before
  // the loop.
  return &accessory->entries.front();
}
}
