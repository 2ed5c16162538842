#include "desktop/meeting/account/user_information_view_model.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/services.h"
#include "desktop/meeting/meeting_events.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

constexpr int kSecondsToSignIn = 600;

QString loginPage() {
    return services::regional("login");
}

/// What a JSON web token says of itself; nothing for a token of another form. Only the service can tell
/// whether it is true.
QJsonObject claimsOf(const QString& token) {
    const QByteArray payload = token.section('.', 1, 1).toLatin1();
    return QJsonDocument::fromJson(QByteArray::fromBase64(payload, QByteArray::Base64UrlEncoding)).object();
}

bool hasExpired(const QJsonObject& claims) {
    const QJsonValue expiry = claims["exp"];
    return expiry.isDouble() && expiry.toDouble() <= double(QDateTime::currentSecsSinceEpoch());
}

}  // namespace

UserInformationViewModel::UserInformationViewModel(const CameraZeruzezera& cameras) : cameras_(cameras) {
    connect(AppSettings::instance(), &AppSettings::notificationLogged, this,
            &UserInformationViewModel::onLoggedIn);
    readToken();
}

bool UserInformationViewModel::hasLoginService() {
    return !loginPage().isEmpty();
}

void UserInformationViewModel::goToWebLogin() {
    if (!hasLoginService() || !platform::desktop::open(loginPage().toStdString())) {
        LOG_W() << "failed to open the login page";
        return emit loginFailed();
    }
    AppSettings::instance()->setSignInUntil(
        QDateTime::currentDateTimeUtc().addSecs(kSecondsToSignIn).toString(Qt::ISODate));
}

void UserInformationViewModel::onStart(const QString& arguments) {
    AppSettings& settings = *AppSettings::instance();
    const QString until = settings.signInUntil();
    if (QDateTime::currentDateTimeUtc() < QDateTime::fromString(until, Qt::ISODate))
        return settings.AnalyzeParameters(arguments);
    if (!arguments.contains("secret=")) return;
    LOG_W() << "a login is ignored, since no sign-in is pending";
    settings.setSignInUntil({});
    if (!until.isEmpty()) emit loginFailed();  // It has come too late.
}

void UserInformationViewModel::logout() {
    if (!signedIn_) return;
    emit aboutToLogOut();
    AppSettings::instance()->ClearUserInfo();
    readToken();
}

void UserInformationViewModel::onLoggedIn() {
    AppSettings& settings = *AppSettings::instance();
    settings.setSignInUntil({});
    readToken();
    if (!signedIn_) return emit loginFailed();
    MeetingEvents::ReportUserLogin(cameras_, settings.isFirstTimeLogin());
    settings.setIsFirstTimeLogin(false);
}

void UserInformationViewModel::readToken() {
    AppSettings& settings = *AppSettings::instance();
    const QString token = settings.getPcToken();
    const QJsonObject claims = claimsOf(token);
    const bool expired = hasExpired(claims);
    if (expired) {
        LOG_I() << "the login has expired";
        settings.ClearUserInfo();
    }
    signedIn_ = !token.isEmpty() && !expired;
    userId_ = signedIn_ ? claims["sub"].toString() : QString();
    MeetingEvents::provideUserId(userId_);
    emit userChanged();
}

}  // namespace Webcam

#include "moc_user_information_view_model.cpp"
