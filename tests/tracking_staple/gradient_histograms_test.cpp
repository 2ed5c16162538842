#include "tracking/single/kernels/gradient_histograms.h"

#include <cmath>
#include <functional>
#include <numbers>

#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

using namespace vexa;

namespace {

constexpr int kCell = 4;

enum class Sign { Kept, Dropped };

/// The same features by their plain formulas, one number at a time.
struct PlainHistograms {
    cv::Mat1b image;
    int bins;
    double clip;
    bool interpolated;

    [[nodiscard]] cv::Size cells() const { return image.size() / kCell; }

    [[nodiscard]] double strength(int bin, cv::Point cell, Sign sign = Sign::Kept) const {
        double sum = 0;
        for (int y = 0; y < cells().height * kCell; ++y) {
            for (int x = 0; x < cells().width * kCell; ++x) {
                const cv::Point2d edge = edgeAt({x, y});
                const double turns = std::atan2(edge.x, edge.y) / (2 * std::numbers::pi) + 1;
                const int nearest = static_cast<int>(std::lround(turns * bins)) % bins;
                if (nearest == bin || (sign == Sign::Dropped && nearest == bin + bins / 2))
                    sum +=
                        cv::norm(edge) * share(x, cell.x, cells().width) * share(y, cell.y, cells().height);
            }
        }
        return sum / (kCell * kCell);
    }

    /// The strength beside that of all edges in one of the cell's four blocks.
    [[nodiscard]] double inBlock(int bin, cv::Point cell, int block, Sign sign, Sign signOfOthers) const {
        const int right = std::clamp(cell.x + 1 - block % 2, 1, cells().width - 1);
        const int below = std::clamp(cell.y + 1 - block / 2, 1, cells().height - 1);
        double energy = 1e-7;
        for (int other = 0; other < (signOfOthers == Sign::Kept ? bins : bins / 2); ++other) {
            for (const cv::Point step : {cv::Point(-1, -1), {0, -1}, {-1, 0}, {0, 0}})
                energy += std::pow(strength(other, cv::Point(right, below) + step, signOfOthers), 2);
        }
        return std::min(strength(bin, cell, sign) / std::sqrt(energy), clip);
    }

private:
    /// Differences along the row and down the image.
    [[nodiscard]] cv::Point2d edgeAt(cv::Point pixel) const {
        const auto difference = [&](cv::Point before, cv::Point after) {
            return (image(after) - image(before)) / cv::norm(after - before);
        };
        const auto [x, y] = pixel;
        return {difference({std::max(x - 1, 0), y}, {std::min(x + 1, image.cols - 1), y}),
                difference({x, std::max(y - 1, 0)}, {x, std::min(y + 1, image.rows - 1)})};
    }

