#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/system/clock.h"
#include "service/session/privacy_monitor.h"
#include "service/stages/pipeline_frame.h"
#include "vcam/call.h"

class CameraControl;

namespace korva::vcam {

/// What happens to the next picture. What is behind the person and the smart whiteboard are two values, each
/// as clients asked for it last, or else as it is stored for the camera. Which of them shows follows from the
/// camera's last answer: the board while the camera looks at it, and no background while it shows a
/// whiteboard or a desk, where no person is. In a call the room also stays hidden by a camera that doesn't
/// hide it. For one thread at a time.
class LiveConfig {
public:
    /// With the background as it shows: the smart whiteboard takes its place.
    [[nodiscard]] CameraConfig current() const;
    [[nodiscard]] bool hasBoard() const { return board_.has_value(); }
    void setOverlays(OverlaySettings overlays);

    /// False before the camera's stored values are there, which may take its place.
    bool apply(const CameraControl& control);

    /// A camera that takes over from another one hasn't answered yet, and has no board. What clients ask for
    /// from here on is for this one.
    void useCamera(const CameraId& camera);
    [[nodiscard]] const CameraId& camera() const { return used_; }
    /// The stored values of that camera, which is being opened, with its own background. When it is opened
    /// again they may be older than what clients have asked for, which then stays. So does a smart
    /// whiteboard, which isn't stored.
    void restore(const VirtualCamParam& stored, const Background& own);
    /// The user has chosen another background, which is `stored` by now, later than the one that shows.
    [[nodiscard]] bool isOlderThan(const VirtualCamParam& stored) const;
    /// So strong a blur hides the room where the camera's own background doesn't; 0: it may be seen.
    [[nodiscard]] std::int32_t keptBlur() const;

    // What the call remembers.
    [[nodiscard]] const Call& call() const { return call_; }
    void resume(const Call& call) { call_ = call; }
    void hear(StoredCameras stored, bool shows) { call_.hear(stored, shows); }
    /// Others see the camera's picture, or may be there. The parameter file was read up to that choice.
    void beginCall(std::int32_t lastChoice, bool isCertain);
    void endCall() { call_.end(used_); }
    /// These cameras are there now. False while others see black, whichever they are.
    [[nodiscard]] bool followCameras(std::span<const CameraId> present) { return call_.follow(present); }
    /// The camera's picture, whose darkness comes sooner than the answer that tells of privacy mode.
    void see(const AVFrame& picture, bool byOthers);

    void follow(const PrivacyMonitor::State& camera);
    /// The resolution in which a camera has to give its picture for viewers who want this one. A board stays
    /// in the shape of picture in which it was found.
    [[nodiscard]] VideoResolution due(const VideoResolution& wanted) const;
    /// The camera has opened in this one. A board that doesn't fit ends.
    void useResolution(const VideoResolution& opened);
    /// A background rests, or the camera looks at a board or will: then each picture asks the camera.
    [[nodiscard]] bool hangsOnCamera() const;
    /// Pictures that came until then may pass. A later one may show the room again, which a background hides
    /// that rests now, or show the board elsewhere.
    [[nodiscard]] platform::clock::Duration knownUntil() const;

    /// Tells a frame what is to happen to it. It may have waited since it came from the camera.
    void describe(PipelineFrame& frame, platform::clock::Duration came) const;

private:
    struct Board {
        std::string file;
        WhiteboardFile content;
        platform::clock::Duration since{};
        bool seen = false;  ///< The camera has looked at it, or for it.
    };
    void nameBoard(const std::string& file);
    [[nodiscard]] bool looksAtBoard() const;
    [[nodiscard]] bool showsBoard() const;
    [[nodiscard]] bool showsOwnPicture() const;
    [[nodiscard]] bool cameraAnswers() const;

    /// What others see behind the user, but for a smart whiteboard.
    [[nodiscard]] Background background() const;

    CameraConfig config_;  ///< With the camera's own background.
    /// The user's choice of that (see VirtualCamParam), once the stored values are there. What clients have
    /// set since then is later than all that the file may still tell.
    std::optional<std::int32_t> choice_;
    CameraId used_;
    bool isLost_ = false;  ///< Its stored background, and no client has set one since.
    Call call_;
    PrivacyMonitor::State camera_;
    platform::clock::Duration restingSince_{};  ///< When the camera first showed a whiteboard or a desk.
    platform::clock::Duration mirroredAt_{};    ///< When the camera last began or ceased to mirror a board.
    std::optional<Board> board_;
    bool toldOfBoard_ = false;  ///< Clients have said whether there is one, or a tap has ended it.
    std::string boardFile_;     ///< In which the camera's boards are kept.
};

}  // namespace korva::vcam
