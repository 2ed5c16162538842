#pragma once

#include <optional>
#include <string>
#include <vector>

#include <opencv2/core/types.hpp>

/// Each prints its results, and throws a `std::exception` with the reason if it can't go on. Where a tracker
/// refuses, the log has the reason.
namespace tracklab {

void detect(const std::string& picturePath, const std::optional<std::string>& pngPath);
/// Follows what the box holds in the first frame.
void follow(const std::string& algorithm, const std::vector<std::string>& networks,
            const std::string& videoPath, const cv::Rect2d& start,
            const std::optional<std::string>& outputPath);
/// The same with a controller, by its id in the registry. The person detector is its only network.
void followAsController(int id, const std::string& targetClass, const std::string& videoPath,
                        const cv::Rect2d& start, const std::optional<std::string>& outputPath);
/// All trackers that `followAsController` knows.
void list();
/// Follows everybody.
void crowd(const std::string& videoPath, const std::optional<std::string>& outputPath);

}  // namespace tracklab
