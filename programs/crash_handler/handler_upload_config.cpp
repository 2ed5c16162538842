#include "crash_handler/handler_upload_config.h"

#include <cstdlib>
#include <optional>
#include <utility>

#include "diagnostics/storage/oss_upload_param.h"
#include "foundation/services_file.h"

namespace crashpad {
namespace {

using Config = HandlerUploadConfig;

constexpr std::pair<const char*, std::string Config::*> kDescriptions[] = {
    {"kor_app_version", &Config::app_version},
    {"kor_build_number", &Config::build_number},
    {"kor_production", &Config::production},
    {"kor_app_version_short", &Config::app_version_short},
    {"kor_app_version_internal", &Config::app_version_internal},
    {"kor_app_channel", &Config::app_channel},
    {"kor_app_traffic", &Config::app_traffic},
    {"app_id", &Config::app_id},
    {"kor_uuid", &Config::uuid},
    {"kor_app_locale", &Config::app_locale},
    {"kor_sys_locale", &Config::sys_locale},
    {"kor_os_version", &Config::os_version},
    {"kor_os", &Config::os},
};

/// The number that a text begins with, after blanks and a sign.
std::optional<int> leadingNumber(const std::string& text) {
    char* end = nullptr;
    const long long number = std::strtoll(text.c_str(), &end, 10);
    if (end == text.c_str() || !std::in_range<int>(number)) return std::nullopt;
    return static_cast<int>(number);
}

std::string builtInCredentialUrl() {
    const std::string origin = services_file::regional("open_api");
    return origin.empty() ? origin : origin + oss::kCredentialPath;
}

}  // namespace

HandlerUploadConfig& HandlerUploadConfig::Get() {
    static HandlerUploadConfig config;
    return config;
}

void HandlerUploadConfig::LoadFromAnnotations(const Annotations& annotations) {
    const auto value = [&](const char* key) { return valueOf(annotations, key); };
    for (const auto& [key, field] : kDescriptions)
        this->*field = value(key);
    app_domain = value("app_domain");
    user_unique_id = value("user_unique_id");
    is_china = sys_locale == "Chinese";
    if (annotations.contains("kor_enable_oss")) enable_oss = value("kor_enable_oss") == "true";
    if (annotations.contains("kor_enable_sentry")) enable_sentry = value("kor_enable_sentry") == "true";
    oss_retry_times = leadingNumber(value("upload_oss_retry_times")).value_or(oss_retry_times);
    enable_crash_event = leadingNumber(value("enable_crash_event_origin")).value_or(enable_crash_event) != 0;
    request_upload_url = annotations.contains("oss_request_upload_url") ? value("oss_request_upload_url")
                                                                        : builtInCredentialUrl();
}

Annotations HandlerUploadConfig::descriptions() const {
    Annotations texts;
    for (const auto& [key, field] : kDescriptions)
        texts[key] = this->*field;
    return texts;
}

}  // namespace crashpad
