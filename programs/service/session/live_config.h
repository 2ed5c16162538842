#pragma once

#include <optional>
#include <string>

#include "platform/system/clock.h"
#include "service/session/privacy_monitor.h"
#include "service/stages/pipeline_frame.h"

class CameraControl;

namespace korva::vcam {

struct VirtualCamParam;

/// What happens to the next picture. What is behind the person and the smart whiteboard are two values, each
/// as clients asked for it last, or else as it is stored for the camera. Which of them shows follows from the
/// camera's last answer: the board while the camera looks at it, and no background while it shows a
/// whiteboard or a desk, where no person is. For one thread at a time.
class LiveConfig {
public:
    /// With the background as it shows: the smart whiteboard takes its place.
    [[nodiscard]] CameraConfig current() const;
    [[nodiscard]] bool hasBoard() const { return board_.has_value(); }
    void setOverlays(OverlaySettings overlays);

    void apply(const CameraControl& control);
    /// The stored values of the camera that is being opened. A smart whiteboard isn't stored, so it stays.
    void restore(const VirtualCamParam& stored);

    /// A camera that takes over from another one hasn't answered yet, and has no board. What clients ask for
    /// from here on is for this one.
    void useCamera(const std::string& displayName);
    void follow(const PrivacyMonitor::State& camera);
    /// A background rests, or will when the camera looks at its board: then each picture asks the camera.
    [[nodiscard]] bool hangsOnCamera() const;
    /// Pictures that came until then may pass. A later one may show the room again, which a background hides
    /// that rests now.
    [[nodiscard]] platform::clock::Duration knownUntil() const;

    /// Tells a new frame what is to happen to it.
    void describe(PipelineFrame& frame) const;

private:
    struct Board {
        std::string file;
        platform::clock::Duration since{};
        bool seen = false;  ///< The camera has looked at it.
    };
    [[nodiscard]] bool showsBoard() const;
    [[nodiscard]] bool showsOwnPicture() const;
    [[nodiscard]] bool cameraAnswers() const;

    CameraConfig config_;
    std::string cameraName_;
    PrivacyMonitor::State camera_;
    std::optional<Board> board_;
};

}  // namespace korva::vcam
