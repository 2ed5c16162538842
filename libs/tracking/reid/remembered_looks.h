#pragma once

#include <optional>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa {

class RoiReID;

/// The part of a box that the image shows, in whole pixels; all zero if there is none.
[[nodiscard]] cv::Rect visibleRoi(const cv::Mat& image, const cv::Rect2d& box);

/// What somebody looked like when they were last seen for certain.
class RememberedLooks {
public:
    /// A box outside the image has nothing to remember, and changes nothing.
    void remember(const cv::Mat& image, const cv::Rect2d& box);
    void forget() { looks_.release(); }

    /// Their cosine distance to the looks in each box. Empty if the engine fails, as it does where nothing is
    /// remembered or a box shows nothing.
    [[nodiscard]] std::vector<float> distancesTo(const cv::Mat& image, const std::vector<cv::Rect2d>& boxes,
                                                 RoiReID& reid) const;
    /// The box with the most similar looks, if they are no farther than `limit`. Logs why there is none.
    [[nodiscard]] std::optional<cv::Rect2d> recognise(const cv::Mat& image,
                                                      const std::vector<cv::Rect2d>& boxes, RoiReID& reid,
                                                      double limit) const;

private:
    cv::Mat looks_;
};

}  // namespace vexa
