#include "effects/chroma_key/cpu/i420_keyer.h"

#include <cstdint>
#include <cstdlib>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"

// The loops over a row have no branches and work through local pointers, so that they become vector
// instructions.
namespace qorm::bokeh_blur {
namespace {

using Byte = std::uint8_t;

constexpr int kLevels = 256;
constexpr int kShades = 16;  // Of luma: as many as the table tells apart.
constexpr float kNeutral = 128;

// Black, and the steps of limited range's luma and chroma, of which colours have 255.
constexpr float kBlack = 16;
constexpr float kLumaSteps = 219;
constexpr float kChromaSteps = 224;

// What U and V, less their neutral value, add to each colour (BT.601).
constexpr float kVInRed = 1.402F * 255 / kChromaSteps;
constexpr float kUInGreen = -0.344136F * 255 / kChromaSteps;
constexpr float kVInGreen = -0.714136F * 255 / kChromaSteps;
constexpr float kUInBlue = 1.772F * 255 / kChromaSteps;
// And to the luma of the grey (BT.709) to which spill fades.
constexpr float kUInGrey = (0.7152F * kUInGreen + 0.0722F * kUInBlue) * kLumaSteps / 255;
constexpr float kVInGrey = (0.2126F * kVInRed + 0.7152F * kVInGreen) * kLumaSteps / 255;

/// As in chroma_distance.comp.
float distanceFromGreenKey(Chroma color, Chroma key) {
    const auto belowGrey = [](float value) { return 1 / (1 + std::exp(15 * (value - 0.5F))); };
    const float outside = 20 * std::hypot(std::max(color.u - 0.5F, 0.0F), std::max(color.v - 0.5F, 0.0F));
    const float greenish = belowGrey(color.u) * belowGrey(color.v) * std::exp(-outside * outside / 2);
    const float bluish = Ramp(0.55F, 0.04F).smooth(color.u);
    return std::hypot(color.u - key.u, 1.5F * (color.v - key.v)) - 0.11F * greenish + 0.15F * bluish;
}

/// How much a pixel's distance takes from three chroma samples in a line: its own, the neighbour on its side,
/// and the other neighbour. The kernels' five samples weigh a box of 3 x 3 pixels evenly; for a green key the
/// Gaussian follows, of which only the middle three weights matter.
struct Weights {
    explicit Weights(bool isGreen) {
        const cv::Mat1f gaussian = cv::getGaussianKernel(kGaussianSize, kGaussianSigma, CV_32F);
        beyond = isGreen ? gaussian(kGaussianSize / 2 + 1) / 3 : 0;
        own = 1 - beside - beyond;
    }

    float beside = 1.0F / 3;
    float beyond;
    float own;
};

/// The last rows of a map, each with room for two more values before and behind it.
template <class Value>
class RecentRows {
public:
    explicit RecentRows(int width) : stride_(width + 2 * kMargin), values_(kRows * stride_) {}

    [[nodiscard]] Value* operator[](int y) { return values_.data() + (y % kRows) * stride_ + kMargin; }

private:
    static constexpr std::size_t kRows = 8;
    static constexpr std::size_t kMargin = 2;

    std::size_t stride_;
    std::vector<Value> values_;
};

/// Keys one frame from top to bottom. Each step runs so many rows ahead as the next one looks down.
class FrameRun {
public:
    FrameRun(const I420Keyer::Pictures& pictures, const KeyParams& params, const float* table);

    void run();

private:
    [[nodiscard]] int mirrored(int y) const { return y < 0 ? -y : y >= height_ ? 2 * height_ - 2 - y : y; }
    template <class Value>
    void mirrorEnds(Value* row) const {
        row[-1] = row[1];
        row[width_] = row[width_ - 2];
    }

    void lookUpChromaRow(int row);
    void spreadDistances(int y);
    void mapAlpha(int y);
    void markEdges(int y);
    void findNearEdges(int y);
    void sharpenAlpha(int y);
    void fadeSpill(int y);
    void findGreyShifts(int row);
    void blendLuma(int y);
    void blendChroma(int row);

