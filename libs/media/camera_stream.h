#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "media/mjpeg_decoder.h"
#include "platform/devices/video_stream.h"

namespace media {

/// What a camera's stream really is.
struct VideoSourceInfo {
    int width = 0;
    int height = 0;
    int fps = 0;
    bool is_mjpeg = false;
};

/// The live picture of a camera, decoded. Samples and frames carry the times at which the camera took them
/// (pts), in milliseconds of the PC's steady clock, evenly however late they come.
class CameraStream {
public:
    /// A camera that sends no picture for so long counts as lost.
    static constexpr std::chrono::seconds kLongestSilence{5};

    struct Callbacks {
        /// Every decoded frame, on the decoder's thread.
        std::function<void(const std::shared_ptr<AVFrame>&, const VideoSourceInfo&)> onFrame;
        /// Each sample before it is decoded, on the same thread; false drops it. May be missing.
        std::function<bool(const std::shared_ptr<AVPacket>&, const VideoSourceInfo&)> onSample = {};
        /// The camera is gone. On a third thread, which mustn't destroy the stream. May be missing.
        std::function<void()> onLost = {};
        /// Whether the times have to keep their pace now, as in a recording. Else they follow what is learned
        /// about the camera's clock. May be missing.
        std::function<bool()> keepsPace = {};
        /// As for MjpegDecoder.
        std::function<std::shared_ptr<AVFrame>(int width, int height, int pixelFormat)> newFrame = {};
    };

    explicit CameraStream(Callbacks callbacks, MjpegDecoder::Form form = MjpegDecoder::Form::AsSent)
        : callbacks_(std::move(callbacks)), form_(form) {}
    /// Returns when no callback runs any more.
    ~CameraStream();
    CameraStream(const CameraStream&) = delete;
    CameraStream& operator=(const CameraStream&) = delete;

    /// Once for each object. The camera takes the nearest that it can.
    platform::VideoStreamStart open(const platform::VideoStreamDevice& device, int width, int height, int fps,
                                    platform::VideoFormat format = platform::VideoFormat::MJPEG);

    /// What the camera has agreed to when it was opened.
    const VideoSourceInfo& agreed() const { return agreed_; }

    /// Now, in the time of samples and frames.
    static std::int64_t now();

private:
    bool onSample(const std::shared_ptr<AVPacket>& sample);
    void onFrame(const std::shared_ptr<AVFrame>& frame);

    const Callbacks callbacks_;
    const MjpegDecoder::Form form_;
    VideoSourceInfo agreed_;
    VideoSourceInfo info_;               ///< Follows the frames; for the decoder's thread.
    std::optional<std::int64_t> clock_;  ///< From the camera's times to ours.
    std::unique_ptr<MjpegDecoder> decoder_;
    std::unique_ptr<platform::VideoStream> stream_;
};

}  // namespace media
