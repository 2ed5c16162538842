#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include <opencv2/core/mat.hpp>

#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"
#include "vision/tensors/feature_map.h"

namespace vexa {
namespace util {
class MNNPipeline;
}

/// A network on MNN whose input is one picture. It logs why it fails. One thread at a time.
class PictureNetwork {
public:
    /// Channel i of the input is (byte - mean[i]) * normal[i].
    struct Normalisation {
        std::array<float, 3> mean;
        std::array<float, 3> normal;
    };

    /// It keeps its own copy of `model`. With a normalisation it runs on bytes, without one on floats.
    PictureNetwork(const std::string& modelPath, const util::ModelDescriptionRecord& model,
                   const util::MNNConfig& settings, const std::optional<Normalisation>& normalisation = {});
    ~PictureNetwork();

    /// Nothing else may be called unless this is 0.
    [[nodiscard]] int status() const { return status_; }
    [[nodiscard]] cv::Size inputSize() const;
    [[nodiscard]] std::size_t outputCount() const { return model_.output_names.size(); }

    /// `input` is a picture of `inputSize` with three channels of bytes, or its planes as floats.
    [[nodiscard]] int run(const cv::Mat& input);
    /// A copy of what the last run gave for the described output. Null if the network has no such output.
    [[nodiscard]] std::unique_ptr<FeatureMap<float>> output(std::size_t index) const;

private:
    int prepareForBytes(const Normalisation& normalisation);

    util::ModelDescriptionRecord model_;
    bool takesBytes_;
    std::unique_ptr<util::MNNPipeline> pipeline_;
    int status_ = 0;
};

/// Logs a call that its engine can't serve, and returns `code`.
[[nodiscard]] int refuse(int code, const char* reason);

}  // namespace vexa
