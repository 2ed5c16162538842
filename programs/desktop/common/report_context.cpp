/*
 * Gathers facts on the program, the PC and its identity into maps of text. GetAnnotations and
 * GetSystemContext draw on the same helpers and the same host id, but each uses its own set of
 * keys, so a new fact has to be added to each map that should carry it. The values are those at
 * the time of the call; a map that was handed out doesn't follow a later change of language or
 * region.
 */
#include "desktop/common/report_context.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QScreen>
#include <QUuid>

#include "desktop/common/app_settings.h"
#include "desktop/common/build_info.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"
#include "desktop/common/services.h"
#include "platform/system/machine.h"

namespace Webcam::Helper {
namespace {

namespace machine = platform::machine;

/// Without what only the processor draws for.
QStringList graphicsCards() {
    const auto adapters = machine::graphicsAdapters();
    if (!adapters) LOG_W() << "The graphics adapters can't be listed";
    QStringList names;
    // A failed query counts as an empty list, so the reports go out without card names instead of
    // not at all.
    for (const machine::GraphicsAdapter& adapter : adapters.value_or(std::vector<machine::GraphicsAdapter>()))
        if (!adapter.description.empty() && !adapter.isProcessor)
            names += QString::fromStdString(adapter.description);
    return names;
}

std::string language() {
    return AppSettings::instance()->curLanguage().toStdString();
}

std::string analyticsAppId() {
    // The developer setting selects another entry, so that its events are counted under a separate
    // id.
    const bool develop = AppSettings::instance()->enableDevelop();
    return services::regional(develop ? "analytics_app_id_develop" : "analytics_app_id").toStdString();
}

/// In GiB, rounded to two decimals.
std::string memory() {
    // The shift gives whole MiB. 16300 MiB make 15917 thousandths, then (15917 + 5) / 10 = 1592
    // hundredths, and the text is "15.920000", since %f prints six decimals.
    const long thousandths = long(double(machine::memoryBytes() >> 20) / 1024 * 1000);
    const long hundredths = (thousandths + 5) / 10;
    return qelog::StringPrintf("%f", double(hundredths) / 100.0);
}

}  // namespace

QString GetHostUUID() {
    const QString folder = PathHelper::GetAppLocalDataDir() + "/event";
    QDir().mkpath(folder);
    QFile file(folder + "/hostid");
    if (file.open(QIODevice::ReadOnly)) {
        const QString identity = QString::fromUtf8(file.readAll());
        // An empty file, as an interrupted write may leave it, counts as no identity, and a new
        // one is made.
        if (!identity.isEmpty()) return identity;
        // The same QFile is opened again for writing below, which fails while it is still open.
        file.close();
    }
    const QString identity = QUuid::createUuid().toString(QUuid::WithoutBraces);
    // A failure is only logged and the caller still gets an identity, but then nothing is kept for
    // the next call to read.
    if (!file.open(QIODevice::WriteOnly) || file.write(identity.toLocal8Bit()) < 0)
        LOG_V() << "Write uuid failed.";
    return identity;
}

std::map<std::string, std::string> GetAnnotations() {
    const std::string host = GetHostUUID().toStdString();
    LOG_I() << "account_id: " << host;
    LOG_I() << "commit_id: " << build::kCommitLine;
    std::string cards;
    // Each name brings its own separator, so the list ends with one: "A, B, " for two cards.
    // GetSystemContext joins them without the last one.
    for (const QString& card : graphicsCards())
        cards += card.toStdString() + ", ";
    const machine::OperatingSystem system = machine::operatingSystem();
    // The host id stands under two keys, and so does the product version. The upload address is
    // empty while the region has no server for it.
    return {
        {"kor_app_version", build::kProductVersion},
        {"kor_build_number", build::kBuildNumber},
        {"kor_production", build::kProductVersion},
        {"kor_app_version_short", build::kShortVersion},
        {"kor_app_version_internal", "0"},
        {"kor_app_channel", build::kChannel},
        {"kor_app_traffic", build::kTraffic},
        {"app_id", analyticsAppId()},
        {"app_domain", services::regional("analytics").toStdString()},
        {"kor_uuid", host},
        {"user_unique_id", host},
        {"kor_cpu", machine::processor().name},
        {"kor_process_name", "main_process"},
        {"kor_app_locale", language()},
        {"kor_sys_locale", GetSystemLanguageName().toStdString()},
        {"kor_os_version", system.fullName},
        {"kor_os", system.name},
        {"kor_gpu", cards},
        {"enable_crash_event_origin", "1"},
        {"kor_enable_sentry", "true"},
        {"kor_enable_oss", "true"},
        {"upload_oss_retry_times", "5"},
        {"oss_request_upload_url", GetOpenApiInfoUrl()},
    };
}

std::map<std::string, std::string> GetSystemContext() {
    const std::string host = GetHostUUID().toStdString();
    LOG_I() << "account_id: " << host;
    const machine::OperatingSystem system = machine::operatingSystem();
    // Several values are repeated under a second key, such as the full name of the system in
    // "os_version" and "kor_os_version". Whoever changes one must change its twin.
    std::map<std::string, std::string> context{
        {"app_version", build::kProductVersion},
        {"kor_app_version", build::kProductVersion},
        {"build_number", build::kBuildNumber},
        {"production", build::kProductVersion},
        {"uuid", host},
        {"cpu", machine::processor().name},
        {"gpu", graphicsCards().join(", ").toStdString()},
        {"ram", memory()},
        {"app_locale", language()},
        {"sys_locale", GetSystemLanguageName().toStdString()},
        {"os_version", system.fullName},
        {"os", system.name},
        {"kor_os_version", system.fullName},
        {"windows_os_version", system.shortName},
    };
    const std::vector<machine::DisplayDriver> drivers = machine::displayDrivers();
    // Only the first driver is told. Without any, the key is absent rather than empty.
    if (!drivers.empty()) context["driver"] = drivers[0].name + ", driver version: " + drivers[0].version;
    return context;
}

std::vector<std::string> GetScreenResolutions() {
    std::vector<std::string> sizes;
    // Qt gives the size in its logical pixels: where it scales by 200 %, a screen of 3840x2160
    // appears as "1920x1080".
    for (const QScreen* screen : QGuiApplication::screens())
        sizes.push_back(qelog::StringPrintf("%dx%d", screen->size().width(), screen->size().height()));
    return sizes;
}

}  // namespace Webcam::Helper
