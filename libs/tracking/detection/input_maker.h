#pragma once

#include <optional>

#include <opencv2/core/mat.hpp>

#include "tracking/configurations/config.h"
#include "tracking/detection/frame_mapping.h"

namespace vexa::mmdet {

/// Turns frames into a model's input, and remembers where the last one lies in it.
class InputMaker {
public:
    explicit InputMaker(const MMDetectionConfig& config);

    /// Logs what is wrong with the settings.
    [[nodiscard]] bool isUsable() const;

    /// Stretched, centred or at the top left, as the model's description says. Returns 0, or leaves `input`
    /// as it was and returns 2 for an empty frame and 3 for a format that can't be converted.
    [[nodiscard]] int fit(const cv::Mat& frame, cv::Mat& input);
    /// The same, but always in its proportions and at the top left.
    [[nodiscard]] int fitIntoCorner(const cv::Mat& frame, cv::Mat& input);
    /// Only notes where `fit` would put a frame of this size.
    void place(cv::Size frame);

    [[nodiscard]] const FrameMapping& mapping() const { return mapping_; }

private:
    /// Nothing if the frame's type doesn't match the format of the settings.
    std::optional<PixelFormat> formatOf(const cv::Mat& frame) const;
    bool wantsPlanes() const;
    bool wantsBgr() const;
    float scaleToFit(cv::Size frame) const;
    cv::Size contentSize(cv::Size frame) const;

    int fitInOnePass(const cv::Mat& frame, PixelFormat format, cv::Mat& input) const;
    /// Empty, with a line in the log, if the frame can't be brought into the model's order of colours.
    cv::Mat inModelColours(const cv::Mat& frame) const;
    cv::Mat ResizeWithPadding(const cv::Mat& image, cv::Size content) const;
    /// Planes that aren't normalised become floats if there is a `factor` for them.
    int toTensor(const cv::Mat& image, std::optional<double> factor, cv::Mat& input) const;

    PreProcessParam settings_;
    MMDetectionModelInfo model_;
    MMDetectionTask task_;
    cv::Size size_;
    FrameMapping mapping_;
};

}  // namespace vexa::mmdet
