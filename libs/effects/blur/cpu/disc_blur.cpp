#include "effects/blur/cpu/disc_blur.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <memory>
#include <mutex>
#include <numeric>
#include <vector>

#include <opencv2/core/hal/hal.hpp>
#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "effects/blur/cpu/step_times.h"

// Asking each neighbour of each pixel would take radius^2 steps a pixel. But as long as no neighbour's factor
// is cut off at 2, the pixel's own spread drops out of its mean: all that is left is a sum of discs, each of
// one height. A disc's row is a step up and a step down, so a running sum gives the same result in `radius`
// steps a pixel. Only the few pixels beside much more blurred ones, along the person's outline, ask each
// neighbour.

namespace vexa::bokeh {
namespace {

constexpr float kLeastSpread = 1e-5f;
constexpr float kLargestFactor = 2;
constexpr float kWeightRatioOfLargestFactor = 1.587f;  // 2^(1 / 1.5), rounded down.
constexpr float kLargestHighlight = 13;                // e^2.55, rounded up.
constexpr int kLanes = cv::v_float32x4::nlanes;

/// A disc's height in the low bits, and its height times its value in the high ones: one addition sums both,
/// and whole numbers leave no error behind where a disc ends.
using Light = std::uint64_t;
constexpr int kHeightBits = 28;

/// Neighbouring pixels of a row whose discs have the same shape.
struct Run {
    int begin;
    int length;
    int reach;  ///< The largest squared distance within the disc.
};

/// Cutting the fraction off would lower U and V, and so tint the room green.
std::uint8_t nearestLevel(double mean) {
    return static_cast<std::uint8_t>(cvRound(mean));
}

/// Each of some neighbouring lights steps up at its own place, and down again `width` places later.
void addSteps(const Light* __restrict light, int count, int width, Light* __restrict steps) {
    if (count == 1) {  // As most runs along the outline are.
        steps[0] += light[0];
        steps[width] -= light[0];
        return;
    }
    for (int x = 0; x < std::min(width, count); ++x)
        steps[x] += light[x];
    for (int x = width; x < count; ++x)
        steps[x] += light[x] - light[x - width];
    for (int x = std::max(width, count); x < count + width; ++x)
        steps[x] -= light[x - width];
}

/// Some rows of a plane, prepared for the main pass.
class Band {
public:
    Band(const PlaneToBlur& plane, const Disc& disc, Weighting weighting);

    void blurRow(int y);

private:
    void prepareRow(int y, Weighting weighting);
    void findRuns(int y);
    void sumSteps(int y);
    [[nodiscard]] std::uint8_t askNeighbours(int y, int x) const;
    [[nodiscard]] cv::Mat_<float> paddedPlane() const;

    const PlaneToBlur& plane_;
    const Disc disc_;
    const int rows_;
    const int columns_;
    const int padding_;  ///< Columns on either side that no disc comes from.

    std::vector<int> halfWidths_;        ///< The whole square root of each reach.
    std::vector<float> squaredOffsets_;  ///< From `first` to `last`, then some that no disc reaches.

