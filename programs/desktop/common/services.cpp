#include "desktop/common/services.h"

#include <QSettings>

#include "desktop/common/app_settings.h"
#include "desktop/common/region.h"
#include "platform/system/folders.h"
#include "platform/system/simulated_pc.h"

namespace Webcam {
namespace services {
namespace {

QString entry(const QString& group, const QString& name) {
    std::filesystem::path file = platform::simulatedPc() / "services.ini";
    if (!std::filesystem::exists(file)) file = platform::folders::program() / "services.ini";
    return QSettings(QString::fromStdString(file.string()), QSettings::IniFormat)
        .value(group + "/" + name)
        .toString();
}

}  // namespace

QString regional(const QString& name) {
    return entry(Helper::IsChinaRegion() ? "china" : "other", name);
}
QString common(const QString& name) {
    return entry("all", name);
}

}  // namespace services

namespace Helper {
namespace {

std::string openApi(const char* path) {
    const char* const server = AppSettings::instance()->getUseTestServer() ? "open_api_test" : "open_api";
    return services::regional(server).toStdString() + path;
}

}  // namespace

std::string GetOpenApiInfoUrl() {
    return openApi("/app/service/common/info");
}
std::string GetOpenApiCallbackUrl() {
    return openApi("/app/service/common/callback");
}

std::string GetCrashReportUrl() {
    return (services::regional("crash_report") + services::regional("crash_report_path") +
            "?sentry_key=" + services::regional("crash_report_key"))
        .toStdString();
}

QString GetUrlBySystemRegion() {
    return services::regional("community");
}

}  // namespace Helper
}  // namespace Webcam
