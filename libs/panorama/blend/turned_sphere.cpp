/*
 * Moves tiles into a sphere turned by a quarter, blends components there and carries planes back.
 * The constructor notes where the tiles lay before it turns them. blendAround pads the components,
 * runs MLPBlender and folds the padding in, and turnBack brings a plane to the noted place. The
 * index for turnBack is the tile's position in the constructor's list.
 */
#include "panorama/blend/turned_sphere.h"

#include <algorithm>
#include <numbers>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for_each.h>

#include "image/failure.h"
#include "panorama/blend/mlp_blender.h"
#include "panorama/blend/sphere_wrap.h"

namespace qorm::elasticflow::BlenderUtils {
namespace {

constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
/// The solver sees at least this many times the panorama's width.
constexpr double kPaddedWidth = 1.2;

/// A rectangle that passes the right or the lower edge is pushed back, and cut only if it is too large.
cv::Rect pushedInto(cv::Rect rect, cv::Size frame) {
    // In a frame 400 wide, a rectangle 40 wide at x = 380 moves to 360.
    rect.x = std::max(0, std::min(rect.x, frame.width - rect.width));
    rect.y = std::max(0, std::min(rect.y, frame.height - rect.height));
    return rect & cv::Rect({}, frame);
}

/// The bounds of the table's pixels that come from under the tile's mask.
cv::Rect boundsInTable(const ReducedTile& tile, const cv::Mat2f& table) {
    const cv::Rect inMask({}, tile.mask.size());
    cv::Mat1b covered(table.size());
    std::transform(table.begin(), table.end(), covered.begin(), [&](const cv::Vec2f& source) {
        const cv::Point pixel(static_cast<int>(source[0] - tile.corner.x + 0.5f),
                              static_cast<int>(source[1] - tile.corner.y + 0.5f));
        return inMask.contains(pixel) && tile.mask.at<uchar>(pixel) != 0;
    });
    return cv::boundingRect(covered);
}

int wrapPadOf(const cv::Mat& plane, const cv::Mat& table) {
    return plane.cols == table.cols ? 1 : 0;
}

void turn(ReducedTile& tile, const cv::Mat& table) {
    const cv::Rect bounds = boundsInTable(tile, table);
    if (bounds.width < 2 || bounds.height < 2) {
        // The empty tile keeps its slot, so the indices still match places_.
        tile = {};
        return;
    }
    // Taken before the mask gets its new size. Both calls below need the old corner, so that is
    // set last.
    const int wrapPad = wrapPadOf(tile.mask, table);
    // Outside the tile the mask has to read 0, while the picture is mirrored so that its edge does
    // not mix with black.
    RemapIntoFrame(tile.mask, table(bounds), tile.corner, wrapPad, cv::BORDER_CONSTANT);
    RemapIntoFrame(tile.image, table(bounds), tile.corner, wrapPad, cv::BORDER_REFLECT);
    tile.corner = bounds.tl();
}

}  // namespace

double TurnedSphere::evenScale(int width, double scale) {
    // Width 1010 at scale 0.1 gives 101, which is odd, so the scale becomes 102 / 1010. An even
    // width lets the frame be exactly 2:1.
    const int reduced = cvFloor(width * scale + 0.5);
    return reduced % 2 == 0 ? scale : (reduced + 1.) / width;
}

TurnedSphere::TurnedSphere(std::vector<ReducedTile>& tiles, int width) {
    const cv::Size frame(width, width / 2);
    cv::Mat forwards;
    SphereRotationMap(0, kQuarterTurn, 0, frame, forwards);
    SphereRotationMap(0, -kQuarterTurn, 0, frame, backwards_);
    // Noted before turn() changes corners and sizes, and kept inside the frame because turnBack
    // cuts this rectangle out of the table.
    for (const ReducedTile& tile : tiles)
        places_.push_back(pushedInto(tile.rect(), frame));
    tbb::parallel_for_each(tiles, [&](ReducedTile& tile) { turn(tile, forwards); });
}

Status TurnedSphere::blendAround(std::vector<cv::Mat> components, cv::Mat& blended) const {
    const int width = size().width;
    // Choosing a good size for half the width and doubling it keeps the result even: 400 leads to
    // 240 and 480, so each end gets 40 columns.
    const int paddedWidth = 2 * cv::getOptimalDFTSize(static_cast<int>((width * kPaddedWidth + 1) / 2));
    for (cv::Mat& component : components)
        WrapPadHorizontal(component, component, (paddedWidth - width) * 0.5f / width);
    QORM_TRY(MLPBlender(components, blended));
    return WrapCropBlend(blended) ? success() : failedCheck(Status::kException, "!WrapCropBlend(blended)");
}

void TurnedSphere::turnBack(cv::Mat& plane, const ReducedTile& turned, int index) const {
    RemapIntoFrame(plane, backwards_(places_[index]), turned.corner, wrapPadOf(plane, backwards_),
                   cv::BORDER_REFLECT);
}

}  // namespace qorm::elasticflow::BlenderUtils
