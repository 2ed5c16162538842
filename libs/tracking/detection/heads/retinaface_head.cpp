#include "tracking/detection/heads/retinaface_head.h"

namespace vexa::mmdet {

RetinaFaceHead::RetinaFaceHead(const MMDetectionConfig& config)
    : threshold_(config.post_process.score_threshold),
      landmarks_(config.head_param.num_keypoints),
      landmarkStd_(config.head_param.keypoint_std),
      anchors_(config),
      candidates_(config.post_process, config.labels, anchors_.levels().input().width) {}

bool RetinaFaceHead::GetDetections(const HeadOutputs& outputs, Detections& results, DecodeOptions options) {
    const int perCell = anchors_.anchorsPerCell();
    if (!anchors_.levels().fit({{"class", outputs.cls, perCell * 2, 1},
                                {"box", outputs.reg, perCell * 4},
                                {"landmark", outputs.extra, perCell * 2 * landmarks_}}))
        return false;

    candidates_.restart(options.do_nms);
    anchors_.levels().forEachPlace(outputs.cls, perCell, [&](const Place& place) {
        const float score = Cell(outputs.cls, place).from(2 * place.anchor).softmax(0, 2);
        if (score >= threshold_) candidates_.add(place, 0, score, anchors_.boxAt(place, outputs.reg));
    });
    candidates_.select();
    candidates_.deliver(results, [&](ObjectDetection& face, const Place& place) {
        face.keypoints = landmarksAt(place, outputs.extra);
    });
    return true;
}

std::vector<cv::Point2f> RetinaFaceHead::landmarksAt(const Place& place, const FeatureMaps& maps) const {
    const auto [x1, y1, x2, y2] = anchors_.anchorAt(place);
    const Cell offsets = Cell(maps, place).from(2 * landmarks_ * place.anchor);
    std::vector<cv::Point2f> points;
    for (int i = 0; i < landmarks_; ++i) {
        points.emplace_back(landmarkStd_ * offsets[2 * i] * (x2 - x1) + (x1 + x2) * 0.5f,
                            landmarkStd_ * offsets[2 * i + 1] * (y2 - y1) + (y1 + y2) * 0.5f);
    }
    return points;
}

}  // namespace vexa::mmdet
