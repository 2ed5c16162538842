/*
 * Runs a pose network on one person. The box and image become a crop of the network's input size,
 * the network turns that into one heat map per joint, and the peaks are carried back into image
 * coordinates through the window that the crop was cut from. Keypoints are appended only in the
 * last step, so each earlier return leaves the caller's vector as it was.
 */
#include "tracking/pose/pose_estimator_context.h"

#include <cmath>

#include "tracking/engines/engine_status.h"
#include "tracking/engines/picture_network.h"
#include "tracking/engines/pictures.h"
#include "tracking/pose/pose_geometry.h"

namespace vexa {
namespace {

/// The model takes blue, green and red, in this order.
constexpr PictureNetwork::Normalisation kNormalisation{.mean = {123.68f, 116.78f, 103.94f},
                                                       .normal = {0.01712f, 0.0175f, 0.01742f}};

bool hasExtent(const cv::Rect2d& box) {
    // A NaN or an infinity in one member spoils the sum, so a single test covers all four. One
    // positive side is enough, because the crop derives the other from the input's proportions: 0
    // by 50 passes.
    return std::isfinite(box.x + box.y + box.width + box.height) && std::max(box.width, box.height) > 0;
}

class MNNPoseEstimator final : public PoseEstimator {
public:
    MNNPoseEstimator(const std::string& modelPath, const PoseEstimatorConfig& config)
        : network_(modelPath, config.description->GetDescription(), config.mnn_config, kNormalisation) {}

    int GetStatus() const override { return network_.status(); }

    int Estimate(const cv::Mat& image, const cv::Rect2d& box, std::vector<cv::Point3f>& keypoints) override {
        if (const int result = util::checkColourImage(image)) return result;
        if (!hasExtent(box)) return refuse(status::kInvalidRoi, "the person's box has no extent");
        const PersonCrop crop = CropPersonForPose(image, box, network_.inputSize());
        // Converting after the crop touches only the input-sized picture, not the whole image.
        if (const int result = network_.run(util::toBgr(crop.picture))) return result;
        const auto output = network_.output(0);
        if (!output) return status::kNoOutput;
        if (output->GetSize() == 0 || output->GetWidth() < 2 || output->GetHeight() < 2)
            return refuse(status::kSizeMismatch, "the network's output is no stack of heat maps");
        // The window must be the one returned with this crop; with another, the joints would land
        // elsewhere in the image.
        DecodePoseKeypoints(FeatureMapToHeatmaps(*output), image.size(), crop.window, keypoints);
        return status::kOk;
    }

private:
    PictureNetwork network_;
};

}  // namespace

PoseEstimatorModelDescription::PoseEstimatorModelDescription()
    : PlainModelDescription({.name = "mnet",
                             .input_shapes = {{1, 3, 256, 192}},
                             .input_names = {"image"},
                             .output_names = {"feature"}}) {}

PoseEstimatorContext::PoseEstimatorContext(const std::string& modelPath, const PoseEstimatorConfig& config,
                                           EngineType engineType) {
    open<MNNPoseEstimator>(modelPath, config,
                           {.logTag = __FILE_NAME__, .type = engineType, .modelId = config.model_id});
}

}  // namespace vexa
