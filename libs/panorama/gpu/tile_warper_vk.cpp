/*
 * Builds a map and a mask for each tile with compute shaders, then samples uploaded frames through
 * the maps. The order is create, computeMaps, upload, warp, then startFullWarp and finishFullWarp.
 * Both kinds of warp share one command chain, one pipeline and the source textures, so only one
 * can run at a time, and code that reuses these waits for the chain first. Output textures are
 * sized for the largest tile and shared by all, so a result must be collected before the next
 * tile's warp.
 */
#include "panorama/gpu/tile_warper_vk.h"

#include <array>

#include <opencv2/core.hpp>

#include "image/failure.h"
#include "panorama_shaders.h"

namespace qorm::elasticflow {
namespace {

using gpu::TextureKind;

// The push constants of map.comp and warp.comp.
struct MapConstants {
    // The plane coordinates of the tile's first pixel. The struct goes to the shader as raw bytes,
    // so the order and size of its members must agree with the shader's block.
    cv::Point2f origin;
    cv::Point2f pitch;
    cv::Matx33f krt;
};
struct WarpConstants {
    cv::Matx34f toRgb;  ///< A shader's mat3 has four floats a column.
    cv::Size size;
    float mapScale;
    float lumaOffset;
};

// After the copy for the processor a map is left in the layout of a transfer source. This moves it
// to the layout in which later warps read it, and makes them wait for the copy.
constexpr ImageBarrierInfo kCopiedOutToRead{.src_stage_mask = VK_PIPELINE_STAGE_TRANSFER_BIT,
                                            .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                            .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                                            .old_layout = VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL,
                                            .new_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL};

// The weights of Y, U and V in red, green and blue. In limited range the weight of Y is 255 / 219,
// which stretches the 219 steps of luma to the full scale.
struct YuvMatrix {
    float y, rv, gu, gv, bu;
};
/// By matrix (BT.601, BT.709), then by range (full, limited).
constexpr YuvMatrix kYuvMatrices[2][2] = {
    {{1, 1.402f, -0.344136f, -0.714136f, 1.772f}, {1.164384f, 1.596027f, -0.391762f, -0.812968f, 2.0172319f}},
    {{1, 1.5748f, -0.187324f, -0.468124f, 1.8556f},
     {1.164384f, 1.7927409f, -0.213249f, -0.532909f, 2.112402f}}};

WarpConstants warpConstants(const FrameFormat& format, cv::Size size, float mapScale) {
    const bool limited = format.nv12_cvt_opt_a_ != 0;
    const auto [y, rv, gu, gv, bu] = kYuvMatrices[format.nv12_cvt_opt_b_ != 0][limited];
    // Each group of four has one output channel's weights for Y, U and V, then a filler: red is y
    // * Y + rv * V, and blue is y * Y + bu * U.
    return {.toRgb = {y, 0, rv, 0, y, gu, gv, 0, y, bu, 0, 0},
            .size = size,
            .mapScale = mapScale,
            .lumaOffset = limited ? 0.0625f : 0};
}

/// The step from one coordinate to the next, which on a full turn is not quite one unit.
float pitchOf(const std::vector<float>& coordinates) {
    // The shader gets only a start and this step, so the coordinates must be evenly spaced. At
    // least two are needed, or the division is by zero. 1001 coordinates from 0 to 1000.5 give
    // 1.0005.
    return (coordinates.back() - coordinates.front()) / static_cast<float>(coordinates.size() - 1);
}

MapConstants mapConstants(const PanoRange& range, const TileCameras& cameras, std::size_t tile) {
    const cv::Rect rect = range.stitch_rects_[tile];
    return {.origin = {range.col_coords[rect.x], range.row_coords[rect.y]},
            .pitch = {pitchOf(range.col_coords), pitchOf(range.row_coords)},
            .krt = CalcProjectionMatrices(cameras.cam_ks_[tile], cameras.cam_rs_[tile]).backward};
}

// Takes each side on its own: 300 x 200 and 200 x 400 give 300 x 400, larger than either.
cv::Size holdingBoth(cv::Size one, cv::Size other) {
    return {std::max(one.width, other.width), std::max(one.height, other.height)};
}

template <class Constants>
std::span<const std::byte> bytesOf(const Constants& constants) {
    // A view and not a copy, so the constants must outlive its use. A temporary lasts until the
    // end of the full expression that contains the call.
    return std::as_bytes(std::span(&constants, 1));
}

Status createSampler(gpu::Sampler& sampler, const gpu::Device& device, VkSamplerAddressMode beyondEdge) {
    sampler = std::make_shared<VulkanSampler>(device);
    return sampler->Create(VK_FILTER_LINEAR, VK_FILTER_LINEAR, beyondEdge, VK_FALSE);
}

// Reads the top left part of a texture that may be larger than the tile. Each call allocates a new
// picture, so images handed out earlier aren't overwritten.
Status download(const gpu::Texture& texture, cv::Size size, int type, cv::Mat& image) {
    image = cv::Mat(size, type);
    return texture->DownloadFromROI(image, 0, 0);
}

}  // namespace

TileWarperVk::TileWarperVk(gpu::Device device, const FrameFormat& format, cv::Size frameSize)
    : device_(std::move(device)), format_(format), frameSize_(frameSize) {}

// NV12 needs two source textures: luma at full size with one channel, and chroma at half the width
// and height with two.
Status TileWarperVk::create() {
    QORM_TRY(createSampler(linear_mirror_sampler_, device_, VK_SAMPLER_ADDRESS_MODE_MIRRORED_REPEAT));
    QORM_TRY(createSampler(linear_border_sampler_, device_, VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER));
    if (!format_.isNv12())
        return provideTexture(src_tex_, device_, TextureKind::Upload, VK_FORMAT_R8G8B8A8_UNORM, frameSize_);
    QORM_TRY(provideTexture(src_tex_, device_, TextureKind::Upload, VK_FORMAT_R8_UNORM, frameSize_));
    return provideTexture(src_uv_tex_, device_, TextureKind::Upload, VK_FORMAT_R8G8_UNORM, frameSize_ / 2);
}

Status TileWarperVk::computeMaps(const PanoRange& range, const TileCameras& cameras,
                                 const StitchSettings& settings) {
    const TransformType projection = settings.projection.transform_type_;
    // Checked before any state changes, so a refusal leaves the earlier maps in place.
    if (projection != TransformType::Spherical && projection != TransformType::Plane)
        return Status(Status::kUnsupported, "unsupport TransformType");
    const gpu::Kernel kernel = projection == TransformType::Plane
                                   ? gpu::Kernel(panorama_kernels::kMapPlane)
                                   : gpu::Kernel(panorama_kernels::kMapSpherical);
    // An earlier warp may still be reading the tile textures that are about to be replaced.
    QORM_TRY(remap_cmd_.wait());
    // Declared before the slots, so it is destroyed after the passes that are bound to its
    // textures.
    Lens lens;
    QORM_TRY(prepareLens(cameras.undistortionMap(), lens));

    // The GPU works on one tile while the next one is set up.
    struct Slot {
        gpu::ComputePass pass;
        gpu::PassChain chain;
    };
    std::array<Slot, 2> slots;
    map_scale_ = settings.map_scale_;
    // Reset so that the shared outputs fit this layout and not a larger earlier one.
    max_tile_size_ = max_full_size_ = {};
    tiles_.assign(range.stitch_rects_.size(), {});
    for (std::size_t index = 0; index < tiles_.size(); ++index) {
        Tile& tile = tiles_[index];
        tile.fullSize = range.tile_sizes_[index];
        QORM_TRY(createTile(range.stitch_rects_[index].size(), tile));
        max_tile_size_ = holdingBoth(max_tile_size_, tile.map->size());
        max_full_size_ = holdingBoth(max_full_size_, tile.fullSize);
        auto& [pass, chain] = slots[index % slots.size()];
        // Tile 2 takes the slot of tile 0, so that work must be done before the pass is bound
        // anew. Tile 1 may still be running in the other slot.
        QORM_TRY(chain.wait());
        QORM_TRY(
            pass.bind(device_, kernel,
                      {gpu::reads(lens.undistortionMap), gpu::reads(lens.frameMask),
                       gpu::writesForHost(tile.mask), gpu::writesForHost(tile.map),
                       gpu::samplesWith(linear_border_sampler_), gpu::samplesWith(linear_mirror_sampler_)},
                      sizeof(MapConstants)));
        QORM_TRY(chain.begin(device_));
        chain.add(pass, bytesOf(mapConstants(range, cameras, index)));
        chain.commands()->ImageBarrier(tile.map, kCopiedOutToRead);
        chain.end();
        QORM_TRY(chain.submit());
    }
    // Up to two tiles are still in flight here. After this wait the masks and maps can be
    // downloaded without a further one, and the lens textures can be let go.
    for (Slot& slot : slots)
        QORM_TRY(slot.chain.wait());
    return success();
}

// A staged texture takes two steps: Upload here, then copyIn within the chain ahead of the shaders
// that read it. The wait at the end keeps the local pass and chain alive until the GPU is done.
Status TileWarperVk::prepareLens(const cv::Mat& undistortionMap, Lens& lens) {
    QORM_TRY(provideTexture(lens.undistortionMap, device_, TextureKind::Staged, VK_FORMAT_R32G32_SFLOAT,
                            frameSize_));
    QORM_TRY(provideTexture(lens.frameMask, device_, TextureKind::Storage, VK_FORMAT_R8_UNORM, frameSize_));
    QORM_TRY(lens.undistortionMap->Upload(undistortionMap));
    gpu::ComputePass pass;
    QORM_TRY(pass.bind(device_, panorama_kernels::kMask, {gpu::writes(lens.frameMask)}));
    gpu::PassChain chain;
    QORM_TRY(chain.begin(device_));
    chain.copyIn(lens.undistortionMap);
    chain.add(pass);
    chain.end();
    QORM_TRY(chain.submit());
    return chain.wait();
}

Status TileWarperVk::createTile(cv::Size size, Tile& tile) {
    QORM_TRY(provideTexture(tile.map, device_, TextureKind::Download, VK_FORMAT_R32G32_SFLOAT, size));
    return provideTexture(tile.mask, device_, TextureKind::Download, VK_FORMAT_R8_UNORM, size);
}

Status TileWarperVk::downloadMask(int tile, cv::Mat& mask) {
    const gpu::Texture& texture = tiles_[tile].mask;
    return download(texture, texture->size(), CV_8UC1, mask);
}

Status TileWarperVk::downloadMaps(int tile, RemapMaps& maps) {
    const gpu::Texture& texture = tiles_[tile].map;
    cv::Mat places;
    QORM_TRY(download(texture, texture->size(), CV_32FC2, places));
    std::array<cv::Mat, 2> planes;
    // The shader stores x and y side by side, while RemapMaps keeps them apart. startFullWarp
    // merges them again.
    cv::split(places, planes.data());
    maps = {planes[0], planes[1]};
    return success();
}

Status TileWarperVk::upload(const cv::Mat& frame) {
    if (frame.empty() || frame.type() != format_.frameType())
        return invalidParam("frame.empty() || frame.type() != format_.frameType()");
    // The source textures are shared by all frames and must not change under a running warp.
    QORM_TRY(remap_cmd_.wait());  // A feed that ended early may have left its warp running.
    if (!format_.isNv12()) return src_tex_->Upload(frame);
    const Nv12Planes planes(frame);
    QORM_TRY(src_tex_->Upload(planes.luma));
    return src_uv_tex_->Upload(planes.chroma);
}

Status TileWarperVk::warp(int tile, cv::Mat& image) {
    const gpu::Texture& map = tiles_[tile].map;
    QORM_TRY(provideTexture(tile_out_tex_, device_, TextureKind::Download, VK_FORMAT_R8G8B8A8_UNORM,
                            max_tile_size_));
    // Only the part of the output as large as the map is filled and read back. A scale of 1 keeps
    // map resolution.
    QORM_TRY(startWarp(map, tile_out_tex_, map->size(), 1));
    return finishWarp(tile_out_tex_, map->size(), image);
}

// Returns once the work is submitted. finishFullWarp has to follow for the same tile, before
// anything else is warped.
Status TileWarperVk::startFullWarp(int tile, const RemapMaps& bentMaps) {
    QORM_TRY(provideTexture(tile_full_tex_, device_, TextureKind::Download, VK_FORMAT_R8G8B8A8_UNORM,
                            max_full_size_));
    if (bentMaps.empty())
        return startWarp(tiles_[tile].map, tile_full_tex_, tiles_[tile].fullSize, map_scale_);
    cv::Mat places;
    cv::merge(std::array{bentMaps.map_x, bentMaps.map_y}, places);
    QORM_TRY(provideTexture(bentMap_, device_, TextureKind::Staged, VK_FORMAT_R32G32_SFLOAT, places.size()));
    QORM_TRY(bentMap_->Upload(places));
    return startWarp(bentMap_, tile_full_tex_, tiles_[tile].fullSize, map_scale_);
}

Status TileWarperVk::finishFullWarp(int tile, cv::Mat& image) {
    return finishWarp(tile_full_tex_, tiles_[tile].fullSize, image);
}

void TileWarperVk::releaseOutputs() {
    // If the wait fails, the GPU may still be using the textures, so they are kept. After a
    // release, the next warp provides them again.
    if (!remap_cmd_.wait().ok()) return;
    remap_pipeline_ = {};  // It holds on to the textures of its last warp.
    tile_out_tex_.reset();
    tile_full_tex_.reset();
}

Status TileWarperVk::startWarp(const gpu::Texture& map, const gpu::Texture& output, cv::Size size,
                               float mapScale) {
    std::vector bindings{gpu::reads(map), gpu::writesForHost(output),
                         gpu::samplesWith(linear_mirror_sampler_), gpu::reads(src_tex_)};
    gpu::Kernel kernel = panorama_kernels::kWarpRgba;
    if (format_.isNv12()) {
        bindings.push_back(gpu::reads(src_uv_tex_));
        kernel = panorama_kernels::kWarpYuv;
    }
    QORM_TRY(remap_pipeline_.bind(device_, kernel, std::move(bindings), sizeof(WarpConstants)));
    QORM_TRY(remap_cmd_.begin(device_));
    // Only the bent map was just written by the processor and still has to be copied in. A tile's
    // own map has been on the GPU since computeMaps.
    if (map == bentMap_) remap_cmd_.copyIn(map);
    remap_cmd_.add(remap_pipeline_, bytesOf(warpConstants(format_, size, mapScale)), size);
    remap_cmd_.end();
    return remap_cmd_.submit();
}

// The output must be the one given to the last startWarp, and the size the same, or the picture
// would include pixels left by another tile.
Status TileWarperVk::finishWarp(const gpu::Texture& output, cv::Size size, cv::Mat& image) {
    QORM_TRY(remap_cmd_.wait());
    return download(output, size, CV_8UC4, image);
}

}  // namespace qorm::elasticflow
