#include "desktop/common/settings/access_tokens.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <chrono>

#include "desktop/common/settings/settings_file.h"

namespace Webcam {
namespace {

constexpr char kGroup[] = "Token/";
constexpr std::chrono::hours kLifetime{24};

bool isFresh(qint64 createdSeconds) {
    return createdSeconds > QDateTime::currentSecsSinceEpoch() - std::chrono::seconds(kLifetime).count();
}

QString digestKey(const QString& token) {
    return kGroup + QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex();
}

/// Earlier versions stored the token itself.
QString plainKey(const QString& token) {
    return kGroup + token;
}

}  // namespace

AccessTokens::AccessTokens(SettingsFile& file) : file_(file) {
    for (const QString& key : file_.keys())
        if (key.contains(kGroup) && !isFresh(file_.seconds(key))) file_.remove(key);
}

void AccessTokens::add(const QString& token, qint64 createdSeconds) {
    if (file_.contains(digestKey(token)) || file_.contains(plainKey(token))) return;
    file_.store(digestKey(token), createdSeconds);
}

bool AccessTokens::isValid(const QString& token) const {
    for (const QString& key : {digestKey(token), plainKey(token)})
        if (file_.contains(key)) return isFresh(file_.seconds(key));
    return false;
}

void AccessTokens::remove(const QString& token) {
    file_.remove(digestKey(token));
    file_.remove(plainKey(token));
}

}  // namespace Webcam
