#pragma once

#include <span>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa::aimeeting {

/// Finds a whiteboard's corners from its edges, and shows it as if seen from straight ahead. Corners go round
/// clockwise here: top left, top right, bottom right, bottom left. Images are BGR bytes; the warp takes
/// single planes too.
class BoardAlignment {
public:
    /// Appends the corners of the board whose edges lie in the outer fifth of `box`; with `expand` it looks a
    /// little beyond the box. When one of the edges isn't found it appends nothing, and a corner that isn't
    /// found is (-1, -1). True when all four were found.
    [[nodiscard]] bool Refine(const cv::Mat& image, const cv::Rect& box, std::vector<cv::Point2f>& corners,
                              bool expand);

    /// Makes `destination` an image of `size` with the board in its middle, in the board's own proportions,
    /// and `black` around it. Calls with the same corners and size are quicker than the first. Returns 0; 43
    /// without an image, four corners or a size of at least 5 x 5; or 149 for corners that are no board.
    [[nodiscard]] int WarpToSpecifySize(const cv::Mat& source, std::span<const cv::Point2f> corners,
                                        cv::Size size, cv::Mat& destination, double black = 0);

    // What the last call of Refine has worked with.
    int median_kernel = 3;
    float scale = 0.5f;

private:
    /// For each pixel of the board's place, where it comes from: whole pixels, and what remains.
    struct Origins {
        std::vector<cv::Point2f> corners;
        cv::Rect place;
        cv::Mat pixels;
        cv::Mat fractions;
    };
    static Origins originsOf(std::span<const cv::Point2f> corners, const cv::Rect& place);

    Origins origins_;
};

}  // namespace vexa::aimeeting
