#include "effects/blur/cpu/composite.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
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

/// One row of one plane in each layer.
class Rows {
public:
    Rows(const cv::Mat& person, const cv::Mat& background, cv::Mat result, int y)
        : person_(person.ptr(y)), background_(background.ptr(y)), result_(result.ptr(y)) {}

    /// `matte` has a value for each byte of the row.
    void blend(const float* matte, SoftEdge edge, int begin, int end) const {
        const std::uint8_t* const person = person_;
        const std::uint8_t* const background = background_;
        std::uint8_t* const result = result_;
        for (int x = begin; x < end; ++x) {
            const auto difference = static_cast<float>(person[x] - background[x]);
            result[x] = static_cast<std::uint8_t>(background[x] + difference * shareOfPerson(matte[x], edge));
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

void compositeBgr(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge) {
    cv::Mat stretched;
    cv::resize(matte, stretched, layers.result.size());
    cv::cvtColor(stretched, stretched, cv::COLOR_GRAY2BGR);
    for (int y = 0; y < stretched.rows; ++y) {
        Rows(layers.person, layers.background, layers.result, y)
            .blend(stretched.ptr<float>(y), edge, 0, 3 * stretched.cols);
    }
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
    [[nodiscard]] float of(const float* samples) const { return between(samples[before], samples[after]); }

    int before;
    int after;
    float fraction;
};

/// Works in blocks of 2 x 2 pixels, which share their chroma. The matte is stretched only along the outline:
/// everywhere else whole spans are copied, or left where they are.
class I420Composite {
public:
    I420Composite(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge);

    void run();

private:
    enum class Kind : std::uint8_t { Outline = 0, Background = 1, Person = 2 };
    struct BlockRow {
        Rows upper, lower, u, v;
    };

    void stretchMatteRow(int y, std::vector<float>& line) const;
    void classifySamples();
    void compositeRow(const BlockRow& row);
    static void copyBlocks(const BlockRow& row, bool fromPerson, int begin, int end);
    void blendBlocks(const BlockRow& row, int begin, int end);

    const qorm::I420Planes person_, background_, result_;
    const cv::Mat& matte_;
    const SoftEdge edge_;
    std::vector<Tap> columns_;
    std::vector<int> firstBlockFrom_;  ///< For each sample, the first block that needs none before it.
    std::vector<int> blocksBefore_;    ///< For each sample, how many blocks need only samples before it.

    // For the row of blocks at work, at the matte's width.
    std::vector<float> upperMatte_, lowerMatte_;
    std::vector<Kind> kinds_;
    cv::Mat_<float> stretched_;  ///< Along the outline: the matte of the upper and lower row, and of chroma.
};

I420Composite::I420Composite(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge)
    : person_(layers.person),
      background_(layers.background),
      result_(layers.result),
      matte_(matte),
      edge_(edge),
      upperMatte_(matte.cols),
      lowerMatte_(matte.cols),
      kinds_(matte.cols),
      stretched_(3, result_.y.cols) {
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
        stretchMatteRow(2 * y, upperMatte_);
        stretchMatteRow(2 * y + 1, lowerMatte_);
        classifySamples();
        compositeRow({.upper = {person_.y, background_.y, result_.y, 2 * y},
                      .lower = {person_.y, background_.y, result_.y, 2 * y + 1},
                      .u = {person_.u, background_.u, result_.u, y},
                      .v = {person_.v, background_.v, result_.v, y}});
    }
}

void I420Composite::stretchMatteRow(int y, std::vector<float>& line) const {
    const Tap tap(y, result_.y.rows, matte_.rows);
    const float* before = matte_.ptr<float>(tap.before);
    std::transform(before, before + matte_.cols, matte_.ptr<float>(tap.after), line.begin(),
                   [tap](float first, float second) { return tap.between(first, second); });
}

void I420Composite::classifySamples() {
    std::ranges::transform(upperMatte_, lowerMatte_, kinds_.begin(),
                           [edge = edge_](float upper, float lower) {
                               const int background = std::max(upper, lower) <= edge.backgroundUpTo;
                               const int person = std::min(upper, lower) >= edge.personFrom;
                               return static_cast<Kind>(background + 2 * person);
                           });
}

void I420Composite::compositeRow(const BlockRow& row) {
    const int blocks = result_.u.cols;
    int done = 0;
    for (auto run = kinds_.begin(); run != kinds_.end();) {
        const Kind kind = *run;
        const auto next = std::find_if(run, kinds_.end(), [kind](Kind other) { return other != kind; });
        // The blocks that need no samples but those of this run.
        const int begin = firstBlockFrom_[run - kinds_.begin()];
        const int end = blocksBefore_[next - kinds_.begin()];
        run = next;
        if (kind == Kind::Outline || begin >= end) continue;
        blendBlocks(row, done, begin);
        copyBlocks(row, kind == Kind::Person, begin, end);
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
    float* const upper = stretched_[0];
    float* const lower = stretched_[1];
    float* const chroma = stretched_[2];
    const Tap* const columns = columns_.data();
    for (int x = 2 * begin; x < 2 * end; ++x) {
        upper[x] = columns[x].of(upperMatte_.data());
        lower[x] = columns[x].of(lowerMatte_.data());
    }
    for (int x = begin; x < end; ++x)
        chroma[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) / 4;
    row.upper.blend(upper, edge_, 2 * begin, 2 * end);
    row.lower.blend(lower, edge_, 2 * begin, 2 * end);
    row.u.blend(chroma, edge_, begin, end);
    row.v.blend(chroma, edge_, begin, end);
}

}  // namespace

void composite(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge) {
    if (layers.format == ImageFormat::I420) {
        I420Composite(layers, matte, edge).run();
    } else {
        compositeBgr(layers, matte, edge);
    }
}

}  // namespace vexa::bokeh
