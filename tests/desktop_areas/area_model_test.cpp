/*
 * Tests the list of pause areas and the geometry behind it with plain values, without a running
 * program. Areas enter the model as 15-byte camera records, written here as hex, or as rectangles
 * drawn on the preview, and are compared after the way back. The geometry tests turn the gimbal
 * and check where an area lands in the preview or on the panorama strip. Angles are given in
 * tenths of a degree.
 */
#include <QAbstractItemModelTester>

#include <opencv2/core.hpp>

#include "areas_program.h"
#include "desktop/areas/forbidden/area_places.h"
#include "desktop/areas/sweep/stitching.h"

using namespace Webcam;

namespace {

using Model = TrackFirboiddenAreaModel;
constexpr QSize kPreview(530, 298);

QByteArray hexOf(const Model::Records& records) {
    return QByteArray(reinterpret_cast<const char*>(records.data()), std::ssize(records) * 15).toHex();
}

// Expects whole records of 30 hex digits each: the vector gets room for complete ones, but all
// bytes are copied.
Model::Records recordsOf(const QByteArray& hex) {
    const QByteArray bytes = QByteArray::fromHex(hex);
    Model::Records records(bytes.size() / 15);
    std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char*>(records.data()));
    return records;
}

ForbiddenArea drawn(QRect rect, GimbalAngles angles) {
    ForbiddenArea area(1);
    area.place(rect, kPreview, angles);
    return area;
}

TEST(AreaModel, WritesTheCamerasRecordsAndKeepsThoseThatAreNotEdited) {
    const QByteArray foreign = "89aabb0100020088130400b90b8913";  // Id 9, with its reserved bytes in use.
    const QByteArray empty(30, '0');
    Model model;
    // Watches the model during all the changes below and aborts the test as soon as its signals
    // and rows contradict each other.
    const QAbstractItemModelTester tester(&model, QAbstractItemModelTester::FailureReportingMode::Fatal);
    model.LoadFromCamera(recordsOf(empty + foreign));
    // An empty record isn't counted as an area, yet it is written back in its place as long as
    // nothing is added.
    EXPECT_EQ(model.areaCount(), 1);
    EXPECT_EQ(hexOf(model.ToCameraRecords()), empty + foreign);

    EXPECT_EQ(model.AddArea({88, 0, 354, 298}, {-450, 100}), 1);
    EXPECT_EQ(hexOf(model.ToCameraRecords()), foreign + "8100003efe64007c060000171a1027");
    model.SetWorking(9, false);
    // Switching the area off changes its first byte from 89 to 09, which clears the highest bit
    // and keeps the id; the remaining bytes stay as they came.
    EXPECT_EQ(hexOf(model.ToCameraRecords()).left(30), "09" + foreign.mid(2));

    model.LoadFromCamera(model.ToCameraRecords());
    // Row 0 is the foreign area, row 1 the one drawn above. Its rectangle survives the conversion
    // to a record and back to the pixel.
    EXPECT_EQ(model.index(1).data(Model::PreviewRect).toRect(), QRect(88, 0, 354, 298));
    model.setForm({.portrait = true});
    EXPECT_EQ(model.index(0).data(Model::PreviewRect).toRect().x(), 84);
}

TEST(AreaModel, HasSixIdsAndUsesFreeOnesAgain) {
    Model model;
    // Starts at 600, outside the 530 pixels of the preview. The refusal uses up no id, as the loop
    // below still begins with 1.
    EXPECT_EQ(model.AddArea({600, 0, 100, 100}, {}), std::nullopt);
    for (int id = 1; id <= 6; ++id)
        EXPECT_EQ(model.AddArea({0, 0, 100, 100}, {}), id);
    EXPECT_EQ(model.AddArea({0, 0, 100, 100}, {}), std::nullopt);
    model.DeleteArea(3);
    EXPECT_EQ(model.AddArea({0, 0, 100, 100}, {}), 3);
}

