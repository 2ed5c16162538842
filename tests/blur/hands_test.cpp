/*
 * Checks that hands are found in a photograph and put back into a matte that lacks them. The first
 * test runs the two networks directly: one finds palms in a square of the frame, the other finds
 * the joints in the square of a palm. The others go through BokehContext, which gets its networks
 * by keepHands and looks for hands while the segmentor works. The hands therefore show up some
 * frames later, and the tests process frames until they do.
 */
#include <thread>

#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>

#include "effects/blur/bokeh_context.h"
#include "effects/blur/hands/square_cut.h"
#include "effects/models/model_creation.h"
#include "support/eventually.h"
#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/matting/segmentor.h"

using namespace vexa;
using namespace vexa::bokeh;
using namespace std::chrono_literals;

namespace {

/// A photograph of a hand with spread fingers, and where it shows them.
cv::Mat photograph() {
    return cv::imread(PHOTOGRAPHS "sample2.jpg")(cv::Rect(602, 827, 720, 540)).clone();
}
// Indices into Hand::joints, in the order of kTipPlaces: joint 8 belongs at (222, 388). The places
// are pixels of the cut-out photograph.
constexpr int kTips[] = {8, 12, 16, 20};
const std::vector<cv::Point2f> kTipPlaces = {{222, 388}, {243, 398}, {292, 384}, {347, 346}};
const cv::Point2f kWristPlace(296, 228), kElbow(450, 60);

cv::Mat inFormat(const cv::Mat& bgr, ImageFormat format) {
    return format == ImageFormat::Bgr ? bgr : asI420(bgr, bgr.size());
}

TEST(Hands, AreFoundHoweverTheyAreTurned) {
    const ScratchPc pc;
    const auto networks = CreateHandNetworks();
    ASSERT_TRUE(networks);
    for (const auto format : {ImageFormat::Bgr, ImageFormat::I420}) {
        for (const int angle : {0, 90, 200}) {
            SCOPED_TRACE(angle);
            const cv::Point2f middle(360, 270);
            const cv::Matx23d turn = cv::getRotationMatrix2D(middle, angle, 1);
            cv::Mat turned;
            // Repeating the border fills the corners that the turn leaves empty, so no hard black
            // edges come into the picture.
            cv::warpAffine(photograph(), turned, turn, {720, 540}, cv::INTER_LINEAR, cv::BORDER_REPLICATE);
            const cv::Mat frame = inFormat(turned, format);
            // The square reaches 270 pixels from the middle to each side. The farthest fingertip
            // is about 182 away, so it stays inside at any angle.
            const hands::Square all{.centre = middle, .side = 540};
            // The networks get the square along with its pixels, since the places they return are
            // in the frame's coordinates. The palm found is itself the square for the next cut.
            const auto palms =
                networks->palms.find(cutSquare(frame, format, all, hands::PalmNetwork::kSide), all);
            ASSERT_FALSE(palms.empty());
            const hands::Hand hand = networks->joints.find(
                cutSquare(frame, format, palms.front(), hands::HandNetwork::kSide), palms.front());
            EXPECT_GT(hand.certainty, 0.9);
            std::vector<cv::Point2f> expected;
            cv::transform(kTipPlaces, expected, turn);
            for (int i = 0; i < 4; ++i)
                EXPECT_LT(cv::norm(hand.joints[kTips[i]] - expected[i]), 15) << i;
        }
    }
}

/// Sees a person at the right, and of the hand's owner the forearm at most.
struct HandlessSegmentor final : Segmentor {
    int GetStatus() const override { return 0; }
    cv::Size GetInputSize() const override { return {192, 144}; }
    int Segment(const cv::Mat&, SegmentationResult* result) override {
        std::this_thread::sleep_for(time);  // The hands are looked for meanwhile.
        cv::Mat matte = cv::Mat::zeros(540, 720, CV_32F);
        matte.colRange(540, 720) = 1;
        // The line is 80 thick and ends at x = 450, so it reaches to about 490. The person begins
        // at 540, and the forearm stays a blob of its own.
        if (seesArm) cv::line(matte, kWristPlace, kElbow, 1, 80);
        cv::resize(matte, result->mask, GetInputSize(), 0, 0, cv::INTER_AREA);
        return 0;
    }
    bool seesArm = true;
    std::chrono::milliseconds time = 30ms;
};

struct HandsInAMatte : testing::Test {
    // EXPECT and not ASSERT, because googletest's ASSERT returns from the function and can't stand
    // in a constructor.
    HandsInAMatte() { EXPECT_EQ(context.Open(segmentor), 0); }

