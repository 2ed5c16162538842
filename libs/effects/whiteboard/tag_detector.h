#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// A tag in an image.
struct TagDetection {
    int id = 0;
    int hamming = 0;  ///< How many of its bits were wrong.
    float decision_margin = 0;
    /// To the image from the tag's own coordinates, in which its black square reaches from -1 to 1.
    cv::Matx33d H;
    /// The corners of that square, anticlockwise on the screen. The tag's white angle points at p[2].
    std::array<cv::Point2d, 4> p;
};

/// In degrees, from 0 to 180.
[[nodiscard]] double angleBetween(cv::Point2d first, cv::Point2d second);

/// By how many degrees the four angles of a tag miss a right one, in sum.
[[nodiscard]] float QuadRectangularityError(const TagDetection& tag);

/// Appends `source` to `target`, and keeps only the better one of two detections of the same tag.
void MergeDetections(std::vector<TagDetection>& target, const std::vector<TagDetection>& source);

/// AprilTag's detector for the tags that mark a whiteboard's corners: the family "tag9l", which has one code.
/// It works on its caller's thread.
class TagDetector {
public:
    struct Options {
        float decimation = 2;  ///< Outlines are sought in an image that is smaller by this factor.
        /// Whatever is brighter counts as this bright, so that glare doesn't turn a tag's white into black.
        std::uint8_t boardColour = 255;
    };

    TagDetector();
    ~TagDetector();

    /// In an image of one channel of bytes.
    [[nodiscard]] std::vector<TagDetection> detect(const cv::Mat& grey, Options options);

private:
    struct Library;
    std::unique_ptr<Library> library_;
    cv::Mat capped_;  ///< Kept for its memory.
};

}  // namespace vexa
