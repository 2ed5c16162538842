/*
 * Computes on the CPU, pixel by pixel and in doubles, the images that the GPU kernels are compared
 * with, and makes the noise and the matte they are fed. Most functions hand a formula to imageOf,
 * which calls it for each pixel and channel and rounds the result into the sample type. Resizing
 * goes through bilinear, and mapFor fits a map at luma size to a luma or chroma plane. blur gets
 * the size and weight of each neighbour's disc from discOf, and composite takes the map that
 * shares returns.
 */
#include "plain_kernels.h"

#include <algorithm>
#include <cmath>

namespace plain {
namespace {

/// The image of `formula(x, y, channel)`.
template <class Sample, class Formula>
cv::Mat imageOf(cv::Size size, int channels, Formula formula) {
    cv::Mat image(size, CV_MAKETYPE(cv::DataType<Sample>::depth, channels));
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            for (int c = 0; c < channels; ++c)
                image.ptr<Sample>(y, x)[c] = cv::saturate_cast<Sample>(formula(x, y, c));
    return image;
}

// Whatever is not CV_8U is read as float. The caller has to keep x, y and channel inside the
// image.
double at(const cv::Mat& image, int x, int y, int channel = 0) {
    return image.depth() == CV_8U ? image.ptr<std::uint8_t>(y, x)[channel] : image.ptr<float>(y, x)[channel];
}

// A plane with two channels is half the map's size, so its pixel 3, 2 gets the mean of the map at
// 6, 4 and 7, 4 and 6, 5 and 7, 5. The map must be at least twice as wide and high.
double mapFor(const cv::Mat& plane, const cv::Mat& map, int x, int y) {
    if (plane.channels() == 1) return at(map, x, y);
    return (at(map, 2 * x, 2 * y) + at(map, 2 * x + 1, 2 * y) + at(map, 2 * x, 2 * y + 1) +
            at(map, 2 * x + 1, 2 * y + 1)) /
           4;
}

/// The value of pixel x, y if the image had this size.
double bilinear(const cv::Mat& image, cv::Size size, int x, int y, int channel) {
    // Pixel centres are matched, not corners: from 4 columns to 2, x = 0 lands on 4 * 0.5 / 2 -
    // 0.5 = 0.5, midway between the first two. The clamp repeats the border, as from 2 columns to
    // 4, where x = 0 gives -0.25.
    const double sx = std::clamp(image.cols * (x + 0.5) / size.width - 0.5, 0.0, image.cols - 1.0);
    const double sy = std::clamp(image.rows * (y + 0.5) / size.height - 0.5, 0.0, image.rows - 1.0);
    // sx is not negative, so the cast rounds down; on the last column x1 stays there too.
    const int x0 = static_cast<int>(sx), x1 = std::min(x0 + 1, image.cols - 1);
    const int y0 = static_cast<int>(sy), y1 = std::min(y0 + 1, image.rows - 1);
    return std::lerp(std::lerp(at(image, x0, y0, channel), at(image, x1, y0, channel), sx - x0),
                     std::lerp(at(image, x0, y1, channel), at(image, x1, y1, channel), sx - x0), sy - y0);
}

// What one neighbour spreads: how far, and how strongly.
struct Disc {
    // A squared radius in pixels, compared with dx * dx + dy * dy: 81 reaches 9 pixels.
    double size;
    double weight;
};

// A coc of 0 gives size 0 and an infinite weight. blur must therefore test the distance before it
// uses the weight. The highlight kinds favour bright values: for HighlightLarge, 255 counts
// exp(2.55), about 12.8 times as much as 0.
Disc discOf(Weights weights, double coc, double value, int radius, int fullDisc) {
    // Radius 9 turns 81 into 90, radius 1 turns 1 into 2.
    const double widened = fullDisc * (1 + 1.0 / radius);
    if (weights == Weights::Plain) return {coc * fullDisc, std::pow(coc * fullDisc, -2)};
    if (weights == Weights::HighlightLarge)
        return {coc * coc * widened, std::exp(0.01 * value) * std::pow(coc * coc * widened, -2)};
    return {coc * widened, std::exp(0.01 * coc * coc * value) / (coc * widened)};
}

}  // namespace

cv::Mat stretched(const cv::Mat& image, cv::Size size) {
    return imageOf<float>(size, image.channels(),
                          [&](int x, int y, int c) { return bilinear(image, size, x, y, c); });
}

cv::Mat cocOfMatte(const cv::Mat& matte, cv::Size size) {
    // Resized first and decided afterwards, so the result holds nothing between 0 and 1.
    return imageOf<float>(
        size, 1, [&](int x, int y, int c) { return bilinear(matte, size, x, y, c) > 0.45F ? 0 : 1; });
}

cv::Mat gaussian(const cv::Mat& map, cv::Point direction) {
    // The middle weight and twice the others add up to 0.99992, so a map of 1 comes out as 0.99984
    // after both directions.
    constexpr double kWeights[] = {0.2006, 0.177, 0.1216, 0.06511, 0.02714, 0.00881};
    return imageOf<float>(map.size(), 1, [&](int x, int y, int /*channel*/) {
        double sum = 0;
        for (int k = -5; k <= 5; ++k) {
            // Beyond the border the last pixel is repeated, which keeps the sum of the weights the
            // same everywhere.
            sum += kWeights[std::abs(k)] * at(map, std::clamp(x + k * direction.x, 0, map.cols - 1),
                                              std::clamp(y + k * direction.y, 0, map.rows - 1));
        }
        return sum;
    });
}

cv::Mat blur(const cv::Mat& plane, const cv::Mat& coc, int radius, Weights weights) {
    const bool chroma = plane.channels() == 2;
    const int reach = chroma ? radius / 2 : radius;
    // Chroma has a quarter of the pixels: radius 9 gives 81 / 4 = 20 with a reach of 4. Radius 1
    // would give 0, by which discOf would divide.
    const int fullDisc = chroma ? std::max(1, radius * radius / 4) : radius * radius;
    return imageOf<std::uint8_t>(plane.size(), plane.channels(), [&](int x, int y, int c) {
        const double own = mapFor(plane, coc, x, y);
        // A sharp pixel is kept as it is; this also keeps 0 out of the division by own below.
        if (own < 0.000001) return at(plane, x, y, c);
        double sum = 0, total = 0;
        for (int dy = -reach; dy <= reach; ++dy) {
            for (int dx = -reach; dx <= reach; ++dx) {
                // Places outside the plane add to neither sum nor total, so borders do not darken.
                if (!cv::Rect({}, plane.size()).contains({x + dx, y + dy})) continue;
                const double other = mapFor(plane, coc, x + dx, y + dy);
                const double value = at(plane, x + dx, y + dy, c);
                const Disc disc = discOf(weights, other, value, radius, fullDisc);
                if (dx * dx + dy * dy > disc.size) continue;
                // A sharper neighbour bleeds in less: a coc of 0.25 beside an own one of 1 counts
                // 0.125. A more blurred one counts at most double.
                const double weight = std::min(2.0, std::pow(other / own, 1.5)) * disc.weight;
                sum += value * weight;
                total += weight;
            }
        }
        // The pixel itself is within its own disc, so total is above 0.
        return sum / total;
    });
}

cv::Mat downscaleBilinear(const cv::Mat& plane, cv::Size size) {
    cv::Mat bytes;
    stretched(plane, size).convertTo(bytes, CV_8U);
    return bytes;
}

cv::Mat downscaleBox(const cv::Mat& plane, cv::Size size) {
    // 282 x 122 to 70 x 38 gives a box of 4 x 3. The plane is first resized to 280 x 114, so that
    // whole boxes fill it.
    const cv::Size box(std::max(1, plane.cols / size.width), std::max(1, plane.rows / size.height));
    const cv::Mat samples = stretched(plane, {box.width * size.width, box.height * size.height});
    return imageOf<std::uint8_t>(size, plane.channels(), [&](int x, int y, int c) {
        return cv::mean(samples({{x * box.width, y * box.height}, box}))[c];
    });
}

cv::Mat merge(const cv::Mat& blurred, const cv::Mat& sharp, const cv::Mat& fullCoc, Curve curve) {
    return imageOf<std::uint8_t>(sharp.size(), sharp.channels(), [&](int x, int y, int c) {
        const double coc = mapFor(sharp, fullCoc, x, y);
        // The sharp picture's part. At a coc of 0.1 the exponential curve gives 0.37 and the
        // logistic one 0.88.
        const double share =
            curve == Curve::Logistic ? 1 / (1 + std::exp(-10 * (0.3 - coc))) : std::exp(-10 * coc);
        // The ends are set by hand, as the curves do not reach them: the logistic one gives just
        // 0.95 at a coc of 0.
        return std::lerp(bilinear(blurred, sharp.size(), x, y, c), at(sharp, x, y, c),
                         coc <= 0   ? 1
                         : coc >= 1 ? 0
                                    : share);
    });
}

cv::Mat shares(const cv::Mat& luma, const cv::Mat& guidedMatte, const vexa::bokeh::SoftEdge& edge) {
    return imageOf<float>(luma.size(), 1, [&](int x, int y, int /*channel*/) {
        // The matte holds a line per place, factor and offset, which is stretched and then applied
        // to the full-size luma. That way the edge follows the luma's detail.
        const double person = bilinear(guidedMatte, luma.size(), x, y, 0) * at(luma, x, y) / 255 +
                              bilinear(guidedMatte, luma.size(), x, y, 1);
        if (person <= edge.backgroundUpTo) return 0.0;
        if (person >= edge.personFrom) return 1.0;
        return 1 / (1 + std::exp(-edge.steepness * (person - edge.halfAt)));
    });
}

cv::Mat composite(const cv::Mat& frame, const cv::Mat& background, const cv::Mat& shares) {
    return imageOf<std::uint8_t>(frame.size(), frame.channels(), [&](int x, int y, int c) {
        // A share of 1 shows the frame, 0 the background, which may be smaller and is stretched.
        return std::lerp(bilinear(background, frame.size(), x, y, c), at(frame, x, y, c),
                         mapFor(frame, shares, x, y));
    });
}

cv::Mat noise(cv::Size size, int channels) {
    cv::Mat image(size, CV_8UC(channels));
    // The upper bound is exclusive, so bytes go up to 255.
    cv::randu(image, 0, 256);
    return image;
}

cv::Mat matte(cv::Size size) {
    return imageOf<float>(size, 1, [&](int x, int y, int /*channel*/) {
        // Measured in fractions of the width and height around 0.5, 0.7: 1 up to a distance of
        // 0.26, 0 from 0.37 on.
        const double distance = std::hypot((x + 0.3) / size.width - 0.5, (y + 0.3) / size.height - 0.7);
        return std::clamp((0.37 - distance) / 0.11, 0.0, 1.0);
    });
}

double largestDifference(const cv::Mat& a, const cv::Mat& b) {
    return cv::norm(a, b, cv::NORM_INF);
}

}  // namespace plain
