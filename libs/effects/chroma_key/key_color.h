#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include <opencv2/core/types.hpp>

/// What keyers, picker and tuner agree on. A key colour is a scalar of red, green and blue from 0 to 255.
namespace qorm::bokeh_blur {

inline const cv::Scalar kPureRed(255, 0, 0);
inline const cv::Scalar kPureGreen(0, 255, 0);
inline const cv::Scalar kPureBlue(0, 0, 255);

/// The weights of red, green and blue, and the offset, of BT.709's two colour differences in narrow range.
using ChromaCoefficients = std::array<float, 4>;
inline constexpr ChromaCoefficients kUCoefficients{-0.100644F, -0.338572F, 0.439216F, 0.501961F};
inline constexpr ChromaCoefficients kVCoefficients{0.439216F, -0.398942F, -0.040274F, 0.501961F};

/// A colour without its brightness. Both values go from 0 to 1; grey lies in the middle.
struct Chroma {
    [[nodiscard]] static Chroma of(const cv::Scalar& rgb);
    [[nodiscard]] float distanceTo(Chroma other) const { return std::hypot(u - other.u, v - other.v); }
    bool operator==(const Chroma&) const = default;

    float u = 0;
    float v = 0;
};

/// How far apart the chroma of one screen can lie in more and less light.
inline constexpr float kWithinOneScreen = 0.08F;

/// Green and blue screens hold less red than a grey thing. With a nearly grey wall, eyes and dark hair would
/// go too, and with a brown or purple one skin and lips.
[[nodiscard]] bool canBeScreen(const cv::Scalar& rgb);

/// For each pixel of an image of red, green and blue from 0 to 1 (three floats), how far its chroma lies from
/// the key's. One channel of floats.
[[nodiscard]] cv::Mat chromaDistances(const cv::Mat& rgb, Chroma key);

/// How different two colours look. Lightness counts for little, since a screen is never lit evenly.
[[nodiscard]] float labDistance(const cv::Scalar& rgb, const cv::Scalar& otherRgb);

/// From 0 to 1. Unlike std::clamp it becomes two vector instructions.
[[nodiscard]] inline float withinUnit(float value) {
    const float atMostOne = value < 1 ? value : 1;
    return atMostOne > 0 ? atMostOne : 0;
}

/// Rises from 0 at `start` to 1 at `start + width`. Without a width it is a step: 1 above `start`, else 0.
class Ramp {
public:
    Ramp(float start, float width) : start_(start), slope_(1 / std::max(width, kNarrowest)) {}

    [[nodiscard]] float linear(float distance) const { return withinUnit((distance - start_) * slope_); }
    /// Level at both ends.
    [[nodiscard]] float smooth(float distance) const {
        const float share = linear(distance);
        return share * share * (3 - 2 * share);
    }
    /// The linear ramp to the power of 1.5.
    [[nodiscard]] float late(float distance) const {
        const float share = linear(distance);
        return share * std::sqrt(share);
    }

private:
    static constexpr float kNarrowest = 1e-12F;

    float start_;
    float slope_;
};

}  // namespace qorm::bokeh_blur
