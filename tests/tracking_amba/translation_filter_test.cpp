/*
 * Compares the translation filter with a plain version that uses full complex transforms, and
 * checks that its peak follows a moved target. Features come as planes with one value for each 4 x
 * 4 pixel cell, while responses are in pixels. Training keeps a numerator and a denominator for
 * each plane; detection divides them, sums over the planes and transforms back. The last test
 * checks how a patch is divided into target and surroundings.
 */
#include "tracking/single/kernels/translation_filter.h"

#include <cmath>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

namespace {

constexpr double kLambda = 0.001;
constexpr double kRate = 0.01;

using Planes = std::vector<cv::Mat>;

/// The same planes after the target has moved by so many cells.
Planes planesOf(cv::Size grid, cv::Point moved, int count) {
    Planes planes;
    for (int i = 0; i < count; ++i) {
        cv::Mat1f field(200, 200);
        // Each plane has its own fixed seed, so calls that differ in the shift cut from the same
        // field.
        cv::RNG(i + 1).fill(field, cv::RNG::UNIFORM, -0.5, 0.5);
        cv::blur(field, field, {3, 3});
        // Moving the cut against the shift moves the content with it: for (1, -1) the cut starts
        // at (49, 51), and what was in cell (5, 5) is now in (6, 4).
        planes.push_back(field(cv::Rect(cv::Point(50, 50) - moved, grid)).clone());
    }
    return planes;
}

/// The filter in plain formulas with complex transforms: a numerator and a denominator for each plane.
class PlainFilter {
public:
    PlainFilter(cv::Size patch, bool perChannel) : grid_(patch / 4), perChannel_(perChannel) {
        const vexa::PatchAreas areas = vexa::ComputeNormalizedAreas(patch);
        displacements_ = areas.displacements;
        // In cells, not pixels: a patch of 178 x 127 has a target of 102 x 51, which gives 72.1 *
        // 0.0625 / 4, about 1.13.
        const double sigma = std::sqrt(areas.target.area()) * 0.0625 / 4;
        cv::Mat1f labels(grid_);
        for (int y = 0; y < grid_.height; ++y) {
            for (int x = 0; x < grid_.width; ++x) {
                const int down = y - (grid_.height - 1) / 2;
                const int right = x - (grid_.width - 1) / 2;
                // No displacement lies in the last row and column.
                labels((down + grid_.height - 1) % grid_.height, (right + grid_.width - 1) % grid_.width) =
                    static_cast<float>(std::exp(-(down * down + right * right) / (2 * sigma * sigma)));
            }
        }
        cv::dft(labels, labels_, cv::DFT_COMPLEX_OUTPUT);
    }

    void train(const Planes& planes, bool first) {
        for (std::size_t i = 0; i < planes.size(); ++i) {
            const cv::Mat spectrum = transform(planes[i]);
            cv::Mat numerator, squares;
            // The last argument conjugates the second factor. The numerator is thus the conjugate
            // of the usual one, which detect makes up for by conjugating it again.
            cv::mulSpectrums(spectrum, labels_, numerator, 0, true);
            cv::mulSpectrums(spectrum, spectrum, squares, 0, true);
            cv::Mat1f denominator;
            cv::extractChannel(squares, denominator, 0);
            // This factor would cancel out of the quotient if kLambda were not added to the
            // denominator; it sets how strongly that constant weighs.
            const double share = 1.0 / grid_.area();
            if (first) {
                // The first training appends, so it may happen just once in the life of an object;
                // later calls need the same number of planes in the same order.
                numerators_.push_back(numerator * share);
                denominators_.push_back(denominator * share);
            } else {
                numerators_[i] = (1 - kRate) * numerators_[i] + kRate * share * numerator;
                denominators_[i] = (1 - kRate) * denominators_[i] + kRate * share * denominator;
            }
        }
    }

