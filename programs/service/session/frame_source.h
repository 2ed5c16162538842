#pragma once

#include <functional>
#include <memory>

#include "media/mjpeg_decoder.h"
#include "platform/devices/video_stream.h"
#include "service/stages/camera_config.h"
#include "uvc/camera_records.h"

namespace korva::vcam {

/// The camera's picture, decoded.
class FrameSource {
public:
    using OnFrame = std::function<void(std::shared_ptr<AVFrame>)>;  ///< On the decoder's thread.
    using OnLost =
        std::function<void()>;  ///< The camera is gone; on a thread that must not close the source.

    ~FrameSource() { Close(); }

    /// Opens a closed source. The camera may choose another size: `resolution` then tells it.
    platform::VideoStreamStart Open(const uvc::UVCCameraInfo& camera, VideoResolution& resolution,
                                    OnFrame onFrame, OnLost onLost);
    /// Returns when no callback runs any more.
    void Close();

private:
    std::unique_ptr<media::MjpegDecoder> decoder_;
    std::unique_ptr<platform::VideoStream> stream_;
};

/// The stream's name and path for a camera; false when none belongs to it.
bool ResolveStreamDevice(const std::vector<platform::VideoStreamDevice>& devices,
                         const std::string& displayName, platform::VideoStreamConfig& config);

}  // namespace korva::vcam
