#include "tracking/reid/unit_features.h"

#include "tracking/geometry/boxes.h"
#include "tracking/reid/feature_rows.h"
#include "vision/common/log.h"

namespace vexa {

cv::Mat ExtractUnitFeatures(const cv::Mat& image, std::span<const cv::Rect2d> boxes, RoiReID& reid) {
    cv::Mat features = cv::Mat::zeros(static_cast<int>(boxes.size()), kReIDFeatureLength, CV_32F);
    RoiReID::Rois rois;
    std::vector<int> rows;
    for (int row = 0; row < features.rows; ++row) {
        const cv::Rect visible = pixelsOf(boxes[row], image.size());
        if (visible.empty()) continue;
        rois.push_back(visible);
        rows.push_back(row);
    }
    if (rois.empty()) return features;

    cv::Mat extracted;
    const int status = reid.Extract(image, rois, extracted);
    if (status != status::kOk || extracted.rows != std::ssize(rois) || extracted.cols != features.cols) {
        VEXA_LOG_W("no features of %zu boxes, status %d", rois.size(), status);
        return features;
    }
    for (int i = 0; i < extracted.rows; ++i) {
        cv::Mat feature = features.row(rows[i]);
        extracted.row(i).copyTo(feature);
        util::ScaleToUnitLength(feature);
    }
    return features;
}

}  // namespace vexa
