/*
 * Runs one camera stream at a time on a worker thread, which takes the newest request, opens the
 * stream, retries while it can't, and then watches it until it ends. Meanwhile the decoder's
 * thread passes samples and frames through Stream to the recorder's signals and to show(), which
 * keeps the latest picture. The mutex guards what the threads share: the waiting request, the
 * flags and that picture. News for the user goes through the event loop of the object's own
 * thread, where tell() drops what belongs to an overtaken request.
 */
#include "desktop/preview/previewer.h"

#include <chrono>

#include <libyuv.h>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "desktop/common/log.h"
#include "desktop/preview/video_frames.h"
#include "media/frame_util.h"
#include "platform/system/clock.h"
#include "platform/system/heap.h"
#include "platform/system/thread_name.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_camera_mode.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::VideoStreamStart;

constexpr auto kRetryInterval = 1s;
constexpr auto kLockTime = 100ms;
constexpr auto kLongestWay = 50ms;  ///< Of a frame from the virtual camera to here.

/// The name of the virtual camera and the paths of others may come with more text around them.
std::optional<platform::VideoStreamDevice> find(const CaptureParams& wanted) {
    for (auto& device : platform::listVideoStreamDevices()) {
        const std::string& key = wanted.isVirtual ? device.name : device.path;
        const std::string& text = wanted.isVirtual ? wanted.deviceName : wanted.devicePath;
        // An empty key is skipped because it would be found in any text, and the first device
        // without a path would match.
        if (!key.empty() && text.find(key) != std::string::npos) return device;
    }
    return std::nullopt;
}

/// The picture that the virtual camera's service gives to this program alone; invalid while it doesn't.
QVideoFrame readPlainPicture() {
    using namespace korva::vcam;
    std::shared_ptr<AVFrame> picture;
    const auto copy = [&](std::span<const std::byte> block) {
        VirtualCameraMode mode;
        // A mode that isn't known leaves `picture` null, and the caller gets an invalid frame.
        if (!GetVirtualCameraModeByIndex(std::to_integer<int>(block[frame_block::kModeAt]), mode.width,
                                         mode.height, mode.framerate))
            return;
        picture = newShowableFrame(mode.width, mode.height, AV_PIX_FMT_YUV420P);
        if (!picture) return;
        // YUY2 takes two bytes per pixel, so a row 1920 wide is 3840 bytes long.
        libyuv::YUY2ToI420(reinterpret_cast<const std::uint8_t*>(block.data()), 2 * mode.width,
                           picture->data[0], picture->linesize[0], picture->data[1], picture->linesize[1],
                           picture->data[2], picture->linesize[2], mode.width, mode.height);
    };
    if (auto shared = FrameBlockReader::openPlain()) shared->read(kLockTime, copy);
    return picture ? showableFrame(picture) : QVideoFrame();
}

/// Whether the virtual camera has shown since then what a camera sees. It begins with a black picture, and
/// then says that there is no camera until it has opened one.
bool hasCamerasPictureSince(korva::vcam::frame_block::Clock::time_point moment) {
    auto shared = korva::vcam::FrameBlockReader::open();
    // The picture itself isn't needed, so the callback does nothing. A block that can't be read
    // within the lock time counts as no.
    return shared && shared->read(kLockTime, [](const auto&) {}) && shared->written() >= moment;
}

}  // namespace

/// One attempt at the camera's stream, and its life.
class Previewer::Stream {
public:
    explicit Stream(Previewer& previewer) : previewer_(previewer) {}

    VideoStreamStart open(const CaptureParams& wanted);
    /// How many samples the camera has sent. Any thread.
    quint64 samples() const { return samples_; }

private:
    bool onSample(const std::shared_ptr<AVPacket>& sample, const VideoSourceInfo& info);
    void onFrame(const std::shared_ptr<AVFrame>& frame, const VideoSourceInfo& info);
    // Without a recorder to ask, nothing is recorded. A start at kNever likewise keeps ordinary
    // times out.
    bool isRecorded(std::int64_t time) const {
        const RecorderChecks& recorder = previewer_.recorder_;
        return recorder.wantedFrom && time >= recorder.wantedFrom();
    }

