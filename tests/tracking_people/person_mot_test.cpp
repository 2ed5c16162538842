/*
 * Runs the people tracker over drawn scenes and checks which id each person has afterwards. The
 * usual course is start, which makes a fresh tracker, then show, which feeds frames and gives the
 * ids of the last one in the order of the figures. People missing from a scene pass from active to
 * lost, then to lost for long, and at last to removed. The frame counter goes on across restarts
 * within a test. Colour stands for looks, so a test can change looks and place independently.
 */
#include "shown_people.h"
#include "support/networks.h"

namespace vexa {
namespace {

using mot_frame::MotFrameConfig;
using scripted::Figure;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

TEST_F(ShownPeople, KnowsWhoComesBack) {
    for (const bool greedy : {true, false}) {
        start({.greedy_association = greedy});
        for (int x = 0; x < 40; x += 2)
            EXPECT_THAT(show({person(x, kRed), person(200 + x, kGreen), person(400 + x, kBlue)}),
                        ElementsAre(0, 1, 2));
        EXPECT_THAT(show({person(40, kRed), person(440, kBlue)}, 20), ElementsAre(0, 2));
        EXPECT_THAT(mot.GetLostLongTracks(), SizeIs(1));
        // He was last seen at x 238 and returns at 550, 300, too far for his place to tell who he
        // is. Green looks give him id 1 again, while yellow ones at the same place below start
        // track 3.
        EXPECT_THAT(show({person(40, kRed), person(440, kBlue), person(550, kGreen, 300)}),
                    ElementsAre(0, 2, 1));

        show({person(40, kRed), person(440, kBlue)}, 20);
        EXPECT_THAT(show({person(40, kRed), person(440, kBlue), person(550, kYellow, 300)}),
                    ElementsAre(0, 2, 3));
    }
}

TEST_F(ShownPeople, KeepsPeopleApartWhoPassEachOther) {
    for (const bool greedy : {true, false}) {
        start({.greedy_association = greedy});
        for (int x = 0; x <= 400; x += 10) {
            const std::vector<int> ids = show({person(x, kRed), person(400 - x, kGreen)});
            // People are 60 wide, so their boxes overlap while the distance between them is less
            // than that. The ids may be mixed up then, but must be right again as soon as the two
            // are apart, at x 240.
            const bool areApart = std::abs(400 - 2 * x) > 60;
            EXPECT_THAT(ids, testing::Conditional(areApart, ElementsAre(0, 1), SizeIs(2))) << x;
        }
    }
}

/// Detections without a usable place start no track, and who can't be recognised is known by his place.
TEST_F(ShownPeople, BearsWhateverItIsGiven) {
    start({});
    const std::vector<Figure> two = {person(100, kRed), person(300, kGreen)};
    show(two, 10);
    // In turn: an empty box, one wholly to the left of the picture, one with a mere sliver at the
    // right edge, one only 3 wide, and one of negative width.
    for (const cv::Rect2d& box : {cv::Rect2d(), cv::Rect2d(-500, 0, 100, 100), cv::Rect2d(639.8, 0, 90, 90),
                                  cv::Rect2d(50, 50, 3, 200), cv::Rect2d(10, 10, -50, 50)}) {
        mot.Update(scripted::picture(two),
                   {scripted::found("person", box), scripted::found("person", two[0].box),
                    scripted::found("person", two[1].box)},
                   {}, frame++);
        EXPECT_THAT(mot.GetActiveTracks(), SizeIs(2)) << box;
    }
    // An empty picture must not upset the tracks: after the next frame, which shows nobody, both
    // are simply lost.
    mot.Update({}, {scripted::found("person", two[0].box)}, {}, frame++);
    mot.Update(scripted::picture({}), {}, {}, frame++);
    EXPECT_THAT(mot.GetLostTracks(), SizeIs(2));

    // Without looks to go by, both people keep their ids because they stay where they were.
    looks->status = 150;
    EXPECT_THAT(show(two, 10), ElementsAre(0, 1));
    looks->status = 0;
    // Both have moved far and changed sides, so only their looks, which work again, can give the
    // right ids.
    EXPECT_THAT(show({person(420, kRed), person(20, kGreen)}), ElementsAre(0, 1));
}

/// He comes out from behind a wall, and isn't known before most of him is seen.
TEST_F(ShownPeople, MergesTwoTracksOfOnePerson) {
    start({});
    const std::vector<Figure> both = {person(0, kRed), person(200, kGreen)};
    show(both, 10);
    show({both[0]}, 20);
    for (int hidden = 110; hidden >= 0; hidden -= 10) {
        // The wall is drawn over him from y 260 - hidden downwards. He spans 100 to 260, so at 110
        // only his upper 50 pixels show, and at 0 he is in full view.
        inFront = {person(200, kBlue, 260 - hidden)};
        EXPECT_THAT(show(both), ElementsAre(0, 2)) << hidden;
    }
    const auto merged = mot.MergeSameTrack();
    ASSERT_THAT(merged, SizeIs(1));
    // The older id stays and the newer one goes, so callers can rename 2 to 1.
    EXPECT_EQ(merged[0].track_id, 1);
    EXPECT_EQ(merged[0].replaced_id, 2);
    EXPECT_THAT(mot.GetLostLongTracks(), IsEmpty());
    EXPECT_THAT(show(both), ElementsAre(0, 1));
}

TEST_F(ShownPeople, NeverMergesWhoWereSeenTogether) {
    start({});
    show({person(0, kRed), person(200, kRed)}, 10);
    show({person(0, kRed)}, 20);
    // Their looks are equal, but they shared ten frames, which rules out that they are one person.
    EXPECT_THAT(mot.MergeSameTrack(), IsEmpty());
}

TEST_F(ShownPeople, GivesUpAsConfigured) {
    start({.max_lost_short = 1, .max_lost_long = 3});
    show({person(0, kRed)}, 5);
    const auto missed = [&] {
        show({});
        return std::vector{mot.GetLostTracks().size(), mot.GetLostLongTracks().size(),
                           mot.GetRemovedTracks().size()};
    };
    // With these limits the first miss leaves him lost for a short time, the second and third lost
    // for long, and the fourth removed. After that he can't be recognised, so he comes back as
    // track 1.
    EXPECT_THAT(missed(), ElementsAre(1, 0, 0));
    EXPECT_THAT(missed(), ElementsAre(0, 1, 0));
    EXPECT_THAT(missed(), ElementsAre(0, 1, 0));
    EXPECT_THAT(missed(), ElementsAre(0, 0, 1));
    EXPECT_THAT(show({person(0, kRed)}), ElementsAre(1));
    mot.RemoveTrack(0);
    EXPECT_THAT(mot.GetRemovedTracks(), IsEmpty());

    start({.require_confirmed = true});
    show({person(0, kRed)});
    // A track seen only once isn't confirmed yet, so its first miss removes it at once.
    EXPECT_THAT(missed(), ElementsAre(0, 0, 1));
}

TEST_F(ShownPeople, StartsTracksFromSureAndSeparateDetectionsOnly) {
    const auto started = [&](const MotFrameConfig& config, float score, double x) {
        start(config);
        const cv::Rect2d box = person(0, kRed).box;
        mot.Update(scripted::picture({}),
                   {scripted::found("person", box), scripted::found("person", {x, box.y, 60, 160}, score)},
                   {}, 0);
        return mot.GetNewTracks().size();
    };
    // A score of exactly 0.5 is still enough. Of boxes 60 wide, two that are 45 apart share a
    // quarter of their width and both start tracks; at 30 apart they share half, and neither does.
    EXPECT_EQ(started({}, 0.5f, 300), 2u);
    EXPECT_EQ(started({}, 0.49f, 300), 1u);
    EXPECT_EQ(started({}, 0.9f, 45), 2u);
    EXPECT_EQ(started({}, 0.9f, 30), 0u);
    EXPECT_EQ(started({.start_new_tracks = false}, 0.9f, 300), 0u);
}

TEST_F(ShownPeople, PredictsWhereALostPersonIsIfToldTo) {
    for (const auto& [kind, place] : {std::pair{PredictorKind::None, 190}, {PredictorKind::Plain, 240}}) {
        start({.predictor_kind = kind});
        for (int x = 0; x < 200; x += 10)
            show({person(x, kRed)});
        show({}, 5);
        ASSERT_THAT(mot.GetLostTracks(), SizeIs(1));
        // He walks 10 pixels a frame up to x 190. Five missed frames leave him there without a
        // predictor, and take him to 190 + 5 * 10 = 240 with one.
        EXPECT_NEAR(mot.GetLostTracks()[0]->LastBox().x, place, 5);

        // The sixth miss makes him lost for long, and from then on his box has to stay put.
        show({});
        ASSERT_THAT(mot.GetLostLongTracks(), SizeIs(1));
        const cv::Rect2d last = mot.GetLostLongTracks()[0]->LastBox();
        show({}, 100);
        EXPECT_EQ(mot.GetLostLongTracks()[0]->LastBox(), last) << "nobody lost for long moves";
    }
}

/// Somebody who is near, or was in the way, may be in the picture of him.
TEST_F(ShownPeople, RemembersLooksOnlyOfWhoStandsAlone) {
    const struct {
        double neighbour;
        int beside;  ///< How many looks are added in ten frames beside somebody,
        int after;   ///< and in the ten after that.
    } cases[] = {{200, 10, 10}, {50, 0, 10}, {35, 0, 4}};
    // The first person ends at x 60, so a neighbour at 50 overlaps him by 10 pixels and one at 35
    // by 25. Both stop the learning, but after the larger overlap six of the next ten frames are
    // skipped too.
    for (const auto& [neighbour, beside, after] : cases) {
        start({});
        const auto added = [&](const std::vector<Figure>& figures) {
            const int before = mot.GetActiveTracks().at(0)->PersonBank().Size();
            show(figures, 10);
            return mot.GetActiveTracks().at(0)->PersonBank().Size() - before;
        };
        show({person(0, kRed)}, 10);
        EXPECT_EQ(added({person(0, kRed), person(neighbour, kRed)}), beside) << neighbour;
        EXPECT_EQ(added({person(0, kRed)}), after) << neighbour;
    }
}

TEST_F(ShownPeople, NeedsItsEngines) {
    const auto detector = std::make_shared<scripted::Detector>();
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(mot.CreateTracker({}, nullptr, nullptr), 1); }),
                HasSubstr("Failed to create person detector."));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(mot.CreateTracker({}, detector, nullptr), 1); }),
                HasSubstr("Failed to create re-id context."));
}

TEST_F(ShownPeople, PrintsWhatSpeaksForEachPair) {
    start({.debug_dump = true});
    show({person(0, kRed)});
    // Only the second frame is captured, when track 0 already exists and can be compared with two
    // detections.
    const std::string tables = outputOf([&] { show({person(0, kRed), person(300, kGreen)}); });
    EXPECT_THAT(tables, HasSubstr("----------Reid-MinDist-Map------\nTrk-0   0.0000    1.0000    \n"));
    EXPECT_THAT(tables, HasSubstr("Ass_type:PersonAss--ActiveAndLostShortime    Ass_step:1*******\n"));
    // The red detection fits track 0, giving the pair (0,0); the green one stays unmatched.
    // Spacing counts in these texts, as they are compared literally.
    EXPECT_THAT(tables, HasSubstr("----------PosAuc-OCCLU_Factor------\nTrk-0   -1.0500   0.0000    \n"
                                  "----------Trk-Det-Matched-Index Result------\n(0,0)\t\n"));
}

}  // namespace
}  // namespace vexa
