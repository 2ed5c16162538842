#pragma once

#include <optional>
#include <string>

#include "service/session/privacy_monitor.h"
#include "service/stages/pipeline_frame.h"

class CameraControl;

namespace korva::vcam {

struct VirtualCamParam;

/// What happens to the next picture: what clients asked for last, or else what is stored for the camera. The
/// background rests while the camera shows a whiteboard or a desk, where no person is, but not while it looks
/// for one. For one thread at a time.
class LiveConfig {
public:
    /// With the background as it shows: the smart whiteboard takes its place.
    [[nodiscard]] CameraConfig current() const;
    void setOverlays(OverlaySettings overlays);

    void apply(const CameraControl& control);
    /// The stored values of the camera that is being opened. A smart whiteboard isn't stored, so it stays.
    void restore(const VirtualCamParam& stored);

    /// Another camera takes over, which hasn't reported yet and has no board.
    void forgetCamera();
    void follow(const PrivacyMonitor::State& camera);
    /// A background rests, and the next picture may show the room again.
    [[nodiscard]] bool effectWaitsForRoom() const;

    /// Tells a new frame what is to happen to it.
    void describe(PipelineFrame& frame) const;

private:
    CameraConfig config_;
    PrivacyMonitor::State camera_;
    std::optional<std::string> board_;  ///< The file of the smart whiteboard that is on.
};

}  // namespace korva::vcam
