/*
 * Plays still drawn images to a LongtermTimelaspeTracker at 40 ms a frame and checks in which
 * frames its status changes. start() calls Init, then show() feeds each result box into the next
 * Update, while frame, time and status carry over from one show() to the next. The tests cover an
 * occlusion that ends in time, one that lasts too long, a black image and refused input.
 */
#include <gmock/gmock.h>

#include "support/drawn_scenes.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "tracking/common/debug_pictures.h"
#include "tracking/controllers/timelapse/longterm_timelaspe_tracker.h"

namespace vexa {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

const cv::Rect2d kTarget(280, 200, 60, 80);
// The lambda reads kTarget, so this has to stay below it: variables of one file are initialised
// from top to bottom.
const cv::Mat kRoom = drawn_scenes::Scene{.truth = [](int) { return kTarget; }}.image(0);

/// Something blue in front of the target.
cv::Mat hidden() {
    // Mat copies share their pixels, so without clone() the rectangle would end up in kRoom too.
    cv::Mat image = kRoom.clone();
    cv::rectangle(image, cv::Rect(220, 140, 180, 200), {200, 60, 30}, cv::FILLED);
    return image;
}

struct Timelapse : testing::Test {
    void start() {
        box = kTarget;
        frame = 0;
        ASSERT_EQ(tracker.Init(kRoom, time, box, "unknown"), 0);
    }

    /// Shows the image for a time at 25 frames a second. The result is each frame with another status than
    /// the one before.
    std::vector<std::pair<int, int>> show(const cv::Mat& image, int seconds) {
        std::vector<std::pair<int, int>> changes;
        for (int i = 0; i < 25 * seconds; ++i) {
            const int now = tracker.Update(image, time += 40, box);
            // While the target is missing, Update has to keep the box it was given. Before :: the
            // name status can't mean the member below, so this finds the constant.
            EXPECT_TRUE(now != status::kTargetMissing || tracker.GetTrackedBox() == box);
            box = tracker.GetTrackedBox();
            ++frame;
            if (now != status) changes.emplace_back(frame, now);
            status = now;
        }
        return changes;
    }

    ScratchPc pc;
    LongtermTimelaspeTracker tracker;
    cv::Rect2d box;
    std::int64_t time = 100'000;
    int frame = 0;
    int status = 0;
};

TEST_F(Timelapse, OutlastsAShortOcclusion) {
    start();
    EXPECT_THAT(show(kRoom, 4), testing::IsEmpty());
    // The cover is there from frame 101 to frame 175. Status 3 comes with its 21st frame, and
    // status 0 with the sixth clear one.
    EXPECT_THAT(show(hidden(), 3), ElementsAre(Pair(121, 3)));
    EXPECT_THAT(show(kRoom, 2), ElementsAre(Pair(181, 0)));
    EXPECT_GT(util::BoxIoU(box, kTarget), 0.8);
}

/// The target looked right for the last time in frame 115.
TEST_F(Timelapse, EndsAfterFourSeconds) {
    start();
    show(kRoom, 4);
    EXPECT_THAT(show(hidden(), 5),
                ElementsAre(Pair(121, 3), Pair(217, 2), Pair(218, 3), Pair(223, 2), Pair(224, 3)));
    // Init has to end the old count. start() resets frame but not status, so the change back from
    // 3 falls into the show() whose result isn't checked.
    start();
    show(kRoom, 1);
    EXPECT_THAT(show(hidden(), 3), ElementsAre(Pair(43, 3)));
}

TEST_F(Timelapse, ShowsHowACoveredLensCompares) {
    debug::setFolder(pc.folder());
    tracker.ShowSamples(true);
    start();
    show(kRoom, 4);
    const cv::Mat covered(kRoom.size(), CV_8UC3, cv::Scalar());
    const std::string log = outputOf([&] { EXPECT_THAT(show(covered, 1), ElementsAre(Pair(121, 3))); });
    EXPECT_THAT(log, AllOf(HasSubstr("compactness = "), Not(HasSubstr("nan"))));
    for (const char* picture : {"sample_viz", "variance", "dist_mat", "cluster_result", "correlation_plot"})
        EXPECT_FALSE(cv::imread(pc.folder() / (std::string(picture) + "_0001.png")).empty()) << picture;

    ASSERT_EQ(tracker.Init(covered, time, kTarget, "unknown"), 0);
    // The last show() ended in status 3, which would make the first good frame count as a change.
    status = 0;
    EXPECT_THAT(show(covered, 3), testing::IsEmpty());
    EXPECT_TRUE(isTrackable(covered, box)) << box;
}

TEST_F(Timelapse, RefusesWhatItCannotFollow) {
    EXPECT_EQ(tracker.Update(kRoom, time, kTarget), 1);
    EXPECT_EQ(tracker.Init({}, time, kTarget, "unknown"), 1);
    EXPECT_EQ(tracker.Init(kRoom, time, {100, 100, 4.9, 50}, "unknown"), 1);
    EXPECT_EQ(tracker.Init(kRoom, time, {600, 100, 50, 50}, "unknown"), 1);
    start();
    EXPECT_EQ(tracker.Update({}, time, kTarget), 1);
    EXPECT_EQ(tracker.Update(kRoom, time, {100, 100, 50, 4.9}), 1);
    EXPECT_EQ(tracker.Update(kRoom, time, kTarget), 0);
}

}  // namespace
}  // namespace vexa
