#include "desktop/common/event_tracker.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/common/analytics/analytics_client.h"
#include "desktop/common/analytics/event_outbox.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/build_info.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/report_context.h"
#include "foundation/services_file.h"
#include "platform/system/machine.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

void onPrintLog(const char* message) {
    LOG_I() << "applog sdk log: " << (message ? message : "null");
}

std::filesystem::path databaseFolder() {
    return PathHelper::GetTrackingDataCacheDir().toStdU16String();
}

EventProperties headerOfThisPc() {
    const std::string machine = platform::machine::installationId();
    if (machine.empty()) {
        LOG_W() << "Failed to get pc_uuid";
        return {};
    }
    LOG_I() << "Set pc_uuid: " << machine;
    return {{"pc_uuid", QString::fromStdString(machine)}};
}

EventProperties gatherSystemContext() {
    platform::nameThisThread("system context");
    EventProperties context;
    for (const auto& [name, value] : Helper::GetSystemContext())
        context[QString::fromStdString(name)] = QString::fromStdString(value);
    return context;
}

AnalyticsClient::Setup clientSetup() {
    const AppSettings& settings = *AppSettings::instance();
    EventProperties header = headerOfThisPc();
    header["app_url"] = QString::fromStdString(services_file::common("help"));
    return {.dbDir = databaseFolder(),
            .origin = services_file::regional("analytics"),
            .extraCaFile = services_file::extraCaFile(),
            .sender = {.appChannel = build::kChannel,
                       .appId = services_file::regional(settings.enableDevelop() ? "usage_app_id_develop"
                                                                                 : "usage_app_id"),
                       .custom = TrackEvent::ToJson(header),
                       .userUniqueId = Helper::GetHostUUID().toStdString()},
            .logger = settings.getEnableReportLog() ? onPrintLog : nullptr};
}

}  // namespace

EventTracker::EventTracker() = default;
EventTracker::~EventTracker() = default;

// The client

void EventTracker::Init() {
    connect(AppSettings::instance(), &AppSettings::enableReportDataChanged, this,
            &EventTracker::followConsent);
    followConsent();
}

void EventTracker::Terminate() {
    if (const auto client = replaceClient(nullptr)) client->terminate();
}

bool EventTracker::isOn() {
    return AppSettings::instance()->enableReportData();
}

void EventTracker::followConsent() {
    replaceClient(nullptr);
    if (isOn()) {
        replaceClient(std::make_unique<AnalyticsClient>(clientSetup()));
        systemContext_ = std::async(std::launch::async, gatherSystemContext);
    } else {
        EventOutbox::discard(databaseFolder());
    }
}

/// Returns the one before, so that its thread is joined outside the lock.
std::unique_ptr<AnalyticsClient> EventTracker::replaceClient(std::unique_ptr<AnalyticsClient> client) {
    const std::lock_guard lock(mutex_);
    return std::exchange(client_, std::move(client));
}

// What events share

void EventTracker::Provide(const QString& property, const QVariant& value) {
    const std::lock_guard lock(mutex_);
    provided_.insert(property, value);
}

QVariant EventTracker::provided(const QString& property) {
    const std::lock_guard lock(mutex_);
    return provided_.value(property);
}

void EventTracker::contribute(EventBlock block, const QObject& owner, Contribution contribution) {
    contributors_.push_back({block, &owner, std::move(contribution)});
}

EventProperties EventTracker::collect(EventBlock block, const EventCamera& camera) const {
    EventProperties properties;
    for (const Contributor& contributor : contributors_)
        if (contributor.block == block && contributor.owner)
            properties.insert(contributor.contribution(camera));
    return properties;
}

void EventTracker::AddSystemContextProperties(EventProperties& properties) const {
    if (systemContext_.valid()) properties.insert(systemContext_.get());
    properties["app_locale"] = AppSettings::instance()->curLanguage();
}

// Events

void EventTracker::Report(const QString& event, EventProperties properties, const QStringList& others) {
    if (!isOn()) return;
    {
        const std::lock_guard lock(mutex_);
        for (const QString& property : others)
            if (const QVariant value = provided_.value(property); value.isValid())
                properties.insert(property, value);
    }
    SendEvent(properties, event);
    emit reported(event, properties);
}

void EventTracker::ReportEventWithCameraInfo(const QString& event, const EventProperties& properties) {
    Report(event, properties, {"camera_serial_number", "camera_model"});
}

void EventTracker::reportWithFirmwareVersion(const QString& event, EventProperties properties) {
    if (!firmwareVersion_) return;
    properties["firmware_version"] = *firmwareVersion_;
    ReportEventWithCameraInfo(event, properties);
}

void EventTracker::ReportFirmwareData(const std::string& json) {
    if (!isOn() || json.empty()) return;
    QJsonParseError parsing;
    QJsonObject event = QJsonDocument::fromJson(QByteArray::fromStdString(json), &parsing).object();
    const QJsonValue name = event.take("Name");
    if (name.isString()) {
        Report(name.toString(), event.toVariantMap());
    } else if (parsing.error != QJsonParseError::NoError || !name.isUndefined()) {
        LOG_E() << "failed to send firmware data";
    }
}

void EventTracker::SendEvent(const EventProperties& properties, const QString& event) {
    std::string json = TrackEvent::ToJson(properties);
    const std::lock_guard lock(mutex_);
    if (client_) client_->onEvent(event.toStdString(), std::move(json));
}

}  // namespace Webcam

#include "moc_event_tracker.cpp"
