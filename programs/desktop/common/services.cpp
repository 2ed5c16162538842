/*
 * Looks up service entries by name and converts them between Qt's and the standard strings, and
 * puts whole addresses together from them. The functions in Helper start from an origin of the
 * current region and add a path, or hand out an entry as it is.
 */
#include "desktop/common/services.h"

#include "desktop/common/app_settings.h"
#include "diagnostics/storage/oss_upload_param.h"
#include "foundation/services_file.h"

namespace Webcam {
namespace services {

QString regional(const QString& name) {
    return QString::fromStdString(services_file::regional(name.toStdString()));
}
QString common(const QString& name) {
    return QString::fromStdString(services_file::common(name.toStdString()));
}

}  // namespace services

namespace Helper {
namespace {

std::string openApi(const char* path) {
    const char* const server = AppSettings::instance()->getUseTestServer() ? "open_api_test" : "open_api";
    const std::string origin = services_file::regional(server);
    // An empty origin stays empty; with the path added it would look like an address and callers
    // couldn't tell that there is no server.
    return origin.empty() ? origin : origin + path;
}

}  // namespace

std::string GetOpenApiInfoUrl() {
    return openApi(oss::kCredentialPath);
}
std::string GetOpenApiCallbackUrl() {
    return openApi("/app/service/common/callback");
}

std::string GetCrashReportUrl() {
    const std::string origin = services_file::regional("crash_report");
    // Checked before the path and the key are added, for the same reason as in openApi.
    if (origin.empty()) return {};
    return origin + services_file::regional("crash_report_path") +
           "?sentry_key=" + services_file::regional("crash_report_key");
}

QString GetUrlBySystemRegion() {
    return services::regional("community");
}

}  // namespace Helper
}  // namespace Webcam
