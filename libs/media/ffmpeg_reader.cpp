/*
 * Turns a looping video into pictures that a caller fetches by its own clock. The thread started
 * in Open decodes frames, converts them to the target's size and pixels and queues them, waiting
 * while the queue is full. GetAVFrame ties the caller's clock to the queue with its first picture;
 * later calls drop what is out of date, which makes room and wakes the thread. The queue and the
 * clock offset are shared under queueLock_, while the video is left to the thread as long as it
 * runs.
 */
#include "media/ffmpeg_reader.h"

#include <opencv2/imgproc.hpp>

extern "C" {
#include <libavutil/frame.h>
}

#include "foundation/log_repeats.h"
#include "media/looping_video.h"
#include "platform/system/thread_name.h"

namespace media {
namespace {

// At 40 ms a picture this is 1.2 seconds ahead.
constexpr std::size_t kMostQueued = 30;

/// Also of a video with ten bits or full chroma, which goes by way of 4:2:0.
cv::Mat toBgr(const std::shared_ptr<AVFrame>& frame, FrameUtil::ScalerCache& scalers) {
    if (frame->format == AV_PIX_FMT_YUV420P || frame->format == AV_PIX_FMT_YUVJ420P)
        return FrameUtil::AVFrameToMat(frame);
    const auto planar = FrameUtil::NewVideoFrame(frame->width, frame->height, AV_PIX_FMT_YUV420P,
                                                 AVCOL_RANGE_MPEG, frame->colorspace);
    const auto scaler = scalers.GetScaler(frame, planar);
    return scaler && scaler->ScaleFrameInto(frame, planar) >= 0 ? FrameUtil::AVFrameToMat(planar) : cv::Mat();
}

/// Empty when the frame can't be converted.
cv::Mat convert(const std::shared_ptr<AVFrame>& frame, const FFmpegReader::Target& target,
                FrameUtil::ScalerCache& scalers) try {
    const cv::Mat whole = toBgr(frame, scalers);
    if (whole.empty()) return {};
    const cv::Mat fitted = FrameUtil::FitMat(whole, target.size, target.fit);
    cv::Mat picture;
    if (target.pixels == FFmpegReader::Pixels::Rgba) {
        cv::cvtColor(fitted, picture, cv::COLOR_BGR2RGBA);
    } else {
        // I420 halves both sides for chroma, and OpenCV refuses odd ones: 101x57 is cut to 100x56.
        const cv::Rect evenSides(0, 0, fitted.cols / 2 * 2, fitted.rows / 2 * 2);
        cv::cvtColor(fitted(evenSides), picture, cv::COLOR_BGR2YUV_I420);
    }
    return picture;
} catch (const cv::Exception&) {
    return {};
}

}  // namespace

FFmpegReader::FFmpegReader() = default;

FFmpegReader::~FFmpegReader() {
    Close();
}

bool FFmpegReader::Open(const std::string& path, const Target& target) {
    Close();
    video_ = LoopingVideo::open(path);
    if (!video_) return false;
    thread_ = std::jthread([this, target](std::stop_token stop) { decode(stop, target); });
    return true;
}

void FFmpegReader::Close() {
    // Asks the thread to stop and joins it. This has to come before the video goes away, since
    // decode uses it without a lock.
    thread_ = {};
    video_.reset();
    const std::lock_guard lock(queueLock_);
    queue_.clear();
    keyMinusClock_.reset();
}

void FFmpegReader::decode(std::stop_token stop, const Target& target) {
    platform::nameThisThread("video-reader");
    FrameUtil::ScalerCache scalers(1);
    Time key{0};
    std::optional<Time> step;
    std::size_t failuresInARow = 0;
    while (const auto frame = video_->nextFrame(stop)) {
        // The first frame's duration serves for the whole video, so keys are evenly spaced and run
        // on over the loops: with 40 ms they are 0, 40, 80 and so on.
        if (!step) step = video_->durationOf(*frame);
        cv::Mat picture = convert(frame, target, scalers);
        if (picture.empty()) {
            LOG_RARELY(LOG_E()) << "cvtcolor err: width: " << frame->width << "; height:" << frame->height;
            if (++failuresInARow == kMostQueued) return;  // The queue would never make this thread wait.
            continue;
        }
        failuresInARow = 0;
        std::unique_lock lock(queueLock_);
        if (!room_.wait(lock, stop, [this] { return queue_.size() < kMostQueued; })) return;
        queue_.push_back({key, *step, std::move(picture)});
        key += *step;
        LOG_RARELY(LOG_I()) << "read frame timestamp: " << video_->timeOf(*frame).count();
    }
}

bool FFmpegReader::GetAVFrame(Time now, cv::Mat& picture) {
    const std::lock_guard lock(queueLock_);
    if (queue_.empty()) {
        LOG_RARELY(LOG_I()) << "buffer is empty";
        return false;
    }
    if (!keyMinusClock_) {
        // With a front key of 0 and now at 5000 the offset is -5000, so a call at 5050 looks for
        // 50. The picture stays in the queue and shares its pixels with the caller's, who
        // therefore mustn't draw into it.
        keyMinusClock_ = queue_.front().key - now;
        picture = queue_.front().picture;
        LOG_RARELY(LOG_I()) << "get first frame";
        return true;
    }
    LOG_RARELY(LOG_I()) << "map size: " << queue_.size();
    const bool found = find(now + *keyMinusClock_, picture);
    // The clock has jumped, or the decoder is too slow. Chasing the old time would never end.
    if (!found) keyMinusClock_.reset();
    room_.notify_one();
    return found;
}

/// Drops the pictures before the wanted one.
bool FFmpegReader::find(Time wanted, cv::Mat& picture) {
    // Both ends of a picture's span count: with steps of 40, a wanted 40 still gets key 0, while
    // 50 drops it for key 40. A wanted time before the oldest key empties the queue too, and
    // `picture` is left with the last one looked at.
    for (; !queue_.empty(); queue_.pop_front()) {
        const Queued& oldest = queue_.front();
        picture = oldest.picture;
        LOG_RARELY(LOG_I()) << "[Debug str ] current time : " << oldest.key.count()
                            << "; wanted time : " << wanted.count();
        if (wanted < oldest.key) {
            LOG_RARELY(LOG_W()) << "free frame";
        } else if (wanted <= oldest.key + oldest.step) {
            LOG_RARELY(LOG_W()) << "got frame";
            return true;
        } else {
            LOG_RARELY(LOG_W()) << "free frame 1111";
        }
    }
    LOG_RARELY(LOG_I()) << "not get frame : " << wanted.count();
    return false;
}

}  // namespace media
