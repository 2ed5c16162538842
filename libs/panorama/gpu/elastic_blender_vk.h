#pragma once

#include "panorama/engine/elastic_blender_base.h"
#include "panorama/gpu/tile_warper_vk.h"

namespace qorm::elasticflow {

/// The stitcher that builds its maps and warps its frames on the GPU; flow, seams and the blend stay on the
/// processor. It takes RGBA32 and NV12, gives RGB for both, and makes no angle maps.
class ElasticBlenderVk : public ElasticBlenderBase {
public:
    using ElasticBlenderBase::ElasticBlenderBase;

    /// kVulkanError where Vulkan can't be used.
    Status Init() override;
    Status ComputeGlobalMap() override;
    Status Feed(const cv::Mat& src_frame) override;
    /// A preview is kUnsupported.
    Status Blend(cv::Mat& out, bool is_preview) override;

private:
    Status readTile(MaskedImage& tile);
    Status feedFirstTile(const MaskedImage& tile);
    Status feedFlatTile(const MaskedImage& tile);
    Status feedInRowView(const RowView& view, const cv::Mat& frame, const MaskedImage& tile);

    std::optional<TileWarperVk> warper_;  ///< There after an Init that has succeeded.
};

}  // namespace qorm::elasticflow
