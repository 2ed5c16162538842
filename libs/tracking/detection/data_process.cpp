/*
 * Turns the raw outputs of a network into detections in the frame's pixels. A head decodes them
 * first, then `WayBack` maps each detection, drops the unusable ones and appends the rest to the
 * caller's list. The mapping belongs to `inputMaker_`, so the pre-processing or `SetScale` for the
 * same frame has to come before. The per-class way also uses `classes_` as working space that is
 * kept from call to call.
 */
#include "tracking/detection/data_process.h"

#include <algorithm>
#include <cmath>

#include "tracking/detection/heads/candidates.h"
#include "tracking/detection/heads/mmdet_head_factory.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::mmdet {
namespace {

/// An engine that the library doesn't have. It gives the pose models' boxes with their columns first.
constexpr EngineType kEngineWithColumnsFirst{4};

bool hasFiniteDetails(const ObjectDetection& detection) {
    return std::isfinite(detection.attribute_score) &&
           std::ranges::all_of(detection.keypoints, [](cv::Point2f point) {
               return std::isfinite(point.x) && std::isfinite(point.y);
           });
}

/// The way of one frame's detections from the model's input to the caller.
struct WayBack {
    // Only referred to, so a `WayBack` should live no longer than the call that makes it.
    const FrameMapping& mapping;
    cv::Size frame;
    bool wraps;
    bool byWidthRatio = false;
    bool cutsKeyPoints = true;

    void append(ObjectDetection detection, Detections& results) const {
        detection.box = byWidthRatio ? mapping.mapBoxByWidthRatio(detection.box, frame, wraps)
                                     : mapping.MapBox(detection.box, frame, wraps);
        const bool hasPixels = detection.box.width > 0 && detection.box.height > 0;  // NaN has none.
        if (!hasPixels) return;
        const cv::Size2f limit = frame;
        for (cv::Point2f& point : detection.keypoints) {
            point = mapping.mapPoint(point);
            // The limits are the frame's full width and height, so in a frame of 640 by 480 the
            // point (700, -5) becomes (640, 0), just past the last column.
            if (cutsKeyPoints)
                point = {std::clamp(point.x, 0.0f, limit.width), std::clamp(point.y, 0.0f, limit.height)};
        }
        // Tested last, on the mapped values, since these are what the caller gets.
        if (hasFiniteDetails(detection)) results.push_back(std::move(detection));
    }

    void deliver(Detections& decoded, DecodeOptions options, Detections& results) const {
        // Without suppression the detections are added to what is there, so a caller can collect
        // several outputs in one list. The callers decode before they come here, so a failure
        // clears nothing.
        if (options.do_nms) results.clear();
        for (ObjectDetection& detection : decoded)
            append(std::move(detection), results);
    }
};

}  // namespace

DataProcess::DataProcess(const MMDetectionConfig& config, bool createHead, EngineType engine)
    : inputMaker_(config), labels_(config.labels), task_(config.task) {
    // `lacksHead_` stays false here, so `Init` can succeed without a head. A missing head is an
    // error only if one was asked for.
    if (!createHead) return;
    // The columns come first only if both hold, this engine and the pose task. The same engine
    // with another task gets the usual layout.
    MMDetHeadFactory::GreateHead(config, head_,
                                 engine == kEngineWithColumnsFirst && task_ == MMDetectionTask::kPersonPose);
    lacksHead_ = !head_;
    if (lacksHead_) VEXA_LOG_E("DataProcess init failed, there is not enough memory to allocate objects");
}

int DataProcess::Init() const {
    return !lacksHead_ && inputMaker_.isUsable() ? status::kOk : -1;
}

int DataProcess::PostProcessWithHead(cv::Size frame, const HeadOutputs& outputs, DecodeOptions options,
                                     Detections& results, BaseHead& head) const {
    Detections decoded;
    // Decoded into a list of its own, so that `results` is untouched if the outputs don't fit.
    if (!head.GetDetections(outputs, decoded, options)) return status::kInvalidShape;
    // The task decides two things: sport boxes are mapped by the width ratio, and the points of
    // the key point task may lie outside the frame.
    const WayBack way{.mapping = inputMaker_.mapping(),
                      .frame = frame,
                      .wraps = options.horizontal_wrap,
                      .byWidthRatio = task_ == MMDetectionTask::kPersonSport,
                      .cutsKeyPoints = task_ != MMDetectionTask::kPersonKeypoint};
    way.deliver(decoded, options, results);
    return status::kOk;
}

int DataProcess::PostProcessMultiHead(cv::Size frame, const HeadOutputs& outputs, int headIndex,
                                      DecodeOptions options, Detections& results) {
    Detections decoded;
    if (!head_->GetMultiHeadBboxes(outputs, headIndex, decoded, options.do_nms)) return status::kInvalidShape;
    // The defaults of `WayBack` hold here whatever the task is: no width ratio, and key points are
    // cut to the frame.
    WayBack{inputMaker_.mapping(), frame, options.horizontal_wrap}.deliver(decoded, options, results);
    return status::kOk;
}

int DataProcess::PostProcessPerClassWithHead(cv::Size frame, const HeadOutputs& outputs,
                                             DecodeOptions options, Detections& results, int classCount,
                                             BaseHead& head) {
    // Elements that survive `resize` still hold the previous call's candidates, so each is emptied
    // below. Clearing the inner vectors keeps their memory for the next frame.
    classes_.resize(classCount);
    for (auto& [boxes, scores, kept] : classes_) {
        boxes.clear();
        scores.clear();
        kept.clear();
    }
    if (!head.GetBboxes(outputs, options.do_nms, classes_)) return status::kInvalidShape;

    const WayBack way{inputMaker_.mapping(), frame, options.horizontal_wrap};
    for (int classId = 0; classId < classCount; ++classId) {
        const auto& [boxes, scores, kept] = classes_[classId];
        // `kept` holds indices into `boxes` and `scores`: with 0 and 4 in it, just these two
        // candidates go on. `results` isn't cleared, even with suppression.
        for (const int i : kept)
            way.append(
                {.class_id = classId, .label = nameAt(labels_, classId), .score = scores[i], .box = boxes[i]},
                results);
    }
    return status::kOk;
}

std::shared_ptr<DataProcess> CreateDataProcess(const MMDetectionConfig& config, EngineType engine,
                                               bool createHead) {
    return std::make_shared<DataProcess>(config, createHead, engine);
}

}  // namespace vexa::mmdet
