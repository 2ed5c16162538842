#include "effects/beauty/retoucher.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/imgproc.hpp>

namespace beauty {
namespace {

/// The shorter side of the small copy. Radii count in its pixels, so every resolution gets the same look.
constexpr double kSmallSide = 270;
const cv::Size kEveningWindow(7, 7);
constexpr float kTiny = 0.001F;

/// 0 at `from`, 1 at `to`, and no further.
float ramp(float from, float to, float value) {
    return std::min(std::max((value - from) * (1 / (to - from)), 0.0F), 1.0F);
}

float lumaOf(const float* color) {
    return 0.299F * color[0] + 0.587F * color[1] + 0.114F * color[2];
}

/// How far its greatest channel, red, stands out.
float rangeOf(const float* color) {
    return std::max(color[0] - std::min(color[1], color[2]), kTiny);
}

/// For the colours from pink over red, which is 0, to yellow, which is 1.
float hueOf(const float* color) {
    return (color[1] - color[2]) / rangeOf(color);
}

/// Light and dark skin differ in brightness, but hardly in hue: from a little pink to nearly yellow, and
/// neither grey nor garish.
float skinLikeness(const float* color) {
    const float saturation = rangeOf(color) / std::max(color[0], kTiny);
    const float hue = hueOf(color);
    return ramp(-0.55F, -0.1F, hue) * ramp(0.95F, 0.65F, hue) * ramp(0.05F, 0.17F, saturation) *
           ramp(0.85F, 0.62F, saturation) * ramp(0.10F, 0.30F, color[0]);
}

/// What is known of one place of the small copy.
struct Place {
    const float* color;
    const float* evened;
    float contrast;
    float skin;

    [[nodiscard]] float smoothable() const { return evened[3]; }
};

/// The factor on all detail that is finer than the small copy. Skin keeps some of its grain, or it would look
/// like wax. Sharpening spares skin, mere noise, and strong edges, which would get halos.
float gainAt(const Place& place, const Look& look) {
    const float detail = ramp(0.03F, 0.09F, place.contrast) * (1 - 0.8F * ramp(0.15F, 0.4F, place.contrast));
    const float sparing = std::min(2 * place.smoothable(), 1.0F);
    const float sharpening = (0.6F * look.sharp + 0.8F * look.clear) * detail * (1 - sparing);
    return 1 + sharpening - 0.7F * look.smooth * place.smoothable();
}

/// How little a place differs from the skin around it: 1 for calm skin, a half where lines and freckles are
/// as strong as they get, and 0 at the edge of an eye, of the lips or of the hair. `mean` is the colour of
/// the skin around, and `meanSquare` that of its luma.
float evenness(const float* color, const float* mean, float meanSquare) {
    constexpr float kStrongestLines = 0.013F;  // A square, relative to the brightness.
    const float own = lumaOf(color);
    const float brightness = 0.8F * own + 0.2F;
    const float difference = (meanSquare - 2 * own * lumaOf(mean) + own * own) / (brightness * brightness);
    // Fair hair has the colour of yellowish skin, but never its calm.
    const float allowed = kStrongestLines * (1 - 0.75F * ramp(0.4F, 0.6F, hueOf(mean)));
    const float excess = difference / allowed;
    return 1 / (1 + excess * excess);
}

/// The colour that a place shall have.
cv::Vec3f colorAt(const Place& place, const Look& look) {
    constexpr float kWhitening[] = {0.34F, 0.35F, 0.41F};
    const float evening = 0.85F * look.smooth * place.smoothable();
    const float whitening = look.whiten * (0.2F + 0.8F * place.skin);
    const float toning = 0.25F + 0.75F * place.skin;
    cv::Vec4f color(0, 0, 0, 1);
    for (int i = 0; i < 3; ++i) {
        color[i] = place.color[i] + evening * (place.evened[i] - place.color[i]);
        color[i] += whitening * kWhitening[i] * color[i] * (1 - color[i]);  // Black and white stay.
    }
    return cv::Vec3f(color.val) + toning * (look.tone * color);
}

/// Where a row or column of the picture lies between two of the small copy.
struct Between {
    Between(int line, int lines, int smallLines) {
        const double place = std::clamp((line + 0.5) * smallLines / lines - 0.5, 0.0, smallLines - 1.0);
        before = static_cast<int>(place);
        share = static_cast<float>(place - before);
    }

