/*
 * Draws what `TargetLooks` has gathered, to show why a target was or wasn't recognised.
 * `ShowLooks` compares all pairs of samples in two ways, by correlation and by plain difference,
 * and shows both results as heatmaps beside the curves of edges and likeness. The differences then
 * go through `ClusterSpectrally`, and the two groups found are shown as pictures and as points.
 * There must be samples, all with patches of one size.
 */
#include "tracking/controllers/timelapse/sample_view.h"

#include <cmath>
#include <functional>
#include <mutex>

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/common/drawing.h"
#include "tracking/controllers/timelapse/spectral_clusters.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using Samples = std::vector<TargetSample>;

// `compare` has to be symmetric, since it is called for one order of each pair and its result is
// stored for both. For 20 samples that makes 210 calls instead of 400. `ClusterSpectrally` relies
// on the symmetry, as it reads the rows as columns.
cv::Mat1f comparePairs(const Samples& samples, const std::function<float(int, int)>& compare) {
    const int count = static_cast<int>(samples.size());
    cv::Mat1f values(count, count);
    for (int i = 0; i < count; ++i) {
        for (int j = i; j < count; ++j)
            values(i, j) = values(j, i) = compare(i, j);
    }
    return values;
}

/// Each sample may be shifted to where it is most like the other.
cv::Mat1f correlationsOf(const Samples& samples) {
    CorrelationMatcher matcher(samples[0].patch.size());
    return comparePairs(samples,
                        [&](int i, int j) { return matcher.Score(samples[i].shapes, samples[j].shapes); });
}

cv::Mat1f affinitiesOf(const Samples& samples) {
    return comparePairs(samples, [&](int i, int j) {
        const cv::Mat& grey = samples[i].shapes.grey;
        // The mean squared difference of the pixels, divided by 8, without trying any shift. A
        // mean of 4 gives 0.5 and an affinity of exp(-0.01), about 0.99; a sample and itself give
        // 1.
        const double difference =
            cv::norm(grey, samples[j].shapes.grey, cv::NORM_L2SQR) / (8. * static_cast<double>(grey.total()));
        return std::exp(-0.02f * static_cast<float>(difference));
    });
}

cv::Mat enlarged(const cv::Mat& picture, int factor) {
    cv::Mat result;
    cv::resize(picture, result, {}, factor, factor);
    return result;
}

/// All samples in a row, and below them a row for each group.
void showGroups(const Samples& samples, const cv::Mat1i& groups) {
    const cv::Size size = samples[0].patch.size();
    const int count = static_cast<int>(samples.size());
    cv::Mat sheet(3 * size.height, count * size.width, CV_8UC3, cv::Scalar());
    for (int i = 0; i < count; ++i) {
        // Each sample is drawn twice in its own column, so the order in time stays visible. With
        // patches 40 wide, sample 5 of group 1 is at x = 200 in rows 0 and 2, and row 1 stays
        // black there.
        for (const int row : {0, 1 + groups(i)})
            samples[i].patch.copyTo(sheet({{i * size.width, row * size.height}, size}));
    }
    debug::show("sample viz", enlarged(sheet, 3));
}

void showPlaces(const SpectralClusters& clusters) {
    cv::Mat canvas(400, 400, CV_8UC3, cv::Scalar::all(100));
    const auto mark = [&](int row, int size, const cv::Scalar& colour) {
        // Coordinates on the unit circle go from -1 to 1 and land between 0 and 400; 0.5 becomes
        // 300.
        const auto onCanvas = [](float place) { return static_cast<int>(place * 200 + 200); };
        cv::circle(canvas, {onCanvas(clusters.places(row, 0)), onCanvas(clusters.places(row, 1))}, size,
                   colour, size);
    };
    for (int row = 0; row < clusters.places.rows; ++row)
        mark(row, 2, GetPaletteColor(clusters.groups(row)));
    // Drawn after all others so that they stay visible: the oldest sample in red, the newest in
    // cyan.
    mark(0, 3, {0, 0, 255});
    mark(clusters.places.rows - 1, 3, {255, 255, 0});
    debug::show("cluster result", canvas);
}

void showTrends(const TargetLooks& looks) {
    const Trend& toOlder = looks.LikenessToOlder();
    const Trend& toFirst = looks.LikenessToFirst();
    constexpr std::size_t kFewest = 10;
    // One check is enough for both trends, since `TargetLooks` adds to them together.
    if (toOlder.Values().size() < kFewest) return;
    debug::show("correlation plot",
                DrawCurves({toOlder.Values(), toOlder.Means(), toFirst.Values(), toFirst.Means()}));
}

/// Two curves to judge the others by: a weight that falls off, and the same without it.
void showReferenceCurves() {
    std::vector<double> weighted, plain;
    for (int i = 0; i < 100; ++i) {
        plain.push_back(i / 100.);
        // The curves cross at x = 0.3, where the weight is exp(0) = 1. Below that the weighted one
        // is higher, above it lower.
        weighted.push_back(plain.back() * std::exp(0.3 - plain.back()));
    }
    debug::show("f(x):x*exp(0.3-x) || f(x):x", DrawCurves({weighted, plain}));
}

/// The mean of how alike the samples of the older half are.
double meanOfOlderHalf(const cv::Mat1f& correlations) {
    const int half = correlations.rows / 2;
    double sum = 0;
    int count = 0;
    for (int i = 0; i < half; ++i) {
        // `j` goes up to and including `half`. With 20 samples the pairs are those of samples 0 to
        // 10, 55 in all.
        for (int j = i + 1; j <= half; ++j, ++count)
            sum += correlations(i, j);
    }
    return sum / count;
}

}  // namespace

void ShowLooks(const TargetLooks& looks) {
    const Samples& samples = looks.Samples();
    const cv::Mat1f correlations = correlationsOf(samples);
    const cv::Mat1f affinities = affinitiesOf(samples);
    std::vector<double> edges;
    for (const TargetSample& sample : samples)
        edges.push_back(sample.edges);
    debug::show("variance", DrawCurves({edges}));
    cv::Mat matrices;
    cv::hconcat(ToHotHeatmap(enlarged(affinities, 20)), ToHotHeatmap(enlarged(correlations, 20)), matrices);
    debug::show("dist mat", matrices);
    showTrends(looks);
    static std::once_flag firstTime;
    std::call_once(firstTime, showReferenceCurves);

    const auto clusters = ClusterSpectrally(affinities);
    // Without clusters the pictures above have been shown already, and just the groups, the places
    // and the log line are left out.
    if (!clusters) return;
    showGroups(samples, clusters->groups);
    showPlaces(*clusters);
    double highest = 0;
    // The last column holds how alike the newest sample is to each other one; the rows are cut to
    // the older half.
    cv::minMaxLoc(correlations.col(correlations.cols - 1).rowRange(0, correlations.rows / 2), nullptr,
                  &highest);
    VEXA_LOG_I("compactness = %f, ave_inner_change = %f, max_corr = %f", clusters->compactness,
               meanOfOlderHalf(correlations), highest);
}

}  // namespace vexa
