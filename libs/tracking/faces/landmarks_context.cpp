#include "tracking/faces/landmarks_context.h"

#include "tracking/engines/engine_status.h"
#include "tracking/engines/picture_network.h"
#include "tracking/engines/pictures.h"
#include "tracking/faces/landmark_geometry.h"

namespace vexa::face_attr {
namespace {

class MNNPFLDLandmark final : public PFLDLandmarks {
public:
    MNNPFLDLandmark(const std::string& modelPath, const LandmarksConfig& config)
        : config_(config), network_(modelPath, model(), config.mnn_config) {}

    int GetStatus() const override { return network_.status(); }

    int DetectCrop(const cv::Mat& face, Landmarks& points, bool toPixels) override {
        if (const int result = toLandmarkPlanes(face, model(), input_)) return result;
        if (const int result = run()) return result;
        const cv::Size2f unit = toPixels ? face.size() : cv::Size(1, 1);
        for (int i = 0; i < model().point_count; ++i) {
            points.emplace_back(output_->At(0, 0, 0, 2 * i) * unit.width,
                                output_->At(0, 0, 0, 2 * i + 1) * unit.height);
        }
        return status::kOk;
    }

    int DetectInBox(const cv::Mat& image, const cv::Rect2d& box, Landmarks& points) override {
        if (image.empty()) return status::kEmptyImage;
        const cv::Rect rounded = box;
        if (!util::IsRoiInside(rounded, image.size()))
            return refuse(status::kInvalidRoi, "the face's box is empty or not inside the image");
        LandmarkSquare square;
        if (const int result = PrepareLandmarkInput(image(rounded), input_, config_, box, square))
            return result;
        if (const int result = run()) return result;
        DecodeLandmarkPoints(*output_, box, points, model().point_count, square);
        return status::kOk;
    }

private:
    const LandmarksModelInfo& model() const { return config_.description->GetDescription(); }

    int run() {
        if (const int result = network_.run(input_)) return result;
        output_ = network_.output(0);
        if (!output_) return status::kNoOutput;
        if (output_->GetSize() != 2 * model().point_count)
            return refuse(status::kSizeMismatch, "the network tells another number of landmarks");
        return status::kOk;
    }

    LandmarksConfig config_;
    PictureNetwork network_;
    cv::Mat input_;
    std::unique_ptr<FeatureMap<float>> output_;
};

}  // namespace

LandmarksContext::LandmarksContext(const std::string& modelPath, const LandmarksConfig& config,
                                   EngineType engineType) {
    open<MNNPFLDLandmark>(
        modelPath, config,
        {.logTag = __FILE_NAME__, .type = engineType, .statusForOtherTypes = status::kUnsupportedEngine});
}

}  // namespace vexa::face_attr
