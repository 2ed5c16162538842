#include "service/session/frame_source.h"

#include <algorithm>

#include "foundation/log.h"

namespace korva::vcam {

bool ResolveStreamDevice(const std::vector<platform::VideoStreamDevice>& devices,
                         const std::string& displayName, platform::VideoStreamConfig& config) {
    // A camera's display name contains its device path.
    const auto device = std::ranges::find_if(
        devices, [&](const auto& one) { return displayName.find(one.path) != std::string::npos; });
    if (device == devices.end()) {
        LOG_W() << "DShow device not found for display_name: " << displayName;
        return false;
    }
    config.name = device->name;
    config.path = device->path;
    return true;
}

platform::VideoStreamStart FrameSource::Open(const uvc::UVCCameraInfo& camera, VideoResolution& resolution,
                                             OnFrame onFrame, OnLost onLost) {
    using platform::VideoStreamStart;
    platform::VideoStreamConfig config;
    if (!ResolveStreamDevice(platform::listVideoStreamDevices(), camera.display_name, config)) {
        LOG_E() << "ResolveDShowDevice failed for " << camera.display_name;
        return VideoStreamStart::Error;
    }
    const int fps = static_cast<int>(resolution.fps);
    config.width = resolution.width;
    config.height = resolution.height;
    config.frameInterval = 10'000'000 / (fps > 0 ? fps : 30);

    stream_ = platform::VideoStream::create();
    const auto onSample = [this](auto data, auto start, auto stop) { decoder_->post(data, start, stop); };
    if (!stream_->configure(config, onSample, std::move(onLost))) {
        LOG_E() << "failed to set video config";
        Close();
        return VideoStreamStart::Error;
    }
    if (!stream_->connect()) {
        LOG_E() << "failed to connect filters";
        Close();
        return VideoStreamStart::Error;
    }
    decoder_ =
        std::make_unique<media::MjpegDecoder>(config, media::MjpegDecoder::Callbacks{std::move(onFrame)});
    if (const auto started = stream_->start(); started != VideoStreamStart::Success) {
        LOG_E() << "open device failed, ret: " << static_cast<int>(started);
        Close();
        return started;
    }
    resolution.width = config.width;
    resolution.height = config.height;
    return VideoStreamStart::Success;
}

void FrameSource::Close() {
    if (stream_) stream_->stop();
    stream_.reset();
    decoder_.reset();
}

}  // namespace korva::vcam
