#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

/// What controllers do with the samples of their target's looks.
namespace vexa {

/// Halves a store that is full. Every second sample stays, so that they still reach back to the first. `rows`
/// has a row for each sample and is halved by itself.
void DecimateSamples(std::vector<cv::Mat>& samples, cv::Mat& rows);

/// Gives the floats the mean 0 and the standard deviation 1. Equal ones all become 0.
void StandardizeMat(cv::Mat& values);

}  // namespace vexa
