/*
 * Finds pairs of points that show the same thing in a new tile and in the panorama. GetFlowPoints2
 * cuts both pictures to their overlap, turns them into smooth gray, may align them roughly, and
 * computes the flow in both directions. reliablePairs then keeps the grid points whose two flows
 * agree. Too small an overlap, a failed conversion or a cancel gives no pairs rather than an
 * error.
 */
#include "panorama/feed/flow_matcher.h"

#include <cmath>

#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

#include "image/cv/cvt_color.h"
#include "image/failure.h"
#include "panorama/feed/flow_grid.h"
#include "panorama/flow/fds_flow.h"
#include "panorama/rotation/features.h"

namespace qorm::elasticflow {

/// The two pictures of an overlap in gray, cut to where both show something.
struct FlowMatcher::Strips {
    /// A picture of the overlap, cut and arranged like the strips.
    [[nodiscard]] cv::Mat cut(const cv::Mat& picture) const {
        // Both ways give pixels of their own, so aligning a strip can't change the picture it was
        // cut from.
        return wraparound ? swapHalves(picture(rect)) : picture(rect).clone();
    }
    // A gray of 0 counts as nothing shown, so a truly black pixel is left out as well.
    [[nodiscard]] bool bothShow(cv::Point point) const { return reference(point) != 0 && frame(point) != 0; }

