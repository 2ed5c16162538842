#include "vision/common/status.h"

#include <cstdint>
#include <span>

namespace vexa {
namespace {

constexpr const char* kUnnamed = "UNREGISTERED_ERROR_STRING";

constexpr const char* kDetectorNames[] = {
    "DETECTOR_CREATE_DEVICE_BUFFER_FAILED",
    "DETECTOR_TRT_UMARK_OUTPUT_FAILED",
    "DETECTOR_TRT_ADD_PLUGIN_FAILED",
    "DETECTOR_TRT_SET_INPUTS_FAILED",
    "DETECTOR_GET_FEATURE_FAILED",
    "DETECTOR_TRT_GET_DEVICE_BUFFER_FAILED",
    "DETECTOR_NEW_OBJS_FAILED",
    "DETECTOR_INVALID_OUTPUT_SHAPES",
    kUnnamed,
    kUnnamed,
    kUnnamed,
    "DETECTOR_INVALID_PARAMETERS",
    "DETECTOR_UNSUPPORTED_IMG_FORMAT",
    "DETECTOR_UNSUPPORTED_MODEL_VERSION",
    "DETECTOR_GET_MODEL_INPUT_FAILED",
    "DETECTOR_GET_MODEL_OUTPUT_FAILED",
    "DETECTOR_GET_WRONG_CONFIG",
};
constexpr const char* kClassifierNames[] = {
    "CLASSIFIER_INVALID_PARAMETERS",     "CLASSIFIER_UNSUPPORTED_IMG_FORMAT",
    "CLASSIFIER_GET_MODEL_INPUT_FAILED", "CLASSIFIER_GET_MODEL_OUTPUT_FAILED",
    "CLASSIFIER_NEW_OBJS_FAILED",        "CLASSIFIER_METHOD_NOT_IMPLEMENTED",
};
constexpr const char* kSpeechNames[] = {
    "ASR_FAILED_INIT_BUFFER",
    "ASR_UNSUPPORTED_MFCC_PARAM",
    "ASR_UNMATCHED_MFCC_SHAPE",
    "ASR_FAILED_INIT_AUDIO_OBJ",
    "ASR_FAILED_INIT_MNN",
    "ASR_FAILED_RUN_MNN",
    kUnnamed,
    kUnnamed,
    kUnnamed,
    "ASR_INVALID_MODELS",
    "ASR_STOP_WORK",
};
constexpr const char* kKeywordNames[] = {
    "CTC_KWS_INPUT_FINISHED",         "CTC_KWS_INVALID_MODELS",
    "CTC_KWS_FAILED_INIT_ASP",        "CTC_KWS_FAILED_INIT_MODEL",
    "CTC_KWS_FAILED_CREATE_AUDIOOBJ", "CTC_KWS_FAILED_DECODE",
    "CTC_KWS_INVALID_FEATURE_SHAPE",  "CTC_KWS_INVALID_SEND_COUNT",
    "CTC_KWS_INVALID_WAV_BITS",       "CTC_KWS_STOP_WORK",
};

struct Module {
    std::uint32_t number;
    std::span<const char* const> names;
};
constexpr Module kModules[] = {
    {11, kDetectorNames}, {15, kClassifierNames}, {17, kSpeechNames}, {21, kKeywordNames}};

}  // namespace

const char* ErrorCodeName(int code) {
    const auto bits = static_cast<std::uint32_t>(code);
    const std::uint32_t index = bits & 0xFFFF;
    for (const auto& [number, names] : kModules) {
        if (number == bits >> 16) return index < names.size() ? names[index] : "UNKNOW_ERROR";
    }
    return "";
}

}  // namespace vexa
