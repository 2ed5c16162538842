/*
 * Finds the forearm that belongs to a hand in a matte, and paints the hand itself into the matte.
 * Both jobs first scale the joints to matte pixels and measure by the palm's length there. armOf
 * rates the matte along several bends of the wrist; its result steers the search in the next frame
 * and tells drawHand which gap to close. The matte must hold one float channel.
 */
#include "effects/blur/hands/hand_shape.h"

#include <algorithm>
#include <cmath>

#include <opencv2/imgproc.hpp>

namespace vexa::bokeh {
namespace {

using hands::Joints;
using hands::kWrist;

constexpr int kPalm[] = {0, 1, 2, 5, 9, 13, 17};  // Its outline.
constexpr std::pair<int, int> kBones[] = {{0, 1},   {1, 2},   {2, 3},   {3, 4},   {0, 5},   {5, 6},
                                          {6, 7},   {7, 8},   {5, 9},   {9, 10},  {10, 11}, {11, 12},
                                          {9, 13},  {13, 14}, {14, 15}, {15, 16}, {13, 17}, {17, 18},
                                          {18, 19}, {19, 20}, {0, 17}};

// In lengths of the palm.
constexpr float kFinger = 0.22F, kForearm = 0.5F, kForearmsLength = 1.5F;

constexpr float kMostBent = 1.4F;  // Radians.

Joints inMatte(Joints joints, const cv::Mat& matte, cv::Size2f picture) {
    // One factor serves both axes, so matte and picture must have the same proportions: for 1280
    // pixels against 320, (640, 360) becomes (160, 90).
    for (cv::Point2f& joint : joints)
        joint *= static_cast<float>(matte.cols) / picture.width;
    return joints;
}

float distance(cv::Point2f one, cv::Point2f other) {
    return static_cast<float>(cv::norm(one - other));
}

/// Also of a hand that points at the camera.
float palmLength(const Joints& joints) {
    // Foreshortening shrinks the distances from the wrist but hardly the width across the
    // knuckles, so that width counts too: 50 pixels stand for a length of 80.
    return std::max({distance(joints[kWrist], joints[9]), distance(joints[kWrist], joints[5]),
                     distance(joints[kWrist], joints[17]), 1.6F * distance(joints[5], joints[17])});
}

/// The strip where a forearm may be.
struct Strip {
    float share = 0;     ///< What the matte has of it, as far as it lies within the picture.
    bool begins = true;  ///< The matte has it right below the wrist.
    cv::Point2f begin;   ///< Where it has it otherwise; the wrist if nowhere.
};

Strip stripAlong(const cv::Mat& matte, cv::Point2f wrist, cv::Point2f forearm) {
    constexpr int kSteps = 10, kNearWrist = 4;
    // A ninth of the forearm's vector, turned by a right angle: with 1.5 palms of length the outer
    // samples lie a sixth of a palm from the middle.
    const cv::Point2f across = cv::Point2f(-forearm.y, forearm.x) * (kForearm / kForearmsLength / 3);
    Strip strip{.begin = wrist};
    float sum = 0;
    int count = 0;
    for (int step = 0; step <= kSteps; ++step) {
        const cv::Point2f middle = wrist + forearm * (static_cast<float>(step) / kSteps);
        float here = 0;
        int seen = 0;
        for (int side = -1; side <= 1; ++side) {
            const cv::Point place = middle + side * across;
            if (!cv::Rect({}, matte.size()).contains(place)) continue;
            here += matte.at<float>(place);
            ++seen;
        }
        // Three samples must sum to more than 2.7. A step wholly outside the matte compares 0 with
        // 0 and so counts as missing.
        const bool isThere = here > 0.9F * static_cast<float>(seen);
        if (!isThere && step <= kNearWrist) strip.begins = false;
        // The wrist marks that no place has been found yet, so only the first solid step after a
        // gap is kept.
        if (isThere && !strip.begins && strip.begin == wrist) strip.begin = middle;
        sum += here;
        count += seen;
    }
    if (count > 0) strip.share = sum / static_cast<float>(count);
    return strip;
}

}  // namespace

Arm armOf(const Joints& joints, const std::optional<Arm>& last, const cv::Mat& matte, cv::Size2f picture) {
    const float lastBent = last ? last->bent : 0;
    // A wrist bends slowly, and an arm may be missing now and then.
    const float steadiness = last ? 0.6F : 0.1F;
    const Joints own = inMatte(joints, matte, picture);
    const cv::Point2f wrist = own[kWrist], down = wrist - own[9];
    const cv::Point2f straight =
        down * (kForearmsLength * palmLength(own) / (distance(wrist, own[9]) + 1e-6F));
    Arm arm;
    float best = -1;
    bool begins = false;
    for (const float change : {0.0F, -0.35F, 0.35F, -0.7F, 0.7F, -1.05F, 1.05F, -1.4F, 1.4F}) {
        const float bent = std::clamp(lastBent + change, -kMostBent, kMostBent);
        const float c = std::cos(bent), s = std::sin(bent);
        const cv::Point2f forearm(c * straight.x - s * straight.y, s * straight.x + c * straight.y);
        const Strip strip = stripAlong(matte, wrist, forearm);
        begins |= strip.begins;
        // With a last arm, a turn of 0.35 costs 0.21, so a share of 0.9 there (0.69) loses to 0.7
        // at the old angle; without one it costs 0.035 and wins.
        const float likely = strip.share - steadiness * std::abs(bent - lastBent);
        if (likely > best) {
            best = likely;
            arm = {.share = strip.share, .bent = bent, .begin = strip.begin, .end = wrist + forearm};
        }
    }
    // One direction with the matte right below the wrist is enough to show that nothing is
    // missing, even if another rated best.
    if (begins) arm.begin = wrist;
    return arm;
}

void drawHand(cv::Mat& matte, const Joints& joints, const Arm& arm, cv::Size2f picture) {
    constexpr int kFine = 8;  // It is drawn so many times as large, and then averaged.
    const Joints own = inMatte(joints, matte, picture);
    const float palm = palmLength(own);
    std::vector<cv::Point2f> all(own.begin(), own.end());
    all.push_back(arm.begin);
    // Half a palm and two pixels exceed half the widest stroke, so strokes are cut off only by the
    // matte's edge.
    const cv::Point margin = cv::Point(1, 1) * (static_cast<int>(palm * kForearm) + 2);
    const cv::Rect around = cv::boundingRect(all);
    const cv::Rect part = cv::Rect(around.tl() - margin, around.br() + margin) & cv::Rect({}, matte.size());
    if (part.empty()) return;

    cv::Mat drawn = cv::Mat::zeros(part.size() * kFine, CV_8U);
    const auto at = [&](cv::Point2f point) { return cv::Point((point - cv::Point2f(part.tl())) * kFine); };
    const auto line = [&](cv::Point2f from, cv::Point2f to, float width) {
        cv::line(drawn, at(from), at(to), 255, std::max(cvRound(width * palm * kFine), 1));
    };
    std::vector<cv::Point> outline;
    for (const int joint : kPalm)
        outline.push_back(at(own[joint]));
    cv::fillPoly(drawn, std::vector{outline}, 255);
    for (const auto& [from, to] : kBones)
        line(own[from], own[to], kFinger);
    if (arm.begin != own[kWrist]) line(own[kWrist], arm.begin, kForearm);

    cv::Mat hand;
    cv::resize(drawn, hand, part.size(), 0, 0, cv::INTER_AREA);
    hand.convertTo(hand, CV_32F, 1.0 / 255);
    // A view of the matte's own pixels, so the maximum lands there and never lowers what the matte
    // had.
    cv::Mat place = matte(part);
    cv::max(place, hand, place);
}

}  // namespace vexa::bokeh
