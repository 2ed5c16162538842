/*
 * Checks the choice of a key colour and the search for keying values on painted pictures whose
 * right answer is known beforehand. The tests go from small to large: the colour picker, the rules
 * that tell a screen from a wall, the two searches fed with scripted trials, the measures of loss
 * and keep on rows of four pixels, and at last the whole tuner with a real filter. The Tuner
 * fixture shares one filter with its tuner, so a test can apply the values found to the very
 * filter they were found with. The filter and the picture must be set before values are sought.
 */
#include <gmock/gmock.h>

#include "chroma_key/studio.h"
#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "effects/chroma_key/key_color.h"
#include "effects/chroma_key/screen.h"
#include "effects/chroma_key/tuning/auto_color_picker.h"
#include "effects/chroma_key/tuning/auto_tune.h"
#include "foundation/log.h"
#include "vision/matting/segmentor.h"

using namespace studio;
using namespace zurn::bokeh_blur;
using testing::ElementsAreArray;

namespace {

// The width divides by four: a quarter of the columns is exactly 80, and three quarters of the
// 57,600 pixels are 43,200.
const cv::Size kSize(320, 180);

/// Finds a person in all but the left quarter, or fails with its code.
struct RightSegmentor : vexa::Segmentor {
    int GetStatus() const override { return 0; }
    // Far smaller than the frames, so the mask has to be scaled up before it fits them. Four of 16
    // columns become 80 of 320.
    cv::Size GetInputSize() const override { return {16, 16}; }
    int Segment(const cv::Mat&, vexa::SegmentationResult* result) override {
        // The mask is filled in even when a failing code is returned, so a picker that looked only
        // at the mask would miss the failure.
        result->mask = cv::Mat::ones(GetInputSize(), CV_32F);
        result->mask.colRange(0, 4) = 0;
        return code;
    }

