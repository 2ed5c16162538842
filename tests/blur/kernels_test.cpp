/*
 * Compares the fast blur and composite code with slow versions that follow the formulas pixel by
 * pixel. PlainLens is the reference for the blur, plainShares and plainComposite for laying a
 * person over a background. The inputs are noise, on which a wrong neighbour or weight shows at
 * once, and small differences are allowed for rounding and a fast exponential. Further tests hold
 * properties that need no reference, such as an even surface staying even.
 */
#include <cmath>

#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>

#include "blur/pictures.h"
#include "effects/blur/cpu/blur_tools.h"
#include "effects/blur/cpu/composite.h"
#include "effects/blur/i420.h"

using namespace vexa::bokeh;
using qorm::I420Planes;

namespace {

/// The lens as its formulas say, each pixel asking each neighbour.
struct PlainLens {
    int radius;
    Weighting weighting;
    bool chroma = false;

    cv::Mat blur(const cv::Mat_<uchar>& values, const cv::Mat_<uchar>& brightness,
                 const cv::Mat_<float>& weights) const {
        cv::Mat_<uchar> result = values.clone();
        for (int y = 0; y < values.rows; ++y) {
            for (int x = 0; x < values.cols; ++x) {
                // Pixels with almost no weight keep their value from the clone. This also keeps
                // gather from dividing by a centre weight of zero.
                if (weights(y, x) >= 1e-7) result(y, x) = gather({x, y}, values, brightness, weights);
            }
        }
        return result;
    }

