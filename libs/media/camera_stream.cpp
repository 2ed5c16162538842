/*
 * Connects a camera to a decoder and the decoder to the owner's callbacks. The video stream posts
 * its data to the decoder, which hands back samples and frames; samples have their times moved
 * from the camera's clock to this machine's steady clock before they go on, and frames go out with
 * their actual size. `open` sets the parts up in an order that matters, because the callbacks
 * reach them through `this`.
 */
#include "media/camera_stream.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "foundation/log.h"

namespace media {

using platform::VideoStreamStart;

namespace {

constexpr std::int64_t kClockJump = 2000;  // In ms. No sample is as late as that: the camera's clock was set.

}  // namespace

std::int64_t CameraStream::now() {
    using namespace std::chrono;
    // A steady clock doesn't jump when the system time is set, so an offset measured against it
    // stays good.
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

CameraStream::~CameraStream() {
    // The stream's callback uses `decoder_` through `this`, so the stream is stopped before any
    // member is destroyed.
    if (stream_) stream_->stop();
}

VideoStreamStart CameraStream::open(const platform::VideoStreamDevice& device, int width, int height, int fps,
                                    platform::VideoFormat format) {
    constexpr double kSecond = 10'000'000;  // In 100 ns.
    constexpr int kDefaultFps = 30;
    if (fps <= 0) fps = kDefaultFps;
    platform::VideoStreamConfig config{.name = device.name,
                                       .path = device.path,
                                       .width = width,
                                       .height = height,
                                       .frameInterval = static_cast<std::int64_t>(kSecond / fps),
                                       .format = format};
    stream_ = platform::VideoStream::create();
    const bool configured = stream_->configure(
        config,
        [this](auto data, std::int64_t start, std::int64_t stop) { decoder_->post(data, start, stop); },
        callbacks_.onLost);
    if (!configured || !stream_->connect()) {
        LOG_W() << "failed to " << (configured ? "connect" : "configure") << " the video stream";
        return VideoStreamStart::Error;
    }
    const double interval = static_cast<double>(config.frameInterval);
    info_ = {.width = config.width,
             .height = config.height,
             .fps = interval > 0 ? std::max(1, static_cast<int>(std::lround(kSecond / interval))) : fps,
             .is_mjpeg = config.format == platform::VideoFormat::MJPEG};
    // `onFrame` may change `info_` later, while this copy keeps what was settled here.
    agreed_ = info_;
    decoder_ = std::make_unique<MjpegDecoder>(
        config,
        MjpegDecoder::Callbacks{.onFrame = [this](const auto& frame) { onFrame(frame); },
                                .onSample = [this](const auto& sample) { return onSample(sample); },
                                .newFrame = callbacks_.newFrame},
        form_);
    const VideoStreamStart started = stream_->start();
    if (started == VideoStreamStart::Error) LOG_W() << "failed to start the video stream";
    return started;
}

bool CameraStream::onSample(const std::shared_ptr<AVPacket>& sample) {
    // Samples come late by chance, never early: the quickest of the last ones tells best how the clocks
    // stand.
    const std::int64_t difference = now() - sample->pts;
    if (!clock_ || std::abs(difference - *clock_) > kClockJump) {
        clock_ = difference;
    } else if (!callbacks_.keepsPace || !callbacks_.keepsPace()) {
        // A quicker sample lowers the offset at once, and later ones raise it by at most 1 ms
        // each, so it can follow clocks that drift apart. From 500, a difference of 530 gives 501,
        // and then 495 gives 495. While `keepsPace` answers true, the offset stays as it is.
        clock_ = std::min(difference, *clock_ + 1);
    }
    // The difference above needs the camera's own time, so the sample is changed only now.
    sample->pts = sample->dts = sample->pts + *clock_;
    return !callbacks_.onSample || callbacks_.onSample(sample, info_);
}

void CameraStream::onFrame(const std::shared_ptr<AVFrame>& frame) {
    if (frame->width != info_.width || frame->height != info_.height) {
        LOG_W() << "stream resolution changed! init_w: " << info_.width << ", init_h: " << info_.height
                << ", actual_w: " << frame->width << ", actual_h: " << frame->height;
        // Taking over the new size makes the warning appear once a change rather than with every
        // frame, and gives the callback the size the frame really has.
        info_.width = frame->width;
        info_.height = frame->height;
    }
    callbacks_.onFrame(frame, info_);
}

}  // namespace media
