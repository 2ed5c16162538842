/*
 * Finds whiteboards in a frame in two ways: a neural network proposes boxes whose corners are then
 * refined, and tags on a board give its corners directly. The tags are read first, and their board
 * is dropped once a refined box covers the same place, so one board isn't listed twice. Both ways
 * work in pixels of the full frame, and sharesOf turns the corners into shares of it at the end.
 */
#include "desktop/whiteboard/whiteboard_detectors.h"

#include <QCoreApplication>

#include <opencv2/imgproc.hpp>

#include "vision/common/log.h"
#include "vision/detection/yolov8/yolov8_detector_context.h"

namespace Webcam {
namespace {

using Pixels = std::vector<cv::Point2f>;

/// Two boxes that overlap by more than this show the same board.
constexpr double kSameBoard = 0.5;
/// Tags are sought at half the size in a frame with a side of this length.
constexpr int kSideOf4K = 3840;

/// Makes a parallelogram of four corners of which just one is missing; false for any others.
bool completeFourthCorner(Pixels& corners) {
    const auto isMissing = [](cv::Point2f corner) { return corner.x < 0 && corner.y < 0; };
    // A missing corner has both coordinates below zero. With two missing, the shape can't be
    // worked out.
    if (std::ranges::count_if(corners, isMissing) != 1) return false;
    const auto k = std::ranges::find_if(corners, isMissing) - corners.begin();
    // The neighbours' sum less the opposite corner: with (0, 0), (4, 0) and (4, 2) known and the
    // last missing, it is (4, 2) + (0, 0) - (4, 0) = (0, 2).
    corners[k] = corners[(k + 3) % 4] + corners[(k + 1) % 4] - corners[(k + 2) % 4];
    return true;
}

void logCorners(const char* prefix, const Pixels& corners) {
    for (std::size_t k = 0; k < corners.size(); ++k)
        LOG_I() << prefix << "Point[" << k << "]:  " << corners[k].x << ":" << corners[k].y;
}

BoardCorners sharesOf(const Pixels& corners, cv::Size2f frame) {
    BoardCorners shares;
    for (const cv::Point2f& corner : corners)
        shares.emplace_back(corner.x / frame.width, corner.y / frame.height);
    return shares;
}

std::unique_ptr<vexa::Detector> InitModel() {
    const std::string version = "ba4086f5";
    vexa::camera::Yolov8DetectionConfig config(vexa::camera::Yolov8Task::Whiteboard, version);
    config.score_threshold = 0.5f;
    config.nms_threshold = 0.2f;
    config.mnn_config.num_threads = 1;  // The network is too small to gain from more.
    const std::string file =
        QCoreApplication::applicationDirPath().toStdString() + "/models/" + version + ".kor";
    auto network = std::make_unique<vexa::camera::Yolov8DetectorContext>(file, config, vexa::EngineType::MNN);
    // A failure is only logged, and the object is still returned, so boxesIn has a network to
    // call.
    if (const int failure = network->GetStatus())
        LOG_I() << "failed to create smart whiteboard, error code : " << failure;
    return network;
}

}  // namespace

double IOU(const cv::Rect2d& first, const cv::Rect2d& second) {
    const double common = (first & second).area();
    const double both = first.area() + second.area() - common;
    // Two boxes of 10 x 10, one shifted by 5 along x, share 50 of 150, which is 0.33. Two empty
    // boxes give 0 / 0; the NaN is logged and returned, and no comparison with a limit holds for
    // it.
    const double overlap = common / both;
    if (std::isnan(overlap)) VEXA_LOG_E("Got NaN in calc IOU");
    if (common < 0 || both < 0) VEXA_LOG_E("Got negative in calc IOU");
    return overlap;
}

WhiteboardDetectors::WhiteboardDetectors() : WhiteboardDetectors(InitModel()) {}

WhiteboardDetectors::WhiteboardDetectors(std::unique_ptr<vexa::Detector> network)
    : network_(std::move(network)) {}

WhiteboardDetectors::~WhiteboardDetectors() = default;

QList<BoardCorners> WhiteboardDetectors::DetectorWhiteBoard(const cv::Mat& frame) {
    Pixels tagged = taggedCorners(frame);
    // Corners 0 and 2 lie opposite each other, and the rectangle sorts their coordinates itself.
    // Without tags the box is empty and overlaps nothing.
    const cv::Rect2d tagBox = tagged.empty() ? cv::Rect2d() : cv::Rect2d(tagged[0], tagged[2]);
    QList<BoardCorners> boards;
    for (int i = 0; const cv::Rect& box : boxesIn(frame)) {
        LOG_I() << "i: " << i++;
        Pixels corners;
        if (!refiner_.Refine(frame, box, corners, /*expand=*/false)) {
            LOG_I() << "scan error";
            continue;
        }
        // This waits until the refinement has succeeded, so a box that fails there doesn't cost
        // the board its tags.
        if (IOU(box, tagBox) > kSameBoard) tagged.clear();
        logCorners("", corners);
        boards += sharesOf(corners, frame.size());
    }
    // Tags still left here belong to a board that no refined box has covered.
    if (!tagged.empty()) {
        LOG_I() << "use tag detector";
        boards += sharesOf(tagged, frame.size());
    }
    return boards;
}

/// Clockwise; empty without at least three tags.
Pixels WhiteboardDetectors::taggedCorners(const cv::Mat& frame) {
    cv::Mat grey;
    cv::cvtColor(frame, grey, cv::COLOR_BGR2GRAY);
    const int reduction = frame.cols == kSideOf4K || frame.rows == kSideOf4K ? 2 : 1;
    // A frame of 3840 x 2160 is searched at 1920 x 1080, and the corners are multiplied by 2 again
    // below.
    if (reduction != 1) cv::resize(grey, grey, grey.size() / reduction);
    Pixels corners;
    float aspectRatio = 0;
    // A failed detection may still have left three corners, from which the fourth is worked out.
    if (!tags_.Detect(grey, corners, aspectRatio) && !completeFourthCorner(corners)) return {};
    for (cv::Point2f& corner : corners)
        corner *= reduction;
    // Swapping these two turns the direction round and keeps corners 0 and 2 in place.
    std::swap(corners[1], corners[3]);
    logCorners("tag ", corners);
    LOG_I() << "success to tag detector";
    return corners;
}

std::vector<cv::Rect> WhiteboardDetectors::boxesIn(const cv::Mat& frame) {
    std::vector<vexa::ObjectDetection> detections;
    // After a failure the scan goes on with what detections holds, and the tags may still yield a
    // board.
    if (const int failure = network_->Detect(frame, detections, /*do_nms=*/true))
        LOG_I() << "run detect failed, error code: %d" << failure;
    LOG_I() << "detections size: " << detections.size();
    std::vector<cv::Rect> boxes;
    for (const vexa::ObjectDetection& detection : detections)
        boxes.emplace_back(detection.box & cv::Rect2d(0, 0, frame.cols, frame.rows));
    return boxes;
}

}  // namespace Webcam
