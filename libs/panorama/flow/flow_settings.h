#pragma once

#include <vector>

#include <opencv2/core/types.hpp>

namespace qorm::flow {

/// A part of the image whose descent runs on every `period`th frame.
struct DescentRegion {
    cv::Rect2f area;
    int period = 1;
};

/// What the pixels of a patch are weighted by. With SquaredX a patch's weight sum is its tensor's x-x sum.
enum class WeightMode { AbsoluteX, AbsoluteXPlusY, SquaredX };

/// All that can be chosen about a dense flow. Level n of the pyramid is the image halved n times.
struct FlowSettings {
    int finest_scale = 2;           ///< The last level that is searched; the result is enlarged from it.
    int coarsest_scale = 10;        ///< The first level. Each call works it out from the images' size.
    int coarsest_scale_limit = -1;  ///< The most that it may be; negative for no limit.
    int patch_size = 8;
    int patch_stride = 4;
    int border_size = 16;        ///< How far the second image is continued. At least `patch_size` is used.
    int grad_descent_iter = 16;  ///< For each patch and level, shared among the passes.
    bool use_mean_normalization = true;   ///< A difference in brightness doesn't count as distance.
    bool use_spatial_propagation = true;  ///< Patches try their neighbours' motion, in two passes.
    int propagation_stripes = 8;          ///< Neighbours are tried only within a stripe of patch rows.
    int sparse_median_ksize = 0;  ///< Of a median over the patches of all levels but the finest; 0 for none.

    int variational_refinement_iter = 5;        ///< On the two finest levels; 0 for no refinement.
    float variational_refinement_alpha = 20.f;  ///< The weight of smoothness.
    float variational_refinement_gamma = 10.f;  ///< The weight of equal gradients.
    float variational_refinement_delta = 5.f;   ///< The weight of equal brightness.

    /// Masks leave out single pixels; otherwise a patch's first pixel decides for it.
    bool use_masked_ssd = false;
    bool reuse_masks = true;  ///< The first masks serve for as long as the images keep their size.

    bool use_flow_range = false;             ///< A descent counts only if it ends between the two bounds.
    cv::Point2f flow_range_a{1e10f, 1e10f};  ///< At level 0. The bounds shrink to a quarter with each level.
    cv::Point2f flow_range_b{1e10f, 1e10f};

    bool use_weights = false;  ///< Rows with little motion or texture weight their pixels by the gradient.
    WeightMode weight_mode = WeightMode::AbsoluteXPlusY;
    /// Patches of less weight than the threshold must stay within ± bound B.
    bool use_weight_threshold = false;
    float weight_threshold = 800.f;

    // The rest is for videos, where each call is the next frame.

    int frame_count = 0;     ///< The calls that have succeeded.
    int descent_period = 1;  ///< The descent runs on every so many frames.
    /// Where the descent runs on the other frames. The caller gives one list, in the images' pixels; the next
    /// call makes one for each level of it.
    std::vector<std::vector<DescentRegion>> region_lists;
    bool use_ssd_map = false;   ///< The finest level descends only where a patch's distance has grown.
    bool keep_ssd_map = false;  ///< The distances are kept also without that.

    bool use_temporal_median = false;   ///< Of the horizontal motion, where it lies between the two bounds.
    int temporal_window = 10;           ///< In frames.
    bool median_on_sparse_grid = true;  ///< Of the patches' motion; otherwise of the pixels'.
    /// The candidates are what the temporal median got on the frame before. The caller's flow is then only
    /// what pixels without confidence are pulled to.
    bool use_previous_flow = false;
    /// Those candidates are made only at the points that the search reads.
    bool use_point_propagation = false;
    bool keep_row_motion = false;  ///< See FDSFlow::getRowMotion.
};

}  // namespace qorm::flow
