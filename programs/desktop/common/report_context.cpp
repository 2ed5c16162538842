#include "desktop/common/report_context.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QScreen>
#include <QUuid>

#include "desktop/common/app_settings.h"
#include "desktop/common/build_info.h"
#include "desktop/common/log.h"
#include "desktop/common/machine_facts.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"
#include "desktop/common/services.h"

namespace Webcam::Helper {
namespace {

std::string language() {
    return AppSettings::instance()->curLanguage().toStdString();
}

std::string analyticsAppId() {
    const bool develop = AppSettings::instance()->enableDevelop();
    return services::regional(develop ? "analytics_app_id_develop" : "analytics_app_id").toStdString();
}

/// In GiB, rounded to two decimals.
std::string memory() {
    const long thousandths = long(double(GetTotalMemoryMB()) / 1024 * 1000);
    return qelog::StringPrintf("%f", double((thousandths + 5) / 10) / 100.0);
}

}  // namespace

QString GetHostUUID() {
    const QString folder = PathHelper::GetAppLocalDataDir() + "/event";
    QDir().mkpath(folder);
    QFile file(folder + "/hostid");
    if (file.open(QIODevice::ReadOnly)) {
        const QString identity = QString::fromUtf8(file.readAll());
        if (!identity.isEmpty()) return identity;
        file.close();
    }
    const QString identity = QUuid::createUuid().toString(QUuid::WithoutBraces);
    if (!file.open(QIODevice::WriteOnly) || file.write(identity.toLocal8Bit()) < 0)
        LOG_V() << "Write uuid failed.";
    return identity;
}

std::map<std::string, std::string> GetAnnotations() {
    const std::string host = GetHostUUID().toStdString();
    LOG_I() << "account_id: " << host;
    LOG_I() << "commit_id: " << build::kCommitLine;
    std::string cards;
    for (const std::string& card : GetGraphicsCards())
        cards += card + ", ";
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
        {"kor_cpu", GetCpuName()},
        {"kor_process_name", "main_process"},
        {"kor_app_locale", language()},
        {"kor_sys_locale", GetSystemLanguageName().toStdString()},
        {"kor_os_version", GetOSVersion()},
        {"kor_os", kOsName},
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
    QStringList cards;
    for (const std::string& card : GetGraphicsCards())
        cards += QString::fromStdString(card);
    std::map<std::string, std::string> context{
        {"app_version", build::kProductVersion},
        {"kor_app_version", build::kProductVersion},
        {"build_number", build::kBuildNumber},
        {"production", build::kProductVersion},
        {"uuid", host},
        {"cpu", GetCpuName()},
        {"gpu", cards.join(", ").toStdString()},
        {"ram", memory()},
        {"app_locale", language()},
        {"sys_locale", GetSystemLanguageName().toStdString()},
        {"os_version", GetOSVersion()},
        {"os", kOsName},
        {"kor_os_version", GetOSVersion()},
        {"windows_os_version", GetOSVersionShort()},
    };
    const std::vector<std::string> drivers = GetGPUDriverVersion();
    if (!drivers.empty()) context["driver"] = drivers.front();
    return context;
}

std::vector<std::string> GetScreenResolutions() {
    std::vector<std::string> sizes;
    for (const QScreen* screen : QGuiApplication::screens())
        sizes.push_back(qelog::StringPrintf("%dx%d", screen->size().width(), screen->size().height()));
    return sizes;
}

}  // namespace Webcam::Helper