    const I420Planes frame_, background_;
    I420Planes result_;
    cv::Mat& alphaBytes_;
    const KeyParams& params_;
    const float* const table_;
    const Weights weights_;
    const int width_, height_;

    RecentRows<float> chromaDistance_{width_ / 2}, distance_{width_}, alpha_{width_};
    RecentRows<Byte> edge_{width_};      ///< 1 where the alpha bends.
    RecentRows<float> opacity_{width_};  ///< The alpha with the edge enhancement.
    RecentRows<float> colour_{width_};   ///< The share of its colour that a pixel brings into the result.
    std::vector<Byte> nearEdge_;         ///< Of the row at work.
    std::vector<float> greyShift_;       ///< A pixel's grey less its luma, in the two rows at work.

    // Scratch rows: no step reads what another has left in them.
    RecentRows<float> floats_{width_};
    RecentRows<std::int16_t> shorts_{width_};
    RecentRows<Byte> bytes_{width_};
};

FrameRun::FrameRun(const I420Keyer::Pictures& pictures, const KeyParams& params, const float* table)
    : frame_(pictures.frame),
      background_(pictures.background),
      result_(pictures.result),
      alphaBytes_(pictures.alpha),
      params_(params),
      table_(table),
      weights_(params.isGreen != 0),
      width_(frame_.y.cols),
      height_(frame_.y.rows),
      nearEdge_(width_),
      greyShift_(width_) {}

void FrameRun::run() {
    lookUpChromaRow(0);
    for (int y = -3; y < height_; ++y) {
        if (const int ahead = y + 3; ahead < height_) {
            if (ahead % 2 == 0 && ahead + 2 < height_) lookUpChromaRow(ahead / 2 + 1);
            spreadDistances(ahead);
            mapAlpha(ahead);
        }
        if (y + 2 >= 0 && y + 2 < height_) markEdges(y + 2);
        if (y < 0) continue;
        findNearEdges(y);
        sharpenAlpha(y);
        fadeSpill(y);
        if (y % 2 == 0) findGreyShifts(y / 2);
        blendLuma(y);
        if (y % 2 == 1) blendChroma(y / 2);
    }
}

void FrameRun::lookUpChromaRow(int row) {
    const Byte* const u = frame_.u.ptr(row);
    const Byte* const v = frame_.v.ptr(row);
    const Byte* const luma = frame_.y.ptr(2 * row);
    float* const distance = chromaDistance_[row];
    for (int x = 0; x < width_ / 2; ++x) {
        const std::size_t shade = luma[2 * x] / (kLevels / kShades);
        distance[x] = table_[kLevels * (kLevels * shade + u[x]) + v[x]];
    }
}

void FrameRun::spreadDistances(int y) {
    const int samples = width_ / 2;
    const int side = y % 2 == 0 ? -1 : 1;
    const auto rowAt = [&](int step) {
        return chromaDistance_[std::clamp(y / 2 + step, 0, height_ / 2 - 1)];
    };
    const float *const own = rowAt(0), *const beside = rowAt(side), *const beyond = rowAt(-side);
    const Weights weights = weights_;
    float* const line = floats_[0];
    for (int x = 0; x < samples; ++x)
        line[x] = weights.own * own[x] + weights.beside * beside[x] + weights.beyond * beyond[x];
    line[-1] = line[0];
    line[samples] = line[samples - 1];
    float* const distance = distance_[y];
    for (int x = 0; x < samples; ++x) {
        const float left = line[x - 1], middle = weights.own * line[x], right = line[x + 1];
        distance[2 * x] = middle + weights.beside * left + weights.beyond * right;
        distance[2 * x + 1] = middle + weights.beside * right + weights.beyond * left;
    }
}

void FrameRun::mapAlpha(int y) {
    const Ramp ramp(params_.similarity, params_.smoothness);
    const float* const distance = distance_[y];
    float* const alpha = alpha_[y];
    if (params_.isGreen != 0) {
        std::transform(distance, distance + width_, alpha, [ramp](float each) { return ramp.smooth(each); });
    } else {
        std::transform(distance, distance + width_, alpha, [ramp](float each) { return ramp.late(each); });
    }
    mirrorEnds(alpha);
}

void FrameRun::markEdges(int y) {
    const float *const above = alpha_[mirrored(y - 1)], *const row = alpha_[y];
    const float* const below = alpha_[mirrored(y + 1)];
    Byte* const edge = edge_[y];
    for (int x = 0, width = width_; x < width; ++x)
        edge[x] = std::abs(above[x] + below[x] + row[x - 1] + row[x + 1] - 4 * row[x]) > 0.01F;
}

/// Within two pixels. The margins of `column` stay 0.
void FrameRun::findNearEdges(int y) {
    const auto rowAt = [&](int step) { return edge_[std::clamp(y + step, 0, height_ - 1)]; };
    const Byte *const a = rowAt(-2), *const b = rowAt(-1), *const c = rowAt(0), *const d = rowAt(1);
    const Byte* const e = rowAt(2);
    Byte *const column = bytes_[0], *const found = nearEdge_.data();
    const int width = width_;
    for (int x = 0; x < width; ++x)
        column[x] = a[x] | b[x] | c[x] | d[x] | e[x];
    for (int x = 0; x < width; ++x)
        found[x] = column[x - 2] | column[x - 1] | column[x] | column[x + 1] | column[x + 2];
}

/// Adds to the alpha where Sobel's operator finds detail in the luma.
void FrameRun::sharpenAlpha(int y) {
    const Byte *const above = frame_.y.ptr(mirrored(y - 1)), *const row = frame_.y.ptr(y);
    const Byte* const below = frame_.y.ptr(mirrored(y + 1));
    std::int16_t *const sum = shorts_[0], *const rise = shorts_[1];
    const int width = width_;
    for (int x = 0; x < width; ++x) {
        sum[x] = static_cast<std::int16_t>(above[x] + 2 * row[x] + below[x]);
        rise[x] = static_cast<std::int16_t>(above[x] - below[x]);
    }
    mirrorEnds(sum);
    mirrorEnds(rise);
    const float gain = 0.3F * params_.edgeEnhancement / kLumaSteps;
    const float* const alpha = alpha_[y];
    float* const opacity = opacity_[y];
    for (int x = 0; x < width; ++x) {
        const float across = static_cast<std::int16_t>(sum[x + 1] - sum[x - 1]);
        const float down = static_cast<std::int16_t>(rise[x - 1] + 2 * rise[x] + rise[x + 1]);
        const float detail = 1.5F * std::sqrt(across * across + down * down);
        opacity[x] = withinUnit(alpha[x] + (detail < kLumaSteps ? detail : kLumaSteps) * gain);
    }
}

/// A pixel of the screen beside the person seems far from the key once the distances are spread, so its own
/// distance counts where that is less. The kernels do without this: their last one softens the picture.
void FrameRun::fadeSpill(int y) {
    const Ramp ramp(params_.similarity, params_.spill);
    const float *const own = chromaDistance_[y / 2], *const spread = distance_[y];
    float* const distance = floats_[0];
    for (int x = 0, samples = width_ / 2; x < samples; ++x) {
        distance[2 * x] = own[x] < spread[2 * x] ? own[x] : spread[2 * x];
        distance[2 * x + 1] = own[x] < spread[2 * x + 1] ? own[x] : spread[2 * x + 1];
    }
    const float* const opacity = opacity_[y];
    const Byte* const nearEdge = nearEdge_.data();
    float* const colour = colour_[y];
    for (int x = 0, width = width_; x < width; ++x) {
        const float lost = static_cast<float>(nearEdge[x]) * (1 - ramp.late(distance[x]));
        colour[x] = opacity[x] * (1 - lost);
    }
}

void FrameRun::findGreyShifts(int row) {
    const Byte *const u = frame_.u.ptr(row), *const v = frame_.v.ptr(row);
    float* const shift = greyShift_.data();
    for (int x = 0, samples = width_ / 2; x < samples; ++x)
        shift[2 * x] = shift[2 * x + 1] = kUInGrey * (u[x] - kNeutral) + kVInGrey * (v[x] - kNeutral);
}

Byte rounded(float level) {
    const auto whole = static_cast<std::int16_t>(level + 0.5F);
    return static_cast<Byte>(std::clamp<std::int16_t>(whole, 0, 255));
}

void FrameRun::blendLuma(int y) {
    const Byte *const front = frame_.y.ptr(y), *const back = background_.y.ptr(y);
    const float *const opacity = opacity_[y], *const colour = colour_[y], *const shift = greyShift_.data();
    Byte *const result = result_.y.ptr(y), *const alpha = alphaBytes_.ptr(y);
    const int width = width_;
    for (int x = 0; x < width; ++x) {
        const auto difference = static_cast<float>(front[x] - back[x]);
        result[x] = rounded(back[x] + opacity[x] * difference + (opacity[x] - colour[x]) * shift[x]);
    }
    for (int x = 0; x < width; ++x)
        alpha[x] = rounded(255 * opacity[x]);
}

void FrameRun::blendChroma(int row) {
    const int samples = width_ / 2;
    const auto average = [&](RecentRows<float>& map, float* mean) {
        const float *const upper = map[2 * row], *const lower = map[2 * row + 1];
        for (int x = 0; x < samples; ++x)
            mean[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) / 4;
        return mean;
    };
    const float *const opacity = average(opacity_, floats_[0]), *const colour = average(colour_, floats_[1]);
    for (const auto plane : {&I420Planes::u, &I420Planes::v}) {
        const Byte *const front = (frame_.*plane).ptr(row), *const back = (background_.*plane).ptr(row);
        Byte* const result = (result_.*plane).ptr(row);
        for (int x = 0; x < samples; ++x)
            result[x] = rounded(kNeutral + colour[x] * (front[x] - kNeutral) +
                                (1 - opacity[x]) * (back[x] - kNeutral));
    }
}

}  // namespace

void I420Keyer::key(const Pictures& pictures, const KeyParams& params) {
    provideTable(params);
    if (!pictures.result.isContinuous()) pictures.result.release();
    pictures.result.create(pictures.frame.size(), CV_8U);
    pictures.alpha.create(pictureSizeOfI420(pictures.frame), CV_8U);
    FrameRun(pictures, params, distances_.data()).run();
}

void I420Keyer::provideTable(const KeyParams& params) {
    if (!distances_.empty() && tabled_.key == params.key && tabled_.isGreen == params.isGreen) return;
    tabled_ = params;
    distances_.resize(std::size_t{kShades} * kLevels * kLevels);
    for (int index = 0; float& distance : distances_) {
        const auto [line, vLevel] = std::div(index++, kLevels);
        const auto [shade, uLevel] = std::div(line, kLevels);
        const float u = static_cast<float>(uLevel) - kNeutral, v = static_cast<float>(vLevel) - kNeutral;
        const float luma = (static_cast<float>(shade) + 0.5F) * kLevels / kShades;
        const float grey = (luma - kBlack) * 255 / kLumaSteps;
        const auto held = [grey](float difference) { return std::clamp(grey + difference, 0.0F, 255.0F); };
        const Chroma color =
            Chroma::of({held(kVInRed * v), held(kUInGreen * u + kVInGreen * v), held(kUInBlue * u)});
        distance =
            params.isGreen != 0 ? distanceFromGreenKey(color, params.key) : color.distanceTo(params.key);
    }
}

}  // namespace qorm::bokeh_blur
