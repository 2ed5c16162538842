/*
 * Runs a Yolov8 model on an image and gives what it finds in the image's own pixels. `Detect`
 * sends the tasks of `isAutoEdit` down a path with an optional crop and no suppression, the others
 * through `bestCandidates`. Both first call `run`, which letterboxes the image, makes float planes
 * and has the engine infer; the outputs may be read only after that. Places are mapped back last,
 * with the placement from `run`. The two engine classes supply inference, output lookup and
 * logging.
 */
#include "vision/detection/yolov8/yolov8_detectors.h"

#include <algorithm>
#include <cmath>

#include <opencv2/imgproc.hpp>

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/detection/yolov8/yolov8_outputs.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/inference/ort_pipeline.h"
#include "vision/tensors/util_functions.h"

namespace vexa::camera {
namespace {

bool givesGrids(Yolov8Task task) {
    return task == Yolov8Task::AutoEditMergeGrids || task == Yolov8Task::AutoEditSceneryGrids;
}

bool isAutoEdit(Yolov8Task task) {
    return task == Yolov8Task::AutoEdit || task == Yolov8Task::AutoEditRmPost || givesGrids(task);
}

cv::Rect middleTwoThirds(cv::Size image) {
    // Truncates: 1920 x 1080 gives 1280 x 720 at (320, 180), and a side of 100 gives 66 from 17
    // on. A side of 1 becomes 0, which `run` refuses as an empty image.
    const auto shrunk = [](int side) { return static_cast<int>(static_cast<float>(side) * 0.6666667f); };
    const cv::Size size(shrunk(image.width), shrunk(image.height));
    return {cv::Point((image.width - size.width) / 2, (image.height - size.height) / 2), size};
}

/// The planes red, green and blue as floats. The model's mean and norm count only for three channels.
cv::Mat planesOf(const cv::Mat& image, const Yolov8ModelRecord& model) {
    cv::Mat rgb;
    cv::cvtColor(image, rgb, image.channels() == 4 ? cv::COLOR_BGRA2RGB : cv::COLOR_BGR2RGB);
    cv::Mat bytes;
    util::HWC2CHW(rgb, bytes, 0);
    // The type only reserves three floats a pixel. Reshaped to three rows, each row is one whole
    // plane, and the planes lie one after another.
    cv::Mat planes(image.size(), CV_32FC3);
    for (int c = 0; c < 3; ++c) {
        const bool normed = image.channels() == 3;
        // A header onto one row of `planes`. Its size and type already fit, so `convertTo` writes
        // into that memory instead of allocating.
        cv::Mat plane = planes.reshape(1, 3).row(c);
        // Scaling comes before the addition, so the mean is in scaled units: with a norm of 1/255
        // and a mean of 0, byte 255 becomes 1.
        bytes.reshape(1, 3).row(c).convertTo(plane, CV_32F, normed ? model.norm[c] : 1.0 / 255,
                                             normed ? -model.mean[c] : 0);
    }
    return planes;
}

/// From the network's input to an image of which it saw the part from `origin` on.
void moveIntoImage(ObjectDetection& detection, const Placement& placement, cv::Point2f origin = {}) {
    const cv::Rect2f box = detection.box;
    // The ratio is network pixels per image pixel: at 0.5, a width of 100 becomes 200. The origin
    // shifts places but not sizes.
    detection.box = cv::Rect2f(placement.toImage(box.tl()) + origin,
                               cv::Size2f(box.width / placement.ratio.x, box.height / placement.ratio.y));
    for (cv::Point2f& keypoint : detection.keypoints) {
        const cv::Point2f exact = placement.toImage(keypoint) + origin;
        // Cut toward zero, so 12.9 becomes 12 and -0.7 becomes 0; boxes keep their fractions.
        keypoint = {std::trunc(exact.x), std::trunc(exact.y)};
    }
}

}  // namespace

int Yolov8Detector::Detect(const cv::Mat& image, Detections& results, bool) {
    if (isAutoEdit(config_.task)) return DynamicAutoEditDetect(image, results);
    Placement placement;
    if (const int failure = run(image, placement)) return failure;
    CandidateRows rows;
    // A keypoint row has four box values, a score and three values a keypoint: 5 keypoints need 20
    // values, 8 need 29.
    if (const int failure = readCandidates(config_.has_keypoints ? 5 + 3 * model().keypoint_num : 4, rows))
        return failure;
    // Every failure has returned by now, so `results` grows only on success.
    for (ObjectDetection& detection : bestCandidates(std::move(rows), config_)) {
        moveIntoImage(detection, placement);
        results.push_back(std::move(detection));
    }
    return status::kOk;
}

int Yolov8Detector::DynamicAutoEditDetect(const cv::Mat& image, Detections& results) {
    if (image.empty()) return status::kEmptyImage;
    const cv::Rect seen = config_.center_crop ? middleTwoThirds(image.size()) : cv::Rect({}, image.size());
    Placement placement;
    if (const int failure = run(image(seen), placement)) return failure;
    Detections found;
    if (const int failure = givesGrids(config_.task) ? readGrids(found) : readEveryCandidate(found))
        return failure;
    for (ObjectDetection& detection : found) {
        // The network saw only `seen`, so its corner must be added to get places in the whole
        // image.
        moveIntoImage(detection, placement, seen.tl());
        // Clears the place only; the class scores stay.
        if (config_.zero_boxes && !config_.center_crop) detection.box = {};
        results.push_back(std::move(detection));
    }
    return status::kOk;
}

int Yolov8Detector::run(cv::Mat image, Placement& placement) {
    if (image.empty()) return status::kEmptyImage;
    if (image.channels() != 3 && image.channels() != 4) {
        complain("Invalid Image Format!");
        return status::kInvalidFormat;
    }
    // Must come before `infer`, since an ONNX Runtime detector whose model was refused has no
    // pipeline. As it follows the image checks, a bad image is reported as such even then.
    if (status_ != status::kOk) return status_;
    const cv::Size size = inputSizeOf(model());
    // A model left undescribed ends here, before its input's name is needed.
    if (size.empty()) return status::kInvalidShape;
    placement = letterbox(image, size, config_.pad_value);
    return infer(planesOf(image, model()), model().input_names.front());
}

int Yolov8Detector::findOutput(std::size_t index, const Tensor*& tensor) const {
    // An index past the described names counts as a missing output.
    tensor = index < model().output_names.size() ? output(model().output_names[index]) : nullptr;
    if (tensor) return status::kOk;
    VEXA_LOG_E("get apei output pred feature failed");
    return status::kNoOutput;
}

int Yolov8Detector::readCandidates(int leastValues, CandidateRows& rows) const {
    const Tensor* tensor = nullptr;
    if (const int failure = findOutput(0, tensor)) return failure;
    auto candidates = candidatesOf(*tensor, leastValues);
    if (!candidates) {
        complain("the model's output is no table of candidates");
        return status::kInvalidShape;
    }
    rows = std::move(*candidates);
    return status::kOk;
}

int Yolov8Detector::readEveryCandidate(Detections& found) const {
    CandidateRows rows;
    if (const int failure = readCandidates(4, rows)) return failure;
    VEXA_LOG_TRACE("output b:%d, w:%d, h:%d, c:%d", 1, static_cast<int>(rows.size()),
                   rows.empty() ? 0 : static_cast<int>(rows.front().size()), 1);
    found = allCandidates(rows);
    return status::kOk;
}

int Yolov8Detector::readGrids(Detections& found) const {
    // Also guards the indexing below, as it lets through only descriptions with at least three
    // shapes.
    if (const auto fault = faultOfGrids(model().output_shapes)) {
        complain(*fault);
        return status::kInvalidShape;
    }
    std::array<const Tensor*, kGridStrides.size()> grids{};
    for (std::size_t k = 0; k < grids.size(); ++k) {
        if (const int failure = findOutput(k, grids[k])) return failure;
        // `likelyCells` reads as many floats as the shape tells without further checks, so a
        // tensor of another type or shape must not reach it.
        if (grids[k]->type != ElementType::Float ||
            !std::ranges::equal(grids[k]->shape, model().output_shapes[k])) {
            complain("DynamicAutoEditDetect: " + grids[k]->name + " is not as it was described");
            return status::kInvalidShape;
        }
    }
    found = likelyCells(grids);
    return status::kOk;
}

// MNN

MNNYolov8Detector::MNNYolov8Detector(const std::string& modelPath, const Yolov8DetectionConfig& config)
    : Yolov8Detector(config) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    pipeline_ = std::make_shared<util::MNNPipeline>(modelPath, config.model_description, config.mnn_config);
    status_ = pipeline_->GetStatus();
}

