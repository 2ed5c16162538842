/*
 * Describes the released depth models: a version id selects an input size from a table, and
 * SetParam writes it to the record together with the tensor names and the normalisation that all
 * versions share. The config's constructor wraps such a record into the model description that the
 * engines read.
 */
#include "effects/blur/depth/depth_anything_config.h"

#include <algorithm>

#include "vision/common/log.h"

namespace vexa::depth_anything {
namespace {

struct Version {
    std::string_view id;
    int width;
    int height;
};
constexpr Version kVersions[] = {{"1c694174", 392, 196},
                                 {"79564151", 392, 196},
                                 {"cf9ecd19", 308, 196},
                                 {"d096f3b0", 224, 126},
                                 {"325f4edd", 308, 168}};

}  // namespace

std::string DepthAnythingModelConfig::GetReleaseVersion(int aspectRatio) const {
    // This id must also stand in kVersions, or SetParam would find no size for it.
    if (aspectRatio == kAspectRatio) return "1c694174";
    VEXA_LOG_E("rvm::DepthAnythingModelConfig invaild aspect ratio");
    return {};
}

void DepthAnythingModelConfig::SetParam(util::ModelDescriptionRecord& record) const {
    const auto version = std::ranges::find(kVersions, model_version, &Version::id);
    if (version == std::end(kVersions)) {
        VEXA_LOG_E("rvm::DepthAnythingModelConfig invaild version number");
        // The record stays as it came, without names or shapes from here.
        return;
    }
    record.input_names = {"x_1"};
    // The height comes before the width, unlike in the table: 1c694174 gives {1, 3, 196, 392}.
    record.input_shapes = {{1, 3, version->height, version->width}};
    record.output_names = {"var_1537"};
    record.output_shapes = {{1, 1, version->height, version->width}};
    record.mean = {123.675F, 116.28F, 103.53F};
    record.norm = {0.017124753F, 0.017507004F, 0.017429193F};
}

DepthAnythingConfig::DepthAnythingConfig(int aspectRatio, ImageFormat format, const std::string& version)
    : ModelConfig{.image_format = format,
                  .model_version = version,
                  .model_description = std::make_shared<DepthAnythingModelDescription>(
                      DepthAnythingModelConfig(aspectRatio, version).describe())} {}

}  // namespace vexa::depth_anything
