#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <numbers>
#include <string>

inline constexpr double kRadians = std::numbers::pi / 180;  ///< Of one degree.

/// Half of what a lens sees in its longer direction, as a tangent: the field of view is 67.3 degrees.
inline constexpr double kHalfWidth = 0.66566;

/// What the camera does to the colours.
struct Look {
    using Curve = std::array<std::uint8_t, 256>;
    static constexpr Curve straightCurve() {
        Curve curve{};
        for (std::size_t i = 0; i < curve.size(); ++i)
            curve[i] = static_cast<std::uint8_t>(i);
        return curve;
    }

    int brightness = 50;
    int contrast = 50;
    int saturation = 50;
    int warmth = 0;       ///< -100 cold to 100 warm.
    double exposure = 0;  ///< In stops: 1 is twice the light.
    int filter = 0;
    Curve curve = straightCurve();

    bool operator==(const Look&) const = default;
};

/// What the lens sees, and what the camera does to the picture.
struct View {
    double yaw = 0;    ///< Degrees, to the right.
    double pitch = 0;  ///< Degrees, upwards.
    double roll = 0;   ///< Degrees, clockwise.
    double zoom = 1;
    bool mirrored = false;
    bool upsideDown = false;
    bool dark = false;        ///< Privacy: no picture at all.
    bool eyesClosed = false;  ///< The person in front blinks now and then.
    Look look;

    bool operator==(const View&) const = default;
};

struct PictureSize {
    int width = 0;
    int height = 0;

    bool operator==(const PictureSize&) const = default;
};

/// How much colour a JPEG picture carries: 4:2:0 or 4:2:2.
enum class Chroma { HalfBothWays, HalfAcross };

struct Picture;

/// What a stream shows, and in which form.
struct Footage {
    static constexpr const char* kRoom = "room";
    static constexpr const char* kGreenScreen = "green";
    static constexpr const char* kWhiteboard = "board";

    std::string scene = kRoom;  ///< One of the three above, or the absolute path of a picture or video.
    PictureSize size;           ///< 0 without a stream.
    /// The scene's picture, if it was read in this size before the stream came to show it.
    std::shared_ptr<const Picture> still;
    Chroma chroma = Chroma::HalfBothWays;

    static bool isBuiltIn(const std::string& scene) {
        return scene == kRoom || scene == kGreenScreen || scene == kWhiteboard;
    }
    bool operator==(const Footage&) const = default;
};

/// A person in fractions of the picture, origin top left.
struct Person {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
};
