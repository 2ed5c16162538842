/*
 * Picks the translation keys for the text that takes the place of a picture. noticeOf() switches
 * on the preview's state alone, and two helpers settle the cases that also depend on the camera,
 * on a failed stream or on other programs. Nothing is kept between calls.
 */
#include "desktop/preview/preview_notice.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {
namespace {

// A failed stream goes first, so its tip appears even without a camera. With no camera and no
// failure, `use` stays empty, as the advice depends on what the camera can do.
PreviewNotice noticeOfClosed(const CameraKorva* camera, bool streamFailed) {
    if (streamFailed) return {.main = "preview_failed", .use = "preview_failed_tip"};
    PreviewNotice notice{.main = "camera_colose_preview"};
    if (camera) {
        notice.use = camera->can(Capability::VirtualCamera) ? "select_third_app_stream_video"
                                                            : "ostrel1_select_third_app_stream_video";
    }
    return notice;
}

// The names fill the %1 of the key: "a" and "b" become "a,b". With no names the key is left out
// too, so that no bare %1 is shown.
PreviewNotice noticeOfOccupied(const CameraKorva* camera, const QStringList& otherPrograms) {
    return {.main = camera ? "video_screen_occupy" : "",
            .use = otherPrograms.isEmpty() ? "" : "stream is ouccpied by %1",
            .useArgument = otherPrograms.join(",")};
}

}  // namespace

PreviewNotice noticeOf(PreviewState state, const CameraKorva* camera, bool streamFailed,
                       const QStringList& otherPrograms) {
    switch (state) {
        case PreviewState::PreviewClosed:
            return noticeOfClosed(camera, streamFailed);
        case PreviewState::PreviewOccupied:
        case PreviewState::PreviewVirtualStreamOccupied:
            return noticeOfOccupied(camera, otherPrograms);
        case PreviewState::PreviewVirtualStreamNotSupport:
            return {.main = "camera_not_open_vectical_setting",
                    .use = camera && camera->can(Capability::PortraitResolutionText)
                               ? "open_vectical_setting_guidelines_1"
                               : "open_vectical_setting_guidelines"};
        // A null, closing or running preview ends here and needs no words.
        default:
            return {};
    }
}

}  // namespace Webcam
