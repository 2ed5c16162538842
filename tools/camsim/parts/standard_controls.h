#pragma once

#include <map>
#include <string_view>

#include "camsim/parts/motion.h"
#include "platform/devices/video_input.h"
#include "platform/simulated/devices/camera_link.h"

inline constexpr int kCamera = platform::simulated::kCameraControls;
inline constexpr int kPicture = platform::simulated::kVideoProcessing;
inline constexpr int kPowerLine = 13;

/// The system's own controls, with the bit by which the camera reports that it changed one itself.
struct StandardControl {
    std::string_view name;
    int set;
    int number;
    platform::ControlRange range;
    int maskBit;
};
inline constexpr std::int32_t kManual = platform::kControlManual;
inline constexpr std::int32_t kBoth = platform::kControlAutomatic | platform::kControlManual;
inline constexpr StandardControl kStandard[] = {
    {"pan", kCamera, 0, {-180, 180, 1, 0, kManual}, -1},
    {"tilt", kCamera, 1, {-90, 90, 1, 0, kManual}, -1},
    {"roll", kCamera, 2, {-100, 100, 1, 0, kManual}, -1},
    {"zoom", kCamera, 3, {100, 400, 1, 100, kManual}, -1},
    {"exposure", kCamera, 4, {-13, 0, 1, -6, kBoth}, 7},
    {"iris", kCamera, 5, {0, 100, 1, 50, kBoth}, -1},
    {"focus", kCamera, 6, {0, 100, 1, 50, kBoth}, 10},
    {"brightness", kPicture, 0, {0, 100, 1, 50, kManual}, 1},
    {"contrast", kPicture, 1, {0, 100, 1, 50, kManual}, 2},
    {"saturation", kPicture, 3, {0, 100, 1, 50, kManual}, 3},
    {"sharpness", kPicture, 4, {0, 100, 1, 50, kManual}, 4},
    {"white_balance", kPicture, 7, {2000, 10000, 50, 5000, kBoth}, 0},
    {"power_line", kPicture, 13, {0, 3, 1, 3, kManual}, 8},
};

constexpr const StandardControl* findStandard(int set, int number) {
    for (const StandardControl& control : kStandard) {
        if (control.set == set && control.number == number) return &control;
    }
    return nullptr;
}

/// The values of a camera's standard controls. Those for its position are the motion's.
class StandardValues {
public:
    struct Value {
        std::int32_t value = 0;
        bool automatic = false;
    };
    /// By set and number; those that are missing are as on a new camera.
    using All = std::map<std::pair<int, int>, Value>;

    explicit StandardValues(Motion& motion) : motion_(motion) {}

    [[nodiscard]] static bool isPosition(int set, int number) { return set == kCamera && number <= 3; }
    /// The control has to exist.
    [[nodiscard]] Value get(int set, int number) const;
    /// False when the control doesn't take that. An automatic one keeps its value.
    bool set(const StandardControl& control, Value wanted);

    [[nodiscard]] const All& all() const { return values_; }
    void restore(const All& values) { values_ = values; }
    void reset() { values_.clear(); }

private:
    Motion& motion_;
    All values_;
};
