#include "vision/matting/rvm_config.h"

#include <algorithm>
#include <array>

#include "vision/common/log.h"

namespace vexa::rvm {
namespace {

/// The channels of the four recurrent states, which have a half, a quarter, an eighth and a sixteenth of the
/// input's size.
using StateChannels = std::array<int, 4>;
constexpr StateChannels kFull = {16, 20, 40, 64};
constexpr StateChannels kLight = {8, 16, 20, 64};

struct Version {
    std::string_view id;
    int width;
    int height;
    StateChannels states = kFull;
};
constexpr Version kVersions[] = {
    {"6befe24e", 512, 288}, {"2aa1daa1", 512, 288},         {"1d7aeb29", 512, 288},
    {"5ae53cbc", 512, 288}, {"db991139", 512, 288},         {"2a66573f", 288, 512},
    {"0ab28862", 288, 512}, {"ed919060", 256, 144, kLight}, {"c23c6068", 144, 256, kLight},
    {"606ea961", 256, 144}, {"4eadeda7", 256, 144},         {"e20b265c", 144, 256},
    {"2df8ffa1", 144, 256}, {"1f06617c", 416, 224},         {"048d0db4", 416, 224},
};

}  // namespace

std::string PersonModelConfig::GetReleaseVersion(int aspectRatio) const {
    if (aspectRatio == kAspectRatio) return "6befe24e";
    VEXA_LOG_E("rvm::PersonModelConfig invaild aspect ratio");
    return {};
}

void PersonModelConfig::SetParam(util::ModelDescriptionRecord& record) const {
    const auto version = std::ranges::find(kVersions, model_version, &Version::id);
    if (version == std::end(kVersions)) {
        VEXA_LOG_E("rvm::PersonModelConfig invaild version number");
        return;
    }
    record.input_names = {"src", "r1i", "r2i", "r3i", "r4i"};
    record.input_shapes = {{1, 3, version->height, version->width}};
    int halvings = 0;
    for (const int channels : version->states) {
        ++halvings;
        record.input_shapes.push_back({1, channels, version->height >> halvings, version->width >> halvings});
    }
    record.output_names = {"pha"};
    record.output_shapes = {{1, 1, version->height, version->width}};
    record.mean.assign(3, 0);
    record.norm.assign(3, 1.0F / 255);
}

RvmConfig::RvmConfig(int aspectRatio, ImageFormat format, const std::string& version)
    : ModelConfig{.image_format = format,
                  .model_version = version,
                  .model_description = std::make_shared<RvmModelDescription>(
                      PersonModelConfig(aspectRatio, version).describe())} {}

}  // namespace vexa::rvm
