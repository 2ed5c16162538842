/*
 * Declares the processor's stitcher, which adds its own feed and blend to the shared run and takes
 * its constructor from the base.
 */
#pragma once

#include "panorama/engine/elastic_blender_base.h"

namespace qorm::elasticflow {

/// The stitcher that does everything on the processor.
class ElasticBlenderCPU : public ElasticBlenderBase {
public:
    using ElasticBlenderBase::ElasticBlenderBase;

    Status Feed(const cv::Mat& src_frame) override;
    Status Blend(cv::Mat& out, bool is_preview) override;

private:
    Status feedTile(const cv::Mat& frame, MaskedImage& tile);
    // Counts the tile itself instead of calling finishTile, so the progress stays where it is.
    Status feedFirstTile(const cv::Mat& frame, const MaskedImage& tile);
    Status feedFlatTile(const cv::Mat& frame, MaskedImage& tile);
    void storeTile(const cv::Mat& frame, const TileWarp& warp);
};

}  // namespace qorm::elasticflow
