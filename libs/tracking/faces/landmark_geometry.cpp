/*
 * Pads a face's crop to a square for the landmark model and maps the model's points back into the
 * image. `PrepareLandmarkInput` computes the square and hands it out; `DecodeLandmarkPoints` needs
 * that same square and the same box to undo the padding.
 */
#include "tracking/faces/landmark_geometry.h"

#include <cmath>

#include <opencv2/core.hpp>

#include "tracking/engines/pictures.h"
#include "vision/detection/detector.h"
#include "vision/tensors/util_functions.h"

namespace vexa::face_attr {
namespace {

// The right and bottom margins take the odd pixel. A box of 100 x 85 with expansion 1.1 has a side
// of 110 and needs 12.5 above and below: top becomes 12 and bottom 13, so 85 + 25 fills the side.
LandmarkSquare squareAround(const cv::Rect2d& box, double expansion) {
    const double side = expansion * std::max(box.width, box.height);
    const double across = (side - box.width) * 0.5;
    const double down = (side - box.height) * 0.5;
    return {.side = side,
            .top = static_cast<int>(down),
            .left = static_cast<int>(across),
            .right = static_cast<int>(across + 0.5),
            .bottom = static_cast<int>(down + 0.5)};
}

}  // namespace

int toLandmarkPlanes(const cv::Mat& picture, const LandmarksModelInfo& model, cv::Mat& input) {
    return util::PrepareInputTensor(picture, inputSizeOf(model), input,
                                    {.scale = 1.f / 255, .mean = model.mean, .normal = model.norm});
}

int PrepareLandmarkInput(const cv::Mat& crop, cv::Mat& input, const LandmarksConfig& config,
                         const cv::Rect2d& box, LandmarkSquare& square) {
    if (const int result = util::checkColourImage(crop)) return result;
    const LandmarksModelInfo& model = config.description->GetDescription();
    square = squareAround(box, model.crop_expansion);
    cv::Mat padded;
    cv::copyMakeBorder(util::toRgb(crop), padded, square.top, square.bottom, square.left, square.right,
                       cv::BORDER_CONSTANT, cv::Scalar::all(127.5));
    return toLandmarkPlanes(padded, model, input);
}

void DecodeLandmarkPoints(const FeatureMap<float>& map, const cv::Rect2d& box,
                          std::vector<cv::Point2f>& points, int count, const LandmarkSquare& square) {
    // The padded picture has whole pixels, so the fraction of the side is dropped before scaling.
    const auto side = static_cast<float>(std::trunc(square.side));
    for (int i = 0; i < count; ++i) {
        // Subtracting the margin moves the origin from the square's corner to the box's. With side
        // 110, left margin 5 and a box at x = 200, a value of 0.5 gives 55 + 200 - 5 = 250.
        points.emplace_back(map.At(0, 0, 0, 2 * i) * side + box.x - square.left,
                            map.At(0, 0, 0, 2 * i + 1) * side + box.y - square.top);
    }
}

}  // namespace vexa::face_attr
