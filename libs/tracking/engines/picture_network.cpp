/*
 * Runs a network that takes one picture through an MNN pipeline and hands its outputs out by
 * index. The constructor checks the description, opens the pipeline and, for byte pictures, sets
 * up the normalisation; the first failure ends up in the status. `output` reads what the pipeline
 * holds, so a successful `run` must come first.
 */
#include "tracking/engines/picture_network.h"

#include "tracking/engines/engine_status.h"
#include "vision/common/log.h"
#include "vision/detection/detector.h"
#include "vision/inference/mnn_pipeline.h"

namespace vexa {

PictureNetwork::PictureNetwork(const std::string& modelPath, const util::ModelDescriptionRecord& model,
                               const util::MNNConfig& settings,
                               const std::optional<Normalisation>& normalisation)
    : model_(model), takesBytes_(normalisation.has_value()) {
    // `run` and `prepareForBytes` take the first input name without a check, which needs a list
    // that isn't empty. On this path `pipeline_` stays null, so the status must be read before
    // anything else is called.
    if (inputSize().empty() || model.input_names.empty() || model.output_names.empty()) {
        status_ = refuse(status::kInvalidShape, "the configuration describes no model");
        return;
    }
    pipeline_ = std::make_unique<util::MNNPipeline>(
        modelPath, std::make_shared<util::PlainModelDescription>(model), settings);
    status_ = pipeline_->GetStatus();
    // The input tensor can be inspected only once the pipeline has opened.
    if (status_ == status::kOk && normalisation) status_ = prepareForBytes(*normalisation);
}

// Defaulted here because deleting the pipeline needs its full type, which the header doesn't have.
PictureNetwork::~PictureNetwork() = default;

cv::Size PictureNetwork::inputSize() const {
    return inputSizeOf(model_);
}

int PictureNetwork::prepareForBytes(const Normalisation& normalisation) {
    // The pipeline would cut or extend a picture of another size without a word.
    const Shape& shape = pipeline_->GetInputTensor(model_.input_names.front())->shape;
    // The shape is read as batch, channels, height, width. For a described size of 112 x 112, {1,
    // 3, 112, 112} passes and {1, 3, 128, 112} is refused.
    if (shape.size() != 4 || shape[2] != inputSize().height || shape[3] != inputSize().width)
        return refuse(status::kWrongInputSize, "the network's input has another size than described");
    return pipeline_->CreateImageProcess(normalisation.mean, normalisation.normal, "RGB", "RGB", "BILINEAR");
}

int PictureNetwork::run(const cv::Mat& input) {
    const std::string& name = model_.input_names.front();
    const int filled = takesBytes_ ? pipeline_->RunImageProcess(input, name)
                                   : pipeline_->SetInputTensorData(input, name, DimensionType::NCHW);
    if (filled != status::kOk) return refuse(filled, "the picture doesn't fit the network's input");
    if (const int result = pipeline_->RunSession()) return refuse(result, "the network's run failed");
    return status::kOk;
}

std::unique_ptr<FeatureMap<float>> PictureNetwork::output(std::size_t index) const {
    // The index isn't checked, so it must be below `outputCount()`.
    const std::string& name = model_.output_names[index];
    if (const Tensor* tensor = pipeline_->GetOutputTensor(name))
        return std::make_unique<MNNFeatureMap>(*tensor, true);
    VEXA_LOG_E("the network has no output %s", name.c_str());
    return nullptr;
}

int refuse(int code, const char* reason) {
    VEXA_LOG_E("%s, err_code: %d", reason, code);
    return code;
}

}  // namespace vexa
