#pragma once

#include "panorama/flow/flow_level.h"
#include "panorama/flow/flow_settings.h"

/// What is prepared on each level before the search, and what is done to its motion afterwards.
namespace qorm::flow {

struct FlowInput {
    cv::Mat first;
    cv::Mat second;
    std::vector<cv::Mat> masks;  ///< Only a pair is used.
    cv::Mat flow;                ///< The caller's guess; may be empty.
    cv::Mat previousFlow;        ///< Needed beside a guess with `use_previous_flow`.
};

/// Fills the levels `finest_scale` to `coarsest_scale`. A pyramid that isn't empty must be one for images of
/// the same size and for the same levels and patches; its memory is used again.
void buildLevels(const FlowInput& input, const FlowSettings& settings, FlowPyramid& pyramid);

/// Makes a list for each level from list 0, unless there are none or all.
void scaleRegionLists(std::vector<std::vector<DescentRegion>>& lists, cv::Size input,
                      const FlowPyramid& pyramid);

/// The image and its halves, one for each level from 0 on; none for an empty image.
[[nodiscard]] std::vector<cv::Mat> buildConfidencePyramid(const cv::Mat& confidence, int coarsestLevel);

/// Where the level's confidence is 0, its dense motion gives way to the caller's guess, if there is one.
void pullTowardInitialFlow(const cv::Mat1b& confidence, FlowLevel& level);

/// The same motion for an image of another size, on which it is `factor` times as long.
void resizeMotion(const Motion& motion, Motion& resized, cv::Size size, double factor);

/// Writes the level's dense motion into a two-channel flow of the input's size.
void enlargeToFlow(const FlowLevel& level, cv::Mat& flow);

}  // namespace qorm::flow
