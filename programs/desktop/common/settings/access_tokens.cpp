#include "desktop/common/settings/access_tokens.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QRegularExpression>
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

/// Earlier versions stored the token itself. Anybody on the network can send a token, so it must not be able
/// to name the whole group, or the key of another token's digest.
QStringList keysOf(const QString& token) {
    static const QRegularExpression kPlain(QRegularExpression::anchoredPattern("[A-Za-z0-9]{1,63}"));
    QStringList keys{digestKey(token)};
    if (kPlain.match(token).hasMatch()) keys += kGroup + token;
    return keys;
}

}  // namespace

AccessTokens::AccessTokens(SettingsFile& file) : file_(file) {
    for (const QString& key : file_.keys())
        if (key.contains(kGroup) && !isFresh(file_.seconds(key))) file_.remove(key);
}

void AccessTokens::add(const QString& token, qint64 createdSeconds) {
    for (const QString& key : keysOf(token))
        if (file_.contains(key)) return;
    file_.store(digestKey(token), createdSeconds);
}

bool AccessTokens::isValid(const QString& token) const {
    for (const QString& key : keysOf(token))
        if (file_.contains(key)) return isFresh(file_.seconds(key));
    return false;
}

void AccessTokens::remove(const QString& token) {
    for (const QString& key : keysOf(token))
        if (file_.contains(key)) file_.remove(key);
}

}  // namespace Webcam