    // May be changed after the picker has taken the segmentor, because both hold the same object.
    int code = 0;
};

// Like colours are joined and averaged by their number of pixels: 1200 pixels of green 200 and 400
// of green 168 give 192. Channels come back rounded down, 43 as 40 and 203 as 200, while 4 stays
// 4. Near-black pixels lose even as the majority, but a picture that holds nothing else still
// yields a colour. The limit for joining lies between the two distances noted beside the cases.
TEST(AutoColorPicker, TakesTheLargestGroupOfLikeColoursThatAreNotBlack) {
    const struct {
        cv::Scalar most, other, key;
        // Near-black colours are not counted when another colour is there: 8, 8, 8 beside a red
        // makes one group.
        int groups;
    } cases[] = {{{40, 200, 0}, {40, 200, 0}, {40, 200, 0}, 1}, {{43, 203, 3}, {0, 0, 200}, {40, 200, 0}, 2},
                 {{0, 200, 0}, {0, 168, 0}, {0, 192, 0}, 1},  // 0.066 apart.
                 {{0, 200, 0}, {0, 160, 0}, {0, 200, 0}, 2},  // 0.082 apart.
                 {{8, 8, 8}, {0, 0, 200}, {0, 0, 200}, 1},      {{0, 0, 0}, {4, 4, 4}, {4, 4, 4}, 1},
                 {{0, 0, 0}, {0, 4, 0}, {0, 0, 0}, 1}};
    for (const auto& [most, other, key, groups] : cases) {
        cv::Mat frame(40, 40, CV_8UC4, bgra(most));
        // The other colour gets 10 of 40 rows, a quarter of the picture.
        frame.rowRange(0, 10) = bgra(other);
        // An all-zero mask marks nobody. It is much smaller than the frame and has three channels,
        // so the picker must both resize and reduce it.
        const auto picked = AutoColorPicker().PickColorWithMask(frame, cv::Mat::zeros(2, 2, CV_8UC3));
        // The pixel count is that of all pixels looked at, not of the winning group: it stays 1600
        // even where a group of 400 wins.
        EXPECT_EQ(std::tuple(picked.key_rgb, picked.group_count, picked.pixel_count),
                  std::tuple(key, groups, 1600));
    }
    const auto picked = AutoColorPicker().PickColorWithoutMask(figureBefore(kScreen, kSize));
    EXPECT_LE(cv::norm(picked.key_rgb - kScreen, cv::NORM_INF), 6);
    // Without a mask just a tenth of the pixels is taken, 5,760 of 57,600.
    EXPECT_EQ(picked.pixel_count, kSize.area() / 10);
}

// The lead of the strongest channel does not decide alone. Blue leads by 50 both in the refused
// 110, 70, 160 and in the accepted 30, 45, 95; what differs is the red beside it.
TEST(KeyColor, TellsWallsFromScreensInLittleLight) {
    for (const cv::Scalar& wall : {cv::Scalar(0, 0, 0),
                                   {128, 128, 128},
                                   {250, 250, 245},
                                   {200, 180, 150},
                                   {130, 80, 45},
                                   {110, 70, 160}})
        EXPECT_FALSE(qorm::bokeh_blur::canBeScreen(wall)) << wall;
    // A dim green that leads by only 35 must pass, or a badly lit screen would be taken for a
    // wall.
    for (const cv::Scalar& screen : {kScreen, cv::Scalar(40, 90, 55), cv::Scalar(30, 45, 95)})
        EXPECT_TRUE(qorm::bokeh_blur::canBeScreen(screen)) << screen;
}

// Things that stand in front of a screen may cover much of it, but must not show that the coloured
// area itself ends within the picture. Each scene is one wall colour with wooden rectangles
// painted on it.
TEST(Screen, HangsFreelyBehindThePeople) {
    const cv::Scalar dim(40, 90, 55), teal(78, 127, 130), wood(160, 110, 70);
    // The person reaches the lower edge, 50 + 130 = 180, and the hand adjoins the person's right
    // side at x = 200. Somebody close by fills the full height and leaves 60 columns free on
    // either side.
    const cv::Rect person(120, 50, 80, 130), hand(200, 30, 20, 40), closeBy(60, 0, 200, 180);
    // The corner raises the desk's left end by 5 pixels over 4 columns, so its upper edge is not
    // straight. The arm comes in from the left with screen both above and below it. The ceiling
    // spans the full width and the shelf the full height, so each cuts the wall off from an edge
    // of the picture.
    const cv::Rect paper(20, 40, 60, 50), window(190, 20, 120, 80), ceiling(0, 0, 320, 30),
        shelf(0, 0, 170, 180), desk(0, 150, 320, 30), itsCorner(0, 145, 4, 5), arm(0, 14, 100, 8);
    const struct {
        const char* scene;
        cv::Scalar wall;
        std::vector<cv::Rect> before;
        bool isScreen;
    } cases[] = {{"a screen", kScreen, {person}, true},
                 {"in little light", dim, {person}, true},
                 {"in plenty of light", kGreen, {person}, true},
                 {"a raised hand", kScreen, {person, hand}, true},
                 {"somebody close by", kScreen, {closeBy}, true},
                 {"a desk that stands askew", kScreen, {person, desk, itsCorner}, true},
                 {"a microphone's arm", kScreen, {person, arm}, true},
                 {"a wall with a paper and a window", kScreen, {person, paper, window}, false},
                 {"a wall below the ceiling", kScreen, {person, ceiling}, false},
                 {"a screen that ends in mid-picture", kScreen, {person, shelf}, false},
                 {"a wall of another colour", teal, {person}, false}};
    for (const auto& [scene, wall, before, isScreen] : cases) {
        cv::Mat picture(kSize, CV_8UC4, bgra(wall));
        for (const cv::Rect& thing : before)
            picture(thing) = bgra(wood);
        // The verdict must be the same for pure green and for the screen's own colour, since
        // either may be the key.
        for (const cv::Scalar& key : {kGreen, kScreen}) {
            const auto [share, front, isFree, _] = qorm::bokeh_blur::findScreen(i420Of(picture), key);
            EXPECT_EQ(share >= qorm::bokeh_blur::kLeastScreen, isScreen) << scene << key << share;
            // A zero in front marks a place where the coloured area ends, so a real screen may
            // have none at all.
            EXPECT_TRUE(!isScreen || cv::countNonZero(front == 0) == 0) << scene << " ends in the picture";
            EXPECT_FALSE(isScreen && isFree) << scene;
        }
    }
}

// Skin fills three quarters of the frame and would win by number, so the green is found only if
// the mask really leaves the person out. The second half checks that each cause of failure has its
// own status and text.
TEST(AutoColorPicker, LeavesThePersonOutAndSaysWhyItFails) {
    cv::Mat frame(kSize, CV_8UC4, bgra(kSkin)), mask;
    // Exactly the columns that RightSegmentor leaves free. Its channels are multiples of 4 and
    // come back unchanged.
    frame.colRange(0, kSize.width / 4) = bgra({0, 176, 64});
    AutoColorPicker picker;
    const auto failure = [](const ColorPickResult& result) {
        return std::to_string(result.status) + " " + result.message;
    };
    EXPECT_EQ(failure(picker.PickColor(frame)), "6 Segmentor not initialized");
    const auto segmentor = std::make_shared<RightSegmentor>();
    ASSERT_EQ(picker.SetSegmentor(segmentor), 0);
    // A null segmentor is refused and the earlier one stays in use, as the successful pick on the
    // next line shows.
    EXPECT_EQ(picker.SetSegmentor(nullptr), 6);
    EXPECT_EQ(picker.PickColor(frame).key_bgr, cv::Scalar(64, 176, 0));
    ASSERT_EQ(picker.GetPersonMask(frame, mask), 0);
    // The mask comes back in the frame's size, 240 of 320 columns being above the middle value.
    EXPECT_EQ(cv::countNonZero(mask > 127), kSize.area() * 3 / 4);

    segmentor->code = -3;
    EXPECT_EQ(failure(picker.PickColor(frame)), "7 Segmentor failed with error code: -3");
    EXPECT_EQ(picker.GetPersonMask(frame, mask), 7);
    // A mask of 200 everywhere declares the whole frame a person, so no background pixel is left
    // to pick from.
    EXPECT_EQ(failure(picker.PickColorWithMask(frame, {kSize, CV_8U, 200})),
              "4 extract background pixels failed");
    EXPECT_EQ(failure(picker.PickColorWithMask(frame, frame)), "6 Mask must have 1 or 3 channels");
    // Nine pixels are too few once a tenth is taken. An empty frame, below, has the same text but
    // a status of its own.
    EXPECT_EQ(failure(picker.PickColorWithoutMask(frame({0, 0, 3, 3}))), "4 extract all pixels failed");
    EXPECT_EQ(failure(picker.PickColorWithoutMask({})), "6 extract all pixels failed");
}

// A loss above 0.03 sends the search down, a keep above 0.6 sends it up, and a trial that meets
// both limits or fails ends it. Then a margin of 5, 12 or 7 is taken off, depending on the guide:
// 50 becomes 45, 38 or 43. At the lower end the result stops at 1 instead of going below.
TEST(Searches, BisectTheSimilarityAndKeepAMargin) {
    const struct {
        std::optional<KeyQuality> quality;
        std::vector<float> tried;
        std::array<float, 3> found;  ///< By Guide.
    } cases[] = {{{{.loss = 0.031F}}, {50, 25, 12, 6, 3}, {1, 1, 1}},
                 {{{.loss = 0.03F, .keep = 0.61F}}, {50, 75, 87, 93, 96, 98}, {94, 87, 92}},
                 {{{.loss = 0.03F, .keep = 0.6F}}, {50}, {45, 38, 43}},
                 {std::nullopt, {50}, {45, 38, 43}}};
    for (const auto& one : cases) {
        for (const Guide guide : {Guide::Mask, Guide::MaskBeforeGreen, Guide::Distances}) {
            std::vector<float> tried;
            // Each trial gives the same quality, so the search keeps one direction and the list of
            // values tried shows its exact path.
            const Trial trial = [&](float value) {
                tried.push_back(value);
                return one.quality;
            };
            // The guide's number is the index into found, so the order of the enumerators has to
            // match the order of the three results.
            EXPECT_EQ(searchSimilarity(trial, guide), one.found.at(static_cast<std::size_t>(guide)));
            EXPECT_THAT(tried, ElementsAreArray(one.tried));
        }
    }
}

// The climb starts at 0 and stops before a value that costs too much, even if a later one would be
// good again: a loss of 0.041 at 3 gives 2. A loss of 0.035 is accepted where the keep falls from
// 0.5 to 0, but 0.02 is not where the keep was 0 already.
TEST(Searches, RaiseTheSmoothnessUntilThePersonSuffers) {
    const struct {
        std::vector<KeyQuality> qualities;  ///< By smoothness; the trial after them fails.
        float found;
    } cases[] = {{{}, 0},
                 {{{0.05F, 0}, {0, 0}}, 0},
                 {{{0, 0}, {0, 0}, {0, 0}, {0.041F, 0}, {0, 0}}, 2},
                 {{{0, 0.5F}, {0.035F, 0}, {0.02F, 0.4F}}, 2},
                 {{{0, 0.5F}, {0.035F, 0}}, 1},
                 {{{0, 0}, {0.02F, 0}}, 0},
                 {std::vector<KeyQuality>(200), 100}};
    for (const auto& one : cases) {
        const Trial trial = [&](float value) {
            // The smoothness itself serves as the index, which fits because the search goes in
            // whole steps from 0.
            const auto index = static_cast<std::size_t>(value);
            return index < one.qualities.size() ? std::optional(one.qualities[index]) : std::nullopt;
        };
        EXPECT_EQ(searchSmoothness(trial, Guide::Distances), one.found);
        // This guide adds 2 to whatever was found, even to 0 and to the upper end, 100.
        EXPECT_EQ(searchSmoothness(trial, Guide::MaskBeforeGreen), one.found + 2);
    }
}

// A person's pixel counts as lost below 0.99, and one of the background as kept from 0.01 on. The
// four alpha values lie right at these two limits.
TEST(Measures, CountWithinTheirAreasAndRefuseWhatDoesNotFit) {
    const cv::Mat alpha = cv::Mat1f({1, 4}, {0.009F, 0.01F, 0.989F, 0.99F});
    AutoTune tuner;
    ASSERT_EQ(tuner.SetImage(cv::Mat::zeros(1, 4, CV_8UC3)), 0);
    EXPECT_EQ(tuner.SetImage(cv::Mat::zeros(9, 9, CV_8U)), -1);
    const auto byMask = [&](std::initializer_list<uchar> mask) {
        // A list makes a column of four, so the mask is transposed to match the row of alpha.
        float loss = -1, keep = -1;
        EXPECT_EQ(tuner.CalPersonAreaLossWithMask(alpha, cv::Mat1b(mask).t(), loss), 0);
        EXPECT_EQ(tuner.CalBackgroundAreaKeepWithMask(alpha, cv::Mat1b(mask).t(), keep), 0);
        return std::pair(loss, keep);
    };
    // The person's area starts above 128 and the background's ends at 230, so 129 and 230 belong
    // to both. Each area holds three pixels, of which two are lost and two are kept.
    EXPECT_EQ(byMask({128, 230, 231, 129}), std::pair(2 / 3.0F, 2 / 3.0F));
    // With no person there is no loss, but with no background, on the next line, the keep is 1
    // rather than 0.
    EXPECT_EQ(byMask({0, 0, 0, 0}), std::pair(0.0F, 0.75F));
    EXPECT_EQ(byMask({255, 255, 255, 255}), std::pair(0.75F, 1.0F));

    // The widest areas within their limits: above 0.11, and up to 0.13.
    const cv::Mat distances = cv::Mat1f({1, 4}, {0.05F, 0.1F, 0.12F, 0.5F});
    // Values no measure can yield, to show that a refused call leaves its result untouched.
    float loss = -1, keep = -1;
    EXPECT_EQ(tuner.CalProtectedAreaLossWithoutMask(alpha, distances.t(), loss), -1);
    EXPECT_EQ(tuner.CalculateTargetAreaKeepWithoutMask(cv::Mat::zeros(1, 4, CV_8UC3), alpha, kGreen, keep),
              -1);
    EXPECT_EQ(std::pair(loss, keep), std::pair(-1.0F, -1.0F));
    EXPECT_EQ(tuner.CalProtectedAreaLossWithoutMask(alpha, distances, loss), 0);
    EXPECT_EQ(tuner.CalTargetAreaKeepWithoutMask(alpha, distances, keep), 0);
    // The third pixel, at 0.12, lies in both areas. It is one of two protected pixels and lost,
    // and one of three target pixels and kept.
    EXPECT_EQ(std::pair(loss, keep), std::pair(0.5F, 2 / 3.0F));
}

class Tuner : public testing::Test {
protected:
    struct Result {
        int code = 0;
        cv::Scalar key;
        float similarity = 0, smoothness = 0;
    };
    // Names for the last argument of tune, which says whether the user chose the key.
    static constexpr bool kManual = true, kAutomatic = false;

