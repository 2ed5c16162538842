/*
 * Lays out one large read-only table as a struct of named sections. Sections are plain aggregates,
 * so the source file can fill them by field name, and nearly everything lies in fixed arrays
 * inside the object itself. Parallel arrays are tied by position: where a section has a `cct`
 * list, entry i of a list of the same length goes with temperature i. Array sizes are part of the
 * types, so a longer list means changing the size here and the values together.
 */
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace qorm::isp {

/// The tuning of an image signal processor. No stage reads it yet, so its sections are named by what they
/// hold. `cct` is a colour temperature in kelvin; lists of them ascend.
struct DefaultTuningTable {
    using u8 = std::uint8_t;
    using u16 = std::uint16_t;
    using Flag = std::uint8_t;  ///< 0 or 1.
    template <class Value, std::size_t kCount>
    using List = std::array<Value, kCount>;
    // The row count comes first, and an element is read as [row][column]. The values of a row lie
    // next to each other.
    template <class Value, std::size_t kRows, std::size_t kColumns>
    using Rows = List<List<Value, kColumns>, kRows>;

    /// Rises from 0 to 65535.
    struct TuningCurve {
        // Ascends through a bank, from 0.35 to 4.0, with the identity curve at 1.0.
        float key;
        List<u16, 256> curve;
    };
    using CurveBank = List<TuningCurve, 8>;

    struct FactorAndCount {
        float factor;
        u16 count;
    };

    // The one section with vectors. They keep the whole table from being a compile-time constant.
    struct LevelGrid {
        struct CctLevel {
            u16 cct, level, flag;
        };
        struct CctRange {
            u16 cct;
            double low, high;
        };
        List<Flag, 3> switches;
        List<float, 3> limits;
        List<u8, 256> level_table;
        Rows<u8, 64, 64> grid;
        // In ascending order of `cct`; the length is free, unlike that of the arrays.
        std::vector<CctLevel> cct_levels;
        std::vector<CctRange> cct_ranges;
    } level_grid;

    CurveBank curve_bank_a;
    CurveBank curve_bank_b;

    struct CctWeights {
        Flag enabled;
        float base;
        List<u16, 9> cct;
        List<float, 9> weight;
    } cct_weights;

    struct CctProfiles {
        struct ByCct {
            // The defaults apply to the eight profiles as filled in, which set just `cct` and
            // `values`.
            u16 cct, low = 400, high = 3900, max_code = 1023, reserved = 0;
            List<float, 14> values;
        };
        // Has no temperature of its own; a profile is known by its place in `by_step`. Its default
        // bounds are narrower than those of `ByCct`.
        struct ByStep {
            u16 low = 1600, high = 3200, max_code = 1023, reserved = 0;
            List<float, 14> values;
        };
        List<Flag, 3> switches;
        double scale;
        List<ByCct, 8> by_cct;
        List<ByStep, 8> by_step;
    } cct_profiles;

    struct CctGainRows {
        Flag enabled;
        List<u16, 8> cct;
        // The columns match the eight temperatures in `cct`.
        Rows<float, 9, 8> rows;
    } cct_gain_rows;

    struct ToneCurves8Bit {
        Flag enabled;
        Rows<u8, 2, 256> curves;
        List<float, 3> params;
        std::uint32_t mode;
    } tone_curves_8bit;

    struct CctPairs {
        Flag enabled;
        List<float, 3> params;
        List<u16, 8> cct;
        Rows<float, 2, 8> rows;
    } cct_pairs;

    struct PairRows {
        Flag enabled;
        Rows<float, 2, 8> rows;
        List<float, 2> extra;
    } pair_rows;

    struct CctTable9 {
        List<Flag, 3> switches;
        float base;
        u8 size, count;
        List<u16, 9> cct;
        // One for each `cct`: 80 up to 2800, then 60, 45 and 30.
        List<u16, 9> cct_values;
        List<float, 280> table;  ///< 31 rows with a value for each `cct`, and one more value.
    } cct_table9;

    struct Map16 {
        Flag enabled;
        List<float, 124> rolloff;  ///< Nine rows of nine, and 43 more values.
        Rows<u8, 16, 16> map;
        List<u8, 256> ramp;
        List<FactorAndCount, 2> pairs;
    } map16;

    CurveBank curve_bank_c;
    CurveBank curve_bank_d;

    struct NodeCurvesA {
        Flag enabled;
        List<u16, 7> points;
        u8 mode, order;
        List<u16, 5> params;
        List<double, 4> thresholds;
        List<u16, 6> levels;
        List<u16, 4> cct;
        List<u16, 12> curve_x;
        Rows<u16, 24, 12> curves;  ///< One for each pair of level and `cct`.
        List<u16, 6> tail;
    } node_curves_a;

    struct CctTable6 {
        List<u8, 6> reserved;
        List<u16, 8> cct;
        List<u16, 6> x;
        // A block of six rows for each `cct`, with a column for each entry of `x`.
        List<Rows<u16, 6, 6>, 8> table;
        u16 tail;
    } cct_table6;

    struct GridB {
        Flag enabled;
        float base;
        Flag grid_enabled;
        Rows<u8, 64, 64> grid;
        List<u8, 64> table;
        Flag table_enabled;
        List<u16, 2> nodes;
        Rows<u16, 19, 6> rows;
        Rows<float, 2, 6> steps;
    } grid_b;

    struct Kernels {
        Flag enabled;
        List<u16, 3> params;
        // Signed, since the weights run from -5 to 5.
        List<Rows<std::int8_t, 7, 7>, 3> kernel;
    } kernels;

    struct NodeCurvesB {
        Flag enabled;
        // Four sizes must agree with the values: 21 leading ones, 25 * 12 = 300 for curves, 13 for
        // the next nodes and 8 * 16 = 128 for the last rows, together 462.
        List<u16, 462> values;  ///< Like `node_curves_a` and `cct_table6`, in one run.
    } node_curves_b;

    struct Map16B {
        Flag enabled;
        float base;
        Flag map_enabled;
        Rows<u8, 16, 16> map;
        List<u8, 64> ramp;
    } map16_b;

    struct LevelGains {
        float base;
        List<u16, 6> levels;
        List<double, 6> gain;
    } level_gains;

    struct Cct5 {
        Flag enabled;
        List<u16, 5> cct;
        Rows<u16, 5, 5> limits;
        // Same shape as `limits`, so the two can be read with the same pair of indices.
        Rows<u16, 5, 5> scales;
    } cct5;

    struct MiscA {
        List<Flag, 2> switches;
        Flag enabled;
        List<FactorAndCount, 2> pairs;
        List<float, 3> params;
        Flag option;
        u16 value;
        Flag option2;
    } misc_a;

    struct MiscB {
        Flag enabled;
        List<u16, 8> params;
        Rows<float, 2, 8> rows;
    } misc_b;

    struct MiscC {
        Flag enabled;
        List<float, 2> params;
        List<u16, 2> range_a;
        List<float, 5> params2;
        List<u16, 2> range_b;
        float last;
    } misc_c;

    struct ToneCurve14Bit {
        Flag enabled;
        // Ends at 16383, not at 65535 like the curves of the banks.
        List<u16, 256> curve;
    } tone_curve_14bit;
};

using TuningCurve = DefaultTuningTable::TuningCurve;

// Without `extern`, a const at namespace scope would be private to each source file. The vectors
// are filled at run time, so the initializer of a global in another source file must not count on
// the table being ready.
extern const DefaultTuningTable kDefaultTuningTable;

}  // namespace qorm::isp
