#include "effects/blur/cpu/composite.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <functional>
#include <vector>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"

namespace vexa::bokeh {
namespace {

/// e^x within a few per cent (Schraudolph): x goes straight into the exponent and the top of the mantissa.
/// The constants are those for a double's high word, which is then shifted into the form of a float.
float fastExp(float x) {
    constexpr std::int32_t kDifferenceOfBiases = (1023 - 127) << 20;
    const auto highWord = static_cast<std::int32_t>(1512775.0f * x + 1072632448.0f);
    return std::bit_cast<float>((highWord - kDifferenceOfBiases) << 3);
}

/// Has no branch, so that loops around it become vector instructions.
float shareOfPerson(float matte, SoftEdge edge) {
    const float between = 1 / (1 + fastExp(-edge.steepness * (matte - edge.halfAt)));
    return matte <= edge.backgroundUpTo ? 0 : matte >= edge.personFrom ? 1 : between;
}

float matteOf(const cv::Vec2f& sample, std::uint8_t luma) {
    return sample[0] * (static_cast<float>(luma) / 255) + sample[1];
}

cv::Mat lumaOf(const cv::Mat& picture, ImageFormat format) {
    if (format == ImageFormat::I420) return qorm::I420Planes(picture).y;
    cv::Mat luma;
    cv::cvtColor(picture, luma, cv::COLOR_BGR2GRAY);
    return luma;
}

/// With half the work of cv::blur.
void average(cv::Mat& image, int side) {
    const cv::Mat box(1, side, CV_32F, cv::Scalar(1.0 / side));
    cv::sepFilter2D(image, image, CV_32F, box, box);
}

/// Pixels between two samples of the same kind are of that kind too, and combined by `&` different ones give
/// an outline.
enum Kind : std::uint8_t { Outline = 0, Background = 1, Person = 2 };

Kind kindOf(const cv::Vec2f& sample, SoftEdge edge) {
    const float onBlack = matteOf(sample, 0), onWhite = matteOf(sample, 255);
    if (std::max(onBlack, onWhite) <= edge.backgroundUpTo) return Background;
    return std::min(onBlack, onWhite) >= edge.personFrom ? Person : Outline;
}

/// One row of one plane in each layer.
class Rows {
public:
    Rows(const cv::Mat& person, const cv::Mat& background, cv::Mat result, int y)
        : person_(person.ptr(y)), background_(background.ptr(y)), result_(result.ptr(y)) {}

    [[nodiscard]] const std::uint8_t* person() const { return person_; }

    /// `shares` holds the person's in each byte of the row.
    void blend(const float* shares, int begin, int end) const {
        const std::uint8_t* const person = person_;
        const std::uint8_t* const background = background_;
        std::uint8_t* const result = result_;
#pragma GCC ivdep  // The result may be one of the layers, but only pixel for pixel.
        for (int x = begin; x < end; ++x) {
            const auto difference = static_cast<float>(person[x] - background[x]);
            result[x] = static_cast<std::uint8_t>(background[x] + difference * shares[x]);
        }
    }
    void copy(bool fromPerson, int begin, int end) const {
        const std::uint8_t* source = fromPerson ? person_ : background_;
        if (source != result_) std::memcpy(result_ + begin, source + begin, end - begin);
    }

private:
    const std::uint8_t* person_;
    const std::uint8_t* background_;
    std::uint8_t* result_;
};

void compositeBgr(const Layers& layers, const GuidedMatte& matte, const SoftEdge& edge) {
    const cv::Mat_<std::uint8_t> luma = lumaOf(layers.person, ImageFormat::Bgr);
    GuidedMatte stretched;
    cv::resize(matte, stretched, luma.size());
    cv::Mat_<float> shares(luma.size());
    std::transform(stretched.begin(), stretched.end(), luma.begin(), shares.begin(),
                   [edge](const cv::Vec2f& sample, std::uint8_t value) {
                       return shareOfPerson(matteOf(sample, value), edge);
                   });
    cv::blendLinear(layers.person, layers.background, shares, 1 - shares, layers.result);
}

/// Where a pixel of the picture lies between two samples of the matte.
struct Tap {
    Tap(int pixel, int pixels, int samples) {
        const double place = std::clamp((pixel + 0.5) * samples / pixels - 0.5, 0.0, samples - 1.0);
        before = static_cast<int>(place);
        after = std::min(before + 1, samples - 1);
        fraction = static_cast<float>(place - before);
    }
    [[nodiscard]] float between(float first, float second) const {
        return first + (second - first) * fraction;
    }
    [[nodiscard]] cv::Vec2f of(const cv::Vec2f* samples) const {
        const cv::Vec2f &first = samples[before], &second = samples[after];
        return {between(first[0], second[0]), between(first[1], second[1])};
    }

