/*
 * Tests the engine that describes image regions by rows of 512 numbers, and the pictures that show
 * its samples. A RoiReIDConfig chooses the network's description by task or version,
 * RoiReIDContext runs the network on the regions, and Compare gives the distances between two sets
 * of them. The SampleViews tests need no network: they draw galleries and queries, then read the
 * pictures back from a scratch folder.
 */
#include "tiny_engines.h"
#include "tracking/common/debug_pictures.h"
#include "tracking/reid/roireid_context.h"
#include "tracking/reid/sample_views.h"

namespace vexa {
namespace {

class ReID : public TinyEngines {
protected:
    const RoiReIDConfig tiny{RoiReIDTask::Tiny, ""};
    const RoiReID::Rois corner{{0, 0, 30, 60}};
    cv::Mat result;
};

TEST_F(ReID, AVersionWinsOverTheTaskAndIsSharedByCopies) {
    const auto shapes = [](const RoiReIDConfig& config) {
        return config.description->GetDescription().input_shapes;
    };
    const std::vector<std::vector<int>> small{{1, 3, 128, 64}}, large{{1, 3, 256, 128}};
    EXPECT_EQ(shapes(tiny), small);
    EXPECT_EQ(shapes({RoiReIDTask::Full, ""}), large);
    EXPECT_EQ(shapes({RoiReIDTask::Tiny, "a687a02b"}), large);
    EXPECT_THAT(outputOf([&] {
                    // The task is checked even when a valid version is given.
                    EXPECT_TRUE(shapes({RoiReIDTask{2}, "a687a02b"}).empty());
                }),
                testing::HasSubstr("invalid task"));

    RoiReIDContext running(model("reid"), tiny, kMnn);
    // The copy shares its description with tiny, so the SetVersion below also changes what the
    // const tiny describes. The refused version before it changes nothing.
    RoiReIDConfig copy = tiny;
    expectRefusal(9, "invalid version number", [&] { return copy.SetVersion("B35491F9"); });
    EXPECT_EQ(shapes(tiny), small);
    EXPECT_EQ(copy.SetVersion("b35491f9"), 0);
    EXPECT_EQ(shapes(tiny), large);

    // An engine that went by the new size would see the left half of the region only.
    cv::Mat image = orange();
    image.colRange(160, 320) = cv::Scalar(0, 0, 0);
    ASSERT_EQ(running.Extract(image, {{0, 0, 320, 240}}, result), 0);
    // Half of the region is red 200 and half is black, so the mean is 100 and the value about
    // -0.41.
    EXPECT_NEAR(result.at<float>(0), (100 - 123.675) / 58.395, 0.01);
}

TEST_F(ReID, GivesEachRegionItsRowRedFirstAndComparesThem) {
    RoiReIDContext reid(model("reid"), tiny, kMnn);
    // The second region ends exactly at the corner (320, 240), which still counts as inside.
    const RoiReID::Rois rois{{0, 0, 30, 60}, {290, 180, 30, 60}};
    for (const int type : {CV_8UC3, CV_8UC4}) {
        cv::Mat image = orange(type);
        image(rois[1]) = cv::Scalar(255, 0, 0);
        ASSERT_EQ(reid.Extract(image, rois, result), 0);
        ASSERT_EQ(result.size(), cv::Size(512, 2));
        EXPECT_THAT(floatsAt(result.ptr(0), 3), closeTo({1.3070f, -0.2850f, -0.9330f}));
        EXPECT_THAT(floatsAt(result.ptr(1), 3), closeTo({-2.1179f, -2.0357f, 2.6400f}));

        ASSERT_EQ(reid.Compare(orange(), corner, image, rois, result), 0);
        ASSERT_EQ(result.size(), cv::Size(2, 1));
        // One row for the single region of the first image and one column for each region of the
        // second. The value is one minus the cosine of the two rows: 0 for the same colours, and 1
        // + 0.72 for orange against blue.
        EXPECT_THAT(floatsAt(result.data, 2), closeTo({0, 1.7225f}));
    }
    // No regions are no failure: the result has no rows but keeps its width of 512.
    ASSERT_EQ(reid.Extract(orange(), {}, result), 0);
    EXPECT_EQ(result.size(), cv::Size(512, 0));
    ASSERT_EQ(reid.Compare(orange(), {}, orange(), rois, result), 0);
    EXPECT_EQ(result.rows, 0);
}

TEST_F(ReID, RefusesImagesAndRegionsBeforeItRuns) {
    RoiReIDContext reid(model("reid"), tiny, kMnn);
    EXPECT_EQ(reid.Extract({}, corner, result), 2);
    EXPECT_EQ(reid.Extract(orange(CV_8UC1), corner, result), 3);
    // The empty second image is reported ahead of the wrong type of the first one.
    EXPECT_EQ(reid.Compare(orange(CV_8UC1), corner, {}, corner, result), 2);
    // The first region ends at 321, one pixel too far. In the last one, x plus width exceeds the
    // range of an int, so a plain sum would overflow.
    for (const cv::Rect& roi :
         RoiReID::Rois{{291, 0, 30, 60}, {0, -1, 9, 9}, {5, 5, 0, 9}, {9, 9, INT_MAX, 9}}) {
        // The valid region comes first, so a row computed for it before the bad one was noticed
        // would show in the result.
        expectRefusal(150, "not inside", [&] { return reid.Extract(orange(), {corner[0], roi}, result); });
        EXPECT_EQ(cv::countNonZero(result), 0);
    }
}

TEST_F(ReID, TellsWhatDoesNotFit) {
    RoiReIDConfig checked = tiny;
    checked.model_id = 1;
    // Each row spoils one thing: the engine type, the model check, the input size, the version,
    // the network itself, the name of its output or the length of that output.
    const struct {
        const char* model;
        RoiReIDConfig config;
        EngineType type;
        int code;
        const char* line;
    } cases[] = {{"reid", tiny, EngineType::TensorRT, 140, "err_code: 140"},
                 {"reid", checked, kMnn, 500, "model check failed"},
                 {"reid", {RoiReIDTask::Full, ""}, kMnn, 262, "another size"},
                 {"reid", {RoiReIDTask::Tiny, "unknown"}, kMnn, 14, "describes no model"},
                 {"pose", tiny, kMnn, 23, "err_code: 23"},
                 {"reid_misnamed", tiny, kMnn, 28, "no output feature0"},
                 {"reid_short", tiny, kMnn, 16, "wrong length"}};
    for (const auto& each : cases) {
        expectRefusal(each.code, each.line, [&] {
            return RoiReIDContext(model(each.model), each.config, each.type)
                .Extract(orange(), corner, result);
        });
    }
}

class SampleViews : public TinyEngines {
protected:
    // Tells whether at least one pixel has exactly this colour, which is why the bounds of the
    // range are equal.
    static bool has(const cv::Mat& part, const cv::Scalar& colour) {
        cv::Mat same;
        cv::inRange(part, colour, colour, same);
        return cv::countNonZero(same) > 0;
    }