    Previewer& previewer_;
    std::chrono::steady_clock::time_point opened_;
    std::atomic<quint64> samples_ = 0;
    quint64 dropped_ = 0;
    bool isVirtual_ = false;
    std::int64_t liveFrom_ = kNever;  ///< The virtual camera's earlier frames don't show what a camera sees.
    bool shown_ = false;
    // Declared last, so that it is destroyed first, while the members that its callbacks use still
    // exist.
    media::CameraStream stream_{
        {.onFrame = [this](const auto& frame, const auto& info) { onFrame(frame, info); },
         .onSample = [this](const auto& sample, const auto& info) { return onSample(sample, info); },
         .onLost = [this] { previewer_.onLost(); },
         .keepsPace = [this] { return isRecorded(media::CameraStream::now()); },
         .newFrame = newShowableFrame}};
};

VideoStreamStart Previewer::Stream::open(const CaptureParams& wanted) {
    opened_ = std::chrono::steady_clock::now();
    isVirtual_ = wanted.isVirtual;
    // Searched for at each attempt, so a camera that is plugged in between two retries is found by
    // the next one.
    const auto device = find(wanted);
    if (!device) {
        LOG_W() << "failed to find device: " << (wanted.isVirtual ? wanted.deviceName : wanted.devicePath);
        return VideoStreamStart::Error;
    }
    return stream_.open(*device, wanted.width, wanted.height, wanted.fps,
                        wanted.isVirtual ? platform::VideoFormat::YUY2 : platform::VideoFormat::MJPEG);
}

bool Previewer::Stream::onSample(const std::shared_ptr<AVPacket>& sample, const VideoSourceInfo& info) {
    // Counted before any is dropped, so that stalls() doesn't take a slow encoder for a silent
    // camera.
    ++samples_;
    const RecorderChecks& recorder = previewer_.recorder_;
    if (recorder.backlogged && recorder.backlogged()) {
        constexpr int kRare = 30;
        // Logs the 1st, 31st, 61st dropped sample and so on, not each one.
        if (dropped_++ % kRare == 0) LOG_W() << "encoder cannot keep up, dropped samples: " << dropped_;
        return false;
    }
    if (info.is_mjpeg && isRecorded(sample->pts)) emit previewer_.videoPacketProduced(sample, info);
    return true;
}

void Previewer::Stream::onFrame(const std::shared_ptr<AVFrame>& frame, const VideoSourceInfo& info) {
    // liveFrom_ starts at kNever, which holds back all frames of the virtual camera until the
    // service has shown a camera's picture. If that is noticed at 1000, frames from 1050 on pass;
    // the frame that led to the question is left out as well.
    if (isVirtual_ && frame->pts < liveFrom_) {
        // Those that are on their way may be older than the answer.
        if (liveFrom_ == kNever && hasCamerasPictureSince(opened_))
            liveFrom_ = media::CameraStream::now() + kLongestWay.count();
        return;
    }
    const QVideoFrame picture = showableFrame(frame);
    if (!picture.isValid()) return;
    if (isRecorded(frame->pts)) emit previewer_.videoFrameProduced(frame, info);
    if (!std::exchange(shown_, true)) {
        LOG_I() << "open device -> decode first frame cost: "
                << (std::chrono::steady_clock::now() - opened_) / 1ms << "ms";
    }
    QVideoFrame plain = picture;
    // A camera's own frame is already plain. For the virtual one an invalid frame is fine here,
    // since tellFrame() then falls back to the streamed picture.
    if (isVirtual_) plain = previewer_.showsPlain_ ? readPlainPicture() : QVideoFrame();
    previewer_.show({.streamed = picture, .plain = plain});
}

// The thread starts in the initializer list and uses the other members at once; worker_ has to
// stay the last one declared.
Previewer::Previewer(RecorderChecks recorder, QObject* parent)
    : QObject(parent), recorder_(std::move(recorder)), worker_([this] { work(); }) {}

Previewer::~Previewer() {
    {
        // Set under the lock, or the worker could miss the wake-up between testing its condition
        // and going to sleep, and join() would wait forever.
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
        // Replaces a request that the worker hasn't taken yet. Must run on this object's thread,
        // because tell() reads requests_ there without the lock.
        request_ = Request{std::move(wanted), ++requests_};
        latest_ = {};
    }
    changed_.notify_one();
}

void Previewer::onLost() {
    LOG_W() << "the camera's stream is lost";
    {
        std::lock_guard lock(mutex_);
        // Wakes stalls(), which returns false. attempt() then reports a closed preview and doesn't
        // open the camera again by itself.
        lost_ = true;
        latest_ = {};
    }
    changed_.notify_one();
}

QVideoFrame Previewer::latestFrame() const {
    std::lock_guard lock(mutex_);
    return latest_.streamed;
}

