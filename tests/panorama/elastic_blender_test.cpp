#include "panorama/elastic_blender.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "image/printed.h"
#include "panorama/engine/elastic_blender_cpu.h"

namespace qorm::elasticflow {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const cv::Size kFrame(320, 180);
const cv::Point kCentre(160, 90);

ElasticBlender opened(int layout = ElasticBlender::kRoomSweep, float mapScale = 1) {
    ElasticBlender blender;
    EXPECT_TRUE(blender.Open(kFrame.width, kFrame.height, layout, mapScale, ElasticBlender::kCpu).ok());
    return blender;
}

TEST(ElasticBlender, RefusesEverythingBeforeItIsOpen) {
    ElasticBlender blender;
    cv::Mat picture(1, 1, CV_32FC1);
    for (const Status& status : {blender.SetPixelFormat(ePixelFormat::BGR24), blender.SetPitchOffset(0),
                                 blender.SetORQFov(60, false), blender.SetProgressCallBack([](float) {}),
                                 blender.Init(), blender.Feed(picture), blender.Blend(picture, false)}) {
        EXPECT_EQ(status.ToString(), "-11:uninited !impl_");
    }
    EXPECT_THAT(printedBy([&] { std::ignore = blender.Feed(picture); }),
                HasSubstr("qorm: qorm::elasticflow::ElasticBlender::Feed: !impl_"));
    blender.SetWarpMode(3);
    blender.Cancel();
    blender.GetPanoAngleMap(picture, picture);
    EXPECT_FALSE(picture.empty());
    EXPECT_EQ(blender.GetBlendId(3), 0);
    EXPECT_THAT(blender.ImgPoints2PanoPoints({kCentre}, 0, 0, 0, 60, picture, picture), IsEmpty());
    EXPECT_EQ(blender.Open(2, 2, ElasticBlender::kRoomSweep, 1, 5).ToString(), "-3:unspport !impl_");
}

TEST(ElasticBlender, KeepsItsEngineForAnUnknownTypeAndTellsTheFeedOrder) {
    ElasticBlender blender = opened();
    ASSERT_TRUE(blender.SetORQFov(67.3f, false).ok());
    ASSERT_TRUE(blender.Init().ok());
    ASSERT_TRUE(blender.Init().ok());
    EXPECT_TRUE(blender.Open(2, 2, 9, 1, 5).ok());
    std::vector<int> ids;
    for (int step = -1; step <= 7; ++step)
        ids.push_back(blender.GetBlendId(step));
    EXPECT_THAT(ids, ElementsAre(-1, 0, 2, 4, 6, 1, 3, 5, -1));

    EXPECT_TRUE(blender.Open(2, 2, 9, 1, ElasticBlender::kCpu).ok());
    EXPECT_EQ(blender.GetBlendId(0), -1);
}

TEST(ElasticBlender, RefusesSettingsThatItCannotWorkWith) {
    EXPECT_EQ(opened().SetPixelFormat(ePixelFormat::YUV420).code, Status::kUnsupported);
    EXPECT_EQ(opened().SetProgressCallBack({}).ToString(), "-11:uninited progress function is nullptr!");
    EXPECT_EQ(opened(42).SetORQFov(60, false).ToString(), "-3:unspport unsupported images number!");
    EXPECT_EQ(opened(42).Init().code, Status::kUnsupported);
    EXPECT_EQ(opened().Init().code, Status::kUnsupported) << "without a field of view";

    ElasticBlenderCPU engine(CaptureLayout::kRoomSweep, 321, 180, 80);
    EXPECT_EQ(engine.settings().map_scale_, 50);
    ASSERT_TRUE(engine.settings().format.SetPixelFormat(ePixelFormat::NV12).ok());
    EXPECT_EQ(engine.Init().code, Status::kInvalidParam);
    engine.settings().stitch_blender_ = StitchBlender::MultiBand;
    EXPECT_EQ(engine.Init().message, "stitch_blender_ != StitchBlender::Template");
}

TEST(ElasticBlender, AnswersAGeometryWithoutAPanoramaWithAStatus) {
    struct Case {
        int warpMode = 0;
        float mapScale = 1;
        float pitch = 0;
        float fov = 67.3f;
        std::string answer;
    };
    for (const Case& c : {Case{.warpMode = 1, .answer = "-4:exception u_box_maped_all is empty!"},
                          Case{.warpMode = 5, .answer = "-3:unspport unsupported transform type!"},
                          Case{.mapScale = 6, .answer = "-4:exception fov too big, out of memory!"},
                          Case{.pitch = NAN, .answer = "-4:exception u_box_maped_all is empty!"},
                          Case{.fov = 0.01f, .answer = "-4:exception a tile lies outside the panorama"},
                          Case{.fov = 1, .answer = "-20:eagain "}}) {
        ElasticBlender blender = opened(ElasticBlender::kRoomSweep, c.mapScale);
        blender.SetWarpMode(c.warpMode);
        ASSERT_TRUE(blender.SetPitchOffset(c.pitch).ok() && blender.SetORQFov(c.fov, false).ok() &&
                    blender.Init().ok());
        EXPECT_EQ(blender.Feed(cv::Mat::zeros(kFrame, CV_8UC3)).ToString(), c.answer);
    }
}

TEST(ElasticBlender, TurnsAnExceptionOfOpenCvIntoAStatus) {
    ElasticBlender blender = opened();
    ASSERT_TRUE(blender.SetORQFov(67.3f, false).ok() && blender.Init().ok());
    const cv::Mat tooWideToRemap = cv::Mat::zeros(2, 40000, CV_8UC3);
    EXPECT_EQ(blender.Feed(tooWideToRemap).code, Status::kOpenCvError);
}

/// Maps of 2001 x 401 pixels, ten a degree, from yaw -100 and pitch 20 on.
class StoredMaps : public testing::Test {
protected:
    StoredMaps() {
        yaws_.forEach([](float& yaw, const int* at) { yaw = static_cast<float>(at[1]) / 10 - 100; });
        pitches_.forEach([](float& pitch, const int* at) { pitch = 20 - static_cast<float>(at[0]) / 10; });
    }

