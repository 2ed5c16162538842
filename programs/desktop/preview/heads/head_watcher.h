#pragma once

#include <QList>
#include <QObject>
#include <QRectF>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

#include <opencv2/core/types.hpp>

#include "media/frame_util.h"

namespace vexa {
class Detector;
}

namespace Webcam {

/// Looks for heads in the preview's newest frame, again and again. No program does so yet.
///
/// run() occupies a thread of the owner's until requestStop(); the owner waits for its return before it
/// destroys the object. Everything else may be called from any thread.
class HeadWatcher : public QObject {
    Q_OBJECT

public:
    ~HeadWatcher() override;

    /// Before run().
    void setDetector(std::shared_ptr<vexa::Detector> detector);
    /// The next frame to look at, in any pixel format. It takes the place of one that hasn't been looked at
    /// yet.
    void handIn(std::shared_ptr<AVFrame> frame);
    void requestStop();
    /// In fractions of the frame's width and height. None after run() has returned.
    QList<QRectF> headRects() const;

public slots:
    void run();

signals:
    /// On the thread of run(), after each frame and at the end.
    void headRectsChanged();

protected:
    explicit HeadWatcher(QObject* parent);

    /// `image` is BGR, and its pixels are valid for the call only.
    virtual void look(const cv::Mat& image) = 0;

    /// While it is paused, the newest frame waits.
    void setPaused(bool paused);
    /// The boxes of the heads in the image.
    std::vector<cv::Rect2d> detect(const cv::Mat& image);
    /// Makes these boxes in a frame of that size the head rectangles, without the signal.
    void setHeads(const std::vector<cv::Rect2d>& boxes, cv::Size frame);
    void publishHeads(const std::vector<cv::Rect2d>& boxes, cv::Size frame);

private:
    std::shared_ptr<AVFrame> waitForFrame();
    /// Null when it can't be converted.
    std::shared_ptr<AVFrame> toBgr(const std::shared_ptr<AVFrame>& frame);

    std::shared_ptr<vexa::Detector> detector_;
    FrameUtil::ScalerCache scalers_{5};

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::shared_ptr<AVFrame> newest_;
    bool paused_ = false;
    bool stopped_ = false;
    QList<QRectF> headRects_;
};

}  // namespace Webcam
