#pragma once

#include "crash_handler/annotations.h"

namespace crashpad {

/// What the program that started the handler tells it about itself and about the uploads.
struct HandlerUploadConfig {
    /// The handler's own. It is loaded before any thread starts, and only read afterwards.
    [[nodiscard]] static HandlerUploadConfig& Get();

    /// A number that can't be read leaves its field as it is.
    void LoadFromAnnotations(const Annotations& annotations);

    bool is_china = false;
    bool enable_oss = false;    ///< The logs go to the object storage.
    bool enable_sentry = true;  ///< The crash server gets the dump and its tags.
    int oss_retry_times = 5;
    std::string request_upload_url;  ///< Of the credential service; empty when there is none.
    std::string app_domain;          ///< The origin of the service for events.
    std::string app_version;
    std::string build_number;
    std::string production;
    std::string app_version_short;
    std::string app_version_internal;
    std::string app_channel;
    std::string app_traffic;
    std::string app_id;
    std::string uuid;
    std::string user_unique_id;
    std::string app_locale;
    std::string sys_locale;
    std::string os_version;
    std::string os;
    bool enable_crash_event = false;

    /// The texts that describe the program and the PC in every event, by their annotations' keys.
    [[nodiscard]] Annotations descriptions() const;
};

}  // namespace crashpad