    cv::Rect rect;
    bool wraparound = false;
    cv::Mat1b reference;
    cv::Mat1b frame;
    cv::Point2f shift;  ///< By how much `frame` was moved beforehand.
};

// Both fields have the size of the strips and hold offsets in pixels.
struct FlowMatcher::Flows {
    cv::Mat2f forward;  ///< From the reference to the frame.
    cv::Mat2f backward;
};

namespace {

constexpr int kSmallestOverlap = 21;
/// How far the backward flow may miss the start of the forward flow, in pixels.
constexpr float kLargestError = 2;

/// NV12 frames have become BGR on the processor, and RGBA on the GPU.
ePixelFormat formatOf(const cv::Mat& picture, ePixelFormat fed) {
    if (picture.channels() == 1) return ePixelFormat::GRAY;
    if (picture.channels() == 4) return fed == ePixelFormat::BGRA32 ? fed : ePixelFormat::RGBA32;
    const bool redFirst = fed == ePixelFormat::RGB24 || fed == ePixelFormat::RGBA32;
    return redFirst ? ePixelFormat::RGB24 : ePixelFormat::BGR24;
}

Status makeSmoothGray(const cv::Mat& picture, ePixelFormat fed, cv::Mat1b& smooth) {
    cv::Mat gray;
    QORM_TRY(ConvertImageFormat(picture, formatOf(picture, fed), ePixelFormat::GRAY, gray, false, 0, 0));
    cv::blur(gray, smooth, {2, 2});
    return success();
}

bool wrapsAround(const Overlap& overlap, cv::Rect common, const CaptureLayout& layout) {
    if (overlap.isRowView()) return false;
    // The right end of a rectangle is exclusive, so it equals the width when the last column
    // belongs to the overlap.
    return common.br().x == overlap.panoWidth ||
           (layout.layout_code_ == CaptureLayout::kSphereOf25 && overlap.frame.cols == overlap.panoWidth);
}

}  // namespace

FlowMatcher::FlowMatcher(const StitchSettings& settings, StopCheck mustStop)
    : settings_(settings),
      mustStop_(std::move(mustStop)),
      dis_flow_(cv::DISOpticalFlow::create(cv::DISOpticalFlow::PRESET_ULTRAFAST)),
      fds_flow_(flow::FDSFlow::create(flow::FDSFlow::kFastest)) {
    // Scale 0 carries the flow down to full resolution, where the preset would stop at a coarser
    // one.
    dis_flow_->setFinestScale(0);
    fds_flow_->finest_scale = 0;
    // The backward call gets the two masks swapped, so masks from the call before wouldn't fit.
    fds_flow_->reuse_masks = false;
}

FlowPoints FlowMatcher::GetFlowPoints2(const Overlap& overlap) {
    const cv::Rect common = cv::boundingRect(overlap.code > 1);
    if (common.width < kSmallestOverlap || common.height < kSmallestOverlap) return {};
    Strips strips{.rect = common, .wraparound = wrapsAround(overlap, common, settings_.layout)};
    // The halves can be swapped sensibly just over the full width, so the strip grows to it. The
    // points stay in this swapped order, and wraparound_ tells the receiver so.
    if (strips.wraparound) strips.rect = {0, common.y, overlap.frame.cols, common.height};

    FlowPoints points{.wraparound_ = strips.wraparound};
    const ePixelFormat format = settings_.format.pixel_format_;
    const cv::Mat colour = strips.cut(overlap.frame);
    if (!makeSmoothGray(strips.cut(overlap.reference), format, strips.reference).ok()) return points;
    if (!makeSmoothGray(colour, format, strips.frame).ok()) return points;

    // Cameras that were refined already place the tile well enough, so the shift stays zero for
    // them, as it does when the estimate fails.
    if (settings_.prealignsFlow() && !overlap.isRefined && !overlap.isRowView())
        strips.shift = EstimateShiftAndAlign(strips.reference, strips.frame).value_or(cv::Point2f());
    const Flows flows = flowsBetween(strips, overlap);
    // After a cancel the backward flow may still be all zeros, and comparing against it would
    // judge the pairs wrongly.
    if (mustStop_()) return points;
    const OverlapStrip strip{.gray = strips.frame, .colour = colour, .code = strips.cut(overlap.code)};
    points.pairs = reliablePairs(flowGrid(strip, overlap.step, settings_), strips, flows);
    return points;
}

FlowMatcher::Flows FlowMatcher::flowsBetween(Strips& strips, const Overlap& overlap) {
    // A flow that is passed in is where the search starts.
    Flows flows{cv::Mat2f::zeros(strips.rect.size()), cv::Mat2f::zeros(strips.rect.size())};
    const auto calcWithin = [&](const cv::Mat& referenceMask, const cv::Mat& frameMask) {
        fds_flow_->calc(strips.reference, strips.frame, flows.forward, {referenceMask, frameMask});
        if (!mustStop_())
            fds_flow_->calc(strips.frame, strips.reference, flows.backward, {frameMask, referenceMask});
    };
    // Row views bring a mask for each picture, while layouts of 5 use the common area for both.
    // The rest is computed without masks, and reliablePairs sorts out the empty places.
    if (overlap.isRowView()) {
        calcWithin(strips.cut(overlap.referenceMask), strips.cut(overlap.frameMask));
    } else if (settings_.layout.num_images_ == 5) {
        const cv::Mat common = strips.cut(overlap.code) == 2;
        calcWithin(common, common);
    } else {
        dis_flow_->calc(strips.reference, strips.frame, flows.forward);
        if (!mustStop_()) dis_flow_->calc(strips.frame, strips.reference, flows.backward);
    }
    return flows;
}

PointPairs FlowMatcher::reliablePairs(const std::vector<cv::Point>& grid, const Strips& strips,
                                      const Flows& flows) const {
    const float longestFlow = settings_.layout.isFullSphere() ? 100 : 50;
    const cv::Rect2f inside({}, cv::Size2f(strips.rect.size()));
    const cv::Point2f corner = strips.rect.tl();
    // Reads the backward flow where the forward flow lands, so back(point) already belongs to the
    // landing place of that point.
    const cv::Mat2f back =
        mapsOfFlow(flows.forward).read(flows.backward, cv::INTER_LINEAR, cv::BORDER_CONSTANT);

    PointPairs pairs;
    for (const cv::Point point : grid) {
        const cv::Point2f flow(flows.forward(point));
        const cv::Point2f landing = cv::Point2f(point) + flow;
        if (std::abs(flow.x) > longestFlow || std::abs(flow.y) > longestFlow || !inside.contains(landing))
            continue;
        // Must follow the test against inside, which keeps the rounded landing within the strips.
        if (!strips.bothShow(point) || !strips.bothShow({cvFloor(landing.x), cvFloor(landing.y)})) continue;
        // Flows that agree cancel out. A flow of (10, 0) with (-9, 1) back leaves (1, 1), and 2 <=
        // 4 keeps it; (-7.5, 0) back leaves 6.25 and drops it.
        const cv::Point2f error = flow + cv::Point2f(back(point));
        if (error.dot(error) <= kLargestError * kLargestError) {
            // src lies on the tile and dst on the panorama. With the corner at (200, 50), no
            // shift, and a flow of (2, -1) at (30, 40), dst is (230, 90) and src is (232, 89). The
            // shift accounts for the alignment done beforehand.
            pairs.push_back({.src = landing + corner + strips.shift, .dst = cv::Point2f(point) + corner});
        }
    }
    return pairs;
}

}  // namespace qorm::elasticflow
