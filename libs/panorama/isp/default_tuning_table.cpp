/*
 * Fills the one constant table of tuning values. Long arrays are written as nodes and repeated
 * runs, which the helpers of `runs` expand. Sections that are long or share a pattern are built
 * first, as constants or by small functions, and the initializer at the end gathers them with the
 * short sections written in place. Some temperature lists, rows and curve banks serve several
 * sections, so an edit to one of them reaches each place that uses it. The lengths of joined runs
 * have to add up to the size of the field they fill.
 */
#include "panorama/isp/default_tuning_table.h"

#include "panorama/isp/table_runs.h"

namespace qorm::isp {
namespace {

using namespace runs;
using Table = DefaultTuningTable;
using u8 = Table::u8;
using u16 = Table::u16;
// A constant above 65535 in the braces does not compile, as it would be narrowed. Too few values
// do compile, and leave zeros at the end.
template <std::size_t kCount>
using Words = std::array<u16, kCount>;
template <std::size_t kCount>
using Floats = std::array<float, kCount>;

// Shared by five sections: `cct_profiles`, `cct_gain_rows`, `cct_table6`, `cct_pairs` and the run
// in `node_curves_b`. Moving a temperature here moves it in all five, while the values beside it
// stay as they are.
constexpr Words<8> kEightCcts{1700, 2000, 2200, 2400, 2600, 2800, 3000, 3300};
// Shared by `cct_weights` and `cct_table9`, whose rows have nine columns to match.
constexpr Words<9> kNineCcts{1800, 2000, 2200, 2400, 2600, 2800, 3000, 3300, 3600};
constexpr Floats<8> kRisingGains{0.8, 0.9, 1.0, 1.1, 1.2, 1.3, 1.4, 1.5};

/// A curve of a bank by its entries 16, 64, 128, 192 and 240.
constexpr Words<256> bankCurve(const std::array<int, 5>& at) {
    // The ends are pinned here, so a caller gives just the five inner heights. They have to ascend
    // for the curve to keep rising.
    return through<u16, 256>(
        {{0, 0}, {16, at[0]}, {64, at[1]}, {128, at[2]}, {192, at[3]}, {240, at[4]}, {255, 65535}});
}

// Lays out eight curves by ascending key: lowered ones up to 0.7, the identity at 1.0, and lifted
// ones from 1.25. The two lifted curves are what tells one bank from another; the lowered one and
// the identity are common to all banks.
constexpr Table::CurveBank bank(const Words<256>& lifted, const Words<256>& liftedMore) {
    // Below the identity at each inner node: entry 128 is 24669, where the straight line has 128 *
    // 257 = 32896.
    const Words<256> lowered = bankCurve({3084, 12332, 24669, 41965, 61374});
    // 65535 / 255 = 257, so a straight line between these two nodes climbs by exactly 257 an entry
    // and needs no rounding.
    const Words<256> identity = through<u16, 256>({{0, 0}, {255, 65535}});
    return {{{0.35, lowered},
             {0.5, lowered},
             {0.7, lowered},
             {1.0, identity},
             {1.25, lifted},
             {1.67, liftedMore},
             {2.8, liftedMore},
             {4.0, liftedMore}}};
}

constexpr Table::CurveBank kBankA =
    bank(bankCurve({4304, 20556, 40601, 53738, 62578}), bankCurve({5936, 27489, 47542, 56798, 63318}));
// Serves twice, as `curve_bank_b` and as `curve_bank_d`.
constexpr Table::CurveBank kBankB =
    bank(bankCurve({4880, 20556, 37005, 51182, 61866}), bankCurve({6160, 25697, 40601, 52498, 62110}));
// Lifts the dark end most and comes back to the identity near the top: the first curve has 6164 at
// entry 16, against 4112 on the straight line, but 49342 at entry 192, against 49344.
constexpr Table::CurveBank kBankC =
    bank(bankCurve({6164, 19284, 33621, 49342, 61678}), bankCurve({8216, 23601, 35677, 49614, 61666}));

// Not constexpr like the other builders, because its section holds vectors, whose heap memory
// cannot outlive constant evaluation. It therefore runs when the table is initialized.
Table::LevelGrid levelGrid() {
    // In `level_table`, nodes at neighbouring indices make a step, since no entry lies between
    // them: 162 has 6 and 163 has 5, then 223 has 5 and 224 has 6. Equal heights, as at 2 and 10,
    // hold a level. The levels in `cct_levels` fall as the temperature climbs, from 91 at 1600 to
    // 20 at 3600.
    Table::LevelGrid section{
        .switches = {0, 0, 0},
        .limits = {150, 1, 10000},
        .level_table = through<u8, 256>({{0, 35},
                                         {1, 29},
                                         {2, 26},
                                         {10, 26},
                                         {16, 24},
                                         {32, 18},
                                         {64, 12},
                                         {128, 7},
                                         {162, 6},
                                         {163, 5},
                                         {223, 5},
                                         {224, 6},
                                         {255, 6}}),
        .grid = hill<64>(1, 33, {{0, 0}, {4, 0}, {35, 100}, {38, 100}, {63, 70}},
                         {{0, 14}, {30, 100}, {34, 100}, {63, 14}}),
        .cct_levels = {{1600, 91, 1},
                       {1900, 90, 1},
                       {2100, 86, 1},
                       {2200, 86, 1},
                       {2300, 85, 1},
                       {2400, 84, 1},
                       {2500, 83, 1},
                       {2600, 82, 1},
                       {2700, 80, 1},
                       {2800, 75, 1},
                       {2900, 66, 1},
                       {3000, 57, 1},
                       {3300, 30, 1},
                       {3600, 20, 1}},
    };
    // Ten entries with the same bounds, so for now the temperature makes no difference to the
    // range.
    for (const u16 cct : {1600, 1800, 2000, 2200, 2400, 2600, 2800, 3000, 3200, 4000})
        section.cct_ranges.push_back({.cct = cct, .low = 0.1, .high = 10});
    return section;
}

// Two lists of eight profiles that differ in few places. Within `by_cct` just the temperature and
// the last value change, within `by_step` just the first and the last value.
constexpr Table::CctProfiles cctProfiles() {
    constexpr Floats<8> kFirstByStep{0.42, 0.42, 0.42, 0.42, 0.42, 0.45, 0.45, 0.45};
    constexpr Floats<8> kLast{1.15, 1.15, 1.15, 1.15, 1.15, 1.15, 1.55, 2.05};
    Table::CctProfiles section{.switches = {1, 1, 1}, .scale = 1};
    // One index runs through both lists and the three arrays of eight they draw on, so these must
    // keep the same length.
    for (std::size_t i = 0; i < kLast.size(); ++i) {
        // Leaves out `low`, `high`, `max_code` and `reserved`, which take the defaults of the
        // struct. For i = 7 the entry has 3300 and ends in 2.05; for i = 0 it has 1700 and ends in
        // 1.15.
        section.by_cct[i] = {
            .cct = kEightCcts[i],
            .values = {0.115, 0.4, 0.4, 2.4, 1.8, 1.8, 1.5, 0.67, 1.7, 0.67, 0.8, 1.3, 0.87, kLast[i]}};
        section.by_step[i] = {.values = {kFirstByStep[i], 0.5, 1.0, 1.6, 1.5, 1.5, 1.5, 0.67, 1.5, 0.67, 0.87,
                                         1.15, 0.87, kLast[i]}};
    }
    return section;
}

// The runs give 1 + 1 + 2 + 4 + 1 = 9 rows of eight, as many columns as there are temperatures.
// Five of the rows are plain ones.
constexpr Table::CctGainRows kCctGainRows{
    .enabled = 0,
    .cct = kEightCcts,
    .rows = joined(times<1>(kRisingGains), times<1>(times<8>(1.f)),
                   times<2>(Floats<8>{0.7, 0.9, 1, 1, 1, 1, 1, 1}), times<4>(times<8>(1.f)),
                   times<1>(Floats<8>{0.8, 0.9, 1.0, 0.95, 0.9, 0.85, 0.8, 0.8})),
};

// Both curves keep 0 and 255 in place and brighten what lies between, the first far more: entry 32
// becomes 171 in it and 75 in the second.
constexpr Table::ToneCurves8Bit kToneCurves8Bit{
    .enabled = 0,
    .curves =
        {through<u8, 256>({{0, 0}, {1, 13}, {2, 24}, {8, 88}, {32, 171}, {128, 215}, {192, 237}, {255, 255}}),
         through<u8, 256>({{0, 0}, {1, 2}, {2, 5}, {8, 22}, {32, 75}, {128, 184}, {192, 224}, {255, 255}})},
    .params = {0.4, 0.1, 0.25},
    .mode = 1,
};

constexpr Floats<9> kFallingShares{1.0, 1.0, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4, 0.4};

// The table joins 4 single rows, 16 rows of shares, 2 of zeros and 9 of shares again, which makes
// 31 rows of nine or 279 values; the 0.6 at the end is number 280. A row added or dropped shifts
// whatever follows it.
constexpr Table::CctTable9 kCctTable9{
    .switches = {1, 1, 0},
    .base = 0.35,
    .size = 64,
    .count = 7,
    .cct = kNineCcts,
    .cct_values = {80, 80, 80, 80, 80, 80, 60, 45, 30},
    .table = joined(Floats<9>{0.7, 0.78, 1.02, 1.2, 1.2, 1.1, 0.9, 0.6, 0.3},
                    Floats<9>{1.67, 1.67, 1.67, 1.67, 1.67, 1.67, 1.5, 1.4, 1.3}, times<9>(0.9f),
                    Floats<9>{10, 20, 30, 40, 50, 60, 70, 80, 90}, flattened(times<16>(kFallingShares)),
                    times<2 * 9>(0.f), flattened(times<9>(kFallingShares)), Floats<1>{0.6}),
};

/// A round blob of three heights on a ground of 0.
constexpr Table::Rows<u8, 16, 16> blob(u8 rim, u8 slope, u8 top) {
    Table::Rows<u8, 16, 16> map{};
    for (int row = 0; row < 16; ++row) {
        for (int column = 0; column < 16; ++column) {
            // The centre lies between cells 7 and 8, which makes the blob symmetric. In row 7,
            // column 10 gives 0.25 + 6.25 = 6.5 and gets `top`, column 12 gives 20.5 and gets
            // `slope`, column 14 gives 42.5 and gets `rim`, and column 15 gives 56.5 and stays 0.
            const double squaredRadius = (row - 7.5) * (row - 7.5) + (column - 7.5) * (column - 7.5);
            map[row][column] = squaredRadius < 9    ? top
                               : squaredRadius < 25 ? slope
                               : squaredRadius < 49 ? rim
                                                    : 0;
        }
    }
    return map;
}

constexpr Floats<9> kRisingRolloff{0.004, 0.004, 0.015, 0.03, 0.07, 0.75, 0.85, 0.95, 1.0};

// `rolloff` is 81 + 36 + 7 = 124 values. `ramp` is 48 + 48 + 32 + 8 * 16 = 256 values, and goes
// from 5 straight to 7.
constexpr Table::Map16 kMap16{
    .enabled = 1,
    .rolloff = joined(flattened(times<9>(Floats<9>{1, 1, 1, 1, 0.75, 0.4, 0.1, 0.01, 0})),
                      flattened(times<4>(kRisingRolloff)), times<7>(1.f)),
    .map = blob(2, 9, 16),
    .ramp = joined(times<48, u8>(1), times<48, u8>(2), times<32, u8>(3), times<16, u8>(4), times<16, u8>(5),
                   times<16, u8>(7), times<16, u8>(8), times<16, u8>(9), times<16, u8>(10), times<16, u8>(11),
                   times<16, u8>(12)),
    .pairs = {{{1.0, 60}, {0.7, 120}}},
};

// Each curve has a height for each of the 12 places in `curve_x`. The 12 + 6 + 6 = 24 rows match
// six levels times four temperatures, and the later groups are higher: at 75 they have 102, 125
// and 150.
constexpr Table::NodeCurvesA kNodeCurvesA{
    .enabled = 1,
    .points = {13, 40, 102, 204, 230, 248, 20},
    .mode = 1,
    .order = 3,
    .params = {500, 4, 10, 20, 30},
    .thresholds = {0.08, 0.18, 0.35, 0.4},
    .levels = {50, 80, 100, 120, 140, 160},
    .cct = {1600, 2200, 2600, 3100},
    .curve_x = {0, 25, 32, 45, 57, 75, 95, 150, 185, 203, 233, 255},
    .curves = joined(times<12>(Words<12>{0, 8, 20, 45, 75, 102, 125, 175, 195, 230, 245, 255}),
                     times<6>(Words<12>{0, 25, 45, 80, 100, 125, 150, 175, 200, 225, 240, 255}),
                     times<6>(Words<12>{0, 25, 60, 100, 125, 150, 175, 200, 225, 240, 248, 255})),
    .tail = {1200, 1800, 2000, 2400, 2600, 2800},
};

// The same block of 2 + 1 + 3 = 6 rows is repeated for the eight temperatures. Its columns go with
// `x`, so the last three rows reach 12 at 30.
constexpr Table::CctTable6 kCctTable6{
    .reserved = {},
    .cct = kEightCcts,
    .x = {0, 5, 10, 15, 20, 30},
    .table = times<8>(joined(times<2>(Words<6>{0, 1, 1, 2, 2, 3}), times<1>(Words<6>{0, 1, 2, 3, 4, 5}),
                             times<3>(Words<6>{0, 2, 4, 6, 8, 12}))),
    .tail = 10,
};

// Fills 11 of the 19 rows in `kGridB`; the row to 3000 fills another 4.
constexpr Words<6> kRowTo1024{0, 128, 256, 512, 768, 1024};
constexpr Words<6> kRowTo3000{0, 512, 1280, 2048, 2560, 3000};

// `table` is 16 + 32 + 6 + 2 + 8 = 64 values, and `rows` is 1 + 8 + 1 + 3 + 2 + 3 + 1 = 19 rows.
constexpr Table::GridB kGridB{
    .enabled = 0,
    .base = 0.03,
    .grid_enabled = 1,
    .grid = hill<64>(4, 33, {{0, 0}, {4, 0}, {33, 100}, {38, 100}, {63, 70}},
                     {{0, 0}, {30, 100}, {34, 100}, {63, 0}}),
    .table = joined(std::array<u8, 16>{54, 54, 54, 54, 50, 44, 36, 30, 30, 28, 26, 24, 22, 20, 20, 20},
                    times<32, u8>(18), times<6, u8>(20), std::array<u8, 2>{24, 28}, times<8, u8>(30)),
    .table_enabled = 1,
    .nodes = {40, 50},
    .rows =
        joined(times<1>(Words<6>{0, 10, 15, 20, 30, 40}), times<8>(kRowTo1024),
               times<1>(Words<6>{0, 10, 20, 30, 40, 60}), times<3>(kRowTo3000),
               times<2>(Words<6>{0, 256, 512, 1024, 1500, 2048}), times<3>(kRowTo1024), times<1>(kRowTo3000)),
    .steps = times<2>(Floats<6>{0, 4, 10, 18, 20, 22}),
};

// The rows sum to 15, 10, 5, 0, -5, -10 and -15, so the weights cancel out to 0 in total. Changing
// a single weight upsets that balance.
constexpr Table::Rows<std::int8_t, 7, 7> kDiagonalKernel{{
    {0, 5, 5, 5, 0, 0, 0},
    {0, -5, 5, 5, 5, 0, 0},
    {0, -5, -5, 5, 5, 5, 0},
    {0, -5, -5, -5, 5, 5, 5},
    {0, 0, -5, -5, -5, 5, 5},
    {0, 0, 0, -5, -5, -5, 5},
    {0, 0, 0, 0, -5, -5, -5},
}};

// Without fields, a value is found by its offset alone: the temperatures start at 17, the 25
// curves at 21, the 40 is at 321, the second temperatures start at 322, the nodes at 330 and the
// eight blocks of 16 at 334, which ends the run at 462.
constexpr Table::NodeCurvesB kNodeCurvesB{
    .enabled = 1,
    .values = joined(Words<4>{20, 225, 2, 253},                 // Points.
                     Words<7>{20, 50, 80, 100, 120, 140, 160},  // Levels.
                     times<6, u16>(20), Words<4>{1600, 2000, 2400, 3100},
                     flattened(times<25>(Words<12>{0, 12, 30, 50, 80, 100, 120, 150, 170, 200, 230, 255})),
                     Words<1>{40}, kEightCcts, Words<4>{0, 15, 30, 60},  // The nodes of the rows below.
                     flattened(times<8>(Words<4 * 4>{0, 1, 2, 5, 0, 2, 5, 10, 0, 4, 8, 15, 0, 5, 10, 20}))),
};

constexpr Table::Map16B kMap16B{
    .enabled = 0,
    .base = 0.1,
    .map_enabled = 1,
    .map = blob(3, 6, 8),
    .ramp = joined(times<4, u8>(2), times<8, u8>(3), times<12, u8>(4), times<12, u8>(5), times<12, u8>(6),
                   times<8, u8>(7), times<8, u8>(8)),
};

// `limits` repeats one row for the five temperatures. Rows in `scales` start at 256 and do not
// rise from there. Both are five by five, so the compiler cannot notice rows swapped with columns.
constexpr Table::Cct5 kCct5{
    .enabled = 1,
    .cct = {1800, 2000, 2300, 2600, 2800},
    .limits = times<5>(Words<5>{360, 400, 500, 600, 800}),
    .scales = {{{256, 240, 225, 225, 210},
                {256, 230, 210, 210, 210},
                {256, 240, 220, 220, 215},
                {256, 250, 245, 235, 230},
                {256, 256, 256, 256, 256}}},
};

}  // namespace

// Designated initializers must follow the order of the fields in the struct, and a field left out
// silently becomes zero or its default. The weights in `cct_weights` reach 0 at 2600 and stay
// there. The 14-bit curve ends at 16383, the largest 14-bit number, and lies above the straight
// line: 10859 at entry 128, where the line has about 8224.
const DefaultTuningTable kDefaultTuningTable{
    .level_grid = levelGrid(),
    .curve_bank_a = kBankA,
    .curve_bank_b = kBankB,
    .cct_weights = {.enabled = 1,
                    .base = 0.5,
                    .cct = kNineCcts,
                    .weight = {1, 0.75, 0.5, 0.2, 0, 0, 0, 0, 0}},
    .cct_profiles = cctProfiles(),
    .cct_gain_rows = kCctGainRows,
    .tone_curves_8bit = kToneCurves8Bit,
    .cct_pairs = {.enabled = 1,
                  .params = {1.5, 0.2, 0.3},
                  .cct = kEightCcts,
                  .rows = {times<8>(1.33f), {0.8, 0.8, 0.8, 0.8, 0.8, 0.8, 1, 1}}},
    .pair_rows = {.enabled = 1,
                  .rows = {{{1.05, 1.05, 1.05, 1.05, 1.07, 1.1, 1.1, 1.1},
                            {0.95, 0.95, 0.95, 0.95, 0.9, 0.8, 0.8, 0.8}}},
                  .extra = {0.03, 0.01}},
    .cct_table9 = kCctTable9,
    .map16 = kMap16,
    .curve_bank_c = kBankC,
    .curve_bank_d = kBankB,
    .node_curves_a = kNodeCurvesA,
    .cct_table6 = kCctTable6,
    .grid_b = kGridB,
    .kernels = {.enabled = 0, .params = {20, 128, 256}, .kernel = times<3>(kDiagonalKernel)},
    .node_curves_b = kNodeCurvesB,
    .map16_b = kMap16B,
    .level_gains = {.base = 0.9, .levels = {110, 120, 130, 140, 150, 160}, .gain = times<6>(1.)},
    .cct5 = kCct5,
    .misc_a = {.switches = {0, 0},
               .enabled = 1,
               .pairs = {{{0.03, 60}, {0.03, 120}}},
               .params = {0.1, 1, 1},
               .option = 0,
               .value = 20,
               .option2 = 0},
    .misc_b = {.enabled = 1,
               .params = {0, 256, 1, 256, 256, 1024, 256, 256},
               .rows = {kRisingGains, {1.2, 1.1, 1.0, 1.05, 1.1, 1.15, 1.2, 1.2}}},
    .misc_c = {.enabled = 1,
               .params = {0.15, 0.13},
               .range_a = {10, 240},
               .params2 = {0.03, 0.5, 1, 0.1, 0.08},
               .range_b = {30, 200},
               .last = 0.05},
    .tone_curve_14bit =
        {.enabled = 1,
         .curve = through<u16, 256>(
             {{0, 0}, {1, 165}, {16, 2197}, {64, 6670}, {128, 10859}, {192, 13880}, {255, 16383}})},
};

}  // namespace qorm::isp
