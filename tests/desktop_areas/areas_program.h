#pragma once

#include "desktop/camera/device/camera_link.h"
#include "desktop_window/camera_views.h"

/// The program with the picture of its first camera, and the ways into its two editors.
struct AreasProgram : ControlledProgram {
    explicit AreasProgram(std::vector<std::string> cameras = {"--camera", "4c06"})
        : ControlledProgram(std::move(cameras)) {
        useFormat("1280x720P30");
    }

    void useFormat(const QString& name) {
        Webcam::CameraPreviewer& previewer = (*this)->previewer;
        const auto settled = [&] { return previewer.previewing() && !previewer.resolutionSwitching(); };
        EXPECT_TRUE(eventually(settled)) << "no format is taken while a stream opens";
        previewer.setCurFormat(name);
        EXPECT_TRUE(eventually(settled));
        EXPECT_EQ(previewer.curFormat(), name);
    }
    [[nodiscard]] Webcam::TrackAreaSurface& angles() { return (*this)->areas.trackingArea(); }
    [[nodiscard]] Webcam::TrackForbiddenAreaSurface& areas() { return (*this)->areas.forbiddenAreas(); }
    void choose(const QString& entry) const {
        click("trackingButton/modeMenu");
        click(entry);
    }
    void turnTo(Webcam::GimbalAngles angles) {
        EXPECT_TRUE(Webcam::SetCurrentPTZInfo(camera().link(), {.angles = angles}));
    }
    /// Whether the camera gets there; the editors leave it to its monitor.
    [[nodiscard]] bool turnsTo(Webcam::GimbalAngles angles) {
        return eventually([&] { return looksAt() == angles; });
    }
    /// Whether the camera enters the setting mode of the pause areas, or leaves it.
    [[nodiscard]] bool editsAreas(bool edits) {
        return eventually([&] { return unit("B23") == (edits ? "01" : "00"); });
    }
    /// Opens the editor of the tracking angles, or closes it, and returns when the camera takes part.
    void editAngles(bool edits) {
        angles().setEnterSettingPage(edits);
        EXPECT_TRUE(eventually([&] {
            uvc::UVCTrackAreaInfo record;
            return camera().link().vendor->GetTrackAreaInfo(record) && record.editing == edits &&
                   angles().enterSettingPage() == edits;
        }));
    }
    [[nodiscard]] Webcam::GimbalAngles looksAt(std::size_t camera = 0) const {
        return {number("yaw", camera), number("pitch", camera)};
    }
};

namespace Webcam {
inline void PrintTo(const GimbalAngles& angles, std::ostream* stream) {
    *stream << "yaw " << angles.yaw << ", pitch " << angles.pitch;
}
}  // namespace Webcam

inline void PrintTo(const QRect& rect, std::ostream* stream) {
    *stream << rect.width() << "x" << rect.height() << " at " << rect.x() << ", " << rect.y();
}
