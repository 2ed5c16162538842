#pragma once

#include <vector>

#include "panorama/blend/warped_tiles.h"

namespace qorm::elasticflow::BlenderUtils {

class TurnedSphere;

/// A tile at the scale of the colour compensation.
struct ReducedTile {
    [[nodiscard]] cv::Rect rect() const { return {corner, image.size()}; }

    cv::Mat image;     ///< CV_32FC3. Empty for a tile that covers nothing.
    cv::Mat mask;      ///< Weights from 0 to 255.
    cv::Point corner;  ///< In the reduced panorama.
};

/// Gains apply to a sample plus this offset, so that dark pixels change too.
[[nodiscard]] constexpr float gainOffset(int depth) {
    return depth == CV_16U ? 16 : 255;
}

/// A gain map (CV_32FC3) enlarged bilinearly to a tile's size. It is made row by row, since a whole one would
/// be four times as large as the tile.
class EnlargedGain {
public:
    /// A fourth channel gets the gain 1.
    EnlargedGain(const cv::Mat& gain, cv::Size size, int channels);

    void row(int y, cv::Mat& gains) const;

private:
    cv::Mat wide_;  ///< Enlarged across only.
    int height_;
};

/// Makes each pixel (CV_32FC3) the mean of those under the mask in a square around it. It works in place and
/// row by row, so that later pixels see the means of earlier ones.
void MaskedMeanFilter(cv::Mat& image, const cv::Mat& mask, int window);
/// The same for a picture whose left and right edges meet.
void WrapMaskedMeanFilter(cv::Mat& image, const cv::Mat& mask, int window);

/// Multiplies each tile by the smooth gain that brings its reduced copy to the `blended` panorama. For tiles
/// that are NV12 the gains are stored instead. The reduced tiles of a full sphere lie in the frame `sphere`.
void CalcuGainedImages(const std::vector<ReducedTile>& reduced, const cv::Mat& blended, WarpedTiles& tiles,
                       const TurnedSphere* sphere = nullptr);

}  // namespace qorm::elasticflow::BlenderUtils
