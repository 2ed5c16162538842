#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include <tbb/parallel_for.h>

#include "image/cv/color_coeffs.h"
#include "image/simd/simd.h"
#include "image/simd/vector_rows.h"

/// What the colour conversions of both directions share.
namespace qorm {

/// One thing for each pair of colour matrix and range.
template <class T>
struct ByStandard {
    /// T() for flags other than 0 and 1.
    [[nodiscard]] constexpr T select(int bt709, int video_range) const {
        if ((bt709 | video_range) & ~1) return T();
        if (bt709) return video_range ? bt709Limited : bt709Full;
        return video_range ? bt601Limited : bt601Full;
    }

    T bt601Full;
    T bt601Limited;
    T bt709Full;
    T bt709Limited;
};

/// Calls `convert(row)` for every `step`th row, spread over oneTBB's threads.
template <class Convert>
void forEachRow(int height, int step, const Convert& convert) {
#ifdef __SANITIZE_THREAD__  // It doesn't see how oneTBB hands work over, and takes each pixel for a race.
    for (int row = 0; row < height; row += step)
        convert(row);
#else
    tbb::parallel_for(0, height, step, convert);
#endif
}

template <class Byte>
Byte* rowOf(Byte* plane, int step, int row) {
    return plane + std::ptrdiff_t{step} * row;
}

/// The chroma of a 4:2:0 image, in one plane of pairs or in two planes.
template <class Byte>
class ChromaPlanes {
public:
    ChromaPlanes(Byte* uv, int step) : first_{uv, uv + 1, 2}, uStep_(step), vStep_(step) {}
    ChromaPlanes(Byte* u, int uStep, Byte* v, int vStep) : first_{u, v, 1}, uStep_(uStep), vStep_(vStep) {}

    [[nodiscard]] ChromaRow<Byte> row(int index) const {
        return {rowOf(first_.u, uStep_, index), rowOf(first_.v, vStep_, index), first_.step};
    }

private:
    ChromaRow<Byte> first_;
    int uStep_;
    int vStep_;
};

/// The vector path of this processor, and how many pixels at the start of a row it converts.
struct VectorPath {
    explicit VectorPath(int rowWidth)
        : rows(simd_feature::bestVectorRows()), width(rows ? rowWidth - rowWidth % rows->block : 0) {}

    const VectorRows* rows;
    int width;
};

/// A fixed-point number as the nearest integer.
constexpr int rounded(int fixed) {
    return (fixed + kHalf) >> kFractionBits;
}

constexpr std::uint8_t saturated(int value) {
    return static_cast<std::uint8_t>(std::clamp(value, 0, 255));
}

}  // namespace qorm
