/*
 * Turns places in the frame into regions to search, and runs a detector on such a region. Boxes
 * and joints found there are shifted by the region's corner, so callers work with places in the
 * whole image whichever region they chose.
 */
#include "tracking/crowds/framing/regions.h"

#include <cmath>

#include "tracking/geometry/boxes.h"
#include "vision/common/status.h"

namespace vexa {
namespace {

/// Where a region of this length begins along one side of the frame.
int beginOf(double centre, double length, int frame) {
    const int begin = static_cast<int>(centre - length / 2);
    const int end = static_cast<int>(centre + length / 2);
    if (begin < 0) return 0;
    // In a frame 1000 wide, a length of 200 around 950 would reach from 850 to 1050, so it begins
    // at 799 instead. What is longer than the frame is cut by the caller.
    return end > frame - 1 ? begin + frame - end - 1 : begin;
}

}  // namespace

cv::Rect squareAround(cv::Point2d centre, double side, cv::Size frame) {
    const cv::Point2d half(side / 2, side / 2);
    const cv::Point topLeft = centre - half;  // Rounded, with halves to even.
    const cv::Point bottomRight = centre + half;
    return clippedTo(cv::Rect(topLeft, bottomRight), frame);
}

cv::Rect ComputeContextRegion(const cv::Rect2d& box, cv::Size frame, double expansion) {
    // The expansion acts on the area, so the side grows with its root. A box of 100 by 50 has a
    // context of 75; with 1.2 the area is 175 * 1.2 * 125 = 26250 and the side about 162.
    const double context = (box.width + box.height) / 2;
    const double area = (box.width + context) * expansion * (box.height + context);
    return squareAround(centreOf(box), std::sqrt(area), frame);
}

cv::Rect MakeSearchRegion(cv::Point2d centre, double side, cv::Size frame) {
    const int length = static_cast<int>(side);
    return clippedTo(
        cv::Rect(beginOf(centre.x, side, frame.width), beginOf(centre.y, side, frame.height), length, length),
        frame);
}

cv::Rect2d centredQuarter(cv::Size frame) {
    return boxAround(cv::Point(frame.width / 2, frame.height / 2), cv::Size2d(frame) * 0.25);
}

bool detectIn(Detector& detector, const cv::Mat& image, const cv::Rect& region, const std::string& label,
              float minScore, std::vector<ObjectDetection>& found) {
    found.clear();
    if (detector.Detect(region.empty() ? image : image(region), found, /*do_nms=*/true) != status::kOk) {
        // Cleared again, as the detector may have added something before it failed.
        found.clear();
        return false;
    }
    std::erase_if(found,
                  [&](const ObjectDetection& one) { return one.label != label || one.score < minScore; });
    for (ObjectDetection& one : found) {
        one.box += cv::Point2d(region.tl());
        for (cv::Point2f& point : one.keypoints)
            point += cv::Point2f(region.tl());
    }
    return true;
}

}  // namespace vexa
