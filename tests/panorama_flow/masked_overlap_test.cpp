/*
 * Checks that the flow matcher finds point pairs of a known shift although one picture is partly
 * black. slantingOverlap builds the input, and expectPairsOfTheShift averages how far src - dst
 * lies from the shift, for two capture layouts.
 */
#include "panorama/feed/flow_matcher.h"
#include "panorama_flow/texture.h"

namespace {

using namespace qorm::elasticflow;

const cv::Size kSize(300, 200);
const cv::Point2f kShift(3.4f, -1.6f);

/// Two pictures that both show the part below a slanting line.
Overlap slantingOverlap() {
    const Texture texture(kSize);
    cv::Mat shown = cv::Mat::zeros(kSize, CV_8U);
    cv::fillConvexPoly(shown, std::vector<cv::Point>{{0, 0}, {299, 120}, {299, 199}, {0, 199}}, 255);
    // The code is 255 / 255 + 1 = 2 below the line, where both pictures show something, and 0 + 1
    // = 1 above it, where only the reference does.
    return {.frame = texture.movedBy(kShift) & shown,
            .reference = texture.still(),
            .code = shown / 255 + 1,
            .step = 1};
}

void expectPairsOfTheShift(int layout, const Overlap& overlap) {
    const StitchSettings settings{.layout = CaptureLayout(layout)};
    const PointPairs pairs = FlowMatcher(settings).GetFlowPoints2(overlap).pairs;
    ASSERT_GT(pairs.size(), 100);
    double error = 0;
    for (const auto& pair : pairs)
        error += cv::norm(pair.src - pair.dst - kShift);
    EXPECT_LT(error / pairs.size(), 0.2);
}

TEST(MaskedOverlap, OfARowOfFiveIsMatchedWhereBothTilesShowSomething) {
    expectPairsOfTheShift(CaptureLayout::kRowOf5, slantingOverlap());
}

TEST(MaskedOverlap, OfARowViewIsMatchedWithinEachPicturesMask) {
    Overlap overlap = slantingOverlap();
    // The frame is black above the line, so its mask takes code 2 alone. The reference is whole
    // and takes both codes.
    overlap.frameMask = overlap.code == 2;
    overlap.referenceMask = overlap.code > 0;
    expectPairsOfTheShift(CaptureLayout::kSphereOf18, overlap);
}

}  // namespace
