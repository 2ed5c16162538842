#pragma once

#include <span>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/controllers/galleries/reid_candidate.h"
#include "tracking/reid/feature_rows.h"

namespace vexa {

/// What a target looks like, and what others look like who were around it. Each side holds about 70 samples;
/// when it is full, every second one goes.
class SampleGalleries {
public:
    /// Whoever overlaps the target by less than `apartIoU` is somebody else.
    explicit SampleGalleries(double apartIoU) : apartIoU_(apartIoU) {}

    /// Forgets all samples.
    void Clear();
    void Score(std::span<ReIDCandidate> candidates) const;

    /// Takes a sample of the target if only one detection fits its box, and one of each who is apart from it.
    /// Returns whether there was anything to learn.
    bool Learn(std::span<const ReIDCandidate> candidates, const cv::Rect2d& target);
    void AddTarget(const ReIDCandidate& candidate) { target_.Add(candidate, cropSize_); }

    /// From now on, samples are kept with their pictures in this size, for `Show`.
    void KeepCrops(cv::Size size);
    /// Shows the samples and how near each candidate is to them, as debug pictures. With a prefix, they are
    /// also written to the files PREFIX_query.png and PREFIX_sample.png.
    void Show(const cv::Mat& image, std::span<const ReIDCandidate> candidates,
              const std::string& prefix) const;

private:
    struct Gallery {
        void Add(const ReIDCandidate& candidate, cv::Size cropSize);
        [[nodiscard]] NearestSamples NearestTo(const cv::Mat& feature) const;

        cv::Mat features;  ///< A row for each sample.
        std::vector<cv::Mat> crops;
    };

    double apartIoU_;
    Gallery target_, others_;
    cv::Size cropSize_;  ///< Empty if no pictures are kept.
};

}  // namespace vexa
