#pragma once

#include <memory>
#include <vector>

#include <opencv2/core/types.hpp>

#include "desktop/whiteboard/rectangles_file.h"
#include "effects/whiteboard/board_alignment.h"
#include "effects/whiteboard/wboard_detector.h"

namespace vexa {
class Detector;
}

namespace Webcam {

/// Intersection over union; not a number for two empty rectangles.
[[nodiscard]] double IOU(const cv::Rect2d& first, const cv::Rect2d& second);

/// Finds the whiteboards in a picture: by a network and their edges, and by tags in their corners. It holds
/// the network's memory while it lives. One thread at a time.
class WhiteboardDetectors {
public:
    /// Loads the network. If that fails it is logged, and only tags are found.
    WhiteboardDetectors();
    explicit WhiteboardDetectors(std::unique_ptr<vexa::Detector> network);
    ~WhiteboardDetectors();

    /// Of a BGR frame. The board with the tags comes last, unless the network has found it too.
    [[nodiscard]] QList<BoardCorners> DetectorWhiteBoard(const cv::Mat& frame);

private:
    std::vector<cv::Point2f> taggedCorners(const cv::Mat& frame);
    std::vector<cv::Rect> boxesIn(const cv::Mat& frame);

    std::unique_ptr<vexa::Detector> network_;
    vexa::aimeeting::BoardAlignment refiner_;
    vexa::WBoardDetector tags_;
};

}  // namespace Webcam
