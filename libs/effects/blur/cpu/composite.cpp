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

/// e^x within a few per cent (Schraudolph): x goes straight into the exponent of a double.
float fastExp(float x) {
    const auto highWord = static_cast<std::int64_t>(1512775.0f * x + 1072632448.0f);
    return static_cast<float>(std::bit_cast<double>(highWord << 32));
}

float shareOfPerson(float matte, const SoftEdge& edge) {
    if (matte <= edge.backgroundUpTo) return 0;
    if (matte >= edge.personFrom) return 1;
    return 1 / (1 + fastExp(-edge.steepness * (matte - edge.halfAt)));
}

/// One row of one plane in each layer.
struct Rows {
    Rows(const cv::Mat& personPlane, const cv::Mat& backgroundPlane, cv::Mat resultPlane, int y)
        : person(personPlane.ptr(y)), background(backgroundPlane.ptr(y)), result(resultPlane.ptr(y)) {}

    void blend(int x, float share) const {
        result[x] = static_cast<std::uint8_t>(background[x] + (person[x] - background[x]) * share);
    }
    void copy(bool fromPerson, int begin, int end) const {
        const std::uint8_t* source = fromPerson ? person : background;
        if (source != result) std::memcpy(result + begin, source + begin, end - begin);
    }

    const std::uint8_t* person;
    const std::uint8_t* background;
    std::uint8_t* result;
};

void compositeBgr(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge) {
    cv::Mat_<float> stretched;
    cv::resize(matte, stretched, layers.result.size());
    for (int y = 0; y < stretched.rows; ++y) {
        const Rows rows(layers.person, layers.background, layers.result, y);
        for (int x = 0; x < stretched.cols; ++x) {
            const float share = shareOfPerson(stretched(y, x), edge);
            for (int channel = 0; channel < 3; ++channel)
                rows.blend(3 * x + channel, share);
        }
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
    void compositeRow(const BlockRow& row) const;
    void blendBlock(const BlockRow& row, int block) const;

    const qorm::I420Planes person_, background_, result_;
    const cv::Mat& matte_;
    const SoftEdge edge_;
    std::vector<Tap> columns_;
    std::vector<int> blocksBefore_;  ///< For each sample, how many blocks need only samples before it.

    // For the row of blocks at work, at the matte's width.
    std::vector<float> upperMatte_, lowerMatte_;
    std::vector<Kind> kinds_;
};

I420Composite::I420Composite(const Layers& layers, const cv::Mat& matte, const SoftEdge& edge)
    : person_(layers.person),
      background_(layers.background),
      result_(layers.result),
      matte_(matte),
      edge_(edge),
      upperMatte_(matte.cols),
      lowerMatte_(matte.cols),
      kinds_(matte.cols) {
    for (int x = 0; x < result_.y.cols; ++x)
        columns_.emplace_back(x, result_.y.cols, matte.cols);
    for (int sample = 0, blocks = 0; sample <= matte.cols; ++sample) {
        while (blocks < result_.u.cols && columns_[2 * blocks + 1].after < sample)
            ++blocks;
        blocksBefore_.push_back(blocks);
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

void I420Composite::compositeRow(const BlockRow& row) const {
    for (int block = 0; block < result_.u.cols;) {
        const auto first = kinds_.begin() + columns_[2 * block].before;
        const Kind kind = *first;
        int end = block;
        if (kind != Kind::Outline) {
            const auto other = std::find_if(first, kinds_.end(), [kind](Kind one) { return one != kind; });
            end = blocksBefore_[other - kinds_.begin()];
        }
        if (end <= block) {
            blendBlock(row, block++);
            continue;
        }
        const bool fromPerson = kind == Kind::Person;
        row.upper.copy(fromPerson, 2 * block, 2 * end);
        row.lower.copy(fromPerson, 2 * block, 2 * end);
        row.u.copy(fromPerson, block, end);
        row.v.copy(fromPerson, block, end);
        block = end;
    }
}

void I420Composite::blendBlock(const BlockRow& row, int block) const {
    float sum = 0;
    for (const int x : {2 * block, 2 * block + 1}) {
        const float upper = columns_[x].of(upperMatte_.data());
        const float lower = columns_[x].of(lowerMatte_.data());
        row.upper.blend(x, shareOfPerson(upper, edge_));
        row.lower.blend(x, shareOfPerson(lower, edge_));
        sum += upper + lower;
    }
    const float share = shareOfPerson(sum / 4, edge_);
    row.u.blend(block, share);
    row.v.blend(block, share);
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
