/*
 * Searches video frames for heads in the loop of run(), while other threads may hand in frames,
 * pause or stop it. A single slot under the mutex passes the newest frame to the loop, which
 * converts it to BGR and gives it to look(). Heads are stored as fractions of the frame's size.
 */
#include "desktop/preview/heads/head_watcher.h"

#include <algorithm>

#include <opencv2/core/mat.hpp>

extern "C" {
#include <libavutil/frame.h>
}

#include "vision/detection/detector.h"

namespace Webcam {

HeadWatcher::HeadWatcher(QObject* parent) : QObject(parent) {}

HeadWatcher::~HeadWatcher() = default;

// Has to come before the first look, as detect() dereferences the pointer and takes no lock.
void HeadWatcher::setDetector(std::shared_ptr<vexa::Detector> detector) {
    detector_ = std::move(detector);
}

void HeadWatcher::handIn(std::shared_ptr<AVFrame> frame) {
    {
        const std::lock_guard lock(mutex_);
        // Replaces a frame that still waits, so a slow detector skips pictures and doesn't fall
        // behind.
        newest_ = std::move(frame);
    }
    changed_.notify_one();
}

void HeadWatcher::requestStop() {
    {
        const std::lock_guard lock(mutex_);
        stopped_ = true;
    }
    changed_.notify_one();
}

void HeadWatcher::setPaused(bool paused) {
    {
        const std::lock_guard lock(mutex_);
        paused_ = paused;
    }
    changed_.notify_one();
}

QList<QRectF> HeadWatcher::headRects() const {
    const std::lock_guard lock(mutex_);
    return headRects_;
}

void HeadWatcher::setHeads(const std::vector<cv::Rect2d>& boxes, cv::Size frame) {
    QList<QRectF> rects;
    // In a frame 1920 wide, a box at x 480 and 192 wide becomes 0.25 and 0.1.
    for (const cv::Rect2d& box : boxes)
        rects += QRectF(box.x / frame.width, box.y / frame.height, box.width / frame.width,
                        box.height / frame.height);
    const std::lock_guard lock(mutex_);
    headRects_ = std::move(rects);
}

void HeadWatcher::publishHeads(const std::vector<cv::Rect2d>& boxes, cv::Size frame) {
    setHeads(boxes, frame);
    emit headRectsChanged();
}

void HeadWatcher::run() {
    while (const auto frame = waitForFrame()) {
        const auto picture = toBgr(frame);
        if (!picture) continue;
        // Borrows the picture's memory, row padding included, so the matrix is valid only during
        // look().
        look(cv::Mat(picture->height, picture->width, CV_8UC3, picture->data[0],
                     static_cast<std::size_t>(picture->linesize[0])));
    }
    // No heads remain after a stop; without boxes, the empty size divides nothing.
    publishHeads({}, {});
}

std::shared_ptr<AVFrame> HeadWatcher::waitForFrame() {
    std::unique_lock lock(mutex_);
    // A pause keeps the newest frame for later, but a stop ends the wait even then.
    changed_.wait(lock, [this] { return stopped_ || (newest_ && !paused_); });
    return stopped_ ? nullptr : std::exchange(newest_, nullptr);
}

std::shared_ptr<AVFrame> HeadWatcher::toBgr(const std::shared_ptr<AVFrame>& frame) {
    auto picture = FrameUtil::NewAVFrameWithBuffer(frame->width, frame->height, AV_PIX_FMT_BGR24);
    const auto scaler = picture ? scalers_.GetScaler(frame, picture) : nullptr;
    return scaler && scaler->ScaleFrameInto(frame, picture) >= 0 ? picture : nullptr;
}

std::vector<cv::Rect2d> HeadWatcher::detect(const cv::Mat& image) {
    std::vector<vexa::ObjectDetection> heads;
    // A detector that fails has found nothing.
    (void)detector_->Detect(image, heads, /*do_nms=*/true);
    std::vector<cv::Rect2d> boxes(heads.size());
    std::ranges::transform(heads, boxes.begin(), &vexa::ObjectDetection::box);
    return boxes;
}

}  // namespace Webcam

#include "moc_head_watcher.cpp"
