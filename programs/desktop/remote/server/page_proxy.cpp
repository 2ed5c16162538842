#include "desktop/remote/server/page_proxy.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTcpSocket>
#include <QTimer>
#include <QUrlQuery>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/net_work_manager.h"
#include "desktop/remote/server/entrance.h"
#include "desktop/remote/server/own_page.h"
#include "desktop/remote/server/page_address.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr qsizetype kLongestHead = 64 * 1024;
constexpr auto kUpstreamTimeout = 10s;
constexpr qint64 kLargestFile = 32 * 1024 * 1024;
/// For the request and its answer together.
constexpr auto kConnectionTimeout = 60s;

constexpr char kPlainText[] = "text/plain; charset=UTF-8";
constexpr char kHtml[] = "text/html; charset=UTF-8";

enum Status {
    kOk = 200,
    kNoContent = 204,
    kBadRequest = 400,
    kNotFound = 404,
    kMethodNotAllowed = 405,
    kServerError = 500,
    kBadGateway = 502
};

QByteArray statusText(int status) {
    static const QHash<int, QByteArray> kTexts{{200, "OK"},
                                               {204, "No Content"},
                                               {301, "Moved Permanently"},
                                               {302, "Found"},
                                               {304, "Not Modified"},
                                               {400, "Bad Request"},
                                               {403, "Forbidden"},
                                               {404, "Not Found"},
                                               {405, "Method Not Allowed"},
                                               {500, "Internal Server Error"},
                                               {502, "Bad Gateway"}};
    return kTexts.value(status, "Unknown");
}

struct HttpResponse {
    int status = 0;
    QByteArray body;
    QByteArray contentType = kPlainText;
    bool writeBody = true;
};

/// Closes the connection afterwards.
void WriteHttpResponse(QTcpSocket& client, const HttpResponse& response) {
    client.write("HTTP/1.1 " + QByteArray::number(response.status) + ' ' + statusText(response.status) +
                 "\r\nContent-Type: " + response.contentType +
                 "\r\nContent-Length: " + QByteArray::number(response.body.size()) +
                 "\r\nConnection: close\r\nCache-Control: no-store\r\n\r\n");
    if (response.writeBody) client.write(response.body);
    client.flush();
    client.disconnectFromHost();
}

void refuse(QTcpSocket& client, Status status, bool writeBody = true) {
    WriteHttpResponse(client, {.status = status, .body = statusText(status), .writeBody = writeBody});
}

void answerByOwnPage(QTcpSocket& client, const QString& target, bool writeBody) {
    const std::optional<PageFile> file = ownPageFile(target);
    if (!file) return refuse(client, kNotFound, writeBody);
    WriteHttpResponse(
        client, {.status = kOk, .body = file->content, .contentType = file->type, .writeBody = writeBody});
}

/// The control token in the page's query is for its scripts, and none of the maker's business.
QUrl upstreamAddress(const QString& host, const QString& target) {
    QUrl address("https://" + host + target, QUrl::TolerantMode);
    QUrlQuery query(address);
    query.removeAllQueryItems("token");
    if (address.hasQuery()) address.setQuery(query);
    return address;
}

/// The token travels in clear text: who overhears it must not be faster than the phone that loads the page. A
/// messenger on this PC that looks at a copied link doesn't count.
void claimToken(const QTcpSocket& client, const QString& target) {
    if (client.peerAddress() == client.localAddress()) return;
    const QString token = QUrlQuery(QUrl(target)).queryItemValue("token");
    std::ignore = AppSettings::instance()->ClaimToken(token, client.peerAddress().toString());
}

/// Makes the text's references to the maker's hosts lead to the proxy.
void RewriteProxyBody(const QString& origin, QByteArray& body, const QByteArray& contentType,
                      const WebAppHosts& hosts) {
    constexpr const char* kTexts[] = {"text/html",        "application/javascript",
                                      "text/javascript",  "application/x-javascript",
                                      "application/json", "text/css"};
    const QByteArray type = contentType.toLower();
    if (std::ranges::none_of(kTexts, [&](const char* text) { return type.contains(text); })) return;

    for (const QByteArray slashes : {"//", R"(\/\/)"})
        for (const QString& host : {hosts.production, hosts.development})
            for (const QByteArray scheme : {"https:", "http:"})
                if (!host.isEmpty()) body.replace(scheme + slashes + host.toUtf8(), origin.toUtf8());
    for (const char* policy :
         {R"(<meta http-equiv="Content-Security-Policy")", "<meta http-equiv='Content-Security-Policy'"})
        body.replace(policy, "<meta data-removed-csp");
}