    int before;
    float share;  ///< Of the one after it.
};

cv::v_float32x4 mix(const float* first, const float* second, float share) {
    const cv::v_float32x4 start = cv::v_load(first);
    return start + (cv::v_load(second) - start) * cv::v_setall_f32(share);
}

/// Each pixel is multiplied by its gain and gets its offsets; both lie between those of two places.
void changeRow(std::uint8_t* pixels, std::span<const Between> columns, const float* changes) {
    const int count = static_cast<int>(columns.size());
    const cv::v_uint32x4 opaque = cv::v_setall_u32(0xFF000000);
    const auto changed = [&](int x) {
        const float* before = changes + 4 * columns.data()[x].before;
        const cv::v_float32x4 change = mix(before, before + 4, columns.data()[x].share);
        const cv::v_float32x4 color =
            cv::v_cvt_f32(cv::v_reinterpret_as_s32(cv::v_load_expand_q(pixels + 4 * x)));
        return cv::v_round(color * cv::v_broadcast_element<3>(change) + change);
    };
    const auto packed = [&](cv::v_int16x8 first, cv::v_int16x8 second) {
        return cv::v_pack_u(first, second) | cv::v_reinterpret_as_u8(opaque);
    };
    int x = 0;
    for (; x + 4 <= count; x += 4) {
        cv::v_store(pixels + 4 * x, packed(cv::v_pack(changed(x), changed(x + 1)),
                                           cv::v_pack(changed(x + 2), changed(x + 3))));
    }
    for (; x < count; ++x) {
        const cv::v_int16x8 pixel = cv::v_pack(changed(x), changed(x));
        std::uint8_t bytes[16];
        cv::v_store(bytes, packed(pixel, pixel));
        std::copy_n(bytes, 4, pixels + 4 * x);
    }
}

}  // namespace

void Retoucher::analyse(const cv::Mat& picture) {
    shrink(picture);
    findSkin();
    evenSkin();
    spareEdges();
}

/// Hair and lashes are too fine for the small copy, so their contrast is taken at twice its size.
void Retoucher::shrink(const cv::Mat& picture) {
    const double factor = std::min(0.5, kSmallSide / std::min(picture.cols, picture.rows));
    const cv::Size small(cvCeil(picture.cols * factor), cvCeil(picture.rows * factor));
    cv::resize(picture, medium_, small * 2);
    cv::cvtColor(medium_, grey_, cv::COLOR_RGBA2GRAY);
    cv::morphologyEx(grey_, ranges_, cv::MORPH_GRADIENT, {});
    cv::resize(ranges_, contrast_, small, 0, 0, cv::INTER_AREA);
    cv::GaussianBlur(contrast_, contrast_, {5, 5}, 0);

    cv::resize(medium_, small_, small, 0, 0, cv::INTER_AREA);
    cv::GaussianBlur(small_, small_, {3, 3}, 0);  // Or sharpened edges would show its steps.
    small_.convertTo(colors_, CV_32F, 1.0 / 255);
}

void Retoucher::findSkin() {
    skin_.create(colors_.size(), CV_32F);
    const float* color = colors_.ptr<float>();
    float* skin = skin_.ptr<float>();
    for (std::size_t i = 0, count = colors_.total(); i < count; ++i)
        skin[i] = skinLikeness(color + 4 * i);
    cv::GaussianBlur(skin_, skin_, {3, 3}, 0);
}

/// Only skin counts, so neither an eye nor the hair darkens the skin beside it.
void Retoucher::evenSkin() {
    evened_.create(colors_.size(), CV_32FC4);
    squares_.create(colors_.size(), CV_32F);
    for (int y = 0; y < colors_.rows; ++y) {
        const float* color = colors_.ptr<float>(y);
        const float* skin = skin_.ptr<float>(y);
        const std::uint8_t* upper = grey_.ptr(2 * y);
        const std::uint8_t* lower = grey_.ptr(2 * y + 1);
        float* evened = evened_.ptr<float>(y);
        float* squares = squares_.ptr<float>(y);
        for (int x = 0; x < colors_.cols; ++x) {
            cv::v_store(evened + 4 * x, cv::v_load(color + 4 * x) * cv::v_setall_f32(skin[x]));
            evened[4 * x + 3] = skin[x];
            const auto square = [x](const std::uint8_t* row) {
                return row[2 * x] * row[2 * x] + row[2 * x + 1] * row[2 * x + 1];
            };
            squares[x] = static_cast<float>(square(upper) + square(lower)) * skin[x] / (4 * 255 * 255);
        }
    }
    cv::GaussianBlur(evened_, evened_, kEveningWindow, kEveningWindow.width / 3.0);
    cv::GaussianBlur(squares_, squares_, kEveningWindow, kEveningWindow.width / 3.0);
}

/// From the sums over the skin around to its means, and to how far each place may follow them.
void Retoucher::spareEdges() {
    const float* color = colors_.ptr<float>();
    const float* squares = squares_.ptr<float>();
    const float* skin = skin_.ptr<float>();
    float* evened = evened_.ptr<float>();
    for (std::size_t i = 0, count = colors_.total(); i < count; ++i) {
        float* const each = evened + 4 * i;
        const float share = 1 / std::max(each[3], kTiny);
        const float mean[] = {each[0] * share, each[1] * share, each[2] * share};
        each[3] = skin[i] * evenness(color + 4 * i, mean, squares[i] * share);
        each[0] = mean[0];
        each[1] = mean[1];
        each[2] = mean[2];
    }
}

void Retoucher::retouch(cv::Mat& picture, const Look& look) {
    changes_.create(colors_.size(), CV_32FC4);
    const float* const colors = colors_.ptr<float>();
    const float* const evened = evened_.ptr<float>();
    const float* const skin = skin_.ptr<float>();
    float* change = changes_.ptr<float>();
    for (std::size_t i = 0, count = colors_.total(); i < count; ++i, change += 4) {
        const Place place{.color = colors + 4 * i,
                          .evened = evened + 4 * i,
                          .contrast = static_cast<float>(contrast_.data[i]) * (1.0F / 255),
                          .skin = skin[i]};
        const cv::Vec3f wanted = colorAt(place, look);
        change[3] = gainAt(place, look);
        for (int channel = 0; channel < 3; ++channel)
            change[channel] = 255 * (wanted[channel] - change[3] * place.color[channel]);
    }

    std::vector<Between> columns;
    for (int x = 0; x < picture.cols; ++x)
        columns.emplace_back(x, picture.cols, changes_.cols);
    std::vector<float> row(4 * (changes_.cols + 1));  // What follows the last place never counts.
    for (int y = 0; y < picture.rows; ++y) {
        const Between place(y, picture.rows, changes_.rows);
        const float* above = changes_.ptr<float>(place.before);
        const float* below = changes_.ptr<float>(std::min(place.before + 1, changes_.rows - 1));
        for (int x = 0; x < 4 * changes_.cols; x += 4)
            cv::v_store(&row[x], mix(above + x, below + x, place.share));
        changeRow(picture.ptr(y), columns, row.data());
    }
}

}  // namespace beauty
