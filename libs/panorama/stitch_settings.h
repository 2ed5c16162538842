#pragma once

#include <optional>

#include "panorama/blend/raw_gain.h"
#include "panorama/frame_format.h"
#include "panorama/geometry/capture_layout.h"
#include "panorama/geometry/projection.h"

namespace qorm::elasticflow {

enum class Compensator { MLP };
enum class StitchBlender { Template, MultiBand, OpenCV };

/// What is chosen before a run. Every step of the engine reads it, and none changes it.
struct StitchSettings {
    // At which share of map resolution the blend's seams, its colours and the feed's seams are found.
    [[nodiscard]] static double seamScale() { return 0.375; }
    [[nodiscard]] double compensateScale() const { return layout.isFullSphere() ? 0.32 : 0.16; }
    [[nodiscard]] double tileSeamScale() const { return cutsSeams() ? 0.1 : 0.25; }

    /// Whether the blend searches seams of its own. For a full sphere it doesn't.
    [[nodiscard]] bool cutsSeams() const { return seam_enable_ && !layout.isFullSphere(); }
    /// Whether an overlap is shifted by its features before its flow is computed. In a row of tiles it isn't.
    [[nodiscard]] bool prealignsFlow() const {
        return flow_prealign_ && layout.num_images_ != 5 && layout.num_images_ != 7;
    }

    [[nodiscard]] bool hasAngleMaps() const {
        return layout.layout_code_ == CaptureLayout::kRoomSweep &&
               projection.transform_type_ == TransformType::Spherical;
    }

    CaptureLayout layout{CaptureLayout::kRoomSweep};
    FrameFormat format;
    Projection projection;
    std::optional<IspParamBlock> isp_params_;  ///< A blend of raw frames needs them.

    /// Tiles are matched at map resolution, 300 pixels a radian. The panorama is this many times larger.
    float map_scale_ = 3;
    bool auto_scale_ = false;  ///< A full sphere takes its map scale from the tiles' own resolution.
    float pitch_offset_ = 0;   ///< Of a room sweep, in degrees.
    bool fov_mode_ = false;    ///< The lens is a wide one.

    bool flow_prealign_ = true;  ///< See `prealignsFlow`.
    int flow_grid_step_ = 15;    ///< The distance of the points at which the flow is read.
    int flow_margin_ = 15;       ///< How far those points keep from the overlap's edges.

    /// Refinement moves the focal length too, as it always does for a full sphere.
    bool refine_focal_ = false;
    bool straighten_ = true;  ///< Refinement levels the horizon.

    bool seam_enable_ = true;  ///< See `cutsSeams`. Else the newest tile wins where the feed has cut.

    Compensator compensator_ = Compensator::MLP;
    StitchBlender stitch_blender_ = StitchBlender::Template;

    bool clear_bottom_band_ = false;    ///< The unseen band at the bottom of a full sphere becomes black.
    bool require_valid_bottom_ = true;  ///< A full sphere without a whole row in its lower half is a failure.
};

}  // namespace qorm::elasticflow
