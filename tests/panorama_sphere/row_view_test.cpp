/*
 * Checks the maps between a panorama and the square view, 600 pixels wide, in which tiles near a
 * pole are handled. One test sends view pixels to the panorama and back, one pins the ends of the
 * middle column to known directions, and one looks up the view of given steps and finds the tile's
 * centre in it.
 */
#include "panorama/sphere/row_view.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

namespace qorm::elasticflow {
namespace {

const cv::Size kPanorama(1884, 942);

TEST(RowView, ItsTwoMapsUndoEachOtherOverBothPoles) {
    for (const RowView& view : {RowView(-132, {-100, 20}), RowView(420, {80, 200})}) {
        const cv::Mat_<cv::Point2f> toPanorama = view.CalcRowViewMap(kPanorama);
        // Reads the inverse map at the places that the forward map names, so each view pixel
        // should find its own coordinates there.
        const cv::Mat_<cv::Point2f> andBack =
            RemapWrapPadded(view.CalcRowViewInvMap(kPanorama, {{}, kPanorama}), toPanorama);
        for (int y = 0; y < RowView::kSide; y += 13) {
            for (int x = 0; x < RowView::kSide; x += 13)
                ASSERT_LT(cv::norm(andBack(y, x) - cv::Point2f(cv::Point(x, y))), 0.1) << x << ", " << y;
        }
    }
}

TEST(RowView, ItsMiddleColumnRunsFromBelowTheHorizonOverTheZenith) {
    const cv::Mat_<cv::Point2f> map = RowView(180, {-100, 20}).CalcRowViewMap(kPanorama);
    const auto degrees = [&](int row) {
        // The width is even, so the middle lies between columns 299 and 300. The map's x includes
        // the wrap border, which is taken off below.
        const cv::Point2f place = (map(row, 299) + map(row, 300)) / 2;
        return cv::Point2d((place.x - RowView::kBorder) * 360 / 1884, place.y * 180 / 941);
    };
    // Heights count down from the zenith: -100 is 10 degrees below the horizon on one side, 20
    // lies beyond the zenith on the opposite side, half a turn away.
    EXPECT_LT(cv::norm(degrees(0) - cv::Point2d(90, 100)), 0.01);
    EXPECT_LT(cv::norm(degrees(599) - cv::Point2d(270, 20)), 0.01);
}

TEST(RowView, EachRingTileLiesNearTheMiddleOfItsView) {
    struct Case {
        int code, step;
        float yaw, pitch;
    };
    for (const auto [code, step, yaw, pitch] : {Case{18, 9, 252, 45},
                                                {1018, 8, 65, 49},
                                                {1018, 14, 67, -45},
                                                {1025, 12, 52, 45},
                                                {1025, 24, 0, 75},
                                                {1026, 10, -135, 57},
                                                {1026, 15, 90, 57}}) {
        // Yaw 252 gives column 2261, past the last of 1884, so the inverse map also has to cope
        // with a place one turn further on.
        const cv::Point middle(cvRound((yaw + 180) / 360 * 1884), cvRound((90 - pitch) / 180 * 941));
        const auto view = RowView::ofStep(CaptureLayout(code), step);
        ASSERT_TRUE(view) << code << " at " << step;
        const auto place = view->CalcRowViewInvMap(kPanorama, {middle, cv::Size(1, 1)}).at<cv::Point2f>(0);
        EXPECT_LT(cv::norm(place - cv::Point2f(300, 300)), 110) << code << " at " << step;
    }
    // These steps have no such view, and callers must expect an empty result.
    EXPECT_FALSE(RowView::ofStep(CaptureLayout(18), 13));
    EXPECT_FALSE(RowView::ofStep(CaptureLayout(1026), 9));
}

}  // namespace
}  // namespace qorm::elasticflow
