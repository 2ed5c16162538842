#pragma once

#include <functional>
#include <string>

#include "tracking/controllers/settings/settings_file.h"
#include "tracking/single/tracker_algorithm.h"

/// What the long-term trackers do with their visual trackers.
namespace vexa {

/// Reads a settings file that also names the models of a visual tracker. `readOwn` gets the rest, and then
/// the visual tracker loads its models. Returns 0, 1 after an error line, or why the models can't be used.
[[nodiscard]] int configure(TrackerAlgorithm& tracker, const std::string& path,
                            const std::string& modelDirectory,
                            const std::function<void(const Settings&)>& readOwn);

/// Updates the visual tracker. If it fails, `result` stays as it was, and a controller's code is returned
/// after an error line.
[[nodiscard]] int follow(TrackerAlgorithm& tracker, const cv::Mat& image, const cv::Rect2d& box,
                         cv::Rect2d& result, float& score);

}  // namespace vexa
