#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <thread>

#include "platform/devices/video_stream.h"

struct AVFrame;
struct AVPacket;

namespace media {

/// Turns the samples of a camera's stream into frames, on a thread of its own. Only the newest sample waits:
/// one that comes while another is still waiting takes its place, so the picture never lags behind the
/// camera.
///
/// Frames carry the camera's own times in milliseconds, 0 at the first sample (pts, pkt_dts, pkt_duration),
/// and the number of their sample (pkt_pos). Those of MJPEG are of full range unless another form is asked
/// for.
class MjpegDecoder {
public:
    struct Callbacks {
        /// Every decoded frame, in order, on the decoder's thread.
        std::function<void(std::shared_ptr<AVFrame>)> onFrame;
        /// Each sample before it is decoded, as packet with the times of its frame; false drops it. May be
        /// missing.
        std::function<bool(const std::shared_ptr<AVPacket>&)> onSample = {};
        /// The frame to decode into: size and pixel format as given (AVPixelFormat), planes of any line size.
        /// The decoder writes no byte outside the picture when its sides are even. Null drops the sample.
        /// Without this the decoder takes frames of its own, which it uses again when nobody holds them any
        /// more.
        std::function<std::shared_ptr<AVFrame>(int width, int height, int pixelFormat)> newFrame = {};
    };

    enum class Form {
        AsSent,  ///< JPEG in its own form, all else as YUV420P.
        Video,   ///< Always YUV420P: the colours at half the width and height, all in limited range.
    };

    /// The format, and for raw formats the size, that the stream's configuration names.
    MjpegDecoder(const platform::VideoStreamConfig& stream, Callbacks callbacks, Form form = Form::AsSent);
    /// Returns when no callback runs any more. From within a callback it returns at once, and that callback
    /// is the last. Stop the stream first.
    ~MjpegDecoder();
    MjpegDecoder(const MjpegDecoder&) = delete;
    MjpegDecoder& operator=(const MjpegDecoder&) = delete;

    /// Takes a copy of a sample with its times in 100 ns, as platform::VideoStream gives them. Any thread.
    void post(std::span<const std::byte> sample, std::int64_t start, std::int64_t stop);

private:
    struct Work;
    std::shared_ptr<Work> work_;
    std::thread thread_;
};

}  // namespace media
