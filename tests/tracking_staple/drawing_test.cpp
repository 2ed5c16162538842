#include "tracking/common/drawing.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "tracking/common/samples.h"
#include "tracking/recovery/distractor_view.h"

using namespace vexa;

namespace {

TEST(DrawCurves, GoesFromTheOriginToTheEndOfTheAxes) {
    for (const int length : {2, 3, 7, 20, 500}) {  // The ticks depend on the length.
        std::vector<double> line(length);
        for (int i = 0; i < length; ++i)
            line[i] = i;
        const cv::Mat3b plot = DrawCurves({line, {length - 1.}});
        const cv::Vec3b first(255, 0, 0);
        EXPECT_EQ(plot(121, 1149), first) << length;
        EXPECT_EQ(plot(320, 650), first) << length;
    }
    for (const double value : {0., -1., double{NAN}, double{INFINITY}})
        EXPECT_FALSE(DrawCurves({{value, value, value}}).empty());
    EXPECT_FALSE(DrawCurves({}).empty());
}

TEST(Heatmaps, GoFromTheLowestValueToTheHighest) {
    const cv::Mat1f values = (cv::Mat1f(1, 3) << -2, 0, 2);
    const cv::Mat3b hot = ToHotHeatmap(values);
    EXPECT_EQ(hot(0, 0), cv::Vec3b(0, 0, 0));
    EXPECT_EQ(hot(0, 2), cv::Vec3b(255, 255, 255));
    const cv::Mat3b jet = ToJetHeatmap(values);
    EXPECT_EQ(jet(0, 0), cv::Vec3b(128, 0, 0));
    EXPECT_EQ(jet(0, 2), cv::Vec3b(0, 0, 128));
    const cv::Mat3b flat = ToHotHeatmap(cv::Mat1f(2, 2, 7.F));
    EXPECT_EQ(flat(1, 1), flat(0, 0));
}

TEST(DistractorView, DrawsThoseJustSeenThicker) {
    std::vector<DistractorTrack> tracks{{0, 0.5, {40, 40, 60, 80}, {}}, {1, 0.5, {140, 40, 60, 80}, {}}};
    tracks[1].Append({140, 40, 60, 80});
    cv::Mat3b picture(200, 300, cv::Vec3b());
    DrawDistractorTracks(picture, tracks, 3, true);
    EXPECT_EQ(picture(80, 41), cv::Vec3b(255, 0, 0));
    EXPECT_EQ(picture(80, 140), cv::Vec3b(0, 255, 0));
    EXPECT_EQ(picture(80, 141), cv::Vec3b());
}

TEST(DecimateSamples, KeepsEverySecondOne) {
    for (const int count : {0, 1, 4, 5}) {
        std::vector<cv::Mat> samples;
        cv::Mat1f rows(count, 2);
        for (int i = 0; i < count; ++i) {
            rows.row(i) = static_cast<float>(i);
            samples.emplace_back(1, 1, CV_32F, cv::Scalar(i));
        }
        cv::Mat thinned = rows;
        DecimateSamples(samples, thinned);
        ASSERT_EQ(samples.size(), (count + 1) / 2);
        ASSERT_EQ(thinned.size(), cv::Size(2, (count + 1) / 2));
        for (int i = 0; i < thinned.rows; ++i) {
            EXPECT_EQ(samples[i].at<float>(0), 2 * i);
            EXPECT_EQ(thinned.at<float>(i, 1), 2 * i);
        }
    }
}

TEST(StandardizeMat, GivesMeanZeroAndDeviationOne) {
    cv::Mat values = (cv::Mat1f(1, 4) << 1, 2, 3, 4);
    StandardizeMat(values);
    const cv::Mat1f expected = (cv::Mat1f(1, 4) << -1.3416F, -0.4472F, 0.4472F, 1.3416F);
    EXPECT_LT(cv::norm(values, expected, cv::NORM_INF), 1e-4);
    cv::Mat equal = cv::Mat1f(2, 2, 5.F);
    StandardizeMat(equal);
    EXPECT_EQ(cv::norm(equal), 0);
}

}  // namespace
