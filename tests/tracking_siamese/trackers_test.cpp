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

TEST_F(SiameseNetworks, OfTheOtherLightFamilyFollowToo) {
    LightTracker tracker;
    const auto param = changed([](auto& param) {
        param.light.template_model = colourNetwork("light_template_mm");
        param.light.search_model = colourNetwork("light_search_mm");
        param.light.head_model = colourNetwork("light_head_mm");
        param.light.train_arch = "mmtracking";
    });
    ASSERT_EQ(tracker.ReadParam(param), 0);
    ASSERT_EQ(tracker.Init(kSliding.image(0), kStart), 0);
    ASSERT_EQ(tracker.Update(kSliding.image(5), kStart, box, confidence), 0);
    EXPECT_GT(vexa::util::BoxIoU(box, kSliding.truth(5)), 0.8);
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
