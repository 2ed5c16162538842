/*
 * Gives each patch of the grid one motion, working in horizontal stripes of patch rows. For each
 * visit to a patch a matcher is set up, the best starting motion is picked, and a descent follows
 * if the frame or the patch's region calls for one. The result goes to `level.sparse`, where later
 * patches of the same stripe read it as a candidate. With spatial propagation a second pass runs
 * backwards from what the first one wrote.
 */
#include "panorama/flow/patch_search.h"

#include <cmath>

#include <tbb/parallel_for.h>

#include "panorama/flow/bilinear.h"
#include "panorama/flow/patch_kernels.h"

namespace qorm::flow {
namespace {

/// What stands for the determinant of a patch without texture.
constexpr float kSmallestDeterminant = 0.001f;
/// By how much a patch's distance must have grown since the frame before to be worth a descent.
constexpr float kDistanceChangeThreshold = 1.f;

struct Match {
    cv::Point2f motion;
    float distance = kNoMatch;
};

bool strictlyBetween(float value, float a, float b) {
    return std::min(a, b) < value && value < std::max(a, b);
}

/// Compares one patch of the first image with places in the second.
class PatchMatcher {
public:
    PatchMatcher(const FlowLevel& level, const FlowSettings& settings, cv::Point patch)
        : level_(level),
          settings_(settings),
          corner_(level.grid.corner(patch)),
          tensor_(level.tensor(patch)),
          hasMasks_(level.firstMask.data != nullptr),
          weighted_(settings.use_weights && level.weightedRows[patch.y]) {}

    [[nodiscard]] float distance(cv::Point2f motion) const {
        const BilinearReader second = readerAt(motion);
        if (isMaskedOut(second)) return kNoMatch;
        return (settings_.use_mean_normalization ? patchDistanceMeanNorm : patchDistance)(pairWith(second));
    }

    /// The step that is taken from a worse place than the one before is the last, and stays applied. The
    /// distance is the least that was seen on the way.
    [[nodiscard]] Match descend(cv::Point2f start, int iterations) const {
        float determinant = tensor_.xx * tensor_.yy - tensor_.xy * tensor_.xy;
        // Keeps the divisions below finite where the patch is flat or its gradients all point one
        // way, since xx * yy then nearly equals xy * xy.
        if (std::abs(determinant) < kSmallestDeterminant) determinant = kSmallestDeterminant;
        // The inverse of the matrix (xx, xy; xy, yy). It depends on the first image alone, so one
        // computation serves each iteration. With xx = 4, yy = 2 and xy = 0 the determinant is 8,
        // and a slope of (8, 2) moves the patch by (-2, -1).
        const float a11 = tensor_.yy / determinant, a12 = -tensor_.xy / determinant,
                    a22 = tensor_.xx / determinant;
        Match match{.motion = start};
        for (int i = 0; i < iterations; ++i) {
            const BilinearReader second = readerAt(match.motion);
            if (isMaskedOut(second)) break;
            const auto [slope, distance] =
                (settings_.use_mean_normalization ? patchStepMeanNorm : patchStep)(pairWith(second));
            match.motion -= cv::Point2f(a11 * slope.x + a12 * slope.y, a12 * slope.x + a22 * slope.y);
            // `distance` was measured before this step. Distances of 50, 40 and 45 thus give three
            // steps and a result of 40.
            if (distance >= match.distance) break;
            match.distance = distance;
        }
        return match;
    }

    // Stops a descent that ran away: it may end at most one patch size from its start. For a size
    // of 8, a way of (5, 6) passes with 61 against 64, and (6, 6) fails with 72. A NaN motion
    // fails too.
    [[nodiscard]] bool accepts(cv::Point2f start, cv::Point2f end) const {
        const cv::Point2f way = end - start;
        const bool isNear = way.ddot(way) <= level_.grid.size * level_.grid.size;
        return isNear && (!settings_.use_flow_range || isInRange(end));
    }

private:
    /// The patch keeps at least one row and one column inside the image.
    [[nodiscard]] BilinearReader readerAt(cv::Point2f motion) const {
        // Works in the bordered image, where the picture begins at `border`. With a border of 16,
        // a size of 8 and a length of 100 the limits are 9 and 115, so the patch ends on the
        // picture's first pixel or starts on its last.
        const auto place = [this](int corner, float move, int length) {
            return within(corner + move + level_.border, level_.border - level_.grid.size + 1,
                          level_.border + length - 1);
        };
        const cv::Size image = level_.grid.image;
        return {level_.borderedSecond,
                {place(corner_.x, motion.x, image.width), place(corner_.y, motion.y, image.height)}};
    }

    // One pixel of each mask decides for the entire patch. With `use_masked_ssd` no place is ruled
    // out here, as masked pixels are then left out of the sum instead.
    [[nodiscard]] bool isMaskedOut(const BilinearReader& second) const {
        return hasMasks_ && !settings_.use_masked_ssd &&
               !(level_.firstMask(corner_) && level_.borderedSecondMask(second.pixel()));
    }

    [[nodiscard]] PatchPair pairWith(const BilinearReader& second) const {
        return {.level = level_,
                .corner = corner_,
                .tensor = tensor_,
                .second = second,
                .masked = hasMasks_ && settings_.use_masked_ssd,
                .weighted = weighted_};
    }

    [[nodiscard]] bool isInRange(cv::Point2f motion) const {
        const bool isFaint = settings_.use_weights && settings_.use_weight_threshold &&
                             tensor_.weight < settings_.weight_threshold;
        // A faint patch may move either way. If b is (-20, 4), x may lie between -20 and 20, and y
        // between -4 and 4. The mirrored bounds can come in either order, which strictlyBetween
        // allows.
        const cv::Point2f b = level_.rangeB, a = isFaint ? -b : level_.rangeA;
        return strictlyBetween(motion.x, a.x, b.x) && strictlyBetween(motion.y, a.y, b.y);
    }