    cv::Mat1f detect(const Planes& planes) const {
        cv::Mat1f all(grid_, 0);
        for (const cv::Mat1f& denominator : denominators_)
            all += denominator;
        cv::Mat sum = cv::Mat::zeros(grid_, CV_32FC2);
        for (std::size_t i = 0; i < planes.size(); ++i) {
            // Either each plane is divided by its own energy, or all planes by the sum of their
            // energies.
            const cv::Mat1f divisor = (perChannel_ ? denominators_[i] : all) + kLambda;
            cv::Mat both, product;
            // The divisor is real, so it is doubled to divide the real and the imaginary part
            // alike.
            cv::merge(std::vector<cv::Mat>{divisor, divisor}, both);
            cv::mulSpectrums(transform(planes[i]), numerators_[i] / both, product, 0, true);
            sum += product;
        }
        cv::Mat1f response;
        cv::dft(sum, response, cv::DFT_INVERSE | cv::DFT_SCALE | cv::DFT_REAL_OUTPUT);
        return crop(response);
    }

private:
    cv::Mat transform(const cv::Mat& plane) const {
        cv::Mat1f windowed = plane.clone();
        const auto weight = [](int i, int length) {
            // The window falls to 0 at the edges, which hides the jump where the transform wraps
            // round. It needs a length of at least 2.
            return 0.5 * (1 - std::cos(2 * CV_PI * i / (length - 1)));
        };
        for (int y = 0; y < grid_.height; ++y) {
            for (int x = 0; x < grid_.width; ++x)
                windowed(y, x) *= static_cast<float>(weight(y, grid_.height) * weight(x, grid_.width));
        }
        cv::Mat spectrum;
        cv::dft(windowed, spectrum, cv::DFT_COMPLEX_OUTPUT);
        return spectrum;
    }

    cv::Mat1f crop(const cv::Mat1f& response) const {
        // The side is made odd so that a middle cell exists: 77 / 4 = 19 stays, 18 would become
        // 17.
        const int side = displacements_.width / 4 - (displacements_.width / 4 + 1) % 2;
        cv::Mat1f cropped(side, side);
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x)
                cropped(y, x) = response((grid_.height - side / 2 - 1 + y) % grid_.height,
                                         (grid_.width - side / 2 - 1 + x) % grid_.width);
        }
        cv::Mat1f resized;
        cv::resize(cropped, resized, displacements_, 0, 0, cv::INTER_LINEAR);
        return resized;
    }

    cv::Size grid_;
    cv::Size displacements_;
    bool perChannel_;
    cv::Mat labels_;
    Planes numerators_;
    std::vector<cv::Mat1f> denominators_;
};

TEST(TranslationFilter, RespondsAsThePlainFormulasDo) {
    for (const cv::Size patch : {cv::Size(150, 150), cv::Size(178, 127), cv::Size(90, 251)}) {
        for (const bool perChannel : {false, true}) {
            vexa::TranslationFilter filter({.hasEnergyPerChannel = perChannel});
            PlainFilter plain(patch, perChannel);
            filter.Init(patch);
            for (const cv::Point moved : {cv::Point(0, 0), cv::Point(1, -1), cv::Point(-3, 2)}) {
                const Planes planes = planesOf(patch / 4, moved, 3);
                // The unmoved planes come first in the list and start the model; the others are
                // blended in at the learning rate.
                filter.Train(planes, moved == cv::Point());
                plain.train(planes, moved == cv::Point());
                const cv::Mat1f expected = plain.detect(planes);
                EXPECT_LT(cv::norm(filter.Detect(planes), expected, cv::NORM_INF), 1e-4)
                    << patch << " " << perChannel << " " << moved;
            }
        }
    }
}

TEST(TranslationFilter, PeaksWhereTheTargetHasGone) {
    vexa::TranslationFilter filter({});
    filter.Init({150, 150});
    filter.Train(planesOf({37, 37}, {0, 0}, 2), true);
    for (const cv::Point moved : {cv::Point(0, 0), cv::Point(4, -6), cv::Point(-7, 7)}) {
        const cv::Mat& response = filter.Detect(planesOf({37, 37}, moved, 2));
        cv::Point peak;
        cv::minMaxLoc(response, nullptr, nullptr, nullptr, &peak);
        // A cell is 4 pixels, so (4, -6) should put the peak 16 to the right of the centre and 24
        // above it. Up to 3 pixels off is still less than a cell.
        const cv::Point off = peak - cv::Point(response.size() / 2) - 4 * moved;
        EXPECT_LE(std::max(std::abs(off.x), std::abs(off.y)), 3) << moved;
    }
}

TEST(TranslationFilter, DividesAPatchIntoTargetAndSurroundings) {
    const vexa::PatchAreas wide = vexa::ComputeNormalizedAreas({178, 127});
    // The sizes agree with 0.75 of a side less 0.25 of the other, rounded: 133.5 - 31.75 = 101.75
    // and 95.25 - 44.5 = 50.75. For 86 x 260 this gives -0.5, so the width has to be held at 1.
    EXPECT_EQ(wide.target, cv::Size(102, 51));
    EXPECT_EQ(wide.displacements, cv::Size(77, 77));
    EXPECT_EQ(vexa::ComputeNormalizedAreas({86, 260}).target.width, 1);  // Of a very thin target.
}

}  // namespace
