#pragma once

#include <QPointF>
#include <optional>

#include "desktop/preview/heads/head_watcher.h"

namespace uvc {
class UVCCameraExtendZeruzezera;
}
namespace vexa {
class OrqHeadTracker;
}

namespace Webcam {

class CameraZeruzezera;

/// Shows all heads in the preview until the user selects one. From then on it follows that one and tells the
/// active camera, frame by frame, where it is. When it has lost it, it shows all heads again.
class Tracker final : public HeadWatcher {
    Q_OBJECT

public:
    /// To be called on the thread of the cameras, which must outlive this object.
    explicit Tracker(const CameraZeruzezera& cameras, QObject* parent = nullptr);
    ~Tracker() override;

    /// Before run(). It has its settings already.
    void setHeadTracker(std::shared_ptr<vexa::OrqHeadTracker> headTracker);
    /// In fractions of the frame's width and height. As soon as a head is there, it is the selected one.
    void select(QPointF point);

private:
    void look(const cv::Mat& image) override;
    int update(const cv::Mat& image);
    /// The head at the selected point, which then has done its work. Nothing while there is none.
    std::optional<cv::Rect2d> takeSelected(const std::vector<cv::Rect2d>& heads, cv::Size frame);
    cv::Rect2d shownBox() const;
    /// `result` is that of the head tracker. False without a camera.
    bool tellCamera(int result, cv::Size frame);

    std::shared_ptr<vexa::OrqHeadTracker> headTracker_;
    bool following_ = false;

    std::mutex mutex_;  ///< For what other threads set while run() is running.
    std::optional<QPointF> selected_;
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera_;
};

}  // namespace Webcam
