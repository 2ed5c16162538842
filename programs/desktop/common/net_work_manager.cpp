/*
 * Builds HTTP requests, sends them through one shared access manager and watches the size of the
 * answers. Each request passes through completed(), which has SetRequestHeaders() apply TLS
 * settings and headers and then adds the address and the time limit. Then sendGet() or a Post()
 * hands it to Qt, and limited() ties the size check to the reply. Only the preparation of TLS runs
 * on another thread; the rest shares the access manager, which must stay on the thread that made
 * it.
 */
#include "desktop/common/net_work_manager.h"

#include <QJsonDocument>
#include <QSslConfiguration>

#include "desktop/common/log.h"
#include "desktop/common/report_context.h"
#include "foundation/services_file.h"
#include "foundation/text.h"
#include "platform/system/answer_time.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using Options = NetWorkManager::RequestOptions;

constexpr char kTokenHeader[] = "X-User-Token";

/// Any thread may ask. With a list of authorities of its own, Qt no longer looks for the system's.
QSslConfiguration trusting(QSslConfiguration tls) {
    const std::filesystem::path extra = services_file::extraCaFile();
    if (extra.empty()) return tls;
    // Read once per process, and the language makes a second thread wait until the first has
    // finished. That is why a preparation on the worker spares later requests the cost.
    static const QList<QSslCertificate> ofSystem = QSslConfiguration::systemCaCertificates();
    // This replaces the whole list, so the extra authorities have to be added after it.
    tls.setCaCertificates(ofSystem);
    tls.addCaCertificates(QString::fromStdString(text::toUtf8(extra)));
    return tls;
}

void setTls(QNetworkRequest& request, bool isHttps) {
    QSslConfiguration tls = trusting(request.sslConfiguration());
    tls.setProtocol(isHttps ? QSsl::TlsV1_2OrLater : QSsl::AnyProtocol);
    request.setSslConfiguration(tls);
}

/// The options keep no pointer to the request.
QNetworkRequest completed(QNetworkRequest request, const QString& url, Options& options,
                          std::chrono::milliseconds timeout) {
    // The request is this function's own copy, and SetRequestHeaders() reaches it through the
    // options. The caller's pointer is put back below, since one to the copy would dangle after
    // the return.
    QNetworkRequest* const callers = std::exchange(options.request, &request);
    options.is_https = url.startsWith("https");
    NetWorkManager::SetRequestHeaders(options);
    options.request = callers;
    request.setUrl(QUrl(url, QUrl::TolerantMode));
    const auto limit = platform::clock::onMachine(platform::clock::forAnswer(timeout));
    // Rounded up, because Qt takes 0 as no time limit at all: 0.4 ms becomes 1 and not 0.
    request.setTransferTimeout(static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(limit).count()));
    return request;
}

QString withParameters(QString url, const QMap<QString, QString>& parameters) {
    // The first parameter gets '?' and later ones '&', so a=1 and b=2 become "?a=1&b=2", in the
    // order of the keys. The address must not have a query yet. Encoding turns an '&' inside a
    // value into "%26", which keeps it from starting another parameter.
    QChar separator = '?';
    for (const auto& [key, value] : parameters.asKeyValueRange()) {
        url += std::exchange(separator, '&');
        url += QUrl::toPercentEncoding(key) + '=' + QUrl::toPercentEncoding(value);
    }
    return url;
}

/// The query of a download's address may be what gives access to it.
QString forLog(const QString& url) {
    return url.section('?', 0, 0);
}

}  // namespace

void NetWorkManager::prepareThen(QObject& receiver, std::function<void()> then) {
    // Connected before the work starts, or a quick worker could emit the signal unheard. The
    // receiver as context brings the callback to its thread and drops it when the receiver is
    // destroyed. If two calls overlap, the first signal serves both callbacks.
    connect(this, &NetWorkManager::prepared, &receiver, std::move(then), Qt::SingleShotConnection);
    worker_.start([this] {
        platform::nameThisThread("prepare TLS");
        // The result is dropped; the call matters for what it loads and keeps in the process.
        trusting(QSslConfiguration::defaultConfiguration());
        emit prepared();
    });
}

void NetWorkManager::SetRequestHeaders(RequestOptions& options) {
    if (!options.request) return;
    QNetworkRequest& request = *options.request;
    setTls(request, options.is_https);
    if (options.json_header) request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    if (options.is_firmware_request || options.is_client_request)
        request.setRawHeader("X-Client-Id", Helper::GetHostUUID().toUtf8());
    if (options.is_firmware_request) {
        // These come from a device: a line break in them must not begin another header.
        request.setRawHeader("X-Device-Serial", text::oneLine(options.device_serial.toStdString()).c_str());
        request.setRawHeader("X-Firmware-Version",
                             text::oneLine(options.firmware_version.toStdString()).c_str());
    }
    // The flag decides, not the token: one that is filled in without the flag is not sent.
    if (options.use_pc_token) request.setRawHeader(kTokenHeader, options.pc_token.toUtf8());
}

