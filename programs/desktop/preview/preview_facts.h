#pragma once

#include <optional>
#include <string>

#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/preview/preview_formats.h"
#include "desktop/preview/previewer.h"

namespace Webcam {

inline constexpr int kVirtualRate = 30;  ///< The virtual camera's highest.

/// What the virtual camera's service told last.
struct ServiceFacts {
    bool running = false;
    bool inCall = false;              ///< A video application uses the virtual camera.
    bool opened = false;              ///< It has the active camera's picture.
    bool occupied = false;            ///< Another program keeps it from that camera.
    std::optional<ViewData> picture;  ///< The format that its viewers asked for.

    [[nodiscard]] std::optional<ViewData> pictureOfCall() const { return inCall ? picture : std::nullopt; }
};

/// All that decides about the preview. An event changes one of these; what is due then follows from the
/// functions below.
struct PreviewFacts {
    std::string cameraName;
    std::string cameraPath;           ///< Empty without a camera.
    bool feedsVirtualCamera = false;  ///< The camera's model can.
    ViewData format;
    bool strangePortrait = false;  ///< The camera sends an upright picture that it isn't set up for.
    bool resetting = false;        ///< The camera's settings are.

    bool shown = false;  ///< A window shows the picture.
    bool closedByUser = false;
    bool recording = false;
    bool neededByFeature = false;  ///< Also without a window, and when the user has closed the preview.

    bool virtualCameraInstalled = false;
    bool wantsVirtual = false;  ///< The user's switch "Virtual camera".
    bool effects = false;       ///< What only the virtual camera's picture has is chosen.
    bool joinedCall = false;    ///< The preview shows the picture of a call, whatever that switch says.
    bool leftCall = false;      ///< The user has left it; that holds until the service has ended.
    ServiceFacts service;

    /// What came of the stream that was opened last.
    PreviewState stream = PreviewState::PreviewClosed;
};

/// A camera streams to one program only, so the preview shares the picture of a call.
[[nodiscard]] bool joinsCall(const PreviewFacts& facts);
/// The picture is the virtual camera's, with its effects, and not the camera's own.
[[nodiscard]] bool showsVirtualCamera(const PreviewFacts& facts);

/// Whether a camera with this record has an effect, or overlays.
[[nodiscard]] bool hasEffects(const VirtualCamParam& record);

/// The virtual camera's picture, with all that is drawn into it.
struct VirtualPicture {
    ViewData format;    ///< As the call has it; without a call, as the preview asks for it.
    bool seen = false;  ///< In the preview or in a call.
    bool operator==(const VirtualPicture&) const = default;
};
[[nodiscard]] VirtualPicture pictureOfVirtualCamera(const PreviewFacts& facts);

/// The stream that is due, if one is.
[[nodiscard]] std::optional<CaptureParams> dueStream(const PreviewFacts& facts);
/// What the user is told of it.
[[nodiscard]] PreviewState shownState(const PreviewFacts& facts);

}  // namespace Webcam