QVideoFrame Previewer::plainFrame() const {
    std::lock_guard lock(mutex_);
    return latest_.plain;
}

void Previewer::work() {
    platform::nameThisThread("preview");
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return quit_ || request_; });
        if (quit_) return;
        const Request request = *std::exchange(request_, std::nullopt);
        // Set before any state is told, so that tell() stamps the news with this request's number.
        working_ = request.number;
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
    while (!attempt(wanted)) {
        std::unique_lock lock(mutex_);
        // A new request or the end cuts the pause short; work() then deals with it.
        if (platform::clock::waitFor(changed_, lock, kRetryInterval, [this] { return quit_ || request_; }))
            return;
    }
}

bool Previewer::attempt(const CaptureParams& wanted) {
    lost_ = false;  // No stream, so nobody else writes it.
    bool ended = false;
    {
        Stream stream(*this);
        const VideoStreamStart started = stream.open(wanted);
        if (started == VideoStreamStart::InUse) setState(PreviewState::PreviewOccupied);
        if (started != VideoStreamStart::Success) return false;
        std::unique_lock lock(mutex_);
        // A request that arrived during the opening isn't lost: the wait tests its condition
        // before it sleeps.
        const bool stalled = stalls(stream, lock);
        // With another request waiting, no closed state is told in between, and a change of format
        // goes straight on to PreviewNull.
        ended = !request_;
        lock.unlock();
        // Queued before the closed state below, so listeners hear of the stall first.
        if (stalled) tell([this] { emit captureStalled(); });
    }
    platform::returnFreeMemory();  // Pictures and recordings of another size wouldn't fit into the gaps.
    // Comes after the block, so the stream object is gone before anybody hears that the preview is
    // closed.
    if (ended) setState(PreviewState::PreviewClosed);
    return true;
}

bool Previewer::stalls(const Stream& stream, std::unique_lock<std::mutex>& lock) {
    // Counted second by second, so that a process that was held up as a whole doesn't blame the camera.
    quint64 seen = 0;
    for (auto silence = 0s; silence < media::CameraStream::kLongestSilence;) {
        if (platform::clock::waitFor(changed_, lock, 1s, [this] { return quit_ || request_ || lost_; }))
            return false;
        const quint64 samples = stream.samples();
        // Silence counts only once a first sample has come. Totals of 30, 60, 60, 60 in successive
        // seconds give a silence of 0, 0, 1 and 2 seconds; one new sample sets it back to 0.
        silence = samples > 0 && samples == seen ? silence + 1s : 0s;
        seen = samples;
    }
    LOG_W() << "the camera's stream has stalled";
    latest_ = {};
    return true;
}

void Previewer::setState(PreviewState state) {
    // Repeated attempts at an occupied camera thus tell it once. show() calls this with the mutex
    // held, so it must not lock it.
    if (state_.exchange(state) == state) return;
    if (state == PreviewState::PreviewOccupied) LOG_W() << "device is in use";
    tell([this, state] { emit previewerStateChanged(state); });
}

template <class Signal>
void Previewer::tell(Signal signal) {
    QMetaObject::invokeMethod(
        this,
        [this, signal, number = working_.load()] {
            // If request 4 reports and request 5 is posted before the report arrives, 4 differs
            // from 5 and the report is dropped.
            if (number == requests_) signal();
        },
        Qt::QueuedConnection);
}

void Previewer::show(Picture picture) {
    std::lock_guard lock(mutex_);
    // A late frame of the old stream must not refill latest_, which post() or onLost() has just
    // cleared.
    if (quit_ || request_ || lost_) return;
    setState(PreviewState::Previewing);
    latest_ = std::move(picture);
    // While one notice is queued, newer frames only replace latest_: three frames during a busy
    // moment lead to one signal, with the third.
    if (std::exchange(announced_, true)) return;
    QMetaObject::invokeMethod(this, &Previewer::tellFrame, Qt::QueuedConnection);
}

void Previewer::tellFrame() {
    QVideoFrame frame;
    {
        std::lock_guard lock(mutex_);
        announced_ = false;
        frame = latest_.plain.isValid() ? latest_.plain : latest_.streamed;
    }
    // Emitted without the lock, so that a slot may call latestFrame() or post a request. The frame
    // is invalid if a request has cleared it meanwhile.
    if (frame.isValid()) emit updateVideoFrame(frame);
}

}  // namespace Webcam

#include "moc_previewer.cpp"
