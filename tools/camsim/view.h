#pragma once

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
    int brightness = 50;
    int contrast = 50;
    int saturation = 50;
    int warmth = 0;  ///< -100 cold to 100 warm.

    bool operator==(const View&) const = default;
};

struct PictureSize {
    int width = 0;
    int height = 0;

    bool operator==(const PictureSize&) const = default;
};

/// A person in fractions of the picture, origin top left.
struct Person {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
};
