#pragma once

#include "image/vulkan/compute_pass.h"
#include "panorama/frame_format.h"
#include "panorama/geometry/pano_range.h"
#include "panorama/geometry/tile_cameras.h"

namespace qorm::elasticflow {

/// The GPU's part of stitching: it keeps each tile's map and mask, and reads frames through them. Frames are
/// RGBA32 or NV12, results always RGBA32. Tiles are counted in the order of capture.
class TileWarperVk {
public:
    TileWarperVk(gpu::Device device, const FrameFormat& format, cv::Size frameSize);

    /// Comes before everything else.
    Status create();
    /// For the spherical and the plane projection. It replaces the maps that were there.
    Status computeMaps(const PanoRange& range, const TileCameras& cameras, const StitchSettings& settings);

    /// 1 where the frame has the pixel, else 0.
    Status downloadMask(int tile, cv::Mat& mask);
    Status downloadMaps(int tile, RemapMaps& maps);

    /// kInvalidParam for a frame of another size or type.
    Status upload(const cv::Mat& frame);

    /// Reads the uploaded frame at map resolution.
    Status warp(int tile, cv::Mat& image);
    /// Begins to read it at full resolution, and returns while the GPU works. `bentMaps`, unless they are
    /// empty, stand in for the tile's own.
    Status startFullWarp(int tile, const RemapMaps& bentMaps);
    Status finishFullWarp(int tile, cv::Mat& image);

    /// Frees the textures that warps write to. The next warp makes them again.
    void releaseOutputs();

private:
    struct Tile {
        gpu::Texture map;
        gpu::Texture mask;
        cv::Size fullSize;
    };
    /// What the map passes read.
    struct Lens {
        gpu::Texture undistortionMap;
        gpu::Texture frameMask;
    };

    Status prepareLens(const cv::Mat& undistortionMap, Lens& lens);
    Status createTile(cv::Size size, Tile& tile);
    Status startWarp(const gpu::Texture& map, const gpu::Texture& output, cv::Size size, float mapScale);
    Status finishWarp(const gpu::Texture& output, cv::Size size, cv::Mat& image);

    gpu::Device device_;
    FrameFormat format_;
    cv::Size frameSize_;
    gpu::Sampler linear_mirror_sampler_;
    gpu::Sampler linear_border_sampler_;
    gpu::Texture src_tex_;  ///< RGBA, or the luma plane.
    gpu::Texture src_uv_tex_;

    std::vector<Tile> tiles_;
    float map_scale_ = 1;
    gpu::Texture bentMap_;
    // The results of warps lie in the top left corner of textures that any tile fits into.
    cv::Size max_tile_size_;
    cv::Size max_full_size_;
    gpu::Texture tile_out_tex_;
    gpu::Texture tile_full_tex_;

    gpu::ComputePass remap_pipeline_;
    gpu::PassChain remap_cmd_;  ///< The last member: its end waits for the work that uses the others.
};

}  // namespace qorm::elasticflow
