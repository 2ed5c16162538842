#include "tracking/recovery/occlution_detect.h"

#include <gmock/gmock.h>

#include "support/drawn_scenes.h"

namespace vexa {
namespace {

using drawn_scenes::kSize;

/// A red figure stands on green ground. A share of it is hidden by a wall that comes from the left.
cv::Mat scene(const cv::Rect& figure, double hidden = 0) {
    static const cv::Mat ground = drawn_scenes::mottled(kSize, {80, 130, 100}, 1);
    static const cv::Mat red = drawn_scenes::mottled(kSize, {80, 80, 160}, 2);
    static const cv::Mat stone = drawn_scenes::mottled(kSize, {130, 120, 90}, 3);
    cv::Mat image = ground.clone();
    red(cv::Rect({}, figure.size())).copyTo(image(figure));
    const cv::Rect wall(0, 0, figure.x + cvRound(hidden * figure.width), kSize.height);
    if (hidden > 0) stone(wall).copyTo(image(wall));
    return image;
}

TEST(OcclutionDetect, AgreesWithTheTruthAtEachSizeAndPlace) {
    for (const cv::Rect& start :
         {cv::Rect(300, 200, 20, 45), cv::Rect(200, 100, 200, 300), cv::Rect(0, 0, 60, 60),
          cv::Rect(530, 400, 100, 60), cv::Rect(100, 50, 450, 400)}) {
        SCOPED_TRACE(testing::Message() << start);
        OcclutionDetect detector;
        ASSERT_EQ(detector.Init(scene(start), start), 0);
        cv::Rect box = start;
        for (int frame = 0; frame < 5; ++frame) {  // It comes nearer, and it gets darker.
            box += cv::Size(1, 3);
            EXPECT_EQ(detector.Detect(scene(box) * (1 - 0.02 * frame), box), false) << frame;
        }
        for (const double hidden : {0., 0.3, 0.6, 1., 0.})
            EXPECT_EQ(detector.Detect(scene(box, hidden), box), hidden > 0) << hidden;
    }
}

TEST(OcclutionDetect, LearnsNewColoursOnlyWhileTheSizeChanges) {
    const cv::Mat yellow = drawn_scenes::mottled(kSize, {60, 150, 170}, 4);
    for (const bool changes : {false, true}) {
        OcclutionDetect detector;
        cv::Rect box(300, 200, 60, 60);
        ASSERT_EQ(detector.Init(scene(box), box), 0);
        std::optional<bool> isHidden;
        for (int yellowRows = 1; yellowRows <= 30; ++yellowRows) {
            if (changes) box.width = box.height = 60 + yellowRows % 2 * 3;
            cv::Mat image = scene(box);
            const cv::Rect top(box.tl(), cv::Size(box.width, yellowRows));
            yellow(top).copyTo(image(top));
            isHidden = detector.Detect(image, box);
        }
        EXPECT_EQ(isHidden, !changes);
    }
}

TEST(OcclutionDetect, CopesWithPoorPictures) {
    const cv::Rect box(100, 100, 50, 50);
    for (const cv::Scalar& colour : {cv::Scalar(0, 0, 0), cv::Scalar(0, 0, 255), cv::Scalar::all(128)}) {
        OcclutionDetect detector;
        const cv::Mat plain(kSize, CV_8UC3, colour);
        ASSERT_EQ(detector.Init(plain, box), 0);
        EXPECT_EQ(detector.Detect(plain, box), false);
        EXPECT_EQ(detector.Detect(plain, {{}, kSize}), false);
        EXPECT_EQ(detector.Detect(plain, {-1e5, -1e5, 2e5, 1e6}), false);
    }
    OcclutionDetect detector;
    const cv::Mat image = scene(box);
    EXPECT_EQ(detector.Detect(image, box), std::nullopt);
    EXPECT_EQ(detector.Init({}, box), 2);
    EXPECT_EQ(detector.Init(cv::Mat(kSize, CV_8UC1), box), 3);
    for (const cv::Rect2d& outside : {cv::Rect2d(640, 0, 50, 50), cv::Rect2d(9, 9, 0.5, 9), cv::Rect2d()})
        EXPECT_EQ(detector.Init(image, outside), 39);
    EXPECT_EQ(detector.Init(cv::Mat(1, 2, CV_8UC4, cv::Scalar::all(9)), {0, 0, 1, 1}), 0);
}

}  // namespace
}  // namespace vexa
