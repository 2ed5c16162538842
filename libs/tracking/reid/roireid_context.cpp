/*
 * Runs a re-identification network on regions of images and compares the features. `Extract`
 * checks its input, then resizes each region, runs the network and copies the output into that
 * region's row; `Compare` does this for two images and builds the matrix of cosine distances. The
 * context at the end opens this engine for its callers.
 */
#include "tracking/reid/roireid_context.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/engines/engine_status.h"
#include "tracking/engines/picture_network.h"
#include "tracking/engines/pictures.h"
#include "tracking/reid/feature_rows.h"

namespace vexa {
namespace {

/// The description's mean and norm, for bytes.
constexpr PictureNetwork::Normalisation kNormalisation{.mean = {123.675f, 116.28f, 103.53f},
                                                       .normal = {0.017124753f, 0.017507002f, 0.017429195f}};

class MNNRoiReID final : public RoiReID {
public:
    // The normalisation is for bytes, so it has the description's scale of 1/255 worked in: 0.485
    // * 255 = 123.675 and 4.366812 / 255 = 0.017124753. The two must change together.
    MNNRoiReID(const std::string& modelPath, const RoiReIDConfig& config)
        : network_(modelPath, config.description->GetDescription(), config.mnn_config, kNormalisation) {}

    int GetStatus() const override { return network_.status(); }

    int Compare(const cv::Mat& firstImage, const Rois& firstRois, const cv::Mat& secondImage,
                const Rois& secondRois, cv::Mat& distances) override {
        if (firstImage.empty() || secondImage.empty()) return status::kEmptyImage;
        // `Extract` would find this too, but only after the network had run on all regions of the
        // first image.
        if (const int result = util::checkColourImage(secondImage)) return result;
        cv::Mat first, second;
        if (const int result = Extract(firstImage, firstRois, first)) return result;
        if (const int result = Extract(secondImage, secondRois, second)) return result;
        // Reached only when both extractions succeed; after a failure `distances` is as it was.
        // The features aren't of unit length, so the variant that divides by the lengths is
        // needed.
        util::CosineDistanceMatrix(first, second, distances);
        return status::kOk;
    }

    int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) override {
        if (const int result = util::checkColourImage(image)) return result;
        // Zeroed before the regions are checked, so that a failure from here on leaves a matrix of
        // the full shape. An image that is refused above leaves `features` alone.
        features = cv::Mat(static_cast<int>(rois.size()), kReIDFeatureLength, CV_32F, cv::Scalar(0));
        const auto isInside = [&](const cv::Rect& roi) { return util::IsRoiInside(roi, image.size()); };
        // All regions are checked before the first run, so one bad region costs no inference. No
        // regions at all is a success with no rows.
        if (!std::ranges::all_of(rois, isInside))
            return refuse(status::kInvalidRoi, "a region is empty or not inside the image");
        for (int row = 0; row < features.rows; ++row) {
            if (const int result = extractRow(image(rois[row]), row, features)) return result;
        }
        return status::kOk;
    }

private:
    int extractRow(const cv::Mat& crop, int row, cv::Mat& features) {
        cv::Mat resized;
        // Stretches the region to the input size without keeping its proportions.
        cv::resize(crop, resized, network_.inputSize());
        if (const int result = network_.run(util::toRgb(resized))) return result;
        const auto output = network_.output(0);
        if (!output) return status::kNoOutput;
        if (const int result = util::CopyFeatureRow(*output, row, features))
            return refuse(result, "the network's feature has the wrong length");
        return status::kOk;
    }

    PictureNetwork network_;
};

}  // namespace

RoiReIDContext::RoiReIDContext(const std::string& modelPath, const RoiReIDConfig& config,
                               EngineType engineType) {
    open<MNNRoiReID>(modelPath, config,
                     {.logTag = __FILE_NAME__, .type = engineType, .modelId = config.model_id});
}

}  // namespace vexa
