/*
 * Stitches views of a painted room and checks the panorama against directions and gray levels
 * known in advance. A Sweep holds the poses and the paint, viewsOf renders it, opened sets up a
 * blender, and stitch takes that through Init, seven Feeds and Blend to the angle maps. marksIn
 * then finds the red dots again for worstAngleError, while worstStep looks for seams along an even
 * band. Further tests cover repeated runs, progress, refusals and canceling, and PixelFormats
 * drives the CPU engine directly with other kinds of frames.
 */
#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "image/cv/cvt_color.h"
#include "panorama/elastic_blender.h"
#include "panorama/engine/elastic_blender_cpu.h"
#include "support/painted_box.h"

namespace qorm::elasticflow {
namespace {

using testing::FloatNear;
using testing::Pointwise;

constexpr float kFov = 67.3f;
constexpr float kRadians = CV_PI / 180;
const cv::Size kLandscape(1280, 720);
// Pure red in BGR order. marksIn looks for it, so nothing else in the room may be as red.
const cv::Scalar kMarkColour(0, 0, 255);

/// In degrees.
struct Direction {
    float yaw;
    // Positive is up: paintBand takes a ray's pitch as minus the angle by which it points down.
    float pitch;
};

/// A part of the room that is an even gray all the way round.
struct Band {
    float pitch;  ///< Of its middle.
    float height;
    int level;
};

struct Sweep {
    cv::Size size = kLandscape;
    float tilt = 0;
    // Goes into the poses of the views, but opened does not tell the blender, so matching has to
    // make up for it.
    float jitter = 0;
    // The position in this list is the tile's id, by which stitch picks the view that the blender
    // wants next.
    std::vector<float> yaws{-137, -91, -45, -1, 47, 93, 137};
    std::vector<Direction> marks;  ///< Red dots.
    std::vector<Band> bands;
};

// The view is passed by value, yet the paint reaches the caller's picture, because a Mat3b made
// from an 8-bit, three-channel cv::Mat shares its pixels. A band at pitch -6 with height 8 covers
// pitches between -10 and -2.
void paintBand(cv::Mat3b view, const cv::Matx33f& toRay, const Band& band) {
    view.forEach([&](cv::Vec3b& pixel, const int* at) {
        // forEach gives the row first and the column second, hence the swap. In the unit ray,
        // component 1 is the sine of the angle below the horizon.
        const float down = cv::normalize(toRay * cv::Vec3f(cv::Vec3i(at[1], at[0], 1)))[1];
        if (std::abs(std::asin(down) / kRadians + band.pitch) < band.height / 2)
            pixel = cv::Vec3b::all(band.level);
    });
}

void paintMark(cv::Mat& view, const cv::Matx33f& toPixel, Direction mark) {
    const cv::Point3f place = toPixel * RotationFromAngles(mark.pitch, mark.yaw, 0) * cv::Point3f(0, 0, 1);
    // z is the cosine of the angle to the view's axis, so marks more than 60 degrees off are left
    // out. This also keeps the division below away from zero and from marks behind the camera.
    if (place.z < 0.5f) return;
    cv::circle(view, cv::Point2f(place.x, place.y) / place.z, view.cols / 150, kMarkColour, cv::FILLED);
}

std::vector<cv::Mat> viewsOf(const Sweep& sweep) {
    std::vector<cv::Matx33f> poses;
    for (const float yaw : sweep.yaws)
        poses.push_back(RotationFromAngles(sweep.tilt, yaw, 0));
    const cv::Matx33f K = intrinsicMatrixOfView(sweep.size, kFov);
    std::vector<cv::Mat> views;
    for (const cv::Matx33f& R : painted_box::jittered(poses, sweep.jitter)) {
        cv::Mat view = painted_box::view(K, R, sweep.size);
        // Bands come first so that the dots stay on top. The two matrices are inverses of each
        // other: one leads from a pixel to its ray, the other from a direction to its pixel.
        for (const Band& band : sweep.bands)
            paintBand(view, R * K.inv(), band);
        for (const Direction& mark : sweep.marks)
            paintMark(view, K * R.t(), mark);
        views.push_back(view);
    }
    return views;
}

// The remainder keeps the sign of the yaw, so the pitch varies by up to 4 degrees either way: -154
// gives -4. Yaws ascend, which worstAngleError needs to pair the marks with the dots it finds.
std::vector<Direction> marksAlong(int firstYaw, int lastYaw, float pitch) {
    std::vector<Direction> marks;
    for (int yaw = firstYaw; yaw <= lastYaw; yaw += 11)
        marks.push_back({static_cast<float>(yaw), pitch + static_cast<float>(yaw % 5)});
    return marks;
}

// Leaves Init to stitch, so that one blender can be put through several runs.
ElasticBlender opened(const Sweep& sweep, float mapScale = 3) {
    ElasticBlender blender;
    EXPECT_TRUE(blender
                    .Open(sweep.size.width, sweep.size.height, ElasticBlender::kRoomSweep, mapScale,
                          ElasticBlender::kCpu)
                    .ok());
    EXPECT_TRUE(blender.SetPitchOffset(sweep.tilt).ok());
    EXPECT_TRUE(blender.SetORQFov(kFov, false).ok());
    return blender;
}

struct Panorama {
    cv::Mat picture;
    cv::Mat yaws;
    cv::Mat pitches;
};

Panorama stitch(ElasticBlender& blender, const std::vector<cv::Mat>& views) {
    EXPECT_TRUE(blender.Init().ok());
    // Tiles are fed in the blender's own order, not from left to right. The first six are answered
    // with -20, as more are needed, and the seventh with 0.
    for (int step = 0; step < 7; ++step)
        EXPECT_EQ(blender.Feed(views.at(blender.GetBlendId(step))).code, step < 6 ? -20 : 0);
    Panorama panorama;
    EXPECT_TRUE(blender.Blend(panorama.picture, false).ok());
    blender.GetPanoAngleMap(panorama.yaws, panorama.pitches);
    EXPECT_EQ(panorama.yaws.size(), panorama.picture.size());
    EXPECT_EQ(panorama.pitches.size(), panorama.picture.size());
    return panorama;
}

/// The centres of the red dots, from left to right.
std::vector<cv::Point> marksIn(const cv::Mat& picture) {
    cv::Mat red, labels, stats;
    cv::Mat1d centres;
    cv::Mat channels[3];
    cv::split(picture, channels);
    // The subtraction stops at zero, so gray and white give nothing while pure red gives 255. A
    // dot in a view darkened to 0.85 still has about 217, which is above the limit.
    red = channels[2] - cv::max(channels[0], channels[1]) > 195;
    // An empty kernel means 3 by 3, so red specks narrower than that vanish.
    cv::morphologyEx(red, red, cv::MORPH_OPEN, cv::Mat());
    std::vector<cv::Point> places;
    // Label 0 is the background and is left out.
    for (int i = cv::connectedComponentsWithStats(red, labels, stats, centres) - 1; i > 0; --i)
        places.emplace_back(cv::Point2d(centres(i, 0), centres(i, 1)));
    std::ranges::sort(places, {}, &cv::Point::x);
    return places;
}

/// How far the angle maps are off at the worst mark, in degrees. Each mark must show once.
double worstAngleError(const Panorama& panorama, const std::vector<Direction>& marks) {
    const std::vector<cv::Point> places = marksIn(panorama.picture);
    EXPECT_EQ(places.size(), marks.size());
    double worst = 0;
    // A missing or doubled dot has already failed the check above; the smaller count keeps the
    // loop within both lists.
    for (std::size_t i = 0; i < std::min(places.size(), marks.size()); ++i) {
        // A degree of yaw spans less the higher one looks: at pitch 35 it counts as 0.82 degrees.
        // No wrap at 180 is needed, as the marks compared here stay within 154 degrees of the
        // middle.
        const float across =
            (panorama.yaws.at<float>(places[i]) - marks[i].yaw) * std::cos(marks[i].pitch * kRadians);
        worst = std::max<double>(worst,
                                 std::hypot(across, panorama.pitches.at<float>(places[i]) - marks[i].pitch));
    }
    testing::Test::RecordProperty("degrees", std::to_string(worst));
    return worst;
}

// Takes the pitch from column 0 alone, since it is the same along a row, and goes down until it
// reaches the band's. At map scale 3 a degree is about 15.7 rows, so the 30 rows returned lie well
// within even a band of 4 degrees.
cv::Mat middleOf(const Band& band, const Panorama& panorama) {
    int row = 0;
    while (panorama.pitches.at<float>(row, 0) > band.pitch)
        ++row;
    return panorama.picture.rowRange(row - 15, row + 15);
}

/// The largest change along a band over more pixels than a seam is blurred over.
double worstStep(const Panorama& panorama, const Band& band) {
    // Each pixel is compared with the one 20 columns on. A blurred seam between two unequal
    // exposures would still show its full height over that distance.
    constexpr int kReach = 20;
    const cv::Mat middle = middleOf(band, panorama);
    return cv::norm(middle.colRange(kReach, middle.cols), middle.colRange(0, middle.cols - kReach),
                    cv::NORM_INF);
}

double meanDifference(const cv::Mat& a, const cv::Mat& b) {
    return cv::norm(a, b, cv::NORM_L1) / static_cast<double>(a.total() * a.channels());
}

TEST(RoomSweep, KeepsItsAnglesAndHidesItsSeamsDespiteJitterAndUnevenExposure) {
    const Sweep sweep{
        .jitter = 0.5f,
        .marks = marksAlong(-154, 154, 4),
        .bands = {{.pitch = -6, .height = 8, .level = 150}, {.pitch = -13, .height = 4, .level = 175}}};
    std::vector<cv::Mat> views = viewsOf(sweep);
    // Neighbours differ by up to a third: a band of level 150 arrives as 127.5 in one view and
    // 172.5 in the next. Even 175 * 1.15 stays below 255, so no band is clipped and the gains can
    // be evened out.
    const double gains[] = {1, 0.85, 1.15, 0.9, 1.1, 0.85, 1.15};
    for (std::size_t i = 0; i < views.size(); ++i)
        views[i] *= gains[i];
    ElasticBlender blender = opened(sweep);
    const Panorama panorama = stitch(blender, views);

    EXPECT_GT(panorama.picture.cols, 4900);
    EXPECT_GT(panorama.picture.rows, 550);
    EXPECT_LE(worstAngleError(panorama, sweep.marks), 0.6);
    for (const Band& band : sweep.bands)
        EXPECT_LE(worstStep(panorama, band), 3) << band.height << " degrees high";
}

TEST(RoomSweep, KeepsTheLevelOfItsWallsHoweverItIsTilted) {
    for (const float tilt : {0.f, 28.f, 35.f}) {
        const Band wall{.pitch = tilt, .height = 20, .level = 180};
        const Sweep sweep{.tilt = tilt, .bands = {wall}};
        ElasticBlender blender = opened(sweep);
        double darkest = 0, brightest = 0;
        // minMaxLoc takes one channel, so reshape lays the three colours side by side and the
        // limits hold for each of them.
        cv::minMaxLoc(middleOf(wall, stitch(blender, viewsOf(sweep))).reshape(1), &darkest, &brightest);
        EXPECT_GE(darkest, 177) << tilt;
        EXPECT_LE(brightest, 183) << tilt;
    }
}

TEST(RoomSweep, BendsATileThatWasTakenTwoDegreesOffBackToItsPlace) {
    // The fourth yaw is 1 where the other landscape sweeps have -1. The blender is not told, so an
    // unbent tile would leave its marks about 2 degrees off, five times the limit.
    const Sweep sweep{.yaws = {-137, -91, -45, 1, 47, 93, 137}, .marks = marksAlong(-33, 33, 0)};
    ElasticBlender blender = opened(sweep);
    EXPECT_LE(worstAngleError(stitch(blender, viewsOf(sweep)), sweep.marks), 0.4);
}

TEST(RoomSweep, TiltedSoFarThatItsEndsMeetShowsEachMarkOnce) {
    // A view tilted up spans more yaw in its upper rows, so the first and last views overlap
    // beyond 180 degrees. A mark shown at both ends would make one dot too many in
    // worstAngleError.
    const Sweep sweep{.tilt = 35, .jitter = 0.3f, .marks = marksAlong(-154, 154, 35)};
    ElasticBlender blender = opened(sweep);
    EXPECT_LE(worstAngleError(stitch(blender, viewsOf(sweep)), sweep.marks), 0.6);
}

TEST(RoomSweep, OfPortraitTilesHasItsOwnYaws) {
    // Upright views are narrower, so these yaws lie 22 to 24 degrees apart instead of about 46.
    const Sweep sweep{.size = {720, 1280},
                      .tilt = -10,
                      .yaws = {-49, -27, -5, 17, 39, 61, 85},
                      .marks = marksAlong(-55, 90, -10)};
    ElasticBlender blender = opened(sweep);
    EXPECT_LE(worstAngleError(stitch(blender, viewsOf(sweep)), sweep.marks), 0.3);
}

TEST(RoomSweep, GivesOnePictureInTwoRunsWithAnotherRoomBetween) {
    const Sweep sweep{.size = {640, 360}, .jitter = 0.5f};
    const std::vector<cv::Mat> views = viewsOf(sweep);
    ElasticBlender blender = opened(sweep, 1);
    const Panorama first = stitch(blender, views);
    // Feeding the views in reverse gives the blender a different room in between. If Init left
    // anything of it behind, the third run would differ from the first.
    stitch(blender, {views.rbegin(), views.rend()});
    const Panorama second = stitch(blender, views);

    EXPECT_EQ(cv::norm(first.picture, second.picture), 0);
    EXPECT_EQ(cv::norm(first.yaws, second.yaws), 0);
    EXPECT_EQ(cv::norm(first.pitches, second.pitches), 0);
}

TEST(RoomSweep, ShowsAPointOfALivePictureWhereThePanoramaHasIt) {
    const Sweep sweep{.tilt = 10, .marks = {{-120, 15}, {70, 2}}};
    ElasticBlender stitcher = opened(sweep);
    const Panorama panorama = stitch(stitcher, viewsOf(sweep));
    const std::vector<cv::Point> inPanorama = marksIn(panorama.picture);
    ASSERT_EQ(inPanorama.size(), 2u);

    const Sweep live{.tilt = -5, .yaws = {55}, .marks = sweep.marks};
    // The live view looks towards yaw 55, so it shows the mark at 70 but not the one at -120. In
    // the panorama, sorted from left to right, that mark is the second, hence inPanorama[1].
    const std::vector<cv::Point> inPicture = marksIn(viewsOf(live)[0]);
    ElasticBlender reader = opened(live);
    const auto placed =
        reader.ImgPoints2PanoPoints(inPicture, 55, -5, 0, kFov, panorama.yaws, panorama.pitches);
    ASSERT_EQ(placed.size(), 1u);
    EXPECT_LE(cv::norm(placed[0] - inPanorama[1]), 2);
    // Without maps and with a field of view of 0, the blender that made the panorama has to fall
    // back on its own, and must reach the same points.
    EXPECT_EQ(stitcher.ImgPoints2PanoPoints(inPicture, 55, -5, 0, 0, {}, {}), placed);
}

TEST(RoomSweep, OfBlankOrCoveredViewsIsStillAStrip) {
    const Sweep sweep{.size = {640, 360}};
    std::vector<cv::Mat> oneCovered = viewsOf(sweep);
    oneCovered[3].setTo(0);
    const auto blank = [&](int level) {
        // The seven views share one block of pixels, as copies of a cv::Mat do.
        return std::vector(7, cv::Mat(sweep.size, CV_8UC3, cv::Scalar::all(level)));
    };
    ElasticBlender blender = opened(sweep, 1);

    EXPECT_EQ(cv::norm(stitch(blender, blank(0)).picture), 0);
    EXPECT_GT(cv::mean(stitch(blender, blank(255)).picture)[0], 200);
    EXPECT_GT(stitch(blender, oneCovered).picture.cols, 1600);
}

TEST(RoomSweep, ReportsItsProgressAndRefusesWhatComesOutOfTurn) {
    const Sweep sweep{.size = {320, 180}};
    const std::vector<cv::Mat> views = viewsOf(sweep);
    ElasticBlender blender = opened(sweep, 1);
    std::vector<float> progress;
    ASSERT_TRUE(blender.SetProgressCallBack([&](float value) { progress.push_back(value); }).ok());
    // A picture of one pixel, to show below that the refused calls to Blend leave it alone.
    cv::Mat out(1, 1, CV_8UC1);

    EXPECT_EQ(blender.Feed(views[0]).code, Status::kUnsupported) << "before Init";
    ASSERT_TRUE(blender.Init().ok());
    for (int step = 0; step < 7; ++step) {
        // None of these three refused calls may count as a tile, or the last good Feed would come
        // too early and the progress list would not match.
        EXPECT_EQ(blender.Blend(out, false).message, "wrong images number for blend");
        EXPECT_EQ(blender.Feed({}).code, Status::kInvalidParam);
        EXPECT_EQ(blender.Feed(cv::Mat::zeros(sweep.size, CV_8UC1)).code, Status::kInvalidParam);
        EXPECT_EQ(blender.Feed(views[blender.GetBlendId(step)]).code, step < 6 ? -20 : 0);
    }
    EXPECT_EQ(out.total(), 1u);
    EXPECT_EQ(blender.Feed(views[0]).message, "inputted images number for feed error");
    EXPECT_TRUE(blender.Blend(out, false).ok());
    // Progress rises by about 0.062 a tile from 0.05 to 0.423, and the remaining work takes it to
    // 1.
    EXPECT_THAT(progress,
                Pointwise(FloatNear(1e-3), {0.05, 0.112, 0.174, 0.236, 0.299, 0.361, 0.423, 0.85, 1.0}));
}

TEST(RoomSweep, EndsWhenCanceledAndCanBeBegunAgain) {
    const Sweep sweep{.size = {320, 180}};
    const std::vector<cv::Mat> views = viewsOf(sweep);
    for (const float cancelAt : {0.2f, 0.8f}) {
        ElasticBlender blender = opened(sweep, 1);
        bool canceled = false;
        const auto cancelOnce = [&](float progress) {
            // The exchange makes this happen once. The callback stays set, so without it the
            // second run, at the end of the loop, would be canceled as well.
            if (progress > cancelAt && !std::exchange(canceled, true)) blender.Cancel();
        };
        ASSERT_TRUE(blender.SetProgressCallBack(cancelOnce).ok());
        Status status = blender.Init();
        for (int step = 0; step < 7 && status.code != Status::kCanceled; ++step)
            status = blender.Feed(views[blender.GetBlendId(step)]);
        cv::Mat out;
        // At 0.2 the cancel strikes at progress 0.236, while tiles are being fed, and a Feed
        // reports it. At 0.8 it strikes at 0.85, when all Feeds have succeeded, and Blend has to
        // report it.
        EXPECT_EQ(status.ok(), cancelAt > 0.5f);
        EXPECT_EQ((status.ok() ? blender.Blend(out, false) : status).code, Status::kCanceled);
        EXPECT_TRUE(out.empty());
        EXPECT_FALSE(stitch(blender, views).picture.empty());
    }
}

TEST(RoomSweep, CountsItsFirstTileOnceAtAnyMapScale) {
    struct Engine : ElasticBlenderCPU {
        using ElasticBlenderCPU::ElasticBlenderCPU;
        using ElasticBlenderCPU::working_;
    };
    for (const float mapScale : {1.f, 3.f}) {
        Engine engine(CaptureLayout::kRoomSweep, 320, 180, mapScale);
        ASSERT_TRUE(engine.SetORQFov(kFov, false).ok());
        ASSERT_TRUE(engine.Init().ok());
        ASSERT_EQ(engine.Feed(cv::Mat::zeros(180, 320, CV_8UC3)).code, Status::kNeedsMoreInput);
        // The mask counts the tiles on a pixel, so a first tile that was laid down twice would
        // give 2.
        EXPECT_EQ(cv::norm(engine.working_.whole().mask, cv::NORM_INF), 1) << "more would be an overlap";
    }
}

/// The same sweep through the engine, which has more settings than the facade.
class PixelFormats : public testing::Test {
protected:
    /// The middle of the strip, since the crop differs a little from format to format.
    template <class Convert>
    cv::Mat stitched(const Convert& convert, std::int32_t expected = Status::kOk) {
        EXPECT_TRUE(engine_.SetORQFov(kFov, false).ok());
        EXPECT_TRUE(engine_.Init().ok());
        // Answers are ignored because one caller expects the run to fail; what counts is the
        // status of Blend below.
        for (const int id : engine_.blendIds())
            std::ignore = engine_.Feed(convert(views_[id]));
        cv::Mat out;
        EXPECT_EQ(engine_.Blend(out, false).code, expected);
        if (out.empty()) return out;
        // Finds where the centre of a level view straight ahead lies in the panorama, and cuts out
        // 1500 by 160 pixels around it, so that pictures with different crops can be compared
        // pixel by pixel.
        const cv::Point ahead = engine_.ImgPoints2PanoPoints({{320, 180}}, 0, 0, 0, kFov, {}, {}).at(0);
        return out(cv::Rect(ahead.x - 750, ahead.y - 80, 1500, 160));
    }

