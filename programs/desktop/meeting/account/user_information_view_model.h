#pragma once

#include <QObject>

namespace Webcam {

class CameraZeruzezera;

/// Signs the user in to the maker's account service, through the browser, and out again. QML knows it as
/// "UserInformation".
class UserInformationViewModel : public QObject {
    Q_OBJECT
    /// The service has an address.
    Q_PROPERTY(bool hasLoginService READ hasLoginService CONSTANT)
    /// A user is signed in.
    Q_PROPERTY(bool enableLogin READ enableLogin NOTIFY userChanged)
    /// Empty when the token doesn't name its user.
    Q_PROPERTY(QString userId READ userId NOTIFY userChanged)
    /// The owner of the camera has a benefit to claim. Only a service could say so, and none is asked.
    Q_PROPERTY(bool canGrant MEMBER canGrant_ NOTIFY canGrantChanged)

public:
    explicit UserInformationViewModel(const CameraZeruzezera& cameras);

    [[nodiscard]] static bool hasLoginService();
    [[nodiscard]] bool enableLogin() const { return signedIn_; }
    [[nodiscard]] const QString& userId() const { return userId_; }

    /// Opens the service's page, which ends by starting the program with an address that holds the login.
    Q_INVOKABLE void goToWebLogin();
    /// The command line of this start or a later one. Any web page can cause one, so a login in it is taken
    /// only once after goToWebLogin(), and within ten minutes.
    void onStart(const QString& arguments);
    Q_INVOKABLE void logout();
    /// Fails, since no service grants benefits.
    Q_INVOKABLE void GrantVztBenefit() { emit claimBenefitsSuccessFailed(); }

signals:
    void userChanged();
    /// The user has tried to sign in, and isn't.
    void loginFailed();
    /// The user is still signed in.
    void aboutToLogOut();
    void canGrantChanged();
    void claimBenefitsSuccess();
    void claimBenefitsSuccessFailed();

private:
    void onLoggedIn();
    void readToken();

    const CameraZeruzezera& cameras_;
    bool signedIn_ = false;
    bool canGrant_ = false;
    QString userId_;
};

}  // namespace Webcam
