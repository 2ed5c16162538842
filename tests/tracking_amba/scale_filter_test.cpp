/*
 * Runs the scale filter beside a plain version of the same formulas and demands the same sizes
 * over many frames. A sample matrix has one row for each tried size, largest first, and one column
 * for each feature. Both filters must see the same samples in the same order, first to detect and
 * then to train, or their models drift apart. Further tests cover the limits set by the model
 * patch and the image, and input without features.
 */
#include "tracking/single/kernels/scale_filter.h"

#include <cmath>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

namespace {

const cv::Size kImage(1280, 720);
const cv::Size kTarget(100, 50);

/// The filter in plain formulas, with OpenCV's transforms and a spectrum for each feature.
class PlainFilter {
public:
    explicit PlainFilter(int count) : count_(count) {
        const double sigma = std::sqrt(count) * 0.25;
        cv::Mat1f peak(1, count);
        // The wanted response is a bell around the middle sample, which stands for an unchanged
        // size. For 32 samples sigma is about 1.41.
        for (int i = 0; i < count; ++i)
            peak(i) = static_cast<float>(std::exp(-0.5 * std::pow((i - middle()) / sigma, 2)));
        cv::dft(peak, labels_, cv::DFT_COMPLEX_OUTPUT);
    }

    void train(const cv::Mat1f& samples, bool first) {
        const cv::Mat2f spectrum = transform(samples);
        // With a rate of 1 the zeroed sums are simply replaced by the first sample's; later
        // samples count for 2.5%.
        const float rate = first ? 1 : 0.025F;
        if (first) {
            numerator_ = cv::Mat2f::zeros(spectrum.size());
            denominator_ = cv::Mat1f::zeros(1, count_);
        }
        for (int k = 0; k < count_; ++k) {
            // The energy is summed over all features, so they share one denominator per frequency,
            // while each keeps its own numerator.
            float energy = 0;
            for (int row = 0; row < spectrum.rows; ++row) {
                const std::complex<float> value = at(spectrum, row, k);
                const std::complex<float> wanted = at(labels_, 0, k) * std::conj(value);
                const std::complex<float> blended = (1 - rate) * at(numerator_, row, k) + rate * wanted;
                numerator_(row, k) = {blended.real(), blended.imag()};
                energy += std::norm(value);
            }
            denominator_(k) = (1 - rate) * denominator_(k) + rate * energy;
        }
    }

    float detect(const cv::Mat1f& samples) const {
        const cv::Mat2f spectrum = transform(samples);
        cv::Mat2f response(1, count_);
        for (int k = 0; k < count_; ++k) {
            std::complex<float> sum;
            for (int row = 0; row < spectrum.rows; ++row)
                sum += at(numerator_, row, k) * at(spectrum, row, k);
            // The small constant keeps the quotient finite where a frequency has no energy.
            sum /= denominator_(k) + 0.001F;
            response(k) = {sum.real(), sum.imag()};
        }
        cv::Mat1f real;
        cv::dft(response, real, cv::DFT_INVERSE | cv::DFT_SCALE | cv::DFT_REAL_OUTPUT);
        const auto best = std::max_element(real.begin(), real.end()) - real.begin();
        // Indices below the middle stand for larger sizes: with 32 samples the middle is 15, so a
        // peak at 14 gives 1.02 and one at 16 gives 1 / 1.02.
        return static_cast<float>(std::pow(1.02, middle() - static_cast<int>(best)));
    }

private:
    // The index is 15 for 32 samples and 16 for 33.
    int middle() const { return (count_ + 1) / 2 - 1; }

    static std::complex<float> at(const cv::Mat2f& matrix, int row, int column) {
        return {matrix(row, column)[0], matrix(row, column)[1]};
    }

    cv::Mat2f transform(const cv::Mat1f& samples) const {
        // Transposing puts the sizes along the rows, where the transform runs, and makes a copy,
        // so the caller's samples stay unweighted.
        cv::Mat1f weighted = samples.t();
        // An even count skips the window's leading zero, so that the full weight falls on the
        // middle sample: for 32, (15 + 1) / 32 is one half and the cosine is -1.
        const int even = count_ % 2 == 0 ? 1 : 0;
        for (int i = 0; i < count_; ++i)
            weighted.col(i) *= 0.5 * (1 - std::cos(2 * CV_PI * (i + even) / (count_ - 1 + even)));
        cv::Mat2f spectrum;
        cv::dft(weighted, spectrum, cv::DFT_ROWS | cv::DFT_COMPLEX_OUTPUT);
        return spectrum;
    }

