/*
 * Runs a registered controller over a video with substitute engines, and prints the registry.
 * `followAsController` looks the id up, lets the registry entry build the algorithm and the
 * controller around it, and hands `play` a callback that starts the controller on frame 0 and
 * updates it afterwards. The box lives outside the callback, so it carries over from frame to
 * frame. `LabEngines` decides which detector or region comparer a controller gets.
 */
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include <opencv2/core.hpp>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/registry/tracker_registry.h"
#include "tracklab/colour_looks.h"
#include "tracklab/commands.h"
#include "tracklab/person_detector.h"
#include "tracklab/video.h"
#include "vision/common/constants.h"

namespace tracklab {
namespace {

/// Stands in for a detector of which we have no network.
struct BlindDetector : vexa::Detector {
    int GetStatus() const override { return 0; }
    int Detect(const cv::Mat&, std::vector<vexa::ObjectDetection>&, bool) override { return 0; }
};

/// Whatever file a controller names for its people, it gets the real person detector.
struct LabEngines : vexa::EngineFactory {
    std::shared_ptr<vexa::Detector> makeDetector(const std::string&,
                                                 const vexa::mmdet::MMDetectionConfig& config,
                                                 vexa::EngineType) const override {
        // The labels decide, not the file: a config that lists the person label gets the network,
        // one that lists only other labels gets a detector that reports success and leaves the
        // results as they were.
        if (std::ranges::count(config.labels, vexa::label::kPerson) > 0) return loadPersonDetector();
        return std::make_shared<BlindDetector>();
    }
    std::shared_ptr<vexa::Detector> makeYolov3Detector(const std::string&, const vexa::Yolov3DetectionConfig&,
                                                       vexa::EngineType) const override {
        return loadPersonDetector();
    }
    std::shared_ptr<vexa::RoiReID> makeReID(const std::string&, const vexa::RoiReIDConfig&,
                                            vexa::EngineType) const override {
        return std::make_shared<ColourLooks>();
    }
};

std::unique_ptr<vexa::PlaneTracker> makeController(int id, const vexa::EngineFactory& engines) {
    const vexa::TrackerKind* const kind = vexa::TrackerRegistry::find(id);
    if (!kind) throw std::runtime_error("there is no tracker " + std::to_string(id));
    auto controller = kind->makeController(kind->makeAlgorithm(), engines);
    const std::string settings = cv::format("%s%s.json", SETTINGS_FOLDER, kind->controllerName);
    if (!std::filesystem::exists(settings)) return controller;
    // Having no settings file is fine and leaves the controller as it was built, but a file that
    // is there and gets refused ends the run.
    if (const int code = controller->SetParameter(settings, ""))
        throw std::runtime_error(cv::format("%s refuses its settings: %d", kind->controllerName, code));
    return controller;
}

}  // namespace

void list() {
    for (const vexa::TrackerKind& kind : vexa::TrackerRegistry::kinds())
        std::printf("%d %s %s\n", kind.id, kind.controllerName, kind.algorithmName);
}

void followAsController(int id, const std::string& targetClass, const std::string& videoPath,
                        const cv::Rect2d& start, const std::optional<std::string>& outputPath) {
    // Declared before the controller, so it is destroyed after it and outlives the whole of
    // `play`.
    const LabEngines engines;
    const auto controller = makeController(id, engines);
    cv::Rect2d box = start;
    play(videoPath, outputPath, [&](const Frame& frame) -> std::vector<Mark> {
        int result = 0;
        // A nonzero result of `Init` makes `tell` throw, so `Update` is reached only after a start
        // that returned 0.
        if (frame.number == 0) {
            result = controller->Init(frame.image, frame.milliseconds, box, targetClass);
        } else {
            result = controller->Update(frame.image, frame.milliseconds, box);
            box = controller->GetTrackedBox();
        }
        return {tell(frame, result, box, std::to_string(result))};
    });
}

}  // namespace tracklab
