#pragma once

#include <optional>
#include <vector>

#include "platform/system/clock.h"
#include "service/session/change_request.h"
#include "service/session/privacy_monitor.h"
#include "service/stages/pipeline_frame.h"
#include "vcam/virtual_cam_param.h"

namespace korva::vcam {

/// What happens to the next picture. That is what clients asked for last, except for an effect that waits: a
/// client may pause all effects for a moment, and a background effect rests while the camera shows a
/// whiteboard or a desk, where no person is. For one thread at a time.
class LiveConfig {
public:
    explicit LiveConfig(const VideoResolution& resolution) { config_.res = resolution; }

    [[nodiscard]] const CameraConfig& current() const { return config_; }
    void setResolution(const VideoResolution& resolution) { config_.res = resolution; }
    /// The camera was asked for one resolution and gives another. If somebody has asked for a third one
    /// meanwhile, that one comes next and nothing changes here.
    void correctResolution(const VideoResolution& asked, const VideoResolution& given);
    void setOverlays(OverlaySettings overlays);

    // Clients' wishes
    /// Everything but the resolution.
    void apply(const ChangeRequest& request);
    /// The camera is opened anew, and restore() will bring all effects but the smart whiteboard.
    void applyBeforeReopening(const ChangeRequest& request);

    // The camera's stored parameters, while it is opened
    /// Before they are read: what clients ask for from here on is newer.
    void beginRestoring() { newerThanStored_.emplace(); }
    [[nodiscard]] bool isRestoring() const { return newerThanStored_.has_value(); }
    /// Takes them over and ends the restoring. A smart whiteboard isn't stored, so it stays.
    void restore(const CamDefaultParam& stored);

    // What the camera shows
    /// Another camera is in use, which hasn't reported yet.
    void forgetCamera();
    void endWhiteboard();
    void follow(const PrivacyMonitor::State& camera);
    /// The background effect is off only for as long as the camera shows a whiteboard or a desk.
    [[nodiscard]] bool effectWaitsForRoom() const;

    /// Tells a new frame what is to happen to it.
    void describe(PipelineFrame& frame);

private:
    void followPauses(const ChangeRequest& request);
    void restEffect();
    void endAbandonedPause();

    CameraConfig config_;
    PrivacyMonitor::State camera_;
    /// The background effect that rests. Clients hear later than the session that the camera shows the room
    /// again, which must not be seen meanwhile.
    std::optional<ChangeRequest> restingEffect_;
    ControlType typeBeforePause_{};  ///< Both count while the type is PAUSE_APPLY_EFFECT.
    platform::clock::Duration pauseEnd_{};
    std::optional<std::vector<ChangeRequest>> newerThanStored_;  ///< Only between the two steps of restoring.
};

}  // namespace korva::vcam