    cv::Mat nextMap() {
        cv::Mat same, map;
        EXPECT_EQ(context.BokehContextProcess(frame, 8, same), 0);
        context.GetResult(same, map);
        return map;
    }
    // Each call processes one more frame, so waiting for the hand also drives the context on.
    bool showsHand() {
        const cv::Mat map = nextMap();
        return std::ranges::all_of(kTipPlaces, [&](cv::Point2f tip) { return at(map, tip) > 0.5; });
    }
    // Both coordinates are scaled by the width, which holds for maps of the photograph's shape, 4
    // to 3. With 192 columns the tip (222, 388) is looked up at (59, 103).
    static float at(const cv::Mat& map, cv::Point2f place) {
        return map.at<float>(cv::Point(place * map.cols / 720));
    }

    ScratchPc pc;
    std::shared_ptr<HandlessSegmentor> segmentor = std::make_shared<HandlessSegmentor>();
    BokehContext context{{}};
    cv::Mat frame = inFormat(photograph(), ImageFormat::I420);
};

TEST_F(HandsInAMatte, AreWholeAsLongAsTheirArmIsThere) {
    // The map before any hand network is set, with which the later ones are compared.
    const cv::Mat today = nextMap();
    EXPECT_EQ(at(today, (kWristPlace + kElbow) / 2), 0) << "the arm alone counts as a stray blob";
    context.keepHands(CreateHandNetworks);
    ASSERT_TRUE(eventually([&] { return showsHand(); }));
    const cv::Mat map = nextMap();
    EXPECT_GT(at(map, (kWristPlace + kElbow) / 2), 0.9);
    for (const cv::Point2f room : {cv::Point2f(120, 100), {180, 330}, {320, 385}, {420, 300}})
        EXPECT_EQ(at(map, room), 0) << room;

    segmentor->seesArm = false;  // As if it were somebody else's, who is cut away.
    EXPECT_TRUE(eventually([&] { return cv::norm(nextMap(), today) == 0; }));
    // Once the hand has gone with its arm, it must not flicker back in a later frame.
    for (int frames = 0; frames < 30; ++frames)
        ASSERT_EQ(cv::norm(nextMap(), today), 0);
}

TEST_F(HandsInAMatte, ComeBackAfterATimeInWhichTheyWereFoundTooLate) {
    context.keepHands(CreateHandNetworks);
    ASSERT_TRUE(eventually([&] { return showsHand(); }));
    // Without the pause the segmentor is done before the hands are found.
    segmentor->time = 0ms;
    for (int frames = 0; frames < 1800; ++frames)  // So long it rests.
        std::ignore = nextMap();
    segmentor->time = 30ms;
    EXPECT_TRUE(eventually([&] { return showsHand(); }));
}

TEST_F(HandsInAMatte, AreAsTheSegmentorFindsThemWithoutNetworks) {
    const cv::Mat today = nextMap();
    EXPECT_ANY_THROW(hands::HandNetwork(pc.folder() / "missing.kor"));
    // Networks that can't be made are no error: the maps stay exactly as they were without them.
    context.keepHands([] { return nullptr; });
    for (int frames = 0; frames < 5; ++frames)
        EXPECT_EQ(cv::norm(nextMap(), today), 0);
}

}  // namespace