    int count_;
    cv::Mat2f labels_;
    cv::Mat2f numerator_;
    cv::Mat1f denominator_;
};

/// What a target looks like at a row of sizes if it is so many steps larger than before.
cv::Mat1f samplesOf(int count, double growth, cv::RNG& random) {
    cv::Mat1f samples(count, 40);
    for (int i = 0; i < count; ++i) {
        // Growth is added to the row index, so a target grown by two steps shows in row i what row
        // i + 2 showed before, and the peak moves two rows up.
        for (int feature = 0; feature < samples.cols; ++feature)
            samples(i, feature) = static_cast<float>(std::sin((i + growth) * 0.02 * (feature + 1) + feature) +
                                                     random.gaussian(0.02));
    }
    return samples;
}

TEST(ScaleFilter, ChoosesTheSizeThatThePlainFormulasChoose) {
    for (const int count : {32, 33}) {
        cv::RNG random(5);
        vexa::ScaleFilter filter({.sampleCount = count});
        PlainFilter plain(count);
        filter.Init(kTarget, kTarget, kTarget * 2, kImage);
        const cv::Mat1f start = samplesOf(count, 0, random);
        filter.Train(start, true);
        plain.train(start, true);
        double scale = 1;
        int changes = 0;
        for (int frame = 0; frame < 100; ++frame) {
            const cv::Mat1f samples = samplesOf(count, random.uniform(-5.0, 5.0), random);
            const float step = plain.detect(samples);
            scale *= step;
            changes += step != 1;
            const cv::Size size = filter.Detect(samples);
            // The filter returns whole pixels while the plain scale goes on unrounded; half a
            // pixel plus some float error is allowed.
            ASSERT_NEAR(size.width, kTarget.width * scale, 0.51) << count << " samples, frame " << frame;
            ASSERT_NEAR(size.height, kTarget.height * scale, 0.51);
            filter.Train(samples, false);
            plain.train(samples, false);
        }
        // Guards against a run in which both filters agree merely because the size never changes.
        EXPECT_GT(changes, 20);
    }
}

TEST(ScaleFilter, FitsItsSamplesIntoTheModelAndItsSizesIntoTheImage) {
    vexa::ScaleFilter filter({.sampleCount = 32});
    filter.Init(kTarget, {102, 51}, {174, 124}, kImage);
    // 102 x 51 is shrunk by 16 / 51 to 32 x 16, an area of 512. The 20 x 20 model below has an
    // area of 400 and keeps its size.
    EXPECT_EQ(filter.ModelPatchSize(), cv::Size(32, 16));
    EXPECT_EQ(filter.SampleSize(15), kTarget);
    // Sample 0 is 15 steps above the middle: 100 * 1.02^15 is 134.6, cut to 134.
    EXPECT_EQ(filter.SampleSize(0), cv::Size(134, 67));
    filter.Init(kTarget, {20, 20}, {174, 124}, kImage);
    EXPECT_EQ(filter.ModelPatchSize(), cv::Size(20, 20));

    cv::RNG random(5);
    filter.Train(samplesOf(32, 0, random), true);
    cv::Size size;
    for (int i = 0; i < 100; ++i)
        size = filter.Detect(samplesOf(32, 5, random));
    EXPECT_LE(size.width, kImage.width);
    EXPECT_GT(size.width, kImage.width * 0.97);
}

TEST(ScaleFilter, KeepsTheSizeOfWhatHasNoFeatures) {
    vexa::ScaleFilter filter({});
    filter.Init({6, 200}, {3, 130}, {108, 302}, kImage);
    // Neither an empty matrix nor zeros give a peak. A flat response must mean no change, not the
    // first index, which would be the largest size.
    for (const cv::Mat& samples : {cv::Mat(), cv::Mat(cv::Mat1f::zeros(33, 8))}) {
        filter.Train(samples, true);
        EXPECT_EQ(filter.Detect(samples), cv::Size(6, 200));
    }
}

}  // namespace
