#include "colour_networks.h"
#include "support/drawn_scenes.h"
#include "tracking/single/fear/fear_tracker.h"
#include "tracking/single/light/light_tracker.h"
#include "tracking/single/siamrpn/siamrpn_tracker.h"
#include "vision/tiny_models.h"

namespace vot {
namespace {

const drawn_scenes::Scene kSliding = drawn_scenes::all().front();
const cv::Rect2d kStart = kSliding.truth(0);

template <class Tracker>
class SiameseTrackers : public TinyModels {
protected:
    int update(const cv::Mat& image, const cv::Rect2d& at) {
        return tracker.Update(image, at, box, confidence);
    }

    const vexa::TrackerParam networks = colourNetworks();
    Tracker tracker;
    cv::Rect2d box;
    float confidence = -1;
};

using Families = testing::Types<SiamRPNTrackerv2, FearTracker, LightTracker>;
TYPED_TEST_SUITE(SiameseTrackers, Families);

TYPED_TEST(SiameseTrackers, FollowAColouredTarget) {
    ASSERT_EQ(this->tracker.ReadParam(this->networks), 0);
    for (const drawn_scenes::Scene& scene : drawn_scenes::all()) {
        const drawn_scenes::Outcome outcome = drawn_scenes::follow(this->tracker, scene);
        EXPECT_EQ(outcome.status, 0) << scene.name;
        EXPECT_GE(outcome.overlap, 0.65) << scene.name;
    }
}

TYPED_TEST(SiameseTrackers, AnswerCallsThatTheyCannotServeWithACode) {
    const cv::Mat image = kSliding.image(0);
    EXPECT_EQ(this->tracker.Init(image, kStart), 34);
    EXPECT_EQ(this->update(image, kStart), 34);
    ASSERT_EQ(this->tracker.ReadParam(this->networks), 0);
    EXPECT_EQ(this->update(image, kStart), 34);
    ASSERT_EQ(this->tracker.Init(image, kStart), 0);

    const double nan = std::numeric_limits<double>::quiet_NaN();
    const cv::Rect2d boxes[] = {
        {-0.01, 0, 60, 60}, {0, 0, 5, 60}, {600, 0, 40.01, 60}, {700, 500, 60, 60}, {}, {nan, 0, 9, 9}};
    for (const cv::Rect2d& refused : boxes) {
        EXPECT_EQ(this->tracker.Init(image, refused), 34) << refused;
        EXPECT_EQ(this->update(image, refused), 34) << refused;
    }
    EXPECT_EQ(this->update({}, kStart), 34);
    for (const int type : {CV_8UC1, CV_32FC3, CV_8UC(5)}) {
        EXPECT_EQ(this->tracker.Init(cv::Mat::zeros(480, 640, type), kStart), 3);
        EXPECT_EQ(this->update(cv::Mat::zeros(480, 640, type), kStart), 26);
    }
    EXPECT_EQ(this->confidence, -1);
    EXPECT_EQ(this->update(image, kStart), 0);
}

class SiameseNetworks : public TinyModels {
protected:
    using Change = std::function<void(vexa::TrackerParam&)>;

    static vexa::TrackerParam changed(const Change& change) {
        vexa::TrackerParam param = colourNetworks();
        change(param);
        return param;
    }

    template <class Tracker>
    static void expectRefusals(const std::vector<std::pair<int, Change>>& refusals) {
        for (const auto& [code, change] : refusals) {
            Tracker tracker;
            EXPECT_EQ(tracker.ReadParam(changed(change)), code);
            EXPECT_EQ(tracker.Init(kSliding.image(0), kStart), code);
        }
    }

