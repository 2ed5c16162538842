/*
 * Runs a detection model on frames, from pixels to detections. The constructor builds the backend
 * and the data processor and keeps the outcome in status_, which Detect and MultiDetect return at
 * once if it is an error. Both then go through PreProcess, Infer and a decoding step, in this
 * order, because each works on what the one before left in input_ or in the backend. Detect is for
 * models with one head; MultiDetect infers once and decodes the outputs of each head in turn.
 */
#include "tracking/detection/mmdetection_context.h"

#include <algorithm>

#include "foundation/stopwatch.h"
#include "tracking/detection/data_process.h"
#include "tracking/detection/detail_log.h"
#include "tracking/detection/mmdetector.h"
#include "vision/common/status.h"
#include "vision/models/model_interact.h"

namespace vexa::mmdet {
namespace {

using enum HeadType;

// In a model with several heads the first one decides for all of them.
HeadType headTypeOf(const MMDetectionConfig& config) {
    return (config.multi_head_params.empty() ? config.head_param : config.multi_head_params.front())
        .head_type;
}

/// With the background, if that has a channel. Some versions have more classes than their task has labels.
int classCountOf(const MMDetectionConfig& config) {
    const int labelsAndBackground = static_cast<int>(config.labels.size()) + 1;
    // With 80 labels and num_classes 80 the larger number is 81; a head with sigmoids has no
    // background channel, so 80 remain, and other heads keep 81.
    return std::max(labelsAndBackground, config.head_param.num_classes) -
           (config.head_param.use_sigmoid ? 1 : 0);
}

/// It goes by the names of the outputs, since some valid versions have no `output_shapes`.
bool hasTensors(const MMDetectionModelInfo& model) {
    // The three lists of names must be equally long, as postProcessEachHead reads them with one
    // index. Without several heads all three have to be empty, and cls_names is needed instead.
    const std::size_t heads = model.multi_cls_names.size();
    return !inputSizeOf(model).empty() && !model.input_names.empty() &&
           (!model.cls_names.empty() || heads > 0) && model.multi_reg_names.size() == heads &&
           model.multi_obj_names.size() == heads;
}

}  // namespace

MMDetectionContext::MMDetectionContext(const std::string& modelPath, const MMDetectionConfig& config,
                                       EngineType engine, bool horizontal_wrap)
    : description_(config.description->GetDescription()),
      engine_(engine),
      task_(config.task),
      headType_(headTypeOf(config)),
      classCount_(classCountOf(config)),
      wraps_(horizontal_wrap) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    parameters_ = description_;
    settings_ = config.post_process;
    // A failure doesn't throw. The object exists, but its detection calls return this code without
    // touching the frame.
    status_ = build(modelPath, config);
}

int MMDetectionContext::build(const std::string& modelPath, const MMDetectionConfig& config) {
    // A model_id of 0 means that the file isn't checked.
    if (config.model_id != 0 && Check(modelPath, config.model_id, engine_) != status::kOk) {
        VEXA_LOG_E("model check failed");
        return status::kInvalidModelFile;
    }
    // A path that doesn't contain the version is only noted in the log, and the build goes on.
    if (modelPath.find(config.version) == std::string::npos)
        VEXA_LOG_TRACE("this version: %s may get the wrong model file: %s", config.version.c_str(),
                       modelPath.c_str());
    if (!hasTensors(description_)) {
        VEXA_LOG_E("get wrong config");
        return status::kWrongDetectorConfig;
    }
    backend_ = CreateMMDetector(modelPath, config, engine_);
    dataProcess_ = CreateDataProcess(config, engine_, /*createHead=*/true);
    if (!backend_) {
        VEXA_LOG_E("MMDetectionContextImpl construct failed, there is not enough memory to allocate objects");
        return status::kDetectorNotBuilt;
    }
    if (dataProcess_->Init() != status::kOk) {
        VEXA_LOG_E("data processor init failed");
        return status::kDetectorNotBuilt;
    }
    // The backend is built last, when everything else is ready, and its code becomes the result of
    // the whole construction.
    return backend_->Build();
}

int MMDetectionContext::Detect(const cv::Mat& frame, Detections& results, bool do_nms) {
    if (status_ != status::kOk) return status_;
    // Outputs of several heads can't go into one list here; such models have to use MultiDetect.
    if (headType_ == KMultiYOLOXHead) {
        VEXA_LOG_E("no such head_type: %d", static_cast<int>(headType_));
        return status::kWrongDetectorConfig;
    }
    // Success is 0, so any other code ends the call and reaches the caller unchanged.
    if (const int result = PreProcess(frame)) return result;
    if (const int result = Infer()) return result;
    const Stopwatch stopwatch;
    Detections found;
    const int result = PostProcess(frame.size(), found, do_nms);
    VEXA_LOG_DETAIL("post process cost: %lf", stopwatch.milliseconds());
    // New detections are added behind those already in results, and only after success, so a
    // failed call leaves the caller's list as it was.
    if (result == status::kOk) results.insert(results.end(), found.begin(), found.end());
    return result;
}

