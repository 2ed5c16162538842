#include "crash_handler/event_track.h"

#include <nlohmann/json.hpp>

#include "crash_handler/json_post.h"
#include "foundation/event_service.h"
#include "foundation/services_file.h"

namespace crashpad {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(RequestUploadInfo, status, error_code, url)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(UploadResultInfo, status, error_code, oss_endpoint, oss_bucket,
                                   process_name, dump_oss_url, log_zip_file_size_kb)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(DumpResultInfo, status, error_code, dump_file_size_kb, sentry_url,
                                   process_name, dump_uuid)

namespace {

std::string endpointAt(const std::string& appDomain) {
    return event_service::endpointAt(appDomain.empty() ? services_file::regional("analytics") : appDomain);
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
    const event_service::Event events[] = {{.name = event, .params = params}};
    return event_service::document({.appChannel = config_.app_channel,
                                    .appId = config_.app_id,
                                    .custom = BuildCustom(),
                                    .userUniqueId = config_.user_unique_id},
                                   events);
}

bool EventTrack::SendBuriedPoint(const std::string& document) const {
    return postJson(event_url, document).has_value();
}

}  // namespace crashpad