    const FlowLevel& level_;
    const FlowSettings& settings_;
    cv::Point corner_;
    const PatchTensor& tensor_;
    bool hasMasks_;
    bool weighted_;
};

/// Searches one stripe of patch rows. Stripes write only their own rows, so they can run side by side.
class PatchInverseSearch_ParBody {
public:
    // With spatial propagation the two passes share the iterations, rounded down: 5 give 2 in each
    // pass.
    PatchInverseSearch_ParBody(FlowLevel& level, const FlowSettings& settings, cv::Range rows)
        : level_(level),
          settings_(settings),
          stripe_(0, rows.start, level.grid.columns(), rows.size()),
          iterations_(settings.grad_descent_iter / (settings.use_spatial_propagation ? 2 : 1)),
          hasInitial_(!level.initial.empty()),
          isDescentFrame_(settings.frame_count % settings.descent_period == 0) {}

    void run() {
        for (cv::Point patch = stripe_.tl(); patch.y < stripe_.br().y; ++patch.y) {
            for (patch.x = 0; patch.x < stripe_.width; ++patch.x)
                search(patch, level_.dense.at(level_.grid.centre(patch)), 1);
        }
        if (!settings_.use_spatial_propagation) return;
        for (cv::Point patch(0, stripe_.br().y - 1); patch.y >= stripe_.y; --patch.y) {
            for (patch.x = stripe_.width - 1; patch.x >= 0; --patch.x)
                search(patch, level_.sparse.at(patch), -1);
        }
    }

private:
    /// `direction` is 1 in the pass from the top left, and -1 in the pass back.
    void search(cv::Point patch, cv::Point2f start, int direction) {
        const PatchMatcher matcher(level_, settings_, patch);
        Match best = bestCandidate(matcher, patch, start, direction);
        keepDistance(patch, best.distance);
        if (descentWanted(patch, best.distance)) {
            const Match descended = matcher.descend(best.motion, iterations_);
            keepDistance(patch, descended.distance);
            if (matcher.accepts(best.motion, descended.motion)) best = descended;
        }
        level_.sparse.set(patch, best.motion);
    }

    [[nodiscard]] Match bestCandidate(const PatchMatcher& matcher, cv::Point patch, cv::Point2f start,
                                      int direction) const {
        // The start is the only candidate here, so the comparison is saved and the distance stays
        // kNoMatch.
        if (!hasInitial_ && !settings_.use_spatial_propagation) return {.motion = start};
        Match best{.motion = start, .distance = matcher.distance(start)};
        const auto consider = [&](cv::Point2f motion) {
            // On equal distances the earlier candidate stays, so the order of the calls matters.
            if (motion == best.motion) return;
            if (const float distance = matcher.distance(motion); distance < best.distance)
                best = {motion, distance};
        };
        if (hasInitial_) consider(level_.initial.at(level_.grid.centre(patch)));
        if (!settings_.use_spatial_propagation) return best;
        // Going forward these are the left and upper neighbours, going back the right and lower
        // ones, so this pass has already searched them. Those of another stripe are left out,
        // because another thread may be writing them.
        for (const cv::Point neighbour : {patch - cv::Point(direction, 0), patch - cv::Point(0, direction)}) {
            if (stripe_.contains(neighbour)) consider(level_.sparse.at(neighbour));
        }
        return best;
    }

    void keepDistance(cv::Point patch, float distance) {
        if (level_.distances.data && distance < kNoMatch) level_.distances(patch) = distance;
    }

    [[nodiscard]] bool descentWanted(cv::Point patch, float distance) const {
        if (!isDescentFrame_) return regionWantsDescent(patch);
        if (!settings_.use_ssd_map || level_.index > settings_.finest_scale ||
            level_.previousDistances.empty())
            return true;
        // Against a previous distance of 100, a patch at 101 is left alone and one at 101.5 is
        // descended.
        return distance < kNoMatch && distance - level_.previousDistances(patch) > kDistanceChangeThreshold;
    }

    [[nodiscard]] bool regionWantsDescent(cv::Point patch) const {
        if (settings_.region_lists.empty()) return false;
        // The first region that holds the patch's centre decides, so the order of overlapping
        // regions matters. A list that isn't empty needs an entry for each level searched.
        for (const DescentRegion& region : settings_.region_lists[level_.index]) {
            if (region.area.contains(level_.grid.centre(patch)))
                return settings_.frame_count % region.period == 0;
        }
        return false;
    }

    FlowLevel& level_;
    const FlowSettings& settings_;
    cv::Rect stripe_;  ///< In patches.
    int iterations_;   ///< Of a descent in one pass.
    bool hasInitial_;
    bool isDescentFrame_;
};

}  // namespace

void searchPatches(FlowLevel& level, const FlowSettings& settings) {
    level.sparse.create(level.grid.patches());
    const int rows = level.grid.rows();
    // The stripes follow from the settings and not from the thread count, as their borders limit
    // propagation and so shape the result. With 45 rows and 8 stripes, each has 6 rows and the
    // last has 3.
    const int stripeHeight =
        settings.use_spatial_propagation ? cv::divUp(rows, settings.propagation_stripes) : 1;
    tbb::parallel_for(0, rows, stripeHeight, [&](int top) {
        PatchInverseSearch_ParBody(level, settings, {top, std::min(top + stripeHeight, rows)}).run();
    });
    // Copied only after all stripes have finished, because descentWanted compares with the frame
    // before while the stripes write `distances`.
    if (!level.distances.empty()) level.distances.copyTo(level.previousDistances);
}

}  // namespace qorm::flow