    // The folder for debug pictures is set for the whole program, so it has to point to this
    // test's scratch folder before anything is drawn.
    SampleViews() { debug::setFolder(pc.folder() / "views"); }
    [[nodiscard]] cv::Mat shown(const char* file) const { return cv::imread(pc.folder() / "views" / file); }

    const SampleViewParams params{.capacity = 7, .cell = {100, 140}, .nearestShown = 3};
    // One sample fills the cell, one is much smaller and one is larger, so that it has to be
    // shrunk.
    const std::vector<cv::Mat> gallery{cv::Mat(140, 100, CV_8UC3, cv::Scalar(1, 2, 3)),
                                       cv::Mat(10, 10, CV_8UC3, cv::Scalar(4, 5, 6)), orange()};
    const cv::Vec3b grey{128, 128, 128};
};

TEST_F(SampleViews, GalleriesHaveCentredSamplesAndGreyGaps) {
    cv::Mat mosaic;
    DrawSampleGallery(params, gallery, mosaic);
    // Two columns and three rows of tiles, each 106 x 160: the cell of 100 x 140 with a margin of
    // 3 at the sides and 10 above and below.
    ASSERT_EQ(mosaic.size(), cv::Size(2 * 106, 3 * 160));
    EXPECT_EQ(mosaic.at<cv::Vec3b>(10, 3), cv::Vec3b(1, 2, 3));
    EXPECT_EQ(mosaic.at<cv::Vec3b>(9, 3), grey);
    // The small sample sits in the middle of the second tile: (106 - 10) / 2 = 48 and (160 - 10) /
    // 2 = 75.
    EXPECT_EQ(mosaic.at<cv::Vec3b>(75, 106 + 48), cv::Vec3b(4, 5, 6));
    EXPECT_EQ(mosaic.at<cv::Vec3b>(240, 53), cv::Vec3b(50, 100, 200));
    EXPECT_EQ(mosaic.at<cv::Vec3b>(240, 159), grey);

    const std::string file = pc.folder() / "0001_sample.png";
    ShowSamples(params, gallery, {}, file);
    EXPECT_EQ(shown("samples_0001.png").size(), cv::Size(127, 576));
    EXPECT_EQ(cv::norm(cv::imread(file), shown("samples_0001.png")), 0);
    // A missing folder or an unknown picture format must not end the program, as cv::imwrite may
    // throw.
    for (const char* unwritable : {"missing/sample.png", "no_extension"})
        EXPECT_NO_THROW(ShowSamples(params, gallery, {}, pc.folder() / unwritable));
}

TEST_F(SampleViews, QueriesStandBesideTheirNearestSamples) {
    // Pairs of a distance and an index into the gallery. The distances lie on different sides of
    // the limits for the colours: 0.19 is shown in green, 0.2 in blue and 0.31 in red.
    const std::vector<NearestSamples> positive{{{0.19f, 0}, {0.2f, 1}, {0.31f, 2}}, {}},
        negative{{{0.1f, 1}}, {}};
    const std::vector<float> scores{0.5f, 0};
    // The first query reaches beyond the image and the second lies wholly outside and has no
    // neighbours, yet both get their row.
    const std::vector<cv::Rect2d> queries{{300, 200, 50, 90}, {400, 0, 10, 10}};
    ShowQueries(params, orange(), queries, {gallery, positive, scores}, {gallery, negative, scores}, "");

    const cv::Mat view = shown("visualization_of_pos_vs_neg_queries_0001.png");
    ASSERT_EQ(view.size(), cv::Size(10 * 110, 2 * 175));
    // The query, three positives, their weights, three negatives, their weights, the verdict.
    const std::pair<int, cv::Scalar> colours[] = {{0, {50, 100, 200}}, {1, {1, 2, 3}},   {1, {0, 180, 0}},
                                                  {2, {150, 0, 0}},    {3, {0, 0, 180}}, {4, {0, 180, 0}},
                                                  {5, {4, 5, 6}},      {8, {0, 0, 180}}, {9, {0, 180, 0}}};
    for (const auto& [tile, colour] : colours)
        EXPECT_TRUE(has(view(cv::Rect(110 * tile, 0, 110, 175)), colour)) << tile;
    // With a single negative sample, the places of the second and third, tiles 6 and 7, stay grey.
    EXPECT_EQ(cv::mean(view(cv::Rect(660, 0, 220, 175))), cv::Scalar(128, 128, 128));
}

}  // namespace
}  // namespace vexa
