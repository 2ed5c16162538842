/*
 * Tests what a track remembers: the looks in a feature bank, and the frames and places at which it
 * was seen. Features are two-dimensional unit vectors given by an angle, so expected distances
 * follow from cosines. The presence tests use frame numbers and boxes alone to decide whether two
 * tracks could be one person.
 */
#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "tracking/crowds/people/feature_bank.h"
#include "tracking/crowds/people/presence.h"
#include "tracking/reid/feature_rows.h"

namespace vexa::mot_frame {
namespace {

/// Its cosine distance from another is 1 less the cosine of the angle between them.
cv::Mat feature(double angle) {
    return cv::Mat1f(1, 2) << std::cos(angle), std::sin(angle);
}

TEST(FeatureBank, TakesWhatAgreesAndStaysSmall) {
    for (const auto& [rules, thinned] : {std::pair{&kPersonBank, 37}, {&kFaceBank, 13}}) {
        FeatureBank bank(*rules);
        bank.Offer({}, 0);
        EXPECT_TRUE(bank.IsEmpty());
        bank.Offer(feature(0), 0);
        // The distance from the first is 1 - cos(1) = 0.46, too far to agree, so the bank keeps
        // its size of 1.
        bank.Offer(feature(1), 1);
        EXPECT_EQ(bank.Size(), 1);
        // Steps of 0.01 radians stay close to what is already held, so the bank fills to its
        // limit. The offer after that makes it thin itself out.
        for (int frame = 2; bank.Size() < rules->limit; ++frame)
            bank.Offer(feature(0.01 * frame), frame);
        bank.Offer(feature(0), 1000);
        EXPECT_EQ(bank.Size(), thinned);
    }
}

TEST(FeatureBank, JudgesByTheNearestFive) {
    FeatureBank bank(kPersonBank);
    for (const double angle : {0., 0.25, 0.5, 0.75, 1., 1.25})
        bank.Offer(feature(angle), 0);
    ASSERT_EQ(bank.Size(), 6);
    cv::Mat queries;
    cv::vconcat(feature(0), cv::Mat::zeros(1, 2, CV_32F), queries);
    const std::vector<ReidStat> stats = bank.Compare(queries);
    EXPECT_NEAR(stats[0].min_dist, 0, 1e-6);
    // The sixth feature, at 1 - cos(1.25) = 0.68, is left out. The sum of the five nearest is
    // 0.88, which gives a mean of 0.176; four of them are near enough to vote for a match, hence
    // 0.8.
    EXPECT_NEAR(stats[0].mean_dist, (0.0311 + 0.1224 + 0.2683 + 0.4597) / 5, 1e-3);
    EXPECT_EQ(stats[0].pos_vote_acc, 0.8);
    // A row of zeros has no direction, so it is at distance 1 from everything instead of giving a
    // division by zero.
    EXPECT_EQ(stats[1].min_dist, 1);
    EXPECT_EQ(stats[1].mean_dist, 1);
    EXPECT_EQ(stats[1].pos_vote_acc, 0);
}

TEST(FeatureDistances, AreThoseOfCosinesForRowsOfUnitLength) {
    cv::Mat rows(5, 29, CV_32F);
    cv::randn(rows, 0, 1);
    cv::Mat cosines;
    util::CosineDistanceMatrix(rows, rows, cosines);
    // The rows are scaled only after the cosines were taken from the unscaled ones, as
    // FeatureDistanceMatrix needs unit length.
    for (int row = 0; row < rows.rows; ++row)
        rows.row(row) /= cv::norm(rows.row(row));
    EXPECT_LT(cv::norm(util::FeatureDistanceMatrix(rows, rows), cosines, cv::NORM_INF), 1e-6);
}

TEST(Presence, TellsWhetherTwoTracksCanBeOnePerson) {
    const cv::Rect2d here(0, 0, 50, 100), there(200, 0, 50, 100);
    const auto seen = [&](std::initializer_list<std::pair<int, cv::Rect2d>> places) {
        Presence presence(places.begin()->first, places.begin()->second);
        for (const auto& [frame, box] : places)
            presence.Add(frame, box);
        return presence;
    };
    const Presence track = seen({{10, here}, {11, here}, {20, here}});
    // The frames interleave without a clash: three frames lie between 11 and 14, enough to cross
    // 200 pixels. One frame, as from 9 to 10 or 11 to 12 below, is not enough.
    EXPECT_TRUE(track.Complements(seen({{5, there}, {14, there}})));
    EXPECT_TRUE(track.Complements(seen({{9, here}, {12, here}})));
    EXPECT_FALSE(track.Complements(seen({{9, there}})));
    EXPECT_FALSE(track.Complements(seen({{12, there}})));
    // Both were seen in frame 11, and one person can't be in two tracks at once, even at the same
    // place.
    EXPECT_FALSE(track.Complements(seen({{5, here}, {11, here}})));

    Presence both = track;
    both.Absorb(seen({{5, there}, {14, there}}));
    EXPECT_FALSE(both.Complements(seen({{14, there}})));
    EXPECT_TRUE(both.Complements(seen({{17, there}})));
    // Another 485 sightings must not push out frame 14, which came from the absorbed track.
    for (int frame = 30; frame < 1000; frame += 2)
        both.Add(frame, here);
    EXPECT_FALSE(both.Complements(seen({{14, there}})));
}

}  // namespace
}  // namespace vexa::mot_frame