    cv::Rect2d box;
    float confidence = 0;
};

TEST_F(SiameseNetworks, AreRefusedWhenTheyDoNotBelongToTheTracker) {
    const std::string foreign = colourNetwork("fear_template");
    expectRefusals<FearTracker>({{20, [](auto& param) { param.fear.track_model = "missing"; }},
                                 {23, [&](auto& param) { param.fear.track_model = foreign; }},
                                 {34, [](auto& param) { param.fear.engine = vexa::EngineType::TensorRT; }},
                                 {500, [](auto& param) { param.fear.track_model_id = 1; }}});
    expectRefusals<LightTracker>({{20, [](auto& param) { param.light.head_model = "missing"; }},
                                  {23, [&](auto& param) { param.light.template_model = foreign; }},
                                  {34, [](auto& param) { param.light.train_arch = "Official"; }},
                                  {500, [](auto& param) { param.light.head_model_id = 1; }}});
    expectRefusals<SiamRPNTrackerv2>({{20, [](auto& param) { param.siamrpn.siamrpn_detect = "missing"; }},
                                      {23, [&](auto& param) { param.siamrpn.siamrpn_head = foreign; }},
                                      {5, [](auto& param) { param.siamrpn.engine_name = "tensorrt"; }}});
}

TEST_F(SiameseNetworks, NewOnesHaveNoTargetYet) {
    const cv::Mat image = kSliding.image(0);
    const auto codeAfterReload = [&](auto tracker) {
        EXPECT_EQ(tracker.ReadParam(colourNetworks()), 0);
        EXPECT_EQ(tracker.Init(image, kStart), 0);
        EXPECT_EQ(tracker.ReadParam(colourNetworks()), 0);
        return tracker.Update(image, kStart, box, confidence);
    };
    EXPECT_EQ(codeAfterReload(SiamRPNTrackerv2()), 251);
    EXPECT_EQ(codeAfterReload(FearTracker()), 2);
    EXPECT_EQ(codeAfterReload(LightTracker()), 34);
}

void useOtherLightFamily(vexa::TrackerParam& param) {
    param.light = {.template_model = colourNetwork("light_template_mm"),
                   .search_model = colourNetwork("light_search_mm"),
                   .head_model = colourNetwork("light_head_mm"),
                   .train_arch = "mmtracking"};
}

TEST_F(SiameseNetworks, OfTheOtherLightFamilyFollowToo) {
    LightTracker tracker;
    ASSERT_EQ(tracker.ReadParam(changed(useOtherLightFamily)), 0);
    ASSERT_EQ(tracker.Init(kSliding.image(0), kStart), 0);
    ASSERT_EQ(tracker.Update(kSliding.image(5), kStart, box, confidence), 0);
    EXPECT_GT(vexa::util::BoxIoU(box, kSliding.truth(5)), 0.8);
}

TEST_F(SiameseNetworks, GetThePicturesForWhichTheyWereTrained) {
    vexa::TrackerParam telling = colourNetworks();
    telling.light.head_model = colourNetwork("light_head_telling");
    telling.fear.track_model = colourNetwork("fear_search_telling");
    telling.fear.penalty_k = telling.fear.window_influence = 0;
    telling.siamrpn.siamrpn_template_neck = colourNetwork("siamrpn_neck_idle");
    telling.siamrpn.siamrpn_head = colourNetwork("siamrpn_head_telling");

    const cv::Rect2d square(200, 200, 60, 60);
    const auto confidenceOf = [&](auto tracker) {
        const cv::Mat orange(480, 640, CV_8UC3, cv::Scalar(50, 100, 200));
        EXPECT_EQ(tracker.ReadParam(telling), 0);
        EXPECT_EQ(tracker.Init(orange, square), 0);
        EXPECT_EQ(tracker.Update(orange, square, box, confidence), 0);
        return confidence;
    };
    const auto probability = [](double logit) { return 1 / (1 + std::exp(-logit)); };

    // The score is the first channel, half the second and a quarter of the third. All cells have the same, so
    // the first wins, or the one nearest to the middle. Each finds a box that reaches one pixel around it.
    EXPECT_NEAR(confidenceOf(FearTracker()), probability(-1.2617 - 0.2850 / 2 + 1.6814 / 4), 0.001);
    EXPECT_NEAR(box.x, 230 - 5 * 60 * (0.5 + 1 / 256.), 0.01);
    EXPECT_NEAR(confidenceOf(LightTracker()), 1.3070 - 0.2850 / 2 - 0.9330 / 4, 0.001);
    EXPECT_NEAR(box.x + box.width / 2, 230 - (127.5 - 7 * 16) * 115.8 / 127, 0.01);
    // Its search network subtracts the ground's colour, and its kernels add up 25 cells.
    EXPECT_NEAR(confidenceOf(SiamRPNTrackerv2()), 0.35 + 0.65 * probability(0.025 * (-30 - 15 + 25)), 0.001);

    useOtherLightFamily(telling);
    telling.light.head_model = colourNetwork("light_head_mm_telling");
    EXPECT_NEAR(confidenceOf(LightTracker()), 200 + 100 / 2. + 50 / 4., 0.001);
}

TEST_F(SiameseNetworks, SiamRPNKeepsItsTargetWhenItCannotTakeANewOne) {
    const auto param =
        changed([&](auto& param) { param.siamrpn.siamrpn_template = pc.folder() / "template.onnx"; });
    std::filesystem::copy_file(colourNetwork("siamrpn_template"), param.siamrpn.siamrpn_template);
    SiamRPNTrackerv2 tracker;
    ASSERT_EQ(tracker.ReadParam(param), 0);
    ASSERT_EQ(tracker.Init(kSliding.image(0), kStart), 0);
    std::filesystem::remove(param.siamrpn.siamrpn_template);

    const cv::Rect2d other = kSliding.truth(100);
    const cv::Mat image = kSliding.image(100);
    EXPECT_EQ(tracker.Init(image, other), 20);
    EXPECT_EQ(tracker.ReadParam(changed([](auto& param) { param.siamrpn.head_model_id = 1; })), 500);
    EXPECT_EQ(tracker.ReInit(image, other), 0);
    ASSERT_EQ(tracker.Update(image, other, box, confidence), 0);
    EXPECT_GT(vexa::util::BoxIoU(box, other), 0.8);
}

}  // namespace
}  // namespace vot
