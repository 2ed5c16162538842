/*
 * Blurs a picture on the processor by a map of weights, either as a plain mean along each row or
 * through blurWithDiscs, one plane at a time. The BGR disc variant splits the picture, blurs each
 * colour and merges them again, while the I420 variant writes straight into the planes of
 * `result`. Timings gather in statics, so their averages last between calls.
 */
#include "effects/blur/cpu/blur_tools.h"

#include <algorithm>
#include <array>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "effects/blur/cpu/disc_blur.h"
#include "effects/blur/cpu/step_times.h"
#include "effects/blur/i420.h"
#include "vision/common/log.h"

namespace vexa::bokeh::BlurTools {
namespace {

void logTime(const char* kernel, StepTimes<2>& times, const KernelTime& time) {
    const auto [prePass, mainPass] = times.add({time.prePass, time.mainPass}).average;
    VEXA_LOG(LOG_V, kTimingVerbosity, "%s: Pre = %.2f,  MainLoop = %.2f, total = %.2f \n", kernel, prePass,
             mainPass, prePass + mainPass);
}

// The window is clipped at the row's ends: with radius 2, the pixel at x = 0 averages over 0 to 2.
void averageRow(const cv::Vec3b* row, const float* weights, int columns, int radius, cv::Vec3b* result) {
    for (int x = 0; x < columns; ++x) {
        result[x] = row[x];
        if (weights[x] < kSharpBelow) continue;
        cv::Vec3i sum;
        int count = 0;
        for (int other = std::max(x - radius, 0); other <= std::min(x + radius, columns - 1); ++other) {
            if (weights[other] <= 0.5f) continue;
            sum += row[other];
            ++count;
        }
        // A pixel of weight 0.5 or less does not count itself, so the window may be empty; the
        // copy made above then stays.
        if (count > 0) result[x] = cv::Vec3i(sum[0] / count, sum[1] / count, sum[2] / count);
    }
}

}  // namespace

void BlurProcessDirectBGR(const cv::Mat& image, const cv::Mat& weights, int radius, cv::Mat& result) {
    Stopwatch watch;
    result.create(image.size(), CV_8UC3);
    tbb::parallel_for(0, image.rows, [&](int y) {
        averageRow(image.ptr<cv::Vec3b>(y), weights.ptr<float>(y), image.cols, radius,
                   result.ptr<cv::Vec3b>(y));
    });
    static StepTimes<2> times;
    logTime("BlurProcessOpt2", times, {.mainPass = watch.lap()});
}

void BlurProcessOpt2BGR(const cv::Mat& image, const cv::Mat& weights, int radius, Weighting weighting,
                        cv::Mat& result) {
    cv::Mat grey;
    cv::cvtColor(image, grey, cv::COLOR_BGR2GRAY);
    std::array<cv::Mat, 3> channels;
    cv::split(image, channels.data());
    KernelTime time;
    for (cv::Mat& channel : channels) {
        // Fresh for each channel, since `channel` takes over its memory; one shared buffer would
        // give all three the last one's pixels.
        const cv::Mat blurred(channel.size(), CV_8U);
        time += blurWithDiscs({channel, grey, weights, blurred}, Disc::ofLuma(radius), weighting);
        channel = blurred;
    }
    cv::merge(channels, result);
    static StepTimes<2> times;
    logTime("BlurProcessOpt2", times, time);
}

void BlurProcessOpt2YUV420(const cv::Mat& image, const cv::Mat& weights, int radius, Weighting weighting,
                           cv::Mat& result) {
    // Must come before the planes are taken, as they point into this memory.
    result.create(image.size(), CV_8U);
    const qorm::I420Planes sharp(image);
    const qorm::I420Planes blurred(result);
    cv::Mat chromaWeights;
    // Each chroma weight is the mean of the pixels it covers: 1, 1, 0 and 0 give 0.5.
    cv::resize(weights, chromaWeights, sharp.u.size(), 0, 0, cv::INTER_AREA);

    // Each sample is its own brightness, also those of U and V.
    KernelTime time = blurWithDiscs({sharp.y, sharp.y, weights, blurred.y}, Disc::ofLuma(radius), weighting);
    time += blurWithDiscs({sharp.u, sharp.u, chromaWeights, blurred.u}, Disc::ofChroma(radius), weighting);
    time += blurWithDiscs({sharp.v, sharp.v, chromaWeights, blurred.v}, Disc::ofChroma(radius), weighting);
    static StepTimes<2> times;
    logTime("Bokeh::BlurProcessOpt2", times, time);
}

}  // namespace vexa::bokeh::BlurTools