int MMDetectionContext::MultiDetect(const cv::Mat& frame, std::vector<Detections>& results, bool do_nms) {
    if (engine_ == EngineType::TensorRT) VEXA_LOG_E("MultiDetFrame only support mnn_pipline now!");
    if (status_ != status::kOk) return status_;
    if (headType_ != KMultiYOLOXHead) {
        VEXA_LOG_E("MultiDetFrame only support KMultiYOLOXHead Type now!");
        return status::kWrongDetectorConfig;
    }
    if (const int result = PreProcess(frame)) return result;
    if (const int result = Infer()) return result;
    const Stopwatch stopwatch;
    // Unlike Detect this replaces what results held. A failure before this point leaves the old
    // contents, and one during it leaves the lists of the heads decoded so far.
    const int result = postProcessEachHead(frame.size(), results, do_nms);
    VEXA_LOG_DETAIL("post process cost: %lf", stopwatch.milliseconds());
    if (result != status::kOk) VEXA_LOG_E("mmdetector postprocess failed");
    return result;
}

int MMDetectionContext::PreProcess(const cv::Mat& frame) {
    VEXA_LOG_DETAIL("mmdet pre process ...");
    const Stopwatch stopwatch;
    const bool hasOneHead = headType_ != KMultiYOLOXHead;
    int result = status::kOk;
    // For input that is already prepared only the frame's size is noted, for mapping boxes back,
    // and input_ isn't written here. Padding at the corner is for the kPersonSport task with one
    // head and no wrapping; everything else, including models with several heads, takes the
    // general way.
    if (hasOneHead && settings_.preprocessed_input)
        dataProcess_->SetScale(frame.size());
    else if (hasOneHead && !wraps_ && task_ == MMDetectionTask::kPersonSport)
        result = dataProcess_->PreProcessCornerPadding(frame, input_);
    else
        result = dataProcess_->PreProcess(frame, input_);

    if (result == status::kOk)
        VEXA_LOG_DETAIL("pre process cost: %lf", stopwatch.milliseconds());
    else
        VEXA_LOG_E("mmdetector preprocess failed");
    return result;
}

int MMDetectionContext::Infer() {
    VEXA_LOG_DETAIL("mmdet pipeline infer ...");
    const Stopwatch stopwatch;
    // This reads the input_ that PreProcess filled, so the two must not change places.
    const int result = backend_->Infer(input_);
    if (result == status::kOk)
        VEXA_LOG_DETAIL("infer cost: %lf", stopwatch.milliseconds());
    else
        VEXA_LOG_E("mmdetector pipeline infer failed");
    return result;
}

int MMDetectionContext::PostProcess(cv::Size frame, Detections& results, bool do_nms) {
    HeadOutputs outputs;
    if (const int result = fetch(outputs)) return result;
    const DecodeOptions options{.do_nms = do_nms, .horizontal_wrap = wraps_};
    // Anchor heads are decoded class by class and need the number of class channels, which
    // classCount_ holds with the background where there is one.
    if (isAnchorHead(headType_))
        return dataProcess_->PostProcessPerClass(frame, outputs, options, results, classCount_);
    return dataProcess_->PostProcess(frame, outputs, options, results);
}

int MMDetectionContext::postProcessEachHead(cv::Size frame, std::vector<Detections>& results, bool do_nms) {
    results.clear();
    for (int head = 0; head < std::ssize(description_.multi_cls_names); ++head) {
        description_.cls_names = description_.multi_cls_names[head];
        description_.reg_names = description_.multi_reg_names[head];
        description_.obj_names = description_.multi_obj_names[head];
        // The backend has to learn the names of this head's tensors before fetch asks for them. No
        // new inference is needed, since the outputs of all heads come from the same run.
        backend_->SetDescription(description_);
        HeadOutputs outputs;
        if (const int result = fetch(outputs)) return result;
        Detections found;
        if (const int result =
                dataProcess_->PostProcessMultiHead(frame, outputs, head, {.do_nms = do_nms}, found))
            return result;
        // One list is added per head, even an empty one, so that the index in results is the
        // number of the head.
        results.push_back(std::move(found));
    }
    return status::kOk;
}

int MMDetectionContext::fetch(HeadOutputs& outputs) const {
    if (const int result = backend_->GetClsOutputs(outputs.cls)) return result;
    if (const int result = backend_->GetRegOutputs(outputs.reg)) return result;
    // The third kind of output depends on the head: objectness, attributes or key points. For
    // other types extra stays empty, so a new head that reads it needs a case here.
    switch (headType_) {
        case KYOLOXHead:
        case KYOLOv5Head:
        case KMultiYOLOXHead:
            return backend_->GetObjOutputs(outputs.extra);
        case KFoveaAttrHead:
            return backend_->GetAttrOutputs(outputs.extra);
        case KRetinaFaceHead:
        case KYOLOv8KptHead:
            return backend_->GetKptOutputs(outputs.extra);
        default:
            return status::kOk;
    }
}

}  // namespace vexa::mmdet