TEST(AreaPlaces, TheRoomMovesAgainstTheGimbal) {
    // Shifts are fractions of the picture. The factor per degree depends on the angle: 21.6
    // degrees use 0.0128 and 21.7 use 0.0138. Rotations by 1 and 3 swap the axes, so yaw then
    // moves the area vertically.
    const std::tuple<GimbalAngles, PictureForm, QPointF> cases[] = {
        {{-217, 0}, {}, {21.7 * 0.0138, 0}},
        {{-216, 0}, {}, {21.6 * 0.0128, 0}},
        {{0, -70}, {}, {0, -7 * 0.0255}},
        {{0, -71}, {}, {0, -7.1 * 0.0285}},
        {{100, 10}, {.rotation = 2}, {0.148, -0.0285}},
        {{100, 10}, {.portrait = true, .rotation = 1}, {-0.0255, -0.148}},
        {{100, 10}, {.portrait = true, .rotation = 3}, {0.0255, 0.148}}};
    for (const auto& [now, form, shift] : cases)
        EXPECT_LT((ShiftByPtzDelta({}, now, form) - shift).manhattanLength(), 1e-9) << now.yaw << now.pitch;

    const QRect rect(100, 50, 120, 110);
    // Ten degrees of yaw shift by 0.148 of the width: 0.148 * 530 = 78.4, so 78 pixels to the
    // left, or to the right in a mirrored picture.
    EXPECT_EQ(ComputeSecondRect(drawn(rect, {}), {100, 0}, {}), rect.translated(-78, 0));
    EXPECT_EQ(ComputeSecondRect(drawn(rect, {}), {100, 0}, {.mirrored = true}), rect.translated(78, 0));
}

TEST(AreaPlaces, EqualTurnsMoveTheRoomByAsManyPixelsInAnyPicture) {
    const ForbiddenArea area = drawn({{}, kPreview}, {});
    for (const bool portrait : {false, true}) {
        for (int rotation = 0; rotation < 4; ++rotation) {
            const PictureForm form{.portrait = portrait, .rotation = rotation};
            // For a longer side of 530 this is about 70 pixels, and the tolerance of a quarter is
            // about 18. The area starts at 0, 0 and turns follow one axis, so the length below is
            // simply the distance moved.
            const double perTurn =
                0.133 * std::max(previewSizeFor(form).width(), previewSizeFor(form).height());
            for (const GimbalAngles& turn : {GimbalAngles{100, 0}, {-100, 0}, {0, 100}, {0, -100}}) {
                const QPoint moved = ComputeSecondRect(area, turn, form).topLeft();
                EXPECT_NEAR(moved.manhattanLength(), perTurn, perTurn / 4) << portrait << rotation;
            }
        }
    }
}

TEST(AreaPlaces, WithoutMapsTheStripSpansTheGimbalsRange) {
    const auto place = [](GimbalAngles angles) {
        return PanoRectFromArea(drawn({{}, kPreview}, angles), {}, nullptr);
    };
    // Yaw 0 is the middle of the strip: 210 + 110 / 2 = 265, half of 530. Yaw 137 degrees is its
    // end, so the area's centre lies at 530 and just its left half of 55 pixels remains.
    EXPECT_EQ(place({0, 0}), QRect(210, 0, 110, 62));
    EXPECT_EQ(place({0, 450}), QRect(210, 10, 110, 52));
    EXPECT_EQ(place({1370, 0}), QRect(475, 0, 55, 62));
}

TEST(AreaPlaces, AreCutWhereTheyReachOverThePanoramasEnd) {
    cv::Mat1f yaws(120, 360), pitches(120, 360);  // One pixel a degree.
    // at[0] is the row and at[1] the column: column 0 looks to -180 degrees, row 0 to 60 degrees
    // up.
    yaws.forEach([](float& yaw, const int* at) { yaw = static_cast<float>(at[1]) - 180; });
    pitches.forEach([](float& pitch, const int* at) { pitch = 60 - static_cast<float>(at[0]); });
    PanoramaMap map({.yaw = yaws, .pitch = pitches, .frameSize = {1280, 720}});
    const auto place = [&](GimbalAngles angles) {
        return PanoRectFromArea(drawn({{}, kPreview}, angles), {}, &map);
    };
    // Yaw -137 degrees is column 43 of 360, about pixel 63 of 530. The area must stay near that
    // end and be cut there, not reach across to the other one.
    const QRect left = place({-1370, 300}), right = place({1370, -300});
    EXPECT_EQ(left.left(), 0);
    EXPECT_NEAR(left.right(), 110, 2);
    EXPECT_NEAR(right.left(), 420, 2);
    EXPECT_NEAR(right.right(), 528, 1);
}

}  // namespace
