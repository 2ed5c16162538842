#pragma once

#include <opencv2/imgproc.hpp>

#include "tracking/engines/engine_status.h"
#include "tracking/engines/pictures.h"
#include "tracking/reid/feature_rows.h"
#include "tracking/reid/roireid_context.h"

namespace tracklab {

/// Tells regions apart by how much of each of 512 colours they hold. It stands in for a re-identification
/// network, of which we have none: it knows a red coat from a blue one, but not one red coat from another.
class ColourLooks : public vexa::RoiReID {
public:
    int GetStatus() const override { return 0; }

    int Compare(const cv::Mat& firstImage, const Rois& firstRois, const cv::Mat& secondImage,
                const Rois& secondRois, cv::Mat& distances) override {
        cv::Mat first;
        cv::Mat second;
        if (const int status = Extract(firstImage, firstRois, first)) return status;
        if (const int status = Extract(secondImage, secondRois, second)) return status;
        vexa::util::CosineDistanceMatrix(first, second, distances);
        return 0;
    }

    int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) override {
        features = cv::Mat::zeros(static_cast<int>(rois.size()), vexa::kReIDFeatureLength, CV_32F);
        if (const int status = vexa::util::checkColourImage(image)) return status;
        for (int row = 0; row < features.rows; ++row) {
            if (!vexa::util::IsRoiInside(rois[row], image.size())) return vexa::status::kInvalidRoi;
            auto* counts = features.ptr<float>(row);
            for (const cv::Vec3b& pixel : cv::Mat3b(vexa::util::toBgr(image(rois[row]))))
                ++counts[pixel[0] / 32 * 64 + pixel[1] / 32 * 8 + pixel[2] / 32];
        }
        cv::sqrt(features, features);  // Or the background, of which there is most, would decide alone.
        return 0;
    }
};

}  // namespace tracklab
