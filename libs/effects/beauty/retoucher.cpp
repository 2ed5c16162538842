#include "effects/beauty/retoucher.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core/hal/intrin.hpp>
#include <opencv2/imgproc.hpp>

namespace beauty {
namespace {

/// The shorter side of the small copy. Radii count in its pixels, so every resolution gets the same look.
constexpr double kSmallSide = 270;
const cv::Size kEveningWindow(9, 9);

/// 0 at `from`, 1 at `to`, and no further.
float ramp(float from, float to, float value) {
    return std::min(std::max((value - from) * (1 / (to - from)), 0.0F), 1.0F);
}

float lumaOf(const float* color) {
    return 0.299F * color[0] + 0.587F * color[1] + 0.114F * color[2];
}

/// Light and dark skin differ in brightness, but hardly in hue: from a little pink to nearly yellow, and
/// neither grey nor garish.
float skinLikeness(const float* color) {
    constexpr float kTiny = 0.001F;
    const float range = std::max(color[0] - std::min(color[1], color[2]), kTiny);
    const float saturation = range / std::max(color[0], kTiny);
    const float hue = (color[1] - color[2]) / range;  // 0 is red, 1 is yellow.
    return ramp(-0.55F, -0.1F, hue) * ramp(0.95F, 0.65F, hue) * ramp(0.05F, 0.17F, saturation) *
           ramp(0.85F, 0.62F, saturation) * ramp(0.10F, 0.30F, color[0]);
}

/// What is known of one place of the small copy.
struct Place {
    const float* color;
    const float* evened;
    float contrast;
    float skin;
    float calmSkin;
};

/// The factor on all detail that is finer than the small copy. Skin keeps some of its grain, or it would look
/// like wax. Sharpening passes over what is mere noise, and spares strong edges, which would get halos.
float gainAt(const Place& place, const Look& look) {
    const float detail = ramp(0.03F, 0.09F, place.contrast) * (1 - 0.8F * ramp(0.15F, 0.4F, place.contrast));
    const float sharpening = (0.6F * look.sharp + 0.8F * look.clear) * detail * (1 - place.calmSkin);
    return 1 + sharpening - 0.7F * look.smooth * place.calmSkin;
}

/// The colour that a place shall have.
cv::Vec3f colorAt(const Place& place, const Look& look) {
    constexpr float kWhitening[] = {0.34F, 0.35F, 0.41F};
    const float evening = 0.85F * look.smooth * place.calmSkin / std::max(place.evened[3], 0.001F);
    const float whitening = look.whiten * (0.2F + 0.8F * place.skin);
    const float toning = 0.25F + 0.75F * place.skin;
    cv::Vec4f color(0, 0, 0, 1);
    for (int i = 0; i < 3; ++i) {
        color[i] = place.color[i] + evening * (place.evened[i] - place.evened[3] * place.color[i]);
        color[i] += whitening * kWhitening[i] * color[i] * (1 - color[i]);  // Black and white stay.
    }
    return cv::Vec3f(color.val) + toning * (look.tone * color);
}

/// Each pixel is multiplied by its gain and gets its offsets; both lie between those of two rows.
void changeRow(std::uint8_t* pixels, int count, const float* above, const float* below, float share) {
    const cv::v_float32x4 towardsBelow = cv::v_setall_f32(share);
    const cv::v_uint32x4 opaque = cv::v_setall_u32(0xFF000000);
    const auto changed = [&](int x) {
        const cv::v_float32x4 upper = cv::v_load(above + 4 * x);
        const cv::v_float32x4 change = upper + (cv::v_load(below + 4 * x) - upper) * towardsBelow;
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
    evened_.create(colors_.size(), CV_32FC4);
    const float* color = colors_.ptr<float>();
    const float* skin = skin_.ptr<float>();
    float* weighted = evened_.ptr<float>();
    for (std::size_t left = colors_.total(); left > 0; --left, color += 4, skin += 2, weighted += 4)
        cv::v_store(weighted, cv::v_load(color) * cv::v_setall_f32(skin[1]));
    // Only calm skin counts, so neither an eye nor the hair darkens the skin beside it.
    cv::GaussianBlur(evened_, evened_, kEveningWindow, kEveningWindow.width / 3.0);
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
    cv::GaussianBlur(small_, small_, {3, 3}, 0);               // Or sharpened edges would show its steps.
    cv::insertChannel(cv::Mat(small, CV_8U, 255), small_, 3);  // It becomes the weight of the evening.
    small_.convertTo(colors_, CV_32F, 1.0 / 255);
}

/// Skin is calm where it has little contrast. Fair hair has the colour of skin, but isn't calm.
void Retoucher::findSkin() {
    skin_.create(colors_.size(), CV_32FC2);
    const float* color = colors_.ptr<float>();
    const std::uint8_t* contrast = contrast_.data;
    float* skin = skin_.ptr<float>();
    for (std::size_t left = colors_.total(); left > 0; --left, color += 4, ++contrast, skin += 2) {
        const float relativeContrast = static_cast<float>(*contrast) / (255 * (0.8F * lumaOf(color) + 0.2F));
        skin[0] = skinLikeness(color);
        skin[1] = skin[0] * ramp(0.115F, 0.05F, relativeContrast);
    }
    cv::GaussianBlur(skin_, skin_, {3, 3}, 0);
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
                          .skin = skin[2 * i],
                          .calmSkin = skin[2 * i + 1]};
        const cv::Vec3f wanted = colorAt(place, look);
        change[3] = gainAt(place, look);
        for (int channel = 0; channel < 3; ++channel)
            change[channel] = 255 * (wanted[channel] - change[3] * place.color[channel]);
    }

    cv::resize(changes_, wideChanges_, {picture.cols, changes_.rows});
    const int last = changes_.rows - 1;
    for (int y = 0; y < picture.rows; ++y) {
        const double row = std::clamp((y + 0.5) * changes_.rows / picture.rows - 0.5, 0.0, 1.0 * last);
        const int above = static_cast<int>(row);
        changeRow(picture.ptr(y), picture.cols, wideChanges_.ptr<float>(above),
                  wideChanges_.ptr<float>(std::min(above + 1, last)), static_cast<float>(row - above));
    }
}

}  // namespace beauty
