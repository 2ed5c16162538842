#include "tracking/features/feature_extractor_context.h"

#include "tracking/engines/picture_network.h"
#include "tracking/engines/pictures.h"
#include "vision/tensors/util_functions.h"

namespace vexa {
namespace {

util::ModelDescriptionRecord tensorsOf(FeatureKind kind) {
    switch (kind) {
        case FeatureKind::General:
            return {
                .input_shapes = {{1, 3, 224, 224}}, .input_names = {"image"}, .output_names = {"feature"}};
        case FeatureKind::SixOutputs:
            return {.input_shapes = {{1, 3, 320, 320}},
                    .input_names = {"input.1"},
                    .output_names = {"876", "879", "910", "913", "944", "947"}};
        case FeatureKind::Face:
            return {.input_shapes = {{1, 3, 112, 112}},
                    .output_shapes = {{1, 256}},
                    .input_names = {"img"},
                    .output_names = {"feat"}};
        case FeatureKind::General512:
            return {.input_shapes = {{1, 3, 224, 224}},
                    .output_shapes = {{1, 512}},
                    .input_names = {"img"},
                    .output_names = {"output"}};
    }
    return {};
}

class MNNFeatureExtractor final : public FeatureExtractor {
public:
    MNNFeatureExtractor(const std::string& modelPath, const FeatureExtractorConfig& config)
        : description_(config.description),
          network_(modelPath, description_->GetDescription(), config.mnn_config) {}

    int GetStatus() const override { return network_.status(); }

    int Extract(const cv::Mat& image, Features& features) override {
        if (const int result = util::checkColourImage(image)) return result;
        const FeatureExtractorModelInfo& model = description_->GetDescription();
        // The image has blue first, so a model that doesn't swap needs it swapped.
        const util::InputForm form{
            .scale = model.scale, .mean = model.mean, .normal = model.norm, .swap = !model.swap};
        if (const int result = util::PrepareInputTensor(image, network_.inputSize(), input_, form))
            return result;
        if (const int result = network_.run(input_)) return result;
        for (std::size_t i = 0; i < network_.outputCount(); ++i) {
            const auto output = network_.output(i);
            if (!output) return status::kNoOutput;
            features.emplace_back(output->GetData(), output->GetData() + output->GetSize());
        }
        return status::kOk;
    }

private:
    std::shared_ptr<const FeatureExtractorModelDescription> description_;
    PictureNetwork network_;
    cv::Mat input_;
};

}  // namespace

FeatureExtractorModelDescription::FeatureExtractorModelDescription(FeatureKind kind)
    : info_{tensorsOf(kind)} {
    if (kind == FeatureKind::Face) {
        info_.mean = {0.5f, 0.5f, 0.5f};
        info_.norm = {2, 2, 2};
    } else {
        info_.mean = {0.485f, 0.456f, 0.406f};
        info_.norm = {4.366812f, 4.4642854f, 4.4444447f};
    }
}

FeatureExtractorContext::FeatureExtractorContext(const std::string& modelPath,
                                                 const FeatureExtractorConfig& config,
                                                 EngineType engineType) {
    open<MNNFeatureExtractor>(modelPath, config, {.logTag = __FILE_NAME__, .type = engineType});
}

}  // namespace vexa
