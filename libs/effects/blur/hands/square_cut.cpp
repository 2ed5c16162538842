#include "effects/blur/hands/square_cut.h"

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"

namespace vexa::bokeh {
namespace {

using hands::Square;

/// Of a part that is to become much smaller each pixel shall count, so it is reduced before it is turned.
/// The square becomes the same one of the result.
cv::Mat reduced(const cv::Mat& plane, Square& square, int side) {
    const int step = static_cast<int>(square.side) / side;
    if (step < 2) return plane;
    const cv::RotatedRect turned(square.centre, {square.side, square.side},
                                 static_cast<float>(square.angle * 180 / CV_PI));
    cv::Rect part = turned.boundingRect() & cv::Rect({}, plane.size());
    part.width -= part.width % step;
    part.height -= part.height % step;
    if (part.empty()) return plane;
    cv::Mat small;
    cv::resize(plane(part), small, part.size() / step, 0, 0, cv::INTER_AREA);
    square.centre = (square.centre - cv::Point2f(part.tl())) / step;
    square.side /= static_cast<float>(step);
    return small;
}

/// Fills `result` with the square of the plane.
void cutPlane(const cv::Mat& plane, Square square, const cv::Scalar& outside, cv::Mat result) {
    const cv::Mat source = reduced(plane, square, result.cols);
    // Places count from the middles of pixels here.
    const float half = 0.5F, first = half / static_cast<float>(result.cols) - half;
    const cv::Point2f corner = square.at({first, first}) - cv::Point2f(half, half);
    const cv::Point2f right = (square.at({half, 0}) - square.centre) * 2 / result.cols;
    const cv::Matx23f placeOf(right.x, -right.y, corner.x, right.y, right.x, corner.y);
    cv::warpAffine(source, result, placeOf, result.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP,
                   cv::BORDER_CONSTANT, outside);
}

}  // namespace

cv::Mat cutSquare(const cv::Mat& frame, ImageFormat format, const Square& square, int side) {
    cv::Mat picture;
    if (format == ImageFormat::Bgr) {
        picture.create(side, side, CV_8UC3);
        cutPlane(frame, square, {}, picture);
        cv::cvtColor(picture, picture, cv::COLOR_BGR2RGB);
        return picture;
    }
    constexpr int kBlack = 16, kNoColour = 128;
    const cv::Mat small(side * 3 / 2, side, CV_8U);
    const qorm::I420Planes from(frame), to(small);
    cutPlane(from.y, square, kBlack, to.y);
    const Square inColours{.centre = square.centre / 2, .side = square.side / 2, .angle = square.angle};
    cutPlane(from.u, inColours, kNoColour, to.u);
    cutPlane(from.v, inColours, kNoColour, to.v);
    cv::cvtColor(small, picture, cv::COLOR_YUV2RGB_I420);
    return picture;
}

}  // namespace vexa::bokeh