    std::vector<cv::Point> centreAt(float yaw, float pitch) {
        return reader_.ImgPoints2PanoPoints({kCentre}, yaw, pitch, 0, 67.3f, yaws_, pitches_);
    }

    cv::Mat1f yaws_ = cv::Mat1f(401, 2001);
    cv::Mat1f pitches_ = cv::Mat1f(401, 2001);
    ElasticBlender reader_ = opened();
};

TEST_F(StoredMaps, PlaceADirectionAndKeepWhatLiesOutsideOnTheirEdge) {
    EXPECT_THAT(centreAt(0, 0), ElementsAre(cv::Point(1001, 201)));
    EXPECT_THAT(centreAt(-50, 10), ElementsAre(cv::Point(501, 101)));
    EXPECT_THAT(centreAt(179.99f, -89.99f), ElementsAre(cv::Point(2000, 400)));
    EXPECT_THAT(centreAt(-179.99f, 89.99f), ElementsAre(cv::Point(0, 0)));
    EXPECT_THAT(centreAt(NAN, 0), ElementsAre(cv::Point(0, 201)));
    EXPECT_THAT(reader_.ImgPoints2PanoPoints({kCentre}, 0, 0, 0, 0, yaws_, pitches_), IsEmpty())
        << "no camera";
}

TEST_F(StoredMaps, ThatAreDamagedAreRefusedAndNotKept) {
    cv::Mat notANumber = yaws_.clone();
    notANumber.at<float>(0, 7) = NAN;
    for (const cv::Mat& damaged : {cv::Mat(), cv::Mat(cv::Mat::zeros(yaws_.size(), CV_8UC1)),
                                   cv::Mat(yaws_ * 1e6), notANumber, cv::Mat(yaws_.colRange(0, 9))}) {
        EXPECT_THAT(reader_.ImgPoints2PanoPoints({kCentre}, 0, 0, 0, 67.3f, damaged, pitches_), IsEmpty());
    }
    EXPECT_EQ(centreAt(0, 0).size(), 1u);
}

}  // namespace
}  // namespace qorm::elasticflow