/// The value is put into the page many times over, so a long one, or one that itself holds references to the
/// maker's hosts, would swell the page until the memory is full.
bool isHostWithPort(const QString& value) {
    static const QRegularExpression kForm(QRegularExpression::anchoredPattern(R"([\w.:\[\]-]{1,260})"));
    return kForm.match(value).hasMatch();
}

/// The value of the first Host line; empty without one.
QString hostIn(const QByteArrayList& lines) {
    const QByteArray name = "host:";
    for (const QByteArray& line : lines.mid(1)) {
        const QByteArray header = line.trimmed();
        if (header.left(name.size()).toLower() == name)
            return QString::fromUtf8(header.mid(name.size()).trimmed());
    }
    return {};
}

/// What a stranger sent, as a short part of one line of the log.
QString forLog(const QString& text) {
    constexpr qsizetype kLongest = 512;
    static const QRegularExpression kControl("[[:cntrl:]]");
    return withoutTokens(text).left(kLongest).replace(kControl, "?");
}

void logUpstream(const QString& target, const HttpResponse& response) {
    if (response.status < kBadRequest) {
        LOG_I() << "reverse proxy upstream success target: " << forLog(target)
                << ", status: " << response.status << ", bytes: " << response.body.size();
    } else {
        LOG_W() << "reverse proxy upstream status target: " << forLog(target)
                << ", status: " << response.status;
    }
}

void after(std::chrono::seconds time, QObject& owner, const std::function<void()>& step) {
    auto* const timer = new QTimer(&owner);
    timer->setSingleShot(true);
    timer->callOnTimeout(&owner, step);
    timer->start(std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(time)));
}

}  // namespace

PageProxy::PageProxy(QObject* parent)
    : QObject(parent),
      httpServer(new Entrance({.admit = std::bind_front(&PageProxy::onHttpNewConnection, this)}, this)) {}

quint16 PageProxy::listen() {
    if (httpServer->open(kHttpPort)) {
        LOG_I() << "Local reverse proxy listening on port " << httpServer->serverPort();
        return httpServer->serverPort();
    }
    LOG_W() << "local http server listen failed on port " << kHttpPort
            << ", error: " << httpServer->errorString();
    return 0;
}

void PageProxy::close() {
    httpServer->close();
}

void PageProxy::onHttpNewConnection(QTcpSocket& client) {
    connect(&client, &QTcpSocket::disconnected, &client, &QObject::deleteLater);
    after(kConnectionTimeout, client, [&client] { client.deleteLater(); });
    client.setReadBufferSize(kLongestHead);
    connect(&client, &QTcpSocket::readyRead, this,
            [this, &client, head = QByteArray()]() mutable { readHead(client, head); });
}

void PageProxy::readHead(QTcpSocket& client, QByteArray& head) {
    const qsizetype searched = std::max<qsizetype>(head.size() - 3, 0);
    head += client.read(kLongestHead - head.size());
    const bool complete = head.indexOf("\r\n\r\n", searched) >= 0 || head.indexOf("\n\n", searched) >= 0;
    if (!complete && head.size() < kLongestHead) return;

    const QByteArray whole = std::exchange(head, {});
    disconnect(&client, &QTcpSocket::readyRead, this, nullptr);
    // Later bytes are read and dropped: closing with unread ones would cut the answer off.
    connect(&client, &QTcpSocket::readyRead, this, [&client] { client.readAll(); });
    client.readAll();
    complete ? answer(client, whole) : refuse(client, kBadRequest);
}

