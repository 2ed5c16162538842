/*
 * Tests how samples of a target and of other people decide who the target is. SampleGalleries
 * learns features from candidates and scores new ones; FindNearTrack and FindAnywhere pick a
 * candidate by score and distance ratio, and ThinOut limits the detections beforehand. The
 * features are made up, so that two candidates look either exactly alike or not alike at all.
 */
#include <cmath>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "support/scripted_trackers.h"
#include "tracking/controllers/galleries/sample_galleries.h"

namespace vexa {
namespace {

using testing::ElementsAre;

const cv::Rect2d kTarget(100, 100, 60, 180);

cv::Rect2d moved(double x) {
    return kTarget + cv::Point2d(x, 0);
}

// The feature is 1 at the index looks and 0 elsewhere. Different indices give vectors at right
// angles, so a score is close to a whole number. looks has to be below kReIDFeatureLength.
ReIDCandidate candidateAt(const cv::Rect2d& box, int looks) {
    ReIDCandidate candidate{.detection = scripted::found("person", box),
                            .feature = cv::Mat::zeros(1, kReIDFeatureLength, CV_32F)};
    candidate.feature.at<float>(looks) = 1;
    return candidate;
}

TEST(SampleGalleries, LearnFromWhoeverIsClearlyTheTargetOrClearlyAnother) {
    struct {
        double first, second;  ///< How far two people are from the target.
        std::pair<long, long> scores;
    } const cases[] = {
        {10, 300, {1, -1}}, {10, -10, {0, 0}},  // Either may be it.
        {15, 55, {0, 0}},                       // The second hides too much of the first,
        {15, 62, {1, 0}},                       // or less, but may be a part of them.
        {50, 300, {0, -1}},
    };
    // The boxes are 60 wide. One moved by 15 shares 45 with the target; a second at 55 covers 20
    // of that first one, which is too much, and one at 62 covers 13, which isn't. A score of 1
    // means learned as the target, -1 as another, and 0 not at all.
    for (const auto& [first, second, scores] : cases) {
        std::vector candidates{candidateAt(kTarget, 0), candidateAt(moved(first), 1),
                               candidateAt(moved(second), 2)};
        SampleGalleries samples(0.0001);
        EXPECT_EQ(samples.Learn(candidates, kTarget), scores != std::pair(0L, 0L));
        samples.Score(candidates);
        EXPECT_EQ(std::pair(std::lround(candidates[1].score), std::lround(candidates[2].score)), scores)
            << first << " " << second;
    }
}

TEST(SampleGalleries, KeepSomeOfAllTimes) {
    SampleGalleries samples(0.0001);
    for (int looks = 0; looks < kReIDFeatureLength; ++looks)
        samples.AddTarget(candidateAt(kTarget, looks));
    std::vector<ReIDCandidate> all;
    for (int looks = 0; looks < kReIDFeatureLength; ++looks)
        all.push_back(candidateAt(kTarget, looks));
    samples.Score(all);
    EXPECT_GT(all.front().score, 0.9);
    EXPECT_GT(all.back().score, 0.9);
    // No two looks are alike, so a candidate scores high only if its own sample was kept. The
    // count is thus the number of samples left, between 36 and 71, with the first and the last
    // among them.
    const auto known = std::ranges::count_if(all, [](const auto& one) { return one.score > 0.9; });
    EXPECT_GT(known, 35);
    EXPECT_LT(known, 72);
}

TEST(SampleGalleries, TellTwinsFromStrangers) {
    SampleGalleries samples(0.0001);
    ReIDCandidate unknown = candidateAt(kTarget, 0);
    // This sets all elements to zero. Such a feature has no direction to compare, so it mustn't
    // match even the equal sample added next.
    unknown.feature = 0;
    samples.AddTarget(unknown);
    samples.AddTarget(candidateAt(kTarget, 1));
    std::vector candidates{unknown, candidateAt(kTarget, 1), candidateAt(kTarget, 2)};
    samples.Score(candidates);
    EXPECT_FALSE(candidates[0].looksLikeTarget());
    EXPECT_TRUE(candidates[1].looksLikeTarget());
    EXPECT_FALSE(candidates[2].looksLikeTarget());

    samples.Learn(std::vector{unknown, candidateAt(moved(300), 1)}, kTarget);
    samples.Score(candidates);
    // The same looks are now known from the target and from a stranger, so 1 and -1 cancel out,
    // and both are equally far, which makes the ratio 1.
    EXPECT_EQ(candidates[1].score, 0);
    EXPECT_EQ(candidates[1].distanceRatio, 1);
}

TEST(ReIDCandidate, IsTheTargetNearItsTrackFirst) {
    struct Entry {
        double x;
        float score;
        float ratio;
    };
    struct {
        std::vector<Entry> entries;  ///< The first is the tracked box.
        std::optional<std::size_t> near, anywhere;
    } const cases[] = {
        {{{0, 1, 0.9f}, {300, 2, 1}}, 1, 1},
        {{{0, 1, 0.9f}, {300, 3, 1}, {30, 2, 1}}, 2, 1},
        {{{0, 2, 1}, {10, 2, 1}}, 0, 0},      // The first of equals.
        {{{0, 1, 1}, {10, 0.9f, 9}}, {}, 1},  // It is no better than what is tracked.
        {{{0, 1.4f, 1.4f}, {10, 1.4f, 1}}, {}, {}},
    };
    for (const auto& [entries, near, anywhere] : cases) {
        std::vector<ReIDCandidate> candidates;
        for (const Entry& entry : entries) {
            candidates.push_back(candidateAt(moved(entry.x), 0));
            candidates.back().score = entry.score;
            candidates.back().distanceRatio = entry.ratio;
        }
        // Near the track, 30 away with score 2 beats 300 away with score 3, and a far one is taken
        // only if nothing near will do. A score of 2 or a ratio of 9 is enough to be chosen
        // anywhere, 1.4 in both isn't.
        EXPECT_EQ(FindNearTrack(candidates, 0), near);
        EXPECT_EQ(FindAnywhere(candidates), anywhere);
    }
}

TEST(ThinOut, KeepsWhatMayBeTheTargetAndTheLargest) {
    const auto leftOf = [](const std::vector<cv::Rect2d>& boxes, int most) {
        std::vector<ObjectDetection> detections;
        for (const cv::Rect2d& box : boxes)
            detections.push_back(scripted::found("person", box));
        ThinOut(detections, kTarget, most);
        std::vector<double> places;
        for (const ObjectDetection& one : detections)
            places.push_back(one.box.x);
        return places;
    };
    const auto stranger = [](double x, double height) { return cv::Rect2d(x, 0, 20, height); };
    // The two at the target stay and come first. The three places left go to the tallest
    // strangers, with 60, 50 and 70, in their old order.
    EXPECT_THAT(leftOf({stranger(300, 40), moved(10), stranger(301, 60), stranger(302, 20), stranger(303, 50),
                        moved(-10), stranger(304, 30), stranger(305, 70)},
                       5),
                ElementsAre(110, 90, 301, 303, 305));
    // Whoever may be the target is kept even beyond the limit: four stay where three are allowed,
    // and the stranger goes despite his size.
    EXPECT_THAT(leftOf({moved(1), moved(2), moved(3), stranger(300, 99), moved(4)}, 3),
                ElementsAre(101, 102, 103, 104));
    // Strangers of equal size at the cut go together. Three of 40 with room for two leave nobody,
    // rather than an arbitrary pair.
    EXPECT_THAT(leftOf({stranger(300, 40), stranger(301, 40), stranger(302, 40)}, 2), ElementsAre());
    // Within the limit nothing is dropped or reordered, so the stranger stays in front.
    EXPECT_THAT(leftOf({stranger(300, 40), moved(1)}, 2), ElementsAre(300, 101));
}

}  // namespace
}  // namespace vexa
