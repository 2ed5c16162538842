/*
 * Turns the address that a web login called into stored settings, and reads these back.
 * takeAddress() unwraps two layers: an item of the address holds Base64, and what this decodes to
 * is a query of its own with token, region and endpoint. store() protects the token before it
 * writes anything, and token() undoes that protection on every call, so callers get the plain text
 * but the file doesn't.
 */
#include "desktop/common/settings/login.h"

#include <QUrl>
#include <QUrlQuery>

#include "desktop/common/base64.h"
#include "desktop/common/log.h"
#include "desktop/common/settings/settings_file.h"
#include "platform/system/user_secret.h"

namespace Webcam {
namespace {

constexpr char kToken[] = "userinfo/pc_token";
constexpr char kRegion[] = "userinfo/region";
constexpr char kEndpoint[] = "userinfo/endpoint";

/// An item of an address, with every escape resolved: Base64 often arrives with %2B and %2F.
QString item(const QUrlQuery& query, const char* name) {
    return query.queryItemValue(name, QUrl::FullyDecoded);
}

}  // namespace

bool Login::takeAddress(const QString& text) {
    const QString shown = text.section('?', 0, 0);  // The rest is secret.
    const QUrl address(text, QUrl::TolerantMode);
    if (!address.isValid()) {
        LOG_E() << "Invalid URL received: " << shown;
        return false;
    }
    const QString secret = item(QUrlQuery(address), "secret");
    if (secret.isEmpty()) {
        LOG_E() << "No secret parameter found in URL: " << shown;
        return false;
    }
    const std::vector<std::uint8_t> decoded = Base64Decode(secret.toStdString());
    // The decoded bytes are parsed like "token=a&region=b". Their size is passed along because
    // nothing ends them with a zero.
    const QUrlQuery login(
        QString::fromUtf8(reinterpret_cast<const char*>(decoded.data()), qsizetype(decoded.size())));
    if (item(login, "token").isEmpty()) {
        LOG_E() << "No token found in decoded parameters from URL: " << shown;
        return false;
    }
    LOG_I() << "Successfully parsed login parameters from URL";
    return store(login);
}

bool Login::store(const QUrlQuery& login) {
    // This comes before the first write, so a failure leaves the previous login whole.
    const std::optional<std::string> token = platform::protectSecret(item(login, "token").toStdString());
    if (!token) {
        LOG_E() << "The login token can't be protected, the user stays logged out";
        return false;
    }
    file_.store(kToken, QString::fromStdString(*token));
    // Only the token is required. A missing region or endpoint is stored as an empty text, so that
    // none is left over from an earlier login.
    file_.store(kRegion, item(login, "region"));
    file_.store(kEndpoint, item(login, "endpoint"));
    return true;
}

QString Login::token() const {
    const std::string stored = file_.text(kToken).toStdString();
    if (!platform::isProtectedSecret(stored))
        return QString::fromStdString(stored);  // By an earlier version.
    const std::optional<std::string> token = platform::unprotectSecret(stored);
    if (!token) LOG_W() << "The stored login token isn't this user's";
    // A token that can't be unprotected reads like no login, but it stays in the file until
    // clear() or the next login.
    return QString::fromStdString(token.value_or(""));
}

QString Login::region() const {
    return file_.text(kRegion);
}

void Login::clear() {
    for (const char* key : {kToken, kEndpoint, kRegion})
        file_.remove(key);
}

}  // namespace Webcam
