/*
 * Lets a long-term tracker load its visual tracker from a settings file and run it for one frame.
 * `configure` gathers the SiamRpn models and the caller's own values in one reading of the file,
 * and the visual tracker gets its parameters once that has succeeded. `follow` passes a frame on
 * and turns the visual tracker's failures into the controllers' codes.
 */
#include "tracking/controllers/longterm/visual_tracker.h"

#include <tuple>

#include "tracking/controllers/refusals.h"
#include "tracking/single/tracker_param.h"

namespace vexa {
namespace {

TrackerParam::SiamRpn readSiamRpn(const Settings& section) {
    const Settings models = section["model_path"];
    const Settings param = section["param"];
    // The files also name the models of other engines and of other families of trackers. They have to, though
    // the library has none of these.
    for (const char* key :
         {"siamrpn_template_onnx", "siamrpn_search_onnx", "siamrpn_template_neck_onnx", "siamrpn_head_onnx",
          "siammask_template", "siammask_template_neck", "siammask_detect", "siammask_head", "fairsot"})
        std::ignore = models.text(key);
    std::ignore = param.integer("use_serialized_engine");
    for (const char* key : {"siammask_model_engine", "fairsot_model_engine"})
        std::ignore = param.engineName(key);
    return {.siamrpn_template = models.modelFile("siamrpn_template"),
            .siamrpn_template_neck = models.modelFile("siamrpn_template_neck"),
            .siamrpn_detect = models.modelFile("siamrpn_detect"),
            .siamrpn_head = models.modelFile("siamrpn_head"),
            .engine_name = param.engineName("siamrpn_model_engine")};
}

}  // namespace

int configure(TrackerAlgorithm& tracker, const std::string& path, const std::string& modelDirectory,
              const std::function<void(const Settings&)>& readOwn) {
    TrackerParam param;
    const int failure = readSettings(path, modelDirectory, [&](const Settings& file) {
        // The caller's reader runs inside the same reading, so a failure reported for either part
        // keeps `ReadParam` from being called.
        param.siamrpn = readSiamRpn(file["AlgorithmParam"]);
        readOwn(file);
    });
    return failure == status::kOk ? tracker.ReadParam(param) : failure;
}

int follow(TrackerAlgorithm& tracker, const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
           float& score) {
    constexpr int kFirstModelFault = 250;  // These three codes say that a model's outputs make no sense.
    constexpr int kLastModelFault = 252;
    constexpr int kFirstCode = 5;
    // A local box takes the new place, so a failure leaves `result` alone. `score` is handed over
    // directly, so don't rely on it after a failure.
    cv::Rect2d place;
    const int failure = tracker.Update(image, box, place, score);
    if (failure == status::kOk) {
        result = place;
        return status::kOk;
    }
    const int code = refuse("tracking update failed");
    const bool isModelFault = failure >= kFirstModelFault && failure <= kLastModelFault;
    // Codes 250 to 252 become 5 to 7: 251 gives 251 - 250 + 5 = 6. Other failures give the code
    // from `refuse`.
    return isModelFault ? failure - kFirstModelFault + kFirstCode : code;
}

}  // namespace vexa
