#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>
#include <chrono>

#include "desktop/updates/update_service.h"
#include "desktop/updates/website.h"

class QDateTime;

namespace Webcam {

/// Whether the offered version of the program lies above the current one, number by number.
[[nodiscard]] bool IsNewerVersion(const QString& offered, const QString& current);
/// The time until the next nine o'clock in the morning.
[[nodiscard]] std::chrono::milliseconds untilDailyCheck(const QDateTime& now);

/// Finds out whether there is a newer version of the program: at the start and each morning. The user's
/// browser downloads it. QML knows it as "AppUpgradeTask".
class ClientUpgradeTask : public QObject {
    Q_OBJECT
    Q_PROPERTY(State state READ state NOTIFY stateChanged)
    /// False while the update service has no address.
    Q_PROPERTY(bool hasService READ hasService NOTIFY stateChanged)
    Q_PROPERTY(QString curVersion READ curVersion CONSTANT)
    Q_PROPERTY(QString updateVersion READ updateVersion NOTIFY updateVersionChanged)
    Q_PROPERTY(QStringList updateNotes READ updateNotes NOTIFY updateNotesChanged)
    /// Its signal asks for the update to be announced, and stays away while the update is postponed.
    Q_PROPERTY(bool importantUpdate READ importantUpdate NOTIFY importantUpdateChanged)
    Q_PROPERTY(bool ignoreImportantUpdate READ ignoreImportantUpdate NOTIFY ignoreImportantUpdateChanged)
    /// This version of the program may not be used any longer.
    Q_PROPERTY(bool forceUpdate READ forceUpdate NOTIFY forceUpdateChanged)

    // No view reads this; its name is kept.
    Q_PROPERTY(QString downloadUrl READ downloadUrl NOTIFY downloadUrlChanged)

public:
    /// A check that fails leads back to None.
    enum State { None, Checking, NoNew, FoundNew, CheckFailed };
    Q_ENUM(State)

    explicit ClientUpgradeTask(UpdateService& service);

    [[nodiscard]] State state() const { return state_; }
    [[nodiscard]] static bool hasService() { return UpdateService::isSetUp(); }
    [[nodiscard]] static QString curVersion();
    [[nodiscard]] const QString& updateVersion() const { return updateVersion_; }
    [[nodiscard]] const QString& downloadUrl() const { return downloadUrl_; }
    [[nodiscard]] const QStringList& updateNotes() const { return updateNotes_; }
    [[nodiscard]] bool importantUpdate() const { return important_; }
    [[nodiscard]] bool ignoreImportantUpdate() const { return postponed_; }
    [[nodiscard]] bool forceUpdate() const { return forced_; }

    /// Opens the address of the download, if it is one of the web.
    Q_INVOKABLE void downloadClient() const;
    void CheckNewCallBack(const VersionInfo& result);

public slots:
    /// Checks unless the answer is known; when it is a newer version, opens its download.
    void checkNewVersion();
    void onPrivacyPolicyBtnClick() const { Website::openLegalPage(Website::PrivacyPolicy); }
    void onUserAgreement() const { Website::openLegalPage(Website::UserAgreement); }
    void onHeadDetection() const { Website::openLegalPage(Website::HeadDetection); }

signals:
    void stateChanged();
    void updateVersionChanged();
    void downloadUrlChanged();
    void updateNotesChanged();
    void importantUpdateChanged();
    void ignoreImportantUpdateChanged();
    void forceUpdateChanged();

private:
    void setState(State state);
    void check();
    void planDailyCheck();
    void takeOffer(const VersionInfo& offer);
    void announceImportant();

    UpdateService& service_;
    State state_ = None;
    QString updateVersion_;
    QString downloadUrl_;
    QStringList updateNotes_;
    bool important_ = false;
    bool postponed_ = false;
    bool forced_ = false;
    QTimer daily_;
};

}  // namespace Webcam
