/*
 * Checks a tracker for people seen from a UAV, which combines looks with the path a person took,
 * on drawn figures whose colour stands for their looks. The fixture keeps its own clock, so
 * statuses that depend on time follow from the number of updates. A last test covers
 * DetectionHistory by itself, without images.
 */
#include <limits>

#include "support/scratch_pc.h"
#include "tracking/common/debug_pictures.h"
#include "tracking/controllers/uav/uav_person_tracker.h"
#include "tracking_galleries/stage.h"

namespace vexa {
namespace {

const cv::Rect2d kPerson(100, 100, 30, 60);
const cv::Rect2d kOther(400, 100, 30, 60);

struct UavTracker : Stage {
    UavTracker() {
        config.detector_model = detectorModel;
        EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    }

    int update(const cv::Mat& image, int times = 1) {
        int result = -1;
        // Each update advances the clock by 40 ms and passes an empty box, so the tracker relies
        // on its own last place. Only the last status is returned.
        for (int i = 0; i < times; ++i)
            result = tracker.Update(image, time += 40, {});
        return result;
    }

    UavPersonTrackerConfig config;
    UavPersonTracker tracker{visual, engines};
    std::int64_t time = 0;
};

TEST_F(UavTracker, KnowsAChangedPersonByTheWayTheyWent) {
    ASSERT_EQ(tracker.Init(show({{kPerson, kRed}, {kOther, kBlue}}), 0, kPerson, "person"), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), kPerson);
    const cv::Rect2d next = kPerson + cv::Point2d(5, 0);
    // The colour changes while the place moves by just 5 pixels, so the place has to carry the
    // identity over to the new looks.
    EXPECT_EQ(update(show({{next, kGreen}, {kOther, kBlue}}), 5), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), next);

    // Now it could be either of two.
    const cv::Rect2d beside = next + cv::Point2d(20, 0);
    const cv::Mat strangers = show({{beside, kWhite}, {next, kYellow}});
    // Four updates without a clear match are tolerated and the fifth gives 3. The status turns to
    // 2 another 125 updates later, after 125 * 40 = 5000 ms.
    EXPECT_EQ(update(strangers, 4), 0);
    EXPECT_EQ(update(strangers), 3);
    EXPECT_EQ(update(strangers, 124), 3);
    EXPECT_EQ(update(strangers), 2);
    // Both looks of the person are known.
    for (const cv::Scalar& colour : {kRed, kGreen}) {
        // The person is found again at a distant place by colour alone, first in the old and then
        // in the new one, so learning green must not displace red.
        EXPECT_EQ(update(show({{kOther, colour}}), 5), 0);
        EXPECT_EQ(tracker.GetTrackedBox(), kOther);
        EXPECT_EQ(update(strangers, 5), 3);
    }
}

TEST_F(UavTracker, TakesTheCallersBoxIfItIsOne) {
    const cv::Mat image = show({{kPerson, kRed}, {kOther, kBlue}});
    EXPECT_EQ(tracker.Update(image, 0, kPerson), 1);
    ASSERT_EQ(tracker.Init(image, 0, kPerson, "person"), 0);
    EXPECT_EQ(tracker.Update(image, 1, kOther), 0);
    EXPECT_EQ(visual->lastReference, kOther);
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // An empty box, one without width and one with NaN count as no box at all. Comparisons with
    // NaN are false, so a check for bad values alone could let the last one through.
    for (const cv::Rect2d& none : {cv::Rect2d(), cv::Rect2d(9, 9, 0, 9), cv::Rect2d(nan, 9, 9, 9)}) {
        EXPECT_EQ(tracker.Update(image, 2, none), 0);
        EXPECT_EQ(visual->lastReference, kPerson);
    }
}

TEST_F(UavTracker, ReadsItsSettings) {
    EXPECT_EQ(tracker.SetParameter(SETTINGS_FOLDER "UavPersonTracker.json", "models/"), 0);
    // The file of another tracker is refused and the settings read before stay in force, as the
    // Init below shows.
    EXPECT_EQ(tracker.SetParameter(SETTINGS_FOLDER "OrqHeadTracker.json", "models/"), 1);
    ASSERT_EQ(tracker.Init(show({}), 0, kPerson, "person"), 0);
    EXPECT_GT(engines.detector("models/det_pcd_363dc61fFP16.kor").calls, 0);
}

TEST_F(UavTracker, ShowsWhatItComparesToWhoeverTunesIt) {
    const ScratchPc pc;
    debug::setFolder(pc.folder());
    tracker.DumpSamples(pc.folder());
    ASSERT_EQ(tracker.Init(show({{kPerson, kRed}, {kOther, kBlue}}), 0, kPerson, "person"), 0);
    // The pictures are expected after five updates, so fewer would not do for the names that begin
    // with 0005.
    ASSERT_EQ(update(show({{kPerson, kGreen}, {kOther, kBlue}}), 5), 0);
    for (const char* file : {"0005_query.png", "0005_sample.png", "test_0001.png"})
        EXPECT_TRUE(std::filesystem::exists(pc.folder() / file)) << file;
}

TEST(DetectionHistory, GoesBackToTheTenthInstructiveEntryOrNotSoFar) {
    DetectionHistory history;
    int update = 0;
    std::vector<ReIDCandidate> candidates(2);
    for (ReIDCandidate& one : candidates)
        one.detection = scripted::found("person", kPerson);
    // The update number and the history carry over from call to call, so each expected reach
    // includes the entries of the calls before.
    const auto reachAfter = [&](int entries, bool areInstructive) {
        for (int i = 0; i < entries; ++i) {
            history.Add(update += 5, candidates);
            if (areInstructive) history.MarkInstructive();
        }
        return history.FollowAll().front()->history.size();
    };
    EXPECT_EQ(reachAfter(9, true), 9U);
    // The newest entry and the ten instructive ones before it make 11. A hundred plain entries
    // then put 100 in front of those ten, which gives 110.
    EXPECT_EQ(reachAfter(100, true), 11U);
    EXPECT_EQ(reachAfter(100, false), 110U);
    // Without a bound the three rounds would reach 910, 1710 and 2510. The last has to stay within
    // 2000, while the exact cut is left open.
    for (int i = 0; i < 3; ++i) {
        const std::size_t reach = reachAfter(800, false);
        EXPECT_TRUE(reach >= 900 && reach <= 2000) << reach;
    }
}

}  // namespace
}  // namespace vexa
