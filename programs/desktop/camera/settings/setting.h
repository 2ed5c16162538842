#pragma once

#include <map>
#include <optional>
#include <span>

#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/settings/camera_setting.h"

namespace uvc {
enum class ExtendFunc : int;
}

namespace Webcam {

/// A setting as the camera tells it.
struct Reading {
    double value = 0;
    double least = 0;  ///< Both 0 when the camera takes anything.
    double most = 0;
};

/// Some answers of a camera hold several settings: each is fetched once.
class CameraAnswers {
public:
    explicit CameraAnswers(const CameraLink& link) : link_(&link) {}

    [[nodiscard]] const CameraLink& link() const { return *link_; }

    std::optional<Reading> function(uvc::ExtendFunc function);
    std::optional<Reading> gesture(int number);
    /// Also a failure is an answer, until this.
    void forget() { *this = CameraAnswers(*link_); }

private:
    using Bits = std::map<int, bool>;  ///< Empty when the camera didn't answer.

    const CameraLink* link_;
    std::optional<Bits> functions_;
    std::optional<Bits> gestures_;
};

struct SettingRow {
    /// A camera may lack the setting, unless it says otherwise.
    struct Access {
        std::optional<Reading> (*read)(CameraAnswers& camera) = nullptr;
        /// With what the camera last told of the setting. False when it refuses.
        bool (*send)(const CameraLink& link, double value, const Reading& known) = nullptr;
        bool inAllCameras = false;  ///< One that doesn't tell it hasn't come up well.
    };
    /// How the value is told to others. A level goes from 0 to 1 here, and in per cent elsewhere.
    enum Unit { Switch, Number, Level, Decimal };
    /// How the program treats the setting.
    enum Trait : unsigned {
        SentAlways = 1 << 0,  ///< Also when it has the value already.
        ToldAlways = 1 << 1,  ///< The same for its signal.
        // A change ends the preset in use,
        UserLeavesPreset = 1 << 2,    ///< when the user makes it,
        CameraLeavesPreset = 1 << 3,  ///< when it is made in the camera,
        AskingLeavesPreset = 1 << 4,  ///< even when nothing changes.
        // The usage event of a change
        AdjustsCamera = 1 << 5,
        AdjustsPicture = 1 << 6,
        AskingAdjusts = 1 << 7,  ///< Even when nothing changes.

        KeptByFirstModel = 1 << 8,  ///< Its reset leaves the setting alone.
        HiddenByHdr = 1 << 9,       ///< A reset sends it always: the camera may still have another value.
    };
    /// In the basic block of usage events, where a switch is "off" or "on" unless it has words of its own.
    struct Statistics {
        const char* name = nullptr;
        std::span<const char* const> words = {};
    };
    /// On the phone's page.
    struct Phone {
        const char* parameter = nullptr;  ///< The ParamType of its changes.
        const char* field = nullptr;      ///< In the description of a camera.
    };

    /// What a number can be. Nothing else is sent.
    struct Limits {
        double least = 0;
        double most = 0;
    };

    CameraSetting setting;
    const char* name;     ///< For the log.
    const char* changed;  ///< The signal of CameraKorva. Null for what no view shows.
    Access access;
    Unit unit = Switch;
    Limits limits = {};  ///< Unless the camera tells them.
    unsigned traits = 0;
    std::optional<double> factory;  ///< Without a value, a reset leaves the setting alone.
    unsigned flags;                 ///< Its bits in the camera's report of what was changed there, or 0.
    Statistics statistics = {};
    Phone phone = {};
    std::optional<Capability> needs = {};  ///< Other cameras aren't asked for it.

    [[nodiscard]] std::optional<Reading> read(CameraAnswers& camera) const;
    [[nodiscard]] bool has(Trait trait) const { return (traits & trait) != 0; }
};

/// One for each setting, in its order.
[[nodiscard]] std::span<const SettingRow> settingRows();
/// Of the picture, without what comes with a mode of the camera.
[[nodiscard]] inline std::span<const SettingRow> pictureRows() {
    return settingRows().first(static_cast<std::size_t>(CameraSetting::ManualFocus) + 1);
}
[[nodiscard]] inline const SettingRow& rowOf(CameraSetting setting) {
    return settingRows()[static_cast<std::size_t>(setting)];
}

/// What ISO and shutter, for manual exposure, are chosen from. Shutter speeds are denominators of a second.
[[nodiscard]] std::span<const int> isoValues();
[[nodiscard]] std::span<const int> shutterSpeeds();

}  // namespace Webcam
