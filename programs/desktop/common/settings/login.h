#pragma once

#include <QString>

class QUrlQuery;

namespace Webcam {

class SettingsFile;

/// The user's login to the web service. Its token is stored so that only this user of this PC can read it.
class Login {
public:
    explicit Login(SettingsFile& file) : file_(file) {}

    /// Takes the address that the web login called. False, and nothing changes, when it holds no login.
    [[nodiscard]] bool takeAddress(const QString& text);
    /// Empty while nobody is logged in.
    [[nodiscard]] QString token() const;
    [[nodiscard]] QString region() const;
    void clear();

private:
    bool store(const QUrlQuery& login);

    SettingsFile& file_;
};

}  // namespace Webcam
