#pragma once

#include <memory>
#include <string>

#include "vision/common/image_format.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

/// A family's table of model versions.
class CustomConfig {
public:
    CustomConfig(int aspectRatio, std::string requestedVersion);
    virtual ~CustomConfig() = default;

    /// The version to take when none is requested; empty, with an error line, when there is none.
    [[nodiscard]] virtual std::string GetReleaseVersion(int aspectRatio) const = 0;
    /// Fills the record for `model_version`. An unknown version leaves it as it is, with an error line.
    virtual void SetParam(util::ModelDescriptionRecord& record) const = 0;

    /// Settles `model_version` and gives its record.
    [[nodiscard]] util::ModelDescriptionRecord describe();

    int aspect_ratio;
    std::string requested_version;
    std::string model_version;
};

/// What the configurations of the families that take camera frames have in common. Copies share the
/// description.
struct ModelConfig {
    util::OrtConfig ort_config;
    util::MNNConfig mnn_config;
    trt::TensorRTConfig trt_config;
    ImageFormat image_format = ImageFormat::Bgr;
    std::string cache_dir;      ///< Where MNN keeps what it has prepared; empty: nowhere.
    std::string model_version;  ///< Eight hexadecimal digits, or empty for the released version.
    std::shared_ptr<const util::ModelDescription> model_description;

    [[nodiscard]] ImageFormat GetImageFormat() const { return image_format; }
    [[nodiscard]] const auto& GetModelDescription() const { return model_description; }
    /// `mnn_config` with the cache file of this model and GPU mode, if there is a folder and it runs on
    /// OpenCL.
    [[nodiscard]] util::MNNConfig mnnConfigWithCache() const;
};

}  // namespace vexa
