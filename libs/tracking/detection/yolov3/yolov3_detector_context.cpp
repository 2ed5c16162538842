/*
 * Finds objects in a frame with a Yolov3 model on MNN. The context checks the model if asked to,
 * creates the detector and keeps its status, which decides whether frames are passed on. For a
 * frame, the detector pads and normalises the picture, runs the session, lets one layer per output
 * add its candidates to a common list, selects from that list and maps the boxes back to the
 * frame.
 */
#include "tracking/detection/yolov3/yolov3_detector_context.h"

#include <numeric>

#include <opencv2/dnn/dnn.hpp>

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/detection/detect_util.h"
#include "vision/frames/model_factory.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/models/model_interact.h"
#include "vision/tensors/util_functions.h"

namespace vexa {
namespace {

class MNNYolov3Detector final : public Detector {
public:
    MNNYolov3Detector(const std::string& modelPath, const Yolov3DetectionConfig& config)
        : config_(config), pipeline_(modelPath, config.model_description, config.mnn_config) {
        parameters_ = config.model_description->GetDescription();
        // The index ties a layer to the output of the same place and also sets its cell size, so
        // the anchors must follow the order of the outputs.
        for (int layer = 0; layer < std::ssize(config.anchors); ++layer)
            layers_.emplace_back(config.labels.size(), layer, config.score_threshold, config.anchors[layer]);
    }

    int GetStatus() const override {
        // decode looks up an output name for each layer by index, so the counts must match. A
        // configuration without anchors fails here as well.
        const bool hasLayers = !layers_.empty() && layers_.size() == parameters_.output_names.size();
        return hasLayers ? pipeline_.GetStatus() : status::kInvalidShape;
    }

    int Detect(const cv::Mat& frame, std::vector<ObjectDetection>& results, bool do_nms) override {
        if (frame.empty()) return status::kEmptyImage;
        if (frame.type() != CV_8UC3 && frame.type() != CV_8UC4) return status::kInvalidFormat;
        const PaddedImage padded = resize_with_pad(frame, GetInputSize());
        // The session's outputs belong to the latest run, so decode has to follow it directly.
        if (const int result = run(padded.image)) return result;
        Yolov3Layer::Candidates found;
        if (const int result = decode(found)) return result;
        for (const int i : select(found, do_nms)) {
            // Scale and padding come from the same resize as the input; they undo it for the
            // candidate's box.
            const cv::Rect2d box = restore_box(found.boxes[i], frame.size(), padded.scale, padded.pad);
            // Nothing is left of a box that lies wholly in the padding.
            if (box.empty()) continue;
            const int classId = found.classes[i];
            // Found objects are appended, and what `results` held before stays. The label lookup
            // is in range because the layers were built with as many classes as there are labels.
            results.push_back({.class_id = classId,
                               .label = config_.labels[classId],
                               .score = found.scores[i],
                               .box = box});
        }
        return status::kOk;
    }

private:
    int run(const cv::Mat& image) {
        constexpr std::array<float, 3> kZeros{0, 0, 0};
        constexpr std::array<float, 3> kOnes{1, 1, 1};
        // Bytes are brought to the range from 0 to 1, for example 51 to 0.2, and the first and
        // third channel change places.
        const util::InputForm rgbFromZeroToOne{
            .scale = 1.0f / 255, .mean = kZeros, .normal = kOnes, .swap = true};
        if (const int result = util::PrepareInputTensor(image, image.size(), input_, rgbFromZeroToOne))
            return result;
        if (const int result =
                pipeline_.SetInputTensorData(input_, parameters_.input_names.front(), DimensionType::NCHW))
            return result;
        return pipeline_.RunSession();
    }

    int decode(Yolov3Layer::Candidates& found) const {
        for (std::size_t layer = 0; layer < layers_.size(); ++layer) {
            const std::string& name = parameters_.output_names[layer];
            const Tensor* output = pipeline_.GetOutputTensor(name);
            if (!output) {
                VEXA_LOG_E("the model has no output %s", name.c_str());
                return status::kNoOutput;
            }
            const DenseFeatureMap<float> map(output->data<float>(), output->shape);
            if (!layers_[layer].Decode(GetInputSize(), map, found)) return status::kInvalidShape;
        }
        return status::kOk;
    }

    // Returns indices into the candidates. Suppression ignores classes, so overlapping boxes of
    // different classes compete. It also tests the final score, while the layers tested the
    // objectness alone: with 0.2 * 0.4 = 0.08 and a threshold of 0.1, a candidate is dropped here
    // but kept without suppression.
    std::vector<int> select(const Yolov3Layer::Candidates& found, bool do_nms) const {
        std::vector<int> kept(found.scores.size());
        if (do_nms)
            cv::dnn::NMSBoxes(found.boxes, found.scores, config_.score_threshold, config_.nms_threshold,
                              kept);
        else
            std::iota(kept.begin(), kept.end(), 0);
        return kept;
    }

    Yolov3DetectionConfig config_;
    util::MNNPipeline pipeline_;
    std::vector<Yolov3Layer> layers_;
    cv::Mat input_;
};

using Yolov3DetectorFactory = ModelFactory<Detector, Yolov3DetectionConfig>;
using MNNYolov3DetectorFactory = Yolov3DetectorFactory::Of<MNNYolov3Detector>;

}  // namespace

Yolov3DetectorContext::Yolov3DetectorContext(const std::string& modelPath,
                                             const Yolov3DetectionConfig& config, EngineType engine) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    parameters_ = config.model_description->GetDescription();
    if (config.model_id != 0 && Check(modelPath, config.model_id, engine) != status::kOk) {
        VEXA_LOG_E("model check failed");
        status_ = status::kInvalidModelFile;
        // The detector stays null here, as it does for an engine other than MNN.
        return;
    }
    if (engine == EngineType::MNN) detector_ = MNNYolov3DetectorFactory().Create(modelPath, config);
    status_ = detector_ ? detector_->GetStatus() : status::kNoImplementation;
}

int Yolov3DetectorContext::Detect(const cv::Mat& frame, std::vector<ObjectDetection>& results, bool do_nms) {
    // The status is tested first because `detector_` may be null whenever it isn't kOk.
    return status_ == status::kOk ? detector_->Detect(frame, results, do_nms) : status_;
}

}  // namespace vexa