    [[nodiscard]] double share(int pixel, int cell, int count) const {
        if (!interpolated) return pixel / kCell == cell;
        const double border = (cell == 0 ? 8. / 7 : 1) * (cell == count - 1 ? 8. / 7 : 1);
        return border * std::max(0., 1 - std::abs((pixel + 0.5) / kCell - 0.5 - cell));
    }
};

double sumUpTo(int count, const std::function<double(int)>& term) {
    double sum = 0;
    for (int i = 0; i < count; ++i)
        sum += term(i);
    return sum;
}

std::vector<cv::Mat> planesOf(const cv::Mat& image, int mode) {
    HogFeatureExtractor extractor;
    extractor.Configure(image.size(), mode);
    std::vector<cv::Mat> planes(extractor.ChannelCount());
    for (cv::Mat& plane : planes)
        plane.create(image.size() / kCell, CV_32F);
    extractor.ExtractPlanes(image, planes);
    return planes;
}

TEST(HogFeatureExtractor, AgreesWithThePlainFormulas) {
    cv::Mat1b image(14, 19);  // The last pixels fill no cell.
    cv::RNG(1).fill(image, cv::RNG::UNIFORM, 0, 256);
    const PlainHistograms fhog{image, 18, 0.2, true};
    const PlainHistograms nine{image, 9, 0.2, true};
    const PlainHistograms eight{image, 8, 0.25, false};
    const PlainHistograms faint{image / 50, 8, 0.25, false};
    const auto overBlocks = [](const PlainHistograms& plain, int bin, cv::Point cell, Sign sign,
                               Sign others) {
        return sumUpTo(4, [&](int block) { return plain.inBlock(bin, cell, block, sign, others); });
    };

    struct Case {
        int mode;
        std::vector<int> channels;
        std::function<double(int, cv::Point)> formula;
    };
    for (const auto& [mode, channels, formula] : {
             Case{12,
                  {0, 5, 17},
                  [&](int channel, cv::Point cell) {
                      return overBlocks(fhog, channel, cell, Sign::Kept, Sign::Dropped) / 2;
                  }},
             Case{12,
                  {18, 26},
                  [&](int channel, cv::Point cell) {
                      return overBlocks(fhog, channel - 18, cell, Sign::Dropped, Sign::Dropped) / 2;
                  }},
             Case{12,
                  {27, 30},
                  [&](int channel, cv::Point cell) {
                      return 0.2357 * sumUpTo(18, [&](int bin) {
                                 return fhog.inBlock(bin, cell, channel - 27, Sign::Kept, Sign::Dropped);
                             });
                  }},
             Case{21,
                  {0, 10, 35},
                  [&](int channel, cv::Point cell) {
                      return nine.inBlock(channel % 9, cell, channel / 9, Sign::Kept, Sign::Kept);
                  }},
             Case{26,
                  {0, 7},
                  [&](int channel, cv::Point cell) {
                      return overBlocks(eight, channel, cell, Sign::Kept, Sign::Kept);
                  }},
             Case{31,
                  {0, 7},
                  [&](int channel, cv::Point cell) {
                      return 4 * std::min(faint.strength(channel, cell), 0.25);
                  }},
         }) {
        const std::vector<cv::Mat> planes = planesOf(mode == 31 ? faint.image : image, mode);
        for (const int channel : channels) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", channel " << channel);
            const cv::Mat1f plane = planes[channel];
            for (int i = 0; i < static_cast<int>(plane.total()); ++i) {
                const cv::Point cell(i % plane.cols, i / plane.cols);
                EXPECT_NEAR(plane(cell), formula(channel, cell), 1e-3) << cell;
            }
        }
    }
}

TEST(HogFeatureExtractor, DeliversTheChannelsOfItsMode) {
    cv::Mat3b image(16, 16);
    cv::RNG(1).fill(image, cv::RNG::UNIFORM, 0, 256);
    // Each mode takes some of the channels that another one delivers in full.
    struct Case {
        int mode;
        int whole;
        int first;
        size_t count;
    };
    for (const auto& [mode, whole, first, count] : {Case{11, 12, 0, 27},
                                                    {13, 12, 0, 18},
                                                    {14, 12, 18, 9},
                                                    {15, 12, 27, 4},
                                                    {16, 12, 18, 13},
                                                    {1, 12, 0, 9}}) {
        const std::vector<cv::Mat> planes = planesOf(image, mode);
        const std::vector<cv::Mat> all = planesOf(image, whole);
        ASSERT_EQ(planes.size(), count) << mode;
        for (size_t i = 0; i < count; ++i)
            EXPECT_EQ(cv::norm(planes[i], all[first + i]), 0) << mode;
    }
    EXPECT_EQ(planesOf(image, 25).size(), 8);
    EXPECT_EQ(planesOf(image, 30).size(), 8);
}

