#include <cstdio>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>

#include <opencv2/core.hpp>

#include "tracking/single/amba/staple_tracker_amba.h"
#include "tracking/single/staple/staple_tracker.h"
#include "tracklab/commands.h"
#include "tracklab/video.h"

namespace tracklab {
namespace {

std::unique_ptr<vexa::TrackerAlgorithm> makeTracker(const std::string& algorithm) {
    if (algorithm == "staple") return std::make_unique<vot::StapleTrackerv2>();
    if (algorithm == "amba") return std::make_unique<vot_amba::StapleTrackerAmba>();
    if (algorithm == "amba-lite") return std::make_unique<vot_amba::PersonTrackerLite>();
    throw std::runtime_error("there is no tracker " + algorithm);
}

}  // namespace

void follow(const std::string& algorithm, const std::string& videoPath, const cv::Rect2d& start,
            const std::optional<std::string>& outputPath) {
    const std::unique_ptr<vexa::TrackerAlgorithm> tracker = makeTracker(algorithm);
    cv::Rect2d box = start;
    play(videoPath, outputPath, [&](const Frame& frame) -> std::vector<Mark> {
        float confidence = 0;
        const int result = frame.number == 0 ? tracker->Init(frame.image, box)
                                             : tracker->Update(frame.image, box, box, confidence);
        std::printf("%d,%d,%.2f,%.2f,%.2f,%.2f\n", frame.number, result, box.x, box.y, box.width, box.height);
        const cv::Scalar colour = result == 0 ? cv::Scalar(0, 255, 0) : cv::Scalar(0, 0, 255);
        return {{box, cv::format("%d: %.3g", frame.number, confidence), colour}};
    });
}

}  // namespace tracklab
