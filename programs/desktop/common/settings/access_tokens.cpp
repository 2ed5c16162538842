#include "desktop/common/settings/access_tokens.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QRegularExpression>
#include <chrono>

#include "desktop/common/settings/settings_file.h"

namespace Webcam {
namespace {

using std::chrono::seconds;

constexpr char kGroup[] = "Token/";
constexpr std::chrono::hours kLifetime{24};
/// For a phone that is still opening the page, or to which the link is sent.
constexpr std::chrono::minutes kAfterView{10};

/// What is stored for a token: when its day began, and then the address to which it belongs, if any.
struct Entry {
    explicit Entry(const QString& text)
        : created(text.section(' ', 0, 0).toLongLong()), owner(text.section(' ', 1)) {}

    /// 0 or less when it isn't valid.
    [[nodiscard]] seconds left() const {
        return kLifetime - seconds(QDateTime::currentSecsSinceEpoch() - created);
    }

    qint64 created;
    QString owner;
};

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
        if (key.contains(kGroup) && Entry(file_.text(key)).left() <= seconds(0)) file_.remove(key);
    endUnused();
}

void AccessTokens::add(const QString& token, qint64 createdSeconds) {
    for (const QString& key : keysOf(token))
        if (file_.contains(key)) return;
    file_.store(digestKey(token), createdSeconds);
}

bool AccessTokens::claim(const QString& token, const QString& address) {
    for (const QString& key : keysOf(token)) {
        if (!file_.contains(key)) continue;
        const Entry entry(file_.text(key));
        if (entry.left() <= seconds(0)) {
            file_.remove(key);
            return false;
        }
        if (entry.owner.isEmpty())
            file_.store(key, QString("%1 %2").arg(QDateTime::currentSecsSinceEpoch()).arg(address));
        return entry.owner.isEmpty() || entry.owner == address;
    }
    return false;
}

bool AccessTokens::anyUsed() const {
    return std::ranges::any_of(file_.keys(), [this](const QString& key) {
        const Entry entry(key.startsWith(kGroup) ? file_.text(key) : QString());
        return !entry.owner.isEmpty() && entry.left() > seconds(0);
    });
}

void AccessTokens::endUnused() {
    const qint64 begin = QDateTime::currentSecsSinceEpoch() - seconds(kLifetime - kAfterView).count();
    for (const QString& key : file_.keys()) {
        if (!key.startsWith(kGroup)) continue;
        const Entry entry(file_.text(key));
        if (entry.owner.isEmpty() && entry.created > begin) file_.store(key, begin);
    }
}

void AccessTokens::endAll() {
    file_.remove(kGroup);
}

seconds AccessTokens::last() const {
    seconds longest{0};
    for (const QString& key : file_.keys())
        if (key.startsWith(kGroup)) longest = std::max(longest, Entry(file_.text(key)).left());
    return longest;
}

}  // namespace Webcam