/// The strongest of the eight sectors in an image that grows brighter along this direction.
int sectorOf(cv::Point2d direction) {
    cv::Mat1f image(16, 16);
    for (int y = 0; y < image.rows; ++y) {
        for (int x = 0; x < image.cols; ++x)
            image(y, x) = static_cast<float>(128 + direction.dot({x - 8., y - 8.}));
    }
    cv::Mat1b bytes;
    image.convertTo(bytes, CV_8U);
    const std::vector<cv::Mat> planes = planesOf(bytes, 32);
    const auto strongest =
        std::ranges::max_element(planes, {}, [](const cv::Mat& plane) { return cv::sum(plane)[0]; });
    EXPECT_EQ(cv::norm(*strongest, cv::NORM_INF), 1);
    return static_cast<int>(strongest - planes.begin());
}

TEST(HogFeatureExtractor, SortsEdgesIntoSectors) {
    EXPECT_EQ(sectorOf({0, 3}), 2);
    EXPECT_EQ(sectorOf({2, 4}), 2);
    EXPECT_EQ(sectorOf({4, 2}), 3);
    EXPECT_EQ(sectorOf({3, 0}), 1);
    EXPECT_EQ(sectorOf({2, -4}), 0);
    EXPECT_EQ(sectorOf({-2, -4}), 6);
    EXPECT_EQ(sectorOf({-4, 2}), 5);
}

TEST(GradientHistograms, OfFlatOrNarrowImagesAreNumbers) {
    for (const cv::Size size : {cv::Size(20, 20), {4, 40}, {40, 4}, {4, 4}}) {
        cv::Mat row;
        FhogToMat(row, cv::Mat(size, CV_8UC3, cv::Scalar(9, 9, 9)), kCell, 9, 31, 0.2f);
        EXPECT_LT(cv::norm(row, cv::NORM_INF), 1e-3);
        cv::Mat3b stripes(size, {});
        for (int column = 0; column < size.width; column += 2)
            stripes.col(column) = cv::Vec3b(0, 255, 0);
        FhogToMat(row, stripes, kCell, 9, 31, 0.2f);
        EXPECT_TRUE(cv::checkRange(row));
        EXPECT_LE(cv::norm(row, cv::NORM_INF), 1);
    }
}

TEST(GradientHistograms, TakeTheStrongestColourOfAnEdge) {
    // Red and blue change in opposite directions, and red changes more.
    cv::Mat3b both(16, 16, {100, 0, 0});
    both.colRange(8, 16) = cv::Vec3b(0, 0, 200);
    cv::Mat1b red(16, 16, uchar{0});
    red.colRange(8, 16) = 200;
    std::vector<cv::Mat> ofBoth;
    std::vector<cv::Mat> ofRed;
    FhogToMatList(ofBoth, both, kCell, 9, 27, 0.2f);
    FhogToMatList(ofRed, red, kCell, 9, 27, 0.2f);
    ASSERT_EQ(ofBoth.size(), 27);
    for (int i = 0; i < 27; ++i)
        EXPECT_EQ(cv::norm(ofBoth[i], ofRed[i]), 0);

    cv::Mat row;
    FhogToMat(row, both, kCell, 9, 27, 0.2f);
    for (int i = 0; i < 27; ++i)
        EXPECT_EQ(cv::norm(cv::Mat(4, 4, CV_32F, row.ptr<float>() + i * 16), ofRed[i]), 0);
}

TEST(GradientMagnitudeMap, HasOneSidedDifferencesOnTheBorder) {
    const cv::Mat1f image = (cv::Mat1f(3, 3) << 0, 3, 6, 4, 7, 10, 8, 11, 30);
    cv::Mat magnitudes;
    GradientMagnitudeMap(image, magnitudes);
    const cv::Mat1f expected =
        (cv::Mat1f(3, 3) << 5, 5, 5, 5, 5, std::hypot(3, 12), 5, std::hypot(11, 4), std::hypot(19, 20));
    EXPECT_LT(cv::norm(magnitudes, expected, cv::NORM_INF), 1e-5);
}

}  // namespace
