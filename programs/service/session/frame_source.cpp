/*
 * Finds the video stream that belongs to a camera and passes its decoded pictures to the caller.
 * Open resolves the device by its path, creates the stream with the callbacks and then opens it; a
 * stream that fails to open is dropped again, so isOpen agrees with what Open returned.
 */
#include "service/session/frame_source.h"

#include <algorithm>

#include "foundation/log.h"

namespace korva::vcam {

std::optional<platform::VideoStreamDevice> ResolveStreamDevice(
    const std::vector<platform::VideoStreamDevice>& devices, const std::string& displayName) {
    // A camera's display name contains its device path. A device without a path is no camera's.
    const auto device = std::ranges::find_if(devices, [&](const platform::VideoStreamDevice& one) {
        // The test for an empty path is needed: find gives position 0 for an empty string, so such
        // a device would match whichever camera is asked for.
        return !one.path.empty() && displayName.find(one.path) != std::string::npos;
    });
    if (device != devices.end()) return *device;
    LOG_W() << "DShow device not found for display_name: " << displayName;
    return std::nullopt;
}

platform::VideoStreamStart FrameSource::Open(const uvc::UVCCameraInfo& camera, VideoResolution& resolution,
                                             OnFrame onFrame, OnLost onLost) {
    using platform::VideoStreamStart;
    const auto device = ResolveStreamDevice(platform::listVideoStreamDevices(), camera.display_name);
    if (!device) {
        LOG_E() << "ResolveDShowDevice failed for " << camera.display_name;
        return VideoStreamStart::Error;
    }
    const auto pass = [onFrame = std::move(onFrame)](const auto& frame, const auto& /*source*/) {
        onFrame(frame);
    };
    stream_.emplace(media::CameraStream::Callbacks{.onFrame = pass, .onLost = std::move(onLost)},
                    media::MjpegDecoder::Form::Video);
    const auto started =
        stream_->open(*device, resolution.width, resolution.height, static_cast<int>(resolution.fps));
    if (started != VideoStreamStart::Success) {
        LOG_E() << "open device failed, ret: " << static_cast<int>(started);
        Close();
        return started;
    }
    // Only a successful open changes the caller's resolution, and only its size: fps stays as it
    // was asked for.
    resolution.width = stream_->agreed().width;
    resolution.height = stream_->agreed().height;
    return VideoStreamStart::Success;
}

}  // namespace korva::vcam