    cv::Mat stitchedAs(ePixelFormat pixelFormat) {
        EXPECT_TRUE(format_.SetPixelFormat(pixelFormat).ok());
        return stitched([&](const cv::Mat& view) {
            cv::Mat frame;
            EXPECT_TRUE(ConvertImageFormat(view, ePixelFormat::BGR24, pixelFormat, frame, false,
                                           format_.nv12_cvt_opt_a_, format_.nv12_cvt_opt_b_)
                            .ok());
            return frame;
        });
    }

    static cv::Mat swapped(const cv::Mat& picture) {
        cv::Mat other;
        cv::cvtColor(picture, other, cv::COLOR_BGR2RGB);
        return other;
    }

    const std::vector<cv::Mat> views_ = viewsOf({.size = {640, 360}});
    ElasticBlenderCPU engine_{CaptureLayout::kRoomSweep, 640, 360, 1};
    // Refers to the engine's own settings, so a change here takes effect in the next run. The
    // order of the members matters: bgr_ is stitched while the fixture is being built and needs
    // the three above it.
    FrameFormat& format_ = engine_.settings().format;
    const cv::Mat bgr_ = stitchedAs(ePixelFormat::BGR24);
};

TEST_F(PixelFormats, KeepTheirOrderOfColoursAndLoseTheirAlpha) {
    EXPECT_LT(meanDifference(stitchedAs(ePixelFormat::BGRA32), bgr_), 0.5);
    EXPECT_LT(meanDifference(stitchedAs(ePixelFormat::RGB24), swapped(bgr_)), 0.5);
    EXPECT_LT(meanDifference(stitchedAs(ePixelFormat::RGBA32), swapped(bgr_)), 0.5);
}

TEST_F(PixelFormats, Nv12BecomesBgrWhetherItsTilesAreConvertedOrNot) {
    for (const int option : {0, 1}) {
        format_.SetYuvRange(option);
        // stitchedAs hands the same options to ConvertImageFormat, so the frames are made with the
        // conversion that the engine is set to undo.
        format_.nv12_cvt_opt_b_ = option;
        ASSERT_TRUE(format_.SetReduceMemory(false).ok());
        const cv::Mat converted = stitchedAs(ePixelFormat::NV12);
        EXPECT_LT(meanDifference(converted, bgr_), 4.5) << "colours have half the resolution";
        ASSERT_TRUE(format_.SetReduceMemory(true).ok());
        EXPECT_LE(cv::norm(stitchedAs(ePixelFormat::NV12), converted, cv::NORM_INF), 1);
    }
}

TEST_F(PixelFormats, RawFramesNeedACurveAndParametersAndGetTheirWhiteBalance) {
    const auto raw = [](const cv::Mat& view) {
        cv::Mat frame;
        // Stretches 8 bits to almost 10: 255 becomes 1020, within the white level of 1023 used
        // below.
        view.convertTo(frame, CV_16U, 4);
        return frame;
    };
    format_.SetRawInput(true);
    ASSERT_TRUE(engine_.Init().ok());
    // Raw input without a curve is refused at the first frame.
    EXPECT_EQ(engine_.Feed(raw(views_[0])).code, Status::kInvalidParam);

    format_.curve_lut_.max_index = 1023;
    // Whole division takes the 1024 samples back to 0 to 255, the reverse of the factor 4 above.
    for (int sample = 0; sample <= 1023; ++sample)
        format_.curve_lut_.data.push_back(sample / 4);
    // The curve alone is not enough: without ISP parameters, Blend gives no picture and stitched
    // returns early.
    stitched(raw, Status::kUninitialized);

    engine_.settings().isp_params_ = {.white_level = 1023, .wb_gain = {0.5f, 1, 1}};
    const cv::Mat panorama = stitched(raw);
    ASSERT_EQ(panorama.type(), CV_16UC3);
    // The frames are 4 times as bright as the plain views. The gain of 0.5 on the first channel
    // leaves a factor of 2 there, and the second keeps its 4.
    EXPECT_NEAR(cv::mean(panorama)[0], 2 * cv::mean(bgr_)[0], 4);
    EXPECT_NEAR(cv::mean(panorama)[1], 4 * cv::mean(bgr_)[1], 8);
}

}  // namespace
}  // namespace qorm::elasticflow
