#include "desktop/preview/previewer.h"

#include <chrono>
#include <cmath>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "desktop/common/log.h"
#include "desktop/preview/video_frames.h"
#include "media/mjpeg_decoder.h"
#include "platform/devices/video_stream.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::VideoStream;
using platform::VideoStreamStart;

constexpr int kDefaultFps = 30;
constexpr double kSecond = 10'000'000;  // In 100 ns.
constexpr auto kBusyRetry = 1s;

qint64 now() {
    return QDateTime::currentMSecsSinceEpoch();
}

/// The name of the virtual camera and the paths of others may come with more text around them.
std::optional<platform::VideoStreamDevice> find(const CaptureParams& wanted) {
    for (auto& device : platform::listVideoStreamDevices()) {
        const std::string& key = wanted.isVirtual ? device.name : device.path;
        const std::string& text = wanted.isVirtual ? wanted.deviceName : wanted.devicePath;
        if (!key.empty() && text.find(key) != std::string::npos) return device;
    }
    return std::nullopt;
}

}  // namespace

/// One attempt at the camera's stream, and its life.
class Previewer::Stream {
public:
    Stream(Previewer& previewer, const CaptureParams& wanted) : previewer_(previewer), wanted_(wanted) {}
    ~Stream() {
        if (stream_) stream_->stop();
    }

    VideoStreamStart open();

private:
    bool onSample(const std::shared_ptr<AVPacket>& sample);
    void onFrame(const std::shared_ptr<AVFrame>& frame);

    Previewer& previewer_;
    const CaptureParams& wanted_;
    const qint64 begun_ = now();
    VideoSourceInfo info_;
    std::optional<qint64> clock_;  ///< From the camera's times to milliseconds since 1970.
    quint64 dropped_ = 0;
    bool recording_ = false;  ///< As it was asked for the present sample.
    bool shown_ = false;
    std::unique_ptr<media::MjpegDecoder> decoder_;
    std::unique_ptr<VideoStream> stream_;
};

VideoStreamStart Previewer::Stream::open() {
    const auto device = find(wanted_);
    if (!device) {
        LOG_W() << "failed to find device: " << (wanted_.isVirtual ? wanted_.deviceName : wanted_.devicePath);
        return VideoStreamStart::Error;
    }
    const int fps = wanted_.fps > 0 ? wanted_.fps : kDefaultFps;
    platform::VideoStreamConfig config{
        .name = device->name,
        .path = device->path,
        .width = wanted_.width,
        .height = wanted_.height,
        .frameInterval = static_cast<qint64>(kSecond / fps),
        .format = wanted_.isVirtual ? platform::VideoFormat::YUY2 : platform::VideoFormat::MJPEG};
    stream_ = VideoStream::create();
    const bool configured = stream_->configure(
        config, [this](auto data, qint64 start, qint64 stop) { decoder_->post(data, start, stop); },
        [this] { previewer_.onLost(); });
    if (!configured || !stream_->connect()) {
        LOG_W() << "failed to " << (configured ? "connect" : "configure") << " the video stream";
        return VideoStreamStart::Error;
    }
    const int real =
        config.frameInterval > 0 ? static_cast<int>(std::lround(kSecond / config.frameInterval)) : 0;
    info_ = {.width = config.width,
             .height = config.height,
             .fps = real > 0 ? real : fps,
             .is_mjpeg = config.format == platform::VideoFormat::MJPEG};
    decoder_ = std::make_unique<media::MjpegDecoder>(
        config,
        media::MjpegDecoder::Callbacks{.onFrame = [this](const auto& frame) { onFrame(frame); },
                                       .onSample = [this](const auto& sample) { return onSample(sample); },
                                       .newFrame = newShowableFrame});
    const VideoStreamStart started = stream_->start();
    if (started == VideoStreamStart::Error) LOG_W() << "failed to start the video stream";
    return started;
}

bool Previewer::Stream::onSample(const std::shared_ptr<AVPacket>& sample) {
    const RecorderChecks& recorder = previewer_.recorder_;
    if (recorder.backlogged && recorder.backlogged()) {
        constexpr int kRare = 30;
        if (dropped_++ % kRare == 0) LOG_W() << "encoder cannot keep up, dropped samples: " << dropped_;
        return false;
    }
    recording_ = recorder.active && recorder.active();
    if (!recording_ || !clock_) {
        // Samples come late by chance, never early: the quickest of the last ones tells best how the clocks
        // stand.
        const qint64 difference = now() - sample->pts;
        clock_ = std::min(difference, clock_.value_or(difference) + 1);
    }
    sample->pts = sample->dts = sample->pts + *clock_;
    if (info_.is_mjpeg && recording_) {
        emit previewer_.videoPacketProduced(sample, info_);
    }
    return true;
}

