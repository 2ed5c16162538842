#pragma once

#include <memory>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/engines/engine_context.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

/// The numbers stand in the trackers' settings.
enum class FeatureKind {
    General = 0,     ///< One vector of a picture of 224 x 224.
    SixOutputs = 1,  ///< Six vectors of a picture of 320 x 320.
    Face = 2,        ///< 256 values of an aligned face of 112 x 112.
    General512 = 3,  ///< 512 values of a picture of 224 x 224.
};

struct FeatureExtractorModelInfo : util::ModelDescriptionRecord {
    bool swap = false;        ///< The model takes blue first.
    float scale = 1.f / 255;  ///< Of the bytes, before `mean` and `norm`.
};

class FeatureExtractorModelDescription final : public util::ModelDescription {
public:
    /// An unknown kind has no tensors, which every engine refuses.
    explicit FeatureExtractorModelDescription(FeatureKind kind);
    const FeatureExtractorModelInfo& GetDescription() const override { return info_; }

private:
    FeatureExtractorModelInfo info_;
};

struct FeatureExtractorConfig {
    explicit FeatureExtractorConfig(FeatureKind wantedKind)
        : kind(wantedKind), description(std::make_shared<FeatureExtractorModelDescription>(kind)) {}

    util::MNNConfig mnn_config;
    FeatureKind kind;
    std::shared_ptr<const FeatureExtractorModelDescription> description;
};

/// Turns a whole picture into vectors. One thread at a time.
class FeatureExtractor {
public:
    using Features = std::vector<std::vector<float>>;

    virtual ~FeatureExtractor() = default;

    /// 0 when it is ready. It never changes.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// Appends one vector for each output of the model. The image is BGR or BGRA in bytes, and is stretched
    /// to the model's size: an empty one gives 2, any other 3.
    [[nodiscard]] virtual int Extract(const cv::Mat& image, Features& features) = 0;
};

class FeatureExtractorContext final : public EngineContext<FeatureExtractor> {
public:
    FeatureExtractorContext(const std::string& modelPath, const FeatureExtractorConfig& config,
                            EngineType engineType);

    int Extract(const cv::Mat& image, Features& features) override {
        return forward(&FeatureExtractor::Extract, image, features);
    }
};

}  // namespace vexa
