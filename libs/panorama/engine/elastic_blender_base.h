#pragma once

#include <optional>
#include <vector>

#include "panorama/blend/warped_tiles.h"
#include "panorama/engine/run_progress.h"
#include "panorama/feed/working_panorama.h"
#include "panorama/geometry/angle_maps.h"
#include "panorama/geometry/global_maps.h"
#include "panorama/rotation/rotation_refiner.h"
#include "panorama/sphere/row_view.h"

namespace qorm::elasticflow {

/// What the stitchers on the processor and on the GPU share: the parts of a run, and the order of its steps.
/// ElasticBlender tells how a run goes; here OpenCV's exceptions pass through.
class ElasticBlenderBase {
public:
    ElasticBlenderBase(int layout_code, int input_w, int input_h, float map_scale);
    virtual ~ElasticBlenderBase() = default;

    [[nodiscard]] StitchSettings& settings() { return settings_; }
    [[nodiscard]] TileCameras& cameras() { return cameras_; }
    [[nodiscard]] RunProgress& progress() { return progress_; }
    [[nodiscard]] const AngleMaps& angleMaps() const { return angleMaps_; }
    /// The feed order; empty before Init.
    [[nodiscard]] const std::vector<int>& blendIds() const { return blend_ids_; }

    Status SetORQFov(float fov, bool mode);

    virtual Status Init();
    /// Forgets the tiles and the maps of the run; cameras and settings stay.
    virtual void ResetRunState();
    /// Between Init and the first Feed, these correct the cameras by what the tiles show, and compute the
    /// maps anew. They are RotationRefiner's `collect` and `feed`.
    Status Feed4RefineRotation(const cv::Mat& src_image, float scale, bool keep_color);
    Status Feed4RefineRotationPro(const cv::Mat& src_image, float scale, bool keep_color);
    /// The first Feed of a run calls it, unless somebody has done so before.
    virtual Status ComputeGlobalMap();
    virtual Status Feed(const cv::Mat& src_frame) = 0;
    virtual Status Blend(cv::Mat& out, bool is_preview) = 0;

    [[nodiscard]] std::vector<cv::Point> ImgPoints2PanoPoints(const std::vector<cv::Point>& points, float yaw,
                                                              float pitch, float roll, float fov,
                                                              const cv::Mat& yaw_map,
                                                              const cv::Mat& pitch_map);

protected:
    // The tile that is due.
    [[nodiscard]] int dueTile() const { return blend_ids_[count_]; }
    [[nodiscard]] cv::Rect dueRect() const { return range_.stitch_rects_[dueTile()]; }
    [[nodiscard]] cv::Size dueSize() const { return range_.tile_sizes_[dueTile()]; }

    // The steps of a feed.
    /// Computes the global maps if they are missing, and notes where the tile lies.
    Status placeTile();
    void pasteFirstTile(const MaskedImage& tile);
    /// All the steps for a tile near a pole, but for counting it.
    Status feedRingTile(const RowView& view, const cv::Mat& frame, const FrameFormat& format,
                        const MaskedImage& tile, const RemapMaps& maps);
    [[nodiscard]] FlowPoints matchTile(const MaskedImage& tile);
    [[nodiscard]] TileWarp fitWarp(FlowPoints points, const MaskedImage& tile);
    void storeMask(const TileCut& cut);
    /// Counts the tile and reports the progress. kNeedsMoreInput unless it was the last one.
    Status finishTile();

    /// The words in which the two stitchers' lines about the times of a blend differ.
    struct BlendLogWords {
        std::string_view total;
        std::string_view search;
    };
    /// Blends the tiles and gives the result the shape of its layout.
    Status blendAndCrop(cv::Mat& out, const BlendLogWords& words);

    // What stays from run to run.
    StitchSettings settings_;
    TileCameras cameras_;
    RunProgress progress_;
    std::vector<int> blend_ids_;
    std::optional<FlowMatcher> matcher_;  ///< Made by Init.
    float bottom_band_ratio_ = 0;
    bool isRefined_ = false;  ///< The cameras were corrected by what tiles have shown.

    // The geometry of a run.
    bool global_map_ready_ = false;
    PanoRange range_;
    std::vector<TileMaps> tileMaps_;  ///< By the order of capture.
    AngleMaps angleMaps_;

    // What its feeds have built.
    int count_ = 0;
    WorkingPanorama working_;
    PointPairs gridPoints_;  ///< The warps of the tiles so far, in the panorama's coordinates.
    WarpedTiles tiles_;

private:
    Status checkRefinable() const;
    Status finishRefinement();
    /// Seams, colours and the blender: all of a blend but the shape of its result.
    Status blendTiles(cv::Mat& pano, cv::Mat& mask);
    Status prepareTiles();
    Status runBlender(cv::Mat& pano, cv::Mat& mask);

    RotationRefiner refiner_{settings_, cameras_, progress_};
};

}  // namespace qorm::elasticflow