// Starts from a fresh request, so one in the options is not sent. The caller's options come back
// with json_header off and is_https set to suit the address.
QNetworkReply* NetWorkManager::Get(const QString& url, RequestOptions& options,
                                   std::chrono::milliseconds timeout, qint64 largest) {
    options.json_header = false;
    LOG_I() << "Get request - url: " << forLog(url);
    return sendGet(completed(QNetworkRequest(), url, options, timeout), largest);
}

QNetworkReply* NetWorkManager::Get(const QString& url, const QMap<QString, QString>& parameters,
                                   RequestOptions options, std::chrono::milliseconds timeout) {
    options.json_header = false;
    LOG_I() << "is_firmware_request: " << options.is_firmware_request;
    return sendGet(completed(QNetworkRequest(), withParameters(url, parameters), options, timeout));
}

QNetworkReply* NetWorkManager::Get(const QString& url, std::chrono::milliseconds timeout, qint64 largest) {
    RequestOptions options;
    return Get(url, options, timeout, largest);
}

// An answer of exactly `largest` bytes passes; one more aborts it, and the reply then finishes
// with an error. Only unread bytes are counted, so the limit covers the whole answer when the
// caller reads it at the end.
QNetworkReply* NetWorkManager::limited(QNetworkReply* reply, qint64 largest) {
    connect(reply, &QNetworkReply::readyRead, reply, [reply, largest] {
        if (reply->bytesAvailable() <= largest) return;
        LOG_W() << "an answer is larger than " << largest << " bytes";
        reply->abort();
    });
    return reply;
}

bool NetWorkManager::mayDownload(const QUrl& url) {
    return url.isValid() && url.scheme() == "https";
}

QNetworkReply* NetWorkManager::download(const QString& url, qint64 largest,
                                        std::chrono::milliseconds timeout) {
    const bool allowed = mayDownload(QUrl(url));
    if (!allowed) LOG_W() << "no download without HTTPS: " << forLog(url);
    // A refused address is replaced by an empty one. Qt still returns a reply, which finishes with
    // an error, so the caller has one path for every failure and no null to check.
    return Get(allowed ? url : QString(), timeout, largest);
}

QNetworkReply* NetWorkManager::Post(const QString& url, const QJsonObject& object, RequestOptions options,
                                    std::chrono::milliseconds timeout) {
    const QByteArray body = QJsonDocument(object).toJson(QJsonDocument::Indented);
    options.json_header = true;
    // What a logged-in user sends is theirs alone.
    if (!options.use_pc_token)
        LOG_V() << "Call Post request\nurl is : " << forLog(url) << "\njson value is : " << body.constData();
    LOG_I() << "Post request - url: " << forLog(url) << ", json_header: " << options.json_header
            << ", use_pc_token: " << options.use_pc_token << ", data size: " << body.size();
    return limited(access().post(completed(QNetworkRequest(), url, options, timeout), body));
}

QNetworkReply* NetWorkManager::Post(const QString& url, const QByteArray& data, RequestOptions& options,
                                    std::chrono::milliseconds timeout) {
    // Plain bytes get no content type here. A caller with a request of its own decides through
    // json_header, which is on by default, whether the type is set to JSON.
    if (!options.request) options.json_header = false;
    LOG_V() << "Call Post request with byte array\nurl is : " << forLog(url)
            << ", data size: " << data.size();
    return limited(access().post(
        completed(options.request ? *options.request : QNetworkRequest(), url, options, timeout), data));
}

QNetworkReply* NetWorkManager::sendGet(const QNetworkRequest& request, qint64 largest) {
    // The token's name is logged without its value, which still shows that a login was sent.
    for (const QByteArray& name : request.rawHeaderList())
        LOG_I() << name.constData() << ": "
                << (name == kTokenHeader ? "" : request.rawHeader(name).toStdString());
    return limited(access().get(request), largest);
}

QNetworkAccessManager& NetWorkManager::access() {
    // Owned by this object as its parent, and bound to the thread of the first request.
    if (!access_) access_ = new QNetworkAccessManager(this);
    return *access_;
}

}  // namespace Webcam

#include "moc_net_work_manager.cpp"
