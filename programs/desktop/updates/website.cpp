/*
 * Builds paths of help and legal pages and hands them to the desktop to open. Paths stay relative
 * until open() puts the configured address in front, and without that address it does nothing.
 */
#include "desktop/updates/website.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/services.h"
#include "platform/system/desktop_shell.h"
#include "uvc/camera_model.h"

namespace Webcam {
namespace {

QString inUsersLanguage(const QString& path) {
    return AppSettings::instance()->curLanguage() == "Chinese-Simplified" ? "/cn" + path : path;
}

}  // namespace

bool Website::isSetUp() {
    return !services::common("help").isEmpty();
}

QString Website::cameraHelpPath(int cameraType) {
    // An unknown type gives null, and a default-made model then supplies the help page, so the
    // path is still built.
    const uvc::CameraModel* const model = uvc::modelOfType(cameraType);
    const QString path =
        QString("/support/supportdetail?name=") + (model ? *model : uvc::CameraModel()).helpPage;
    // Types of 0 and below keep the plain path even when the interface is in Chinese.
    const bool hasChinesePage = cameraType > 0;
    return hasChinesePage ? inUsersLanguage(path) : path;
}

void Website::open(const QString& path) {
    if (isSetUp()) platform::desktop::open((services::common("help") + path).toStdString());
}

void Website::openLegalPage(LegalPage page) {
    const QString path = "/support/supportcourse?post_id=" + QString::number(page);
    const bool hasChinesePage = page != PrivacyAgreement;
    open(hasChinesePage ? inUsersLanguage(path) : path);
}

}  // namespace Webcam

#include "moc_website.cpp"
