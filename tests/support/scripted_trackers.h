#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include <opencv2/imgproc.hpp>

#include "tracking/engine_factory.h"
#include "tracking/single/tracker_algorithm.h"
#include "tracklab/colour_looks.h"
#include "vision/detection/detector.h"

/// Stand-ins with which a test tells a controller, frame by frame, what its networks and its visual tracker
/// see.
namespace scripted {

inline vexa::ObjectDetection found(const std::string& label, const cv::Rect2d& box, float score = 0.9f) {
    return {.label = label, .score = score, .box = box};
}

struct Figure {
    cv::Rect2d box;
    cv::Scalar colour;
};

/// Boxes of one colour each, on grey. `Looks` knows each by its colour.
inline cv::Mat picture(const std::vector<Figure>& figures, cv::Size size = {640, 480}) {
    cv::Mat image(size, CV_8UC3, cv::Scalar::all(110));
    for (const auto& [box, colour] : figures)
        cv::rectangle(image, box, colour, cv::FILLED);
    return image;
}

struct Detector : vexa::Detector {
    int GetStatus() const override { return status; }
    int Detect(const cv::Mat& image, std::vector<vexa::ObjectDetection>& results, bool) override {
        ++calls;
        if (status != 0) return status;
        if (image.empty()) return vexa::status::kEmptyImage;
        const auto all = script ? script(image) : finds;
        results.insert(results.end(), all.begin(), all.end());
        return 0;
    }

    std::vector<vexa::ObjectDetection> finds;
    /// In the place of `finds`, where they depend on the image or on the part of it that is searched.
    std::function<std::vector<vexa::ObjectDetection>(const cv::Mat&)> script;
    int status = 0;
    int calls = 0;
};

struct Looks : tracklab::ColourLooks {
    int GetStatus() const override { return status; }
    int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) override {
        ++calls;
        return status != 0 ? status : ColourLooks::Extract(image, rois, features);
    }

    int status = 0;
    int calls = 0;
};

/// Has one detector for each model's path.
struct Engines : vexa::EngineFactory {
    Detector& detector(const std::string& path) const { return *shared(path); }

    std::shared_ptr<vexa::Detector> makeDetector(const std::string& path,
                                                 const vexa::mmdet::MMDetectionConfig&,
                                                 vexa::EngineType) const override {
        return shared(path);
    }
    std::shared_ptr<vexa::Detector> makeYolov3Detector(const std::string& path,
                                                       const vexa::Yolov3DetectionConfig&,
                                                       vexa::EngineType) const override {
        return shared(path);
    }
    std::shared_ptr<vexa::RoiReID> makeReID(const std::string&, const vexa::RoiReIDConfig&,
                                            vexa::EngineType) const override {
        return looks;
    }

    std::shared_ptr<Looks> looks = std::make_shared<Looks>();

private:
    std::shared_ptr<Detector> shared(const std::string& path) const {
        return detectors_.try_emplace(path, std::make_shared<Detector>()).first->second;
    }

    mutable std::map<std::string, std::shared_ptr<Detector>> detectors_;
};

/// Answers each update with `box`, which `Init` and `ReInit` set too.
struct VisualTracker : vexa::TrackerAlgorithm {
    int Init(const cv::Mat& image, const cv::Rect2d& start) override {
        if (image.empty()) return vexa::status::kInvalidTrack;
        starts.push_back(box = start);
        return initStatus;
    }
    int Update(const cv::Mat&, const cv::Rect2d& reference, cv::Rect2d& result, float& sureness) override {
        lastReference = reference;
        if (updateStatus != 0) return updateStatus;
        result = box;
        sureness = confidence;
        return 0;
    }
    int ReInit(const cv::Mat&, const cv::Rect2d& place) override {
        moves.push_back(box = place);
        return 0;
    }
    int ReadParam(const vexa::TrackerParam&) override { return 0; }

    cv::Rect2d box;
    float confidence = 1;
    int initStatus = 0;
    int updateStatus = 0;

    std::vector<cv::Rect2d> starts;  ///< The boxes of `Init`.
    std::vector<cv::Rect2d> moves;   ///< The boxes of `ReInit`.
    cv::Rect2d lastReference;
};

}  // namespace scripted
