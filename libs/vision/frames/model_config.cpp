/*
 * Settles which model version applies and derives from it the model's record and the name of its
 * OpenCL cache file.
 */
#include "vision/frames/model_config.h"

namespace vexa {

CustomConfig::CustomConfig(int aspectRatio, std::string requestedVersion)
    : aspect_ratio(aspectRatio), requested_version(std::move(requestedVersion)) {}

util::ModelDescriptionRecord CustomConfig::describe() {
    // This has to precede `SetParam`, which fills the record for `model_version`.
    model_version = requested_version.empty() ? GetReleaseVersion(aspect_ratio) : requested_version;
    util::ModelDescriptionRecord record;
    SetParam(record);
    return record;
}

util::MNNConfig ModelConfig::mnnConfigWithCache() const {
    util::MNNConfig config = mnn_config;
    if (!cache_dir.empty() && config.forward_type == util::MNNForwardType::OpenCL) {
        // Version 0a1b2c3d in GPU mode 4 gives `/cl_cache_0a1b2c3d_GpuMode4` after the folder.
        config.cache_file =
            cache_dir + "/cl_cache_" + model_version + "_GpuMode" + std::to_string(config.gpu_mode);
    }
    return config;
}

}  // namespace vexa
