#pragma once

#include <optional>
#include <string>

#include "desktop/preview/previewer.h"
#include "desktop/preview/service_status.h"

namespace Webcam {

inline constexpr int kVirtualRate = 30;  ///< The virtual camera's highest.

/// What nobody but the preview knows.
struct PreviewMemory {
    bool strangePortrait = false;  ///< The camera sends an upright picture that it isn't set up for.
    bool resetting = false;        ///< The camera's settings are.
    bool neededByFeature = false;  ///< Also without a window, and when the user has closed the preview.
    bool joinedCall = false;    ///< The preview shows the picture of a call, whatever the user's switch says.
    bool leftCall = false;      ///< The user has left it; that holds until the service has ended.
    bool callsFormat = false;   ///< The picture has the format that a call asked for.
    bool serviceHeard = false;  ///< The service's status is younger than the stream.
    /// What came of the stream that was opened last.
    PreviewState stream = PreviewState::PreviewClosed;
};

/// All that decides about the preview, asked of whoever owns it whenever something has happened. What is due
/// then follows from the functions below.
struct PreviewFacts {
    std::string cameraName;
    std::string cameraPath;           ///< Empty without a camera.
    bool feedsVirtualCamera = false;  ///< The camera's model can.
    ViewData format;
    bool closedByUser = false;
    bool wantsVirtual = false;  ///< VirtualCamParams says so.

    bool shown = false;  ///< A window shows the picture.
    bool recording = false;

    bool virtualCameraInstalled = false;
    ServiceStatus service;

    PreviewMemory own;
};

/// A camera streams to one program only, so the preview shares the picture of a call.
[[nodiscard]] bool joinsCall(const PreviewFacts& facts);
/// The picture is the virtual camera's, with its effects, and not the camera's own.
[[nodiscard]] bool showsVirtualCamera(const PreviewFacts& facts);
/// The format that a call has chosen for the preview as well.
[[nodiscard]] std::optional<ViewData> formatOfCall(const PreviewFacts& facts);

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