void Previewer::Stream::onFrame(const std::shared_ptr<AVFrame>& frame) {
    if (frame->width != info_.width || frame->height != info_.height) {
        LOG_W() << "stream resolution changed! init_w: " << info_.width << ", init_h: " << info_.height
                << ", actual_w: " << frame->width << ", actual_h: " << frame->height;
        info_.width = frame->width;
        info_.height = frame->height;
    }
    const QVideoFrame picture = showableFrame(*frame);
    if (recording_) emit previewer_.videoFrameProduced(frame, info_);
    if (!std::exchange(shown_, true)) {
        LOG_I() << "open device -> decode first frame cost: " << now() - begun_ << "ms";
    }
    previewer_.show(picture);
}

Previewer::Previewer(RecorderChecks recorder, QObject* parent)
    : QObject(parent), recorder_(std::move(recorder)), worker_([this] { work(); }) {}

Previewer::~Previewer() {
    {
        std::lock_guard lock(mutex_);
        quit_ = true;
    }
    changed_.notify_one();
    worker_.join();
}

void Previewer::startCapture(const CaptureParams& wanted) {
    LOG_I() << "open stream of " << wanted.deviceName << ", " << wanted.width << "x" << wanted.height
            << " at " << wanted.fps;
    post(wanted);
}

void Previewer::stopCapture() {
    LOG_I() << "close stream";
    post(std::nullopt);
}

void Previewer::post(std::optional<CaptureParams> wanted) {
    {
        std::lock_guard lock(mutex_);
        request_ = Request{std::move(wanted)};
        latestFrame_ = {};
    }
    changed_.notify_one();
}

void Previewer::onLost() {
    LOG_W() << "the camera's stream is lost";
    {
        std::lock_guard lock(mutex_);
        lost_ = true;
    }
    changed_.notify_one();
}

QVideoFrame Previewer::latestFrame() const {
    std::lock_guard lock(mutex_);
    return latestFrame_;
}

void Previewer::work() {
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return quit_ || request_; });
        if (quit_) return;
        const Request request = *std::exchange(request_, std::nullopt);
        lock.unlock();
        if (request.wanted) {
            stream(*request.wanted);
        } else {
            setState(PreviewState::PreviewClosed);
        }
        lock.lock();
    }
}

void Previewer::stream(const CaptureParams& wanted) {
    setState(PreviewState::PreviewNull);
    // A camera that was busy once is asked for until it answers or something else is wanted.
    while (!attempt(wanted) && state_ == PreviewState::PreviewOccupied) {
        std::unique_lock lock(mutex_);
        if (changed_.wait_for(lock, kBusyRetry, [this] { return quit_ || request_; })) return;
    }
}

bool Previewer::attempt(const CaptureParams& wanted) {
    lost_ = false;  // No stream, so nobody else writes it.
    {
        Stream stream(*this, wanted);
        const VideoStreamStart started = stream.open();
        if (started == VideoStreamStart::InUse) setState(PreviewState::PreviewOccupied);
        if (started != VideoStreamStart::Success) return false;
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return quit_ || request_ || lost_; });
        lock.unlock();
        emit captureWillStop();
    }
    if (lost_) setState(PreviewState::PreviewClosed);
    return true;
}

void Previewer::setState(PreviewState state) {
    if (state_.exchange(state) == state) return;
    if (state == PreviewState::PreviewOccupied) LOG_W() << "device is in use";
    QMetaObject::invokeMethod(
        this, [this, state] { emit previewerStateChanged(state); }, Qt::QueuedConnection);
}

void Previewer::show(const QVideoFrame& picture) {
    std::lock_guard lock(mutex_);
    if (quit_ || request_) return;
    setState(PreviewState::Previewing);
    latestFrame_ = picture;
    if (std::exchange(announced_, true)) return;
    QMetaObject::invokeMethod(this, &Previewer::tellFrame, Qt::QueuedConnection);
}

void Previewer::tellFrame() {
    QVideoFrame frame;
    {
        std::lock_guard lock(mutex_);
        announced_ = false;
        frame = latestFrame_;
    }
    if (frame.isValid()) emit updateVideoFrame(frame);
}

}  // namespace Webcam

#include "moc_previewer.cpp"