    void SetUp() override {
        qelog::SetLowestLevel(qelog::Level::Error);
        // An assertion that fails here keeps the test's body from running with a filter that is
        // not ready.
        ASSERT_TRUE(keyer->initOnProcessor().ok() && keyer->SetSimilarity_Max(100, 100).ok());
        ASSERT_EQ(tuner.SetFilter(keyer), 0);
    }
    // No mask and an empty mask are different cases: only nullopt leads to Optimize, while an
    // empty picture is handed on as a mask.
    Result tune(const cv::Mat& frame, const cv::Scalar& key, const std::optional<cv::Mat>& mask,
                bool manual) {
        Result r;
        EXPECT_EQ(tuner.SetImage(frame), 0);
        r.code = mask ? tuner.OptimizeWithMask(key, *mask, r.similarity, r.smoothness, r.key, manual)
                      : tuner.Optimize(key, r.similarity, r.smoothness, r.key, manual);
        return r;
    }

    std::shared_ptr<ChromaKeyFilterWrapper> keyer = std::make_shared<ChromaKeyFilterWrapper>();
    AutoTune tuner;
};

// Runs the values found through the filter and measures the alpha that results, so it tests the
// effect and not particular numbers.
TEST_F(Tuner, FindsValuesThatRemoveTheScreenAndSpareTheFigure) {
    cv::Mat inside, outside, keyed, alpha;
    // Both areas shrink by 4 pixels from the outline, because the soft edge between figure and
    // screen belongs to neither.
    cv::erode(figure(kSize), inside, {}, {-1, -1}, 4);
    cv::erode(~figure(kSize), outside, {}, {-1, -1}, 4);
    for (const cv::Scalar& screen : {kScreen, cv::Scalar(30, 60, 200), cv::Scalar(220, 20, 60)}) {
        for (const auto& mask : {std::optional(inside), std::optional<cv::Mat>()}) {
            SCOPED_TRACE(testing::Message() << screen << mask.has_value());
            const cv::Mat frame = figureBefore(screen, kSize);
            const Result found = tune(frame, screen, mask, kAutomatic);
            // The picked colour does its work here, so even the automatic mode must keep it.
            ASSERT_EQ(std::pair(found.code, found.key), std::pair(0, screen));
            ASSERT_TRUE(keyer->ApplyFilter(frame, {found.similarity, found.smoothness, 30, 20}, keyed).ok());
            cv::extractChannel(keyed, alpha, 3);
            EXPECT_GT(cv::mean(alpha, inside)[0], 250);
            EXPECT_LT(cv::mean(alpha, outside)[0], 2);
        }
    }
}

// When the smoothness runs up to 100, an automatic green or blue key is replaced by the pure
// colour, which then gets by with 9 or 8. Red has no such replacement, and a key chosen by hand is
// never exchanged; both keep 100.
TEST_F(Tuner, FallsBackToAPureKeyOnlyWhenItPickedTheColourItself) {
    // Nothing is there to lose, so the smoothness climbs to its end.
    const cv::Mat nobody = cv::Mat::zeros(kSize, CV_8U);
    const cv::Scalar blueScreen(30, 60, 200), redScreen(220, 20, 60);
    const struct {
        cv::Scalar screen;
        bool manual;
        cv::Scalar key;
        float smoothness;
    } cases[] = {{kScreen, kAutomatic, kGreen, 9},
                 {blueScreen, kAutomatic, kBlue, 8},
                 {redScreen, kAutomatic, redScreen, 100},
                 {blueScreen, kManual, blueScreen, 100}};
    for (const auto& [screen, manual, key, smoothness] : cases) {
        for (const auto& mask : {std::optional(nobody), std::optional<cv::Mat>()}) {
            // Both halves have the same colour, so the whole frame is screen.
            const Result found = tune(halves(kSize, screen, screen), screen, mask, manual);
            EXPECT_EQ(std::tuple(found.code, found.key, found.smoothness), std::tuple(0, key, smoothness));
        }
    }
}

TEST_F(Tuner, TriesPureGreenWhenThePickedGreenLeavesTooMuch) {
    // The colour of a green shirt was picked. No similarity removes the screen beside it and spares the
    // shirt.
    const cv::Scalar shirt(75, 225, 30), screen(8, 225, 30);
    cv::Mat frame = halves(kSize, screen, kSkin);
    frame(cv::Rect(kSize.width / 2, 0, kSize.width / 2, kSize.height / 2)) = bgra(shirt);
    // The right half is the person, and the shirt in its upper part belongs to what must be
    // spared.
    const cv::Mat person = halves(kSize, cv::Scalar::all(0), cv::Scalar::all(255));
    const Result found = tune(frame, shirt, person, kAutomatic);
    EXPECT_EQ(std::pair(found.code, found.key), std::pair(0, kGreen));
}

TEST_F(Tuner, RefusesAMaskOfAnotherSizeUnlessTheKeyIsBlue) {
    const cv::Mat frame = halves(kSize), small = figure({10, 10});
    EXPECT_EQ(tune(frame, kScreen, small, kAutomatic).code, -1);
    EXPECT_EQ(tune(frame, kScreen, cv::Mat(), kManual).code, -1);
    // The small mask that was refused for the green key does no harm with a blue one.
    EXPECT_EQ(tune(frame, kBlue, small, kManual).code, 0);
    // A fresh tuner has no filter. It still takes the picture, so the failure comes from the
    // optimisation.
    tuner = {};
    EXPECT_EQ(tune(frame, kScreen, std::nullopt, kManual).code, -1) << "without a keyer";
}

}  // namespace
