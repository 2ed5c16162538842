#include "crash_handler/event_track.h"

#include <chrono>

#include <nlohmann/json.hpp>

#include "crash_handler/json_post.h"
#include "foundation/services_file.h"

namespace crashpad {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(RequestUploadInfo, status, error_code, url)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(UploadResultInfo, status, error_code, oss_endpoint, oss_bucket,
                                   process_name, dump_oss_url, log_zip_file_size_kb)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(DumpResultInfo, status, error_code, dump_file_size_kb, sentry_url,
                                   process_name, dump_uuid)

namespace {

using Json = nlohmann::json;

std::string endpointAt(const std::string& appDomain) {
    const std::string origin = appDomain.empty() ? services_file::regional("analytics") : appDomain;
    if (origin.empty()) return {};
    return origin + (origin.ends_with('/') ? "" : "/") + "v2/event/json";
}

}  // namespace

const EventTrack& EventTrack::Get() {
    static const EventTrack events(HandlerUploadConfig::Get());
    return events;
}

EventTrack::EventTrack(const HandlerUploadConfig& config)
    : config_(config), event_url(endpointAt(config.app_domain)) {}

void EventTrack::SendCrashOrigin(const std::string& processName) const {
    SendBuriedPoint(BuildDocument("app_crashed_origin", compactText({{kProcessNameKey, processName}})));
}

void EventTrack::SendLag(const std::string& processName) const {
    SendBuriedPoint(BuildDocument("app_lag", compactText({{kProcessNameKey, processName}})));
}

void EventTrack::SendRequestUpload(const RequestUploadInfo& info) const {
    SendBuriedPoint(BuildDocument("crashpad_request_upload", compactText(info)));
}

void EventTrack::SendUploadResult(const UploadResultInfo& info) const {
    SendBuriedPoint(BuildDocument("crashpad_upload_result", compactText(info)));
}

void EventTrack::SendDumpResult(const DumpResultInfo& info) const {
    SendBuriedPoint(BuildDocument("senty_dump_result", compactText(info)));  // The service knows it so.
}

std::string EventTrack::BuildCustom() const {
    return compactText(config_.descriptions());
}

std::string EventTrack::BuildDocument(const std::string& event, const std::string& params) const {
    using namespace std::chrono;
    const auto now = floor<milliseconds>(system_clock::now()).time_since_epoch().count();
    return compactText({
        {"events", Json::array({{{"event", event}, {"local_time_ms", now}, {"params", params}}})},
        {"header",
         {{"app_channel", config_.app_channel}, {"app_id", config_.app_id}, {"custom", BuildCustom()}}},
        {"user", {{"user_unique_id", config_.user_unique_id}, {"user_unique_id_type", "shushu_distinct_id"}}},
    });
}

bool EventTrack::SendBuriedPoint(const std::string& document) const {
    return postJson(event_url, document).has_value();
}

}  // namespace crashpad
