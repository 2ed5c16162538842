#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "media/camera_stream.h"
#include "service/stages/camera_config.h"
#include "uvc/camera_records.h"

namespace korva::vcam {

/// The camera's picture, decoded to YUV420P whatever the camera sends.
class FrameSource {
public:
    using OnFrame = std::function<void(std::shared_ptr<AVFrame>)>;  ///< On the decoder's thread.
    using OnLost =
        std::function<void()>;  ///< The camera is gone; on a thread that must not close the source.

    /// Opens a closed source. The camera may choose another size: `resolution` then tells it.
    platform::VideoStreamStart Open(const uvc::UVCCameraInfo& camera, VideoResolution& resolution,
                                    OnFrame onFrame, OnLost onLost);
    /// Returns when no callback runs any more.
    void Close() { stream_.reset(); }
    [[nodiscard]] bool isOpen() const { return stream_.has_value(); }

private:
    std::optional<media::CameraStream> stream_;
};

/// The stream that belongs to a camera, if there is one.
std::optional<platform::VideoStreamDevice> ResolveStreamDevice(
    const std::vector<platform::VideoStreamDevice>& devices, const std::string& displayName);

}  // namespace korva::vcam