int MNNYolov8Detector::infer(const cv::Mat& planes, const std::string& input) {
    if (const int failure = pipeline_->SetInputTensorData(planes, input, DimensionType::NCHW)) return failure;
    return pipeline_->RunSession();
}

const Tensor* MNNYolov8Detector::output(const std::string& name) const {
    return pipeline_->GetOutputTensor(name);
}

void MNNYolov8Detector::complain(const std::string& reason) const {
    VEXA_LOG_E("%s", reason.c_str());
}

// ONNX Runtime

ORTYolov8Detector::ORTYolov8Detector(const std::string& modelPath, const Yolov8DetectionConfig& config)
    : Yolov8Detector(config) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    // When making the pipeline throws, `pipeline_` stays null and the status alone tells of it;
    // `run` returns that status before using the pipeline.
    try {
        pipeline_ =
            std::make_shared<util::OrtPipeline>(modelPath, config.model_description, config.ort_config);
        status_ = pipeline_->GetStatus();
    } catch (const std::exception& error) {
        VEXA_LOG_E("%s", error.what());
        status_ = status::kNoInterpreter;
    }
}

int ORTYolov8Detector::infer(const cv::Mat& planes, const std::string& input) {
    if (const int failure = pipeline_->SetInputTensorData(planes, input)) return failure;
    return pipeline_->RunSession();
}

const Tensor* ORTYolov8Detector::output(const std::string& name) const {
    const Tensor* tensor = pipeline_->GetOutputTensorData(name);
    // For an unknown name the pipeline gives its first output.
    if (tensor->name != name && name != util::kDefaultTensor) return nullptr;
    // Serves the log lines only; the caller gets the tensor itself.
    const ORTFeatureMap map(tensor->data<float>(), tensor->shape);
    LOG_I() << "ORTFeatureMap shape: " << (tensor->shape.size() == 4 ? tensor->shape.front() : 1) << "x"
            << map.GetChannel() << "x" << map.GetHeight() << "x" << map.GetWidth();
    LOG_I() << "ORTFeatureMap element size: " << map.GetSize();
    return tensor;
}

void ORTYolov8Detector::complain(const std::string& reason) const {
    // Verbose here, where the MNN detector logs an error; the returned status is the same for
    // both.
    VEXA_LOG_V("%s", reason.c_str());
}

}  // namespace vexa::camera
