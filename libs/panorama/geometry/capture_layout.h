#pragma once

#include <vector>

namespace qorm::elasticflow {

/// Whether so many tiles go round the whole sphere.
[[nodiscard]] constexpr bool isFullSphere(int tileCount) {
    return tileCount == 18 || tileCount == 25 || tileCount == 26;
}

/// Whether the tile fed at this step belongs to the ring around the zenith of a full sphere.
[[nodiscard]] constexpr bool isInUpperRing(int tileCount, int step) {
    return (tileCount == 18 && step >= 8 && step <= 12) || (tileCount == 25 && step >= 10 && step <= 16) ||
           (tileCount == 26 && step >= 10 && step <= 17);
}

/// Whether the tile fed at this step is the one that looks straight into what the upper ring has left open.
[[nodiscard]] constexpr bool closesZenith(int tileCount, int step) {
    return tileCount == 25 && step == 24;
}

/// How many tiles the camera takes, and in which order they are stitched.
struct CaptureLayout {
    // The codes. The two variants are stored as the layout that they vary, with `layout_alt_`.
    static constexpr int kRowOf5 = 5;
    static constexpr int kRowOf7 = 7;
    static constexpr int kRowOf7Variant = 1007;
    static constexpr int kRoomSweep = 1207;
    static constexpr int kGrid = 9;
    static constexpr int kGridByHomography = 1009;  ///< Refinement filters its matches by a homography.
    static constexpr int kGridUncropped = 1109;
    static constexpr int kSphereOf18 = 18;
    static constexpr int kSphereOf18TwoRings = 1018;
    static constexpr int kSphereOf25 = 1025;
    static constexpr int kSphereOf25Variant = 1125;
    static constexpr int kSphereOf26 = 1026;

    /// An unknown code gives a layout without tiles.
    explicit CaptureLayout(int layout_code = kRoomSweep);

    [[nodiscard]] bool isFullSphere() const { return elasticflow::isFullSphere(num_images_); }
    /// For each step of a run, the tile that is due, counted in the order of capture.
    [[nodiscard]] std::vector<int> feedOrder() const;

    int layout_code_;
    bool layout_alt_ = false;
    int num_images_ = 0;
    int max_fill_count_ = 0;  ///< How many of the first tiles have their overlap blanked, not matched.
    int ring_sectors_ = 5;    ///< The tiles of a ring around a pole.
    int focal_groups_ = 1;    ///< How many focal lengths refinement tells apart.
};

}  // namespace qorm::elasticflow