void PageProxy::answer(QTcpSocket& client, const QByteArray& head) {
    const QByteArrayList lines = head.split('\n');
    const QByteArrayList words = lines.first().trimmed().split(' ');
    if (words.size() < 2) return refuse(client, kBadRequest);
    const QString host = hostIn(lines);
    const Wish wish{
        .method = words[0].toUpper(),
        .target = QString::fromUtf8(words[1]),
        .origin = "http://" +
                  (isHostWithPort(host) ? host : QString("127.0.0.1:%1").arg(httpServer->serverPort()))};

    if (wish.method == "GET" || wish.method == "HEAD") {
        if (log_.takeLine())
            LOG_I() << "reverse proxy request target: " << forLog(wish.target)
                    << ", local origin: " << forLog(wish.origin);
        claimToken(client, wish.target);
        ProxyRemotePage(client, wish);
    } else if (wish.method == "OPTIONS") {
        if (log_.takeLine()) LOG_I() << "reverse proxy preflight target: " << forLog(wish.target);
        WriteHttpResponse(client, {.status = kNoContent});
    } else {
        if (log_.takeLine()) LOG_W() << "reverse proxy unsupported method: " << forLog(wish.method);
        refuse(client, kMethodNotAllowed);
    }
}

void PageProxy::ProxyRemotePage(QTcpSocket& client, const Wish& wish) {
    if (!wish.target.startsWith('/') || wish.target.startsWith("//")) {
        if (log_.takeLine())
            LOG_W() << "reverse proxy rejected "
                    << (wish.target.startsWith('/') ? "protocol-relative" : "non-relative")
                    << " target: " << forLog(wish.target);
        return refuse(client, kBadRequest);
    }
    const WebAppHosts hosts = WebAppHosts::fromSettings();
    if (hosts.inUse().isEmpty()) return answerByOwnPage(client, wish.target, wish.method != "HEAD");
    QNetworkRequest request(upstreamAddress(hosts.inUse(), wish.target));
    NetWorkManager::RequestOptions options{.request = &request, .json_header = false, .is_https = true};
    NetWorkManager::SetRequestHeaders(options);
    // Whoever answers in the host's place must not reach what only this PC may.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    request.setRawHeader("Accept-Encoding", "identity");
    request.setRawHeader("User-Agent", "KorvelOstrelDesktop/ReverseProxy");

    if (!networkManager) networkManager = new QNetworkAccessManager(this);
    QNetworkReply* const reply = NetWorkManager::limited(
        wish.method == "HEAD" ? networkManager->head(request) : networkManager->get(request), kLargestFile);
    reply->setParent(&client);  // It ends with a client that leaves.
    after(kUpstreamTimeout, *reply, [this, reply, wish] {
        if (reply->isFinished()) return;
        if (log_.takeLine()) LOG_W() << "reverse proxy timeout target: " << forLog(wish.target);
        reply->abort();
    });
    connect(reply, &QNetworkReply::finished, &client,
            [this, reply, &client, wish, hosts] { relay(*reply, client, wish, hosts); });
}

void PageProxy::relay(QNetworkReply& reply, QTcpSocket& client, const Wish& wish, const WebAppHosts& hosts) {
    const bool writeBody = wish.method != "HEAD";
    const QVariant code = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute);
    const int status = code.isValid() ? code.toInt() : kBadGateway;
    // An error beside a good status is an answer that broke off.
    if (reply.error() != QNetworkReply::NoError && (status >= kServerError || status < kBadRequest)) {
        if (log_.takeLine())
            LOG_W() << "reverse proxy network failed target: " << forLog(wish.target)
                    << ", error: " << forLog(reply.errorString());
        return refuse(client, kBadGateway, writeBody);
    }

    const QByteArray type = reply.rawHeader("Content-Type").simplified();
    HttpResponse response{.status = status,
                          .body = writeBody && reply.isOpen() ? reply.readAll() : QByteArray(),
                          .contentType = type.isEmpty() ? kHtml : type,
                          .writeBody = writeBody};
    if (log_.takeLine()) logUpstream(wish.target, response);
    RewriteProxyBody(wish.origin, response.body, response.contentType, hosts);
    WriteHttpResponse(client, response);
}

}  // namespace Webcam