    uchar gather(cv::Point centre, const cv::Mat_<uchar>& values, const cv::Mat_<uchar>& brightness,
                 const cv::Mat_<float>& weights) const {
        // Chroma has half the resolution, and the division cuts towards zero. Radius 5 gives -2 to
        // 2, radius 12 gives -6 to 5, and radius 1 leaves the centre alone.
        const int first = chroma ? -radius / 2 : -radius;
        const int end = chroma ? (radius + 1) / 2 : radius + 1;
        // Makes the disc slightly larger than its radius: at radius 4 and weight 1 the limit is 16
        // * 1.25 = 20, so (4, 2) is in and (4, 3) is out. Chroma distances are halved, their
        // squares thus a quarter.
        const float widening = (1.0f / radius + 1) * (chroma ? 0.25f : 1);
        double light = 0, shares = 0;
        for (int dy = first; dy < end; ++dy) {
            for (int dx = first; dx < end; ++dx) {
                const cv::Point at = centre + cv::Point(dx, dy);
                if (!at.inside({0, 0, values.cols, values.rows})) continue;
                const double weight = weights(at);
                const float spread = weights(at) * static_cast<float>(radius * radius);
                // The neighbour's weight decides, not the centre's: it counts if its own disc
                // reaches the centre. A sharp person of weight 0 therefore doesn't bleed into the
                // room.
                if (static_cast<float>(dx * dx + dy * dy) > spread * widening) continue;
                // Bright pixels count more: at weight 1 a value of 255 counts about 12.8 times as
                // much as black.
                const double highlight =
                    weighting == Weighting::Plain ? 1 : std::exp(weight * weight * brightness(at) / 100);
                // A neighbour blurred more than the centre counts for more, up to twice, which is
                // reached at about 1.59 times its weight. The division spreads its light over its
                // disc, and the lower bound avoids a division by zero.
                const double share = std::min(2.0, std::pow(weight / weights(centre), 1.5)) * highlight /
                                     std::max<double>(spread, 1e-5);
                light += share * values(at);
                shares += share;
            }
        }
        // The centre is always within its own reach, so shares is above zero. Neighbours outside
        // the picture are left out of both sums.
        return cv::saturate_cast<uchar>(light / shares);
    }
};

/// A sharp person with a soft outline, before a room that is blurred evenly above and less and less below.
cv::Mat weightsOf(cv::Size size) {
    cv::Mat_<float> weights(size);
    // With 64 rows the weight is 1 down to row 32, 0.5 at row 48 and about 0.03 in the last.
    for (int y = 0; y < size.height; ++y)
        weights.row(y) = std::min(1.0f, 2 - 2.0f * static_cast<float>(y) / static_cast<float>(size.height));
    cv::circle(weights, size / 2, std::min(size.width, size.height) / 4, 0, cv::FILLED);
    cv::GaussianBlur(weights, weights, {11, 11}, 0);
    return weights;
}

TEST(BlurKernels, EqualThePlainFormOfTheLens) {
    // Among them are a picture smaller than the disc, a radius that leaves chroma a single pixel,
    // and chroma planes with odd sides.
    const struct {
        cv::Size size;
        int radius;
        Weighting weighting;
    } cases[] = {{{96, 64}, 12, Weighting::Highlight}, {{96, 64}, 5, Weighting::Plain},
                 {{70, 90}, 4, Weighting::Highlight},  {{96, 64}, 1, Weighting::Plain},
                 {{6, 4}, 12, Weighting::Highlight},   {{400, 502}, 2, Weighting::Highlight}};  // In bands.
    for (const auto& [size, radius, weighting] : cases) {
        SCOPED_TRACE(testing::Message() << size << ", radius " << radius);
        const cv::Mat frame = noiseI420(size);
        const cv::Mat weights = weightsOf(size);
        cv::Mat result, chromaWeights;
        BlurTools::BlurProcessOpt2YUV420(frame, weights, radius, weighting, result);

        cv::resize(weights, chromaWeights, size / 2, 0, 0, cv::INTER_AREA);
        const I420Planes sharp(frame), blurred(result);
        const PlainLens luma{radius, weighting}, chroma{radius, weighting, true};
        EXPECT_LE(difference(blurred.y, luma.blur(sharp.y, sharp.y, weights)), 1);
        // The chroma planes take their highlights from their own samples, not from the luma.
        EXPECT_LE(difference(blurred.u, chroma.blur(sharp.u, sharp.u, chromaWeights)), 1);
        EXPECT_LE(difference(blurred.v, chroma.blur(sharp.v, sharp.v, chromaWeights)), 1);
    }
}

TEST(BlurKernels, WeighAllColoursByTheGreyOfAPixel) {
    cv::Mat frame(48, 64, CV_8UC3), grey, result;
    cv::randu(frame, 0, 256);
    cv::cvtColor(frame, grey, cv::COLOR_BGR2GRAY);
    const cv::Mat weights = weightsOf(frame.size());
    BlurTools::BlurProcessOpt2BGR(frame, weights, 4, Weighting::Highlight, result);
    for (int channel = 0; channel < 3; ++channel) {
        cv::Mat sharp, blurred;
        cv::extractChannel(frame, sharp, channel);
        cv::extractChannel(result, blurred, channel);
        EXPECT_LE(difference(blurred, PlainLens{4, Weighting::Highlight}.blur(sharp, grey, weights)), 1);
    }
}

TEST(BlurKernels, LeaveAnEvenSurfaceAsItIsEvenWhenItIsWhite) {
    const cv::Mat white(96, 96, CV_8U, 255);
    cv::Mat result;
    // The weighted mean of equal values is that value whatever the weights, so any deviation comes
    // from the arithmetic.
    BlurTools::BlurProcessOpt2YUV420(white, weightsOf({96, 64}), 12, Weighting::Highlight, result);
    EXPECT_EQ(difference(result, white), 0);
}

TEST(BlurKernels, DoNotTintThePicture) {
    const cv::Size size(320, 180);
    const cv::Mat frame = noiseI420(size);
    cv::Mat result;
    // Cutting off fractions instead of rounding would lower the mean by about 0.5. The weighting
    // is plain because highlights would raise it.
    BlurTools::BlurProcessOpt2YUV420(frame, cv::Mat::ones(size, CV_32F), 3, Weighting::Plain, result);
    EXPECT_NEAR(cv::mean(result)[0], cv::mean(frame)[0], 0.1);
}

TEST(BlurKernels, TheDirectOneAveragesTheBlurredPixelsOfTheRow) {
    cv::Mat row, result, expected;
    cv::cvtColor(cv::Mat_<uchar>({1, 7}, {10, 21, 60, 200, 90, 70, 50}), row, cv::COLOR_GRAY2BGR);
    const cv::Mat_<float> weights({1, 7}, {1, 1, 0.5f, 0, 0.2f, 0.2f, 0});
    // Only the pixels 10 and 21 of weight 1 are averaged, to 15.5, cut to 15. The 60 of weight 0.5
    // takes the 21 beside it but isn't counted itself, and the 200 is sharp.
    BlurTools::BlurProcessDirectBGR(row, weights, 1, result);
    // The two of weight 0.2 have nothing to average, and stay.
    cv::cvtColor(cv::Mat_<uchar>({1, 7}, {15, 15, 21, 200, 90, 70, 50}), expected, cv::COLOR_GRAY2BGR);
    EXPECT_EQ(difference(result, expected), 0);
}

/// The person's in each pixel of a luma plane.
cv::Mat plainShares(const cv::Mat& luma, const GuidedMatte& matte, const SoftEdge& edge) {
    cv::Mat stretched, brightness, slope, offset, rest;
    cv::resize(matte, stretched, luma.size());
    cv::extractChannel(stretched, slope, 0);
    cv::extractChannel(stretched, offset, 1);
    luma.convertTo(brightness, CV_32F, 1.0 / 255);
    // The matte holds a slope and an offset instead of shares, so the person's outline follows the
    // brightness of the full-size picture.
    const cv::Mat person = slope.mul(brightness) + offset;
    cv::exp(-edge.steepness * (person - edge.halfAt), rest);
    cv::Mat shares = 1 / (1 + rest);
    // The curve alone never reaches its ends. With a steepness of 10 and half at 0.6, a person
    // value of 1 gives 0.982, and up to 4.6 levels of the background would shine through.
    return shares.setTo(0, person <= edge.backgroundUpTo).setTo(1, person >= edge.personFrom);
}

cv::Mat plainComposite(const cv::Mat& person, const cv::Mat& background, const cv::Mat& shares) {
    cv::Mat result;
    cv::blendLinear(person, background, shares, 1 - shares, result);
    return result;
}

TEST(Composite, EqualsThePlainFormAtAnySizeOfTheMatte) {
    const SoftEdge edge{.backgroundUpTo = 0.001f, .personFrom = 0.98f, .halfAt = 0.6f, .steepness = 10};
    cv::Mat matte = cv::Mat::zeros(36, 64, CV_32F);
    cv::circle(matte, {32, 20}, 12, 1, cv::FILLED);
    matte.colRange(58, 64) = 1;
    cv::blur(matte, matte, {3, 3});
    for (const cv::Size size : {cv::Size(480, 270), cv::Size(64, 36), cv::Size(30, 50)}) {
        // The result starts as noise too, so that a pixel which composite leaves out is noticed.
        const cv::Mat person = noiseI420(size), background = noiseI420(size), result = noiseI420(size);
        const GuidedMatte guided = guidedBy(person, vexa::ImageFormat::I420, matte);
        composite({person, background, result, vexa::ImageFormat::I420}, guided, edge);

        const I420Planes p(person), b(background), r(result);
        const cv::Mat luma = plainShares(p.y, guided, edge);
        cv::Mat chroma;
        cv::resize(luma, chroma, size / 2, 0, 0, cv::INTER_AREA);
        constexpr int kErrorOfFastExp = 4;
        EXPECT_LE(difference(r.y, plainComposite(p.y, b.y, luma)), kErrorOfFastExp) << size;
        EXPECT_LE(difference(r.u, plainComposite(p.u, b.u, chroma)), kErrorOfFastExp) << size;
        EXPECT_LE(difference(r.v, plainComposite(p.v, b.v, chroma)), kErrorOfFastExp) << size;
    }
}

}  // namespace