    int before;
    int after;
    float fraction;
};

/// Works in blocks of 2 x 2 pixels, which share their chroma. The matte is stretched only along the outline:
/// everywhere else whole spans are copied, or left where they are.
class I420Composite {
public:
    I420Composite(const Layers& layers, const GuidedMatte& matte, const SoftEdge& edge);

    void run();

private:
    struct BlockRow {
        Tap upperTap, lowerTap;
        Rows upper, lower, u, v;
    };

    void combineKinds(int firstRow, int lastRow);
    void compositeRow(const BlockRow& row);
    static void copyBlocks(const BlockRow& row, bool fromPerson, int begin, int end);
    void blendBlocks(const BlockRow& row, int begin, int end);
    void findShares(const Tap& row, const std::uint8_t* luma, float* shares, int begin, int end);

    const qorm::I420Planes person_, background_, result_;
    const GuidedMatte& matte_;
    const SoftEdge edge_;
    std::vector<Tap> columns_;
    cv::Mat_<std::uint8_t> kinds_;     ///< Of the matte's samples.
    std::vector<int> firstBlockFrom_;  ///< For each sample, the first block that needs none before it.
    std::vector<int> blocksBefore_;    ///< For each sample, how many blocks need only samples before it.

    // For the row of blocks at work, at the matte's width.
    std::vector<cv::Vec2f> matteRow_;
    std::vector<std::uint8_t> combinedKinds_;
    cv::Mat_<float> shares_;  ///< Along the outline: the person's in the upper and lower row, and in chroma.
};

I420Composite::I420Composite(const Layers& layers, const GuidedMatte& matte, const SoftEdge& edge)
    : person_(layers.person),
      background_(layers.background),
      result_(layers.result),
      matte_(matte),
      edge_(edge),
      kinds_(matte.size()),
      matteRow_(matte.cols),
      combinedKinds_(matte.cols),
      shares_(3, result_.y.cols) {
    std::transform(matte[0], matte[0] + matte.total(), kinds_[0],
                   [edge](const cv::Vec2f& sample) { return kindOf(sample, edge); });
    for (int x = 0; x < result_.y.cols; ++x)
        columns_.emplace_back(x, result_.y.cols, matte.cols);
    for (int sample = 0; sample <= matte.cols; ++sample) {
        const auto from = std::ranges::lower_bound(columns_, sample, {}, &Tap::before) - columns_.begin();
        const auto before = std::ranges::lower_bound(columns_, sample, {}, &Tap::after) - columns_.begin();
        firstBlockFrom_.push_back(static_cast<int>(from + 1) / 2);
        blocksBefore_.push_back(static_cast<int>(before) / 2);
    }
}

void I420Composite::run() {
    for (int y = 0; y < result_.u.rows; ++y) {
        const Tap upper(2 * y, result_.y.rows, matte_.rows);
        const Tap lower(2 * y + 1, result_.y.rows, matte_.rows);
        combineKinds(upper.before, lower.after);
        compositeRow({.upperTap = upper,
                      .lowerTap = lower,
                      .upper = {person_.y, background_.y, result_.y, 2 * y},
                      .lower = {person_.y, background_.y, result_.y, 2 * y + 1},
                      .u = {person_.u, background_.u, result_.u, y},
                      .v = {person_.v, background_.v, result_.v, y}});
    }
}

void I420Composite::combineKinds(int firstRow, int lastRow) {
    std::copy_n(kinds_[firstRow], kinds_.cols, combinedKinds_.begin());
    for (int y = firstRow + 1; y <= lastRow; ++y)
        std::transform(kinds_[y], kinds_[y] + kinds_.cols, combinedKinds_.begin(), combinedKinds_.begin(),
                       std::bit_and());
}

void I420Composite::compositeRow(const BlockRow& row) {
    const int blocks = result_.u.cols;
    int done = 0;
    for (auto run = combinedKinds_.begin(); run != combinedKinds_.end();) {
        const int kind = *run;
        const auto next =
            std::find_if(run, combinedKinds_.end(), [kind](int other) { return other != kind; });
        // The blocks that need no samples but those of this run.
        const int begin = firstBlockFrom_[run - combinedKinds_.begin()];
        const int end = blocksBefore_[next - combinedKinds_.begin()];
        run = next;
        if (kind == Outline || begin >= end) continue;
        blendBlocks(row, done, begin);
        copyBlocks(row, kind == Person, begin, end);
        done = end;
    }
    blendBlocks(row, done, blocks);
}

void I420Composite::copyBlocks(const BlockRow& row, bool fromPerson, int begin, int end) {
    row.upper.copy(fromPerson, 2 * begin, 2 * end);
    row.lower.copy(fromPerson, 2 * begin, 2 * end);
    row.u.copy(fromPerson, begin, end);
    row.v.copy(fromPerson, begin, end);
}

void I420Composite::blendBlocks(const BlockRow& row, int begin, int end) {
    if (begin >= end) return;
    float* const upper = shares_[0];
    float* const lower = shares_[1];
    float* const chroma = shares_[2];
    findShares(row.upperTap, row.upper.person(), upper, 2 * begin, 2 * end);
    findShares(row.lowerTap, row.lower.person(), lower, 2 * begin, 2 * end);
    for (int x = begin; x < end; ++x)
        chroma[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) / 4;
    row.upper.blend(upper, 2 * begin, 2 * end);
    row.lower.blend(lower, 2 * begin, 2 * end);
    row.u.blend(chroma, begin, end);
    row.v.blend(chroma, begin, end);
}

void I420Composite::findShares(const Tap& row, const std::uint8_t* luma, float* shares, int begin, int end) {
    const Tap* const columns = columns_.data();
    const int first = columns[begin].before;
    const float* const before = matte_[row.before][first].val;
    std::transform(before, before + 2 * (columns[end - 1].after + 1 - first), matte_[row.after][first].val,
                   matteRow_[first].val,
                   [row](float above, float below) { return row.between(above, below); });

    const cv::Vec2f* const samples = matteRow_.data();
    for (int x = begin; x < end; ++x)
        shares[x] = matteOf(columns[x].of(samples), luma[x]);
    for (int x = begin; x < end; ++x)
        shares[x] = shareOfPerson(shares[x], edge_);
}

}  // namespace

/// A guided filter: around each sample, the line that tells the matte from the brightness best. The widths
/// and the noise are a compromise between edges that keep something of the room and edges that flicker.
GuidedMatte guidedBy(const cv::Mat& picture, ImageFormat format, const cv::Mat& matte) {
    constexpr float kNoise = 0.005f;  // The variance up to which brightness says little about the outline.
    cv::Mat_<std::uint8_t> guide;
    cv::resize(lumaOf(picture, format), guide, matte.size());
    cv::Mat_<cv::Vec4f> means(matte.size());
    std::transform(guide[0], guide[0] + guide.total(), matte.begin<float>(), means[0],
                   [](std::uint8_t byte, float person) {
                       const float luma = static_cast<float>(byte) / 255;
                       return cv::Vec4f(luma, luma * luma, person, luma * person);
                   });
    average(means, 5);
    GuidedMatte guided(matte.size());
    std::transform(means[0], means[0] + means.total(), guided[0], [](const cv::Vec4f& mean) {
        const auto& [luma, squared, person, product] = mean.val;
        const float slope = (product - luma * person) / (squared - luma * luma + kNoise);
        return cv::Vec2f(slope, person - slope * luma);
    });
    average(guided, 3);
    return guided;
}

GuidedMatte unguided(const cv::Mat& matte) {
    GuidedMatte guided;
    cv::merge(std::array{cv::Mat(cv::Mat::zeros(matte.size(), CV_32F)), matte}, guided);
    return guided;
}

void composite(const Layers& layers, const GuidedMatte& matte, const SoftEdge& edge) {
    if (layers.format == ImageFormat::I420) {
        I420Composite(layers, matte, edge).run();
    } else {
        compositeBgr(layers, matte, edge);
    }
}

}  // namespace vexa::bokeh