    cv::Mat_<float> reach_;     ///< Squared distance.
    cv::Mat_<float> strength_;  ///< Weight^1.5.
    cv::Mat_<float> share_;     ///< The part of its light that a pixel gives to each pixel of its disc.
    cv::Mat_<float> shared_;    ///< Share times value.
    cv::Mat_<std::uint8_t> heaviest_;  ///< The largest weight nearby, in 255ths and never too small.
    std::unique_ptr<Light[]> light_;
    std::vector<std::vector<Run>> runs_;
    std::vector<Light> steps_;  ///< Of the row at work.
};

Band::Band(const PlaneToBlur& plane, const Disc& disc, Weighting weighting)
    : plane_(plane),
      disc_(disc),
      rows_(plane.values.rows),
      columns_(plane.values.cols),
      padding_(disc.radius + kLanes),
      reach_(paddedPlane()),
      strength_(paddedPlane()),
      share_(paddedPlane()),
      shared_(paddedPlane()),
      light_(std::make_unique_for_overwrite<Light[]>(plane.values.total())),
      runs_(rows_),
      steps_(columns_ + 2 * padding_) {
    const float largestReach = static_cast<float>(disc.radius * disc.radius) * disc.reachFactor;
    for (int reach = 0; reach <= static_cast<int>(largestReach); ++reach)
        halfWidths_.push_back(static_cast<int>(std::sqrt(reach)));
    for (int offset = disc.first; offset <= disc.last; ++offset)
        squaredOffsets_.push_back(static_cast<float>(offset * offset));
    squaredOffsets_.insert(squaredOffsets_.end(), kLanes, std::numeric_limits<float>::infinity());

    plane.weights.convertTo(heaviest_, CV_8U, 255, 0.5);
    const int side = 1 - 2 * disc.first;
    cv::dilate(heaviest_, heaviest_, cv::Mat::ones(side, side, CV_8U));
    for (int y = 0; y < rows_; ++y) {
        prepareRow(y, weighting);
        findRuns(y);
    }
}

cv::Mat_<float> Band::paddedPlane() const {
    cv::Mat_<float> padded(rows_, columns_ + 2 * padding_);
    padded.colRange(0, padding_) = 0.0f;
    padded.colRange(padding_ + columns_, padded.cols) = 0.0f;
    return padded.colRange(padding_, padding_ + columns_);
}

void Band::prepareRow(int y, Weighting weighting) {
    const int columns = columns_;
    const float* weights = plane_.weights.ptr<float>(y);
    const std::uint8_t* values = plane_.values.ptr(y);
    float* share = share_[y];
    if (weighting == Weighting::Plain) {
        std::fill_n(share, columns, 1.0f);
    } else {
        const std::uint8_t* brightness = plane_.brightness.ptr(y);
        for (int x = 0; x < columns; ++x)
            share[x] = weights[x] * weights[x] * brightness[x] * 0.01f;
        cv::hal::exp32f(share, share, columns);
    }

    const auto fullSpread = static_cast<float>(disc_.radius * disc_.radius);
    const float reachFactor = disc_.reachFactor;
    float* reach = reach_[y];
    float* strength = strength_[y];
    for (int x = 0; x < columns; ++x) {
        const float spread = weights[x] * fullSpread;
        reach[x] = spread * reachFactor;
        strength[x] = weights[x] * std::sqrt(weights[x]);
        share[x] /= std::max(spread, kLeastSpread);
    }

    // The heights of all discs over one pixel must fit into their bits.
    const int side = disc_.last - disc_.first + 1;
    const float scale =
        (1 << kHeightBits) / (kLargestHighlight * static_cast<float>(side * side)) * fullSpread;
    float* shared = shared_[y];
    Light* light = &light_[static_cast<std::size_t>(y) * columns];
    for (int x = 0; x < columns; ++x) {
        shared[x] = share[x] * values[x];
        const auto height = static_cast<std::uint32_t>(static_cast<int>(strength[x] * share[x] * scale) + 1);
        light[x] = (Light{height} * values[x] << kHeightBits) + height;
    }
}

void Band::findRuns(int y) {
    const float* reach = reach_[y];
    for (int begin = 0, end = 0; begin < columns_; begin = end) {
        const int wholeReach = static_cast<int>(reach[begin]);
        const bool spreads = reach[begin] > 0;
        while (end < columns_ && static_cast<int>(reach[end]) == wholeReach && (reach[end] > 0) == spreads)
            ++end;
        if (spreads) runs_[y].push_back({begin, end - begin, wholeReach});
    }
}

void Band::sumSteps(int y) {
    std::ranges::fill(steps_, 0);
    Light* const steps = steps_.data() + padding_;
    const int first = disc_.first;
    const int last = disc_.last;
    for (int dy = std::max(first, -y); dy <= std::min(last, rows_ - 1 - y); ++dy) {
        const Light* row = &light_[static_cast<std::size_t>(y + dy) * columns_];
        for (const auto [begin, length, reach] : runs_[y + dy]) {
            if (reach < dy * dy) continue;
            const int halfWidth = halfWidths_[reach - dy * dy];
            const int left = std::min(halfWidth, last);
            addSteps(row + begin, length, left + std::min(halfWidth, -first) + 1, steps + begin - left);
        }
    }
}

std::uint8_t Band::askNeighbours(int y, int x) const {
    const auto strongest = cv::v_setall_f32(kLargestFactor * strength_(y, x));
    const int largestReach = static_cast<int>(halfWidths_.size()) - 1;
    const float* squaredOffsets = squaredOffsets_.data() - disc_.first;
    auto light = cv::v_setzero_f32();
    auto shares = cv::v_setzero_f32();
    for (int dy = std::max(disc_.first, -y); dy <= std::min(disc_.last, rows_ - 1 - y); ++dy) {
        if (largestReach < dy * dy) continue;
        const int halfWidth = halfWidths_[largestReach - dy * dy];
        const auto squaredDy = cv::v_setall_f32(static_cast<float>(dy * dy));
        const float* reach = reach_[y + dy] + x;
        const float* strength = strength_[y + dy] + x;
        const float* share = share_[y + dy] + x;
        const float* shared = shared_[y + dy] + x;
        for (int dx = std::max(disc_.first, -halfWidth); dx <= std::min(disc_.last, halfWidth);
             dx += kLanes) {
            const auto reaches = cv::v_load(squaredOffsets + dx) + squaredDy <= cv::v_load(reach + dx);
            const auto factor = cv::v_min(cv::v_load(strength + dx), strongest) & reaches;
            light += factor * cv::v_load(shared + dx);
            shares += factor * cv::v_load(share + dx);
        }
    }
    return nearestLevel(cv::v_reduce_sum(light) / cv::v_reduce_sum(shares));
}

void Band::blurRow(int y) {
    sumSteps(y);
    const float* weights = plane_.weights.ptr<float>(y);
    const std::uint8_t* values = plane_.values.ptr(y);
    const std::uint8_t* heaviest = heaviest_[y];
    const Light* steps = steps_.data() + padding_;
    std::uint8_t* result = cv::Mat(plane_.result).ptr(y);
    Light sum = std::accumulate(steps - padding_, steps, Light{0});
    for (int x = 0, columns = columns_; x < columns; ++x) {
        sum += steps[x];
        if (weights[x] < kSharpBelow) {
            result[x] = values[x];
        } else if (weights[x] * (255 * kWeightRatioOfLargestFactor) < std::max<float>(heaviest[x], 1)) {
            result[x] = askNeighbours(y, x);
        } else {
            const auto light = static_cast<std::int64_t>(sum >> kHeightBits);
            const auto heights = static_cast<std::int64_t>(sum & ((1 << kHeightBits) - 1));
            result[x] = nearestLevel(static_cast<double>(light) / static_cast<double>(heights));
        }
    }
}

KernelTime blurRows(const PlaneToBlur& plane, cv::Range rows, const Disc& disc, Weighting weighting) {
    Stopwatch watch;
    const cv::Range seen(std::max(rows.start + disc.first, 0),
                         std::min(rows.end + disc.last, plane.values.rows));
    const PlaneToBlur part{plane.values.rowRange(seen), plane.brightness.rowRange(seen),
                           plane.weights.rowRange(seen), plane.result.rowRange(seen)};
    Band band(part, disc, weighting);
    const double prePass = watch.lap();
    for (int y = rows.start; y < rows.end; ++y)
        band.blurRow(y - seen.start);
    return {prePass, watch.lap()};
}

}  // namespace

Disc Disc::ofLuma(int radius) {
    // The factor widens a full disc by about half a pixel.
    return {.radius = radius,
            .first = -radius,
            .last = radius,
            .reachFactor = 1 / static_cast<float>(radius) + 1};
}

Disc Disc::ofChroma(int radius) {
    return {.radius = radius,
            .first = -radius / 2,
            .last = (radius + 1) / 2 - 1,
            .reachFactor = ofLuma(radius).reachFactor / 4};
}

KernelTime& KernelTime::operator+=(const KernelTime& other) {
    prePass += other.prePass;
    mainPass += other.mainPass;
    return *this;
}

KernelTime blurWithDiscs(const PlaneToBlur& plane, const Disc& disc, Weighting weighting) {
    // A plane of the small mode is done before other threads have woken up, and they would then spin.
    constexpr std::size_t kWorthThreads = 200'000;
    const int rows = plane.values.rows;
    if (plane.values.total() < kWorthThreads) return blurRows(plane, {0, rows}, disc, weighting);

    constexpr int kBandRows = 96;
    KernelTime time;
    std::mutex timeMutex;
    tbb::parallel_for(0, rows, kBandRows, [&](int top) {
        const KernelTime band = blurRows(plane, {top, std::min(top + kBandRows, rows)}, disc, weighting);
        const std::lock_guard lock(timeMutex);
        time += band;
    });
    return time;
}

}  // namespace vexa::bokeh
