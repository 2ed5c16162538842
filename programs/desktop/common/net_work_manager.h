#pragma once

#include <QJsonObject>
#include <QMap>
#include <QNetworkReply>
#include <QObject>
#include <QThreadPool>
#include <chrono>
#include <functional>

#include "desktop/common/single.h"

namespace Webcam {

/// The client of the maker's web services, for the GUI thread. Every call returns at once with a reply that
/// the caller reads and releases. Certificates are always verified, and nothing is tried twice. A request
/// during which no byte moves for its `timeout` is aborted, so every reply finishes.
class NetWorkManager : public QObject, public Single<NetWorkManager> {
    Q_OBJECT

public:
    static constexpr std::chrono::milliseconds kTimeout = std::chrono::seconds(30);

    // How many bytes an answer may have, and a file that a service offers.
    static constexpr qint64 kLargestAnswer = qint64(1) << 20;
    static constexpr qint64 kLargestTexts = qint64(32) << 20;
    static constexpr qint64 kLargestFirmware = qint64(1) << 30;

    struct RequestOptions {
        QNetworkRequest* request = nullptr;  ///< Gets the headers; not owned.
        QString firmware_version;
        QString device_serial;
        bool json_header = true;
        bool is_https = false;
        bool is_firmware_request = false;  ///< Names this PC, the camera and its firmware.
        bool is_client_request = false;    ///< Names this PC.
        QString pc_token;
        bool use_pc_token = false;  ///< Sends the user's login.
    };

    /// The first request of a process loads the TLS library and the trusted certificates, which takes several
    /// frames. This does it on another thread, and then calls back on the receiver's, unless that is gone.
    void prepareThen(QObject& receiver, std::function<void()> then);

    /// Gives the options' request its TLS settings and the headers that the options ask for.
    static void SetRequestHeaders(RequestOptions& options);

    [[nodiscard]] QNetworkReply* Get(const QString& url, RequestOptions& options,
                                     std::chrono::milliseconds timeout, qint64 largest = kLargestAnswer);
    [[nodiscard]] QNetworkReply* Get(const QString& url, const QMap<QString, QString>& parameters,
                                     RequestOptions options, std::chrono::milliseconds timeout);
    [[nodiscard]] QNetworkReply* Get(const QString& url, std::chrono::milliseconds timeout,
                                     qint64 largest = kLargestAnswer);

    /// Aborts the request when its answer grows beyond `largest` bytes. Returns the same reply.
    static QNetworkReply* limited(QNetworkReply* reply, qint64 largest = kLargestAnswer);

    /// Whether a file may be fetched from an address that came from a service: only over HTTPS.
    [[nodiscard]] static bool mayDownload(const QUrl& url);
    /// For the files that services offer. Another address, and a file that grows beyond `largest` bytes, end
    /// as a failed request.
    [[nodiscard]] QNetworkReply* download(const QString& url, qint64 largest,
                                          std::chrono::milliseconds timeout);

    [[nodiscard]] QNetworkReply* Post(const QString& url, const QJsonObject& object, RequestOptions options,
                                      std::chrono::milliseconds timeout);
    /// Sends the options' own request if they have one, with the headers that the caller has put on it.
    [[nodiscard]] QNetworkReply* Post(const QString& url, const QByteArray& data, RequestOptions& options,
                                      std::chrono::milliseconds timeout);

signals:
    void prepared();

private:
    QNetworkReply* sendGet(const QNetworkRequest& request, qint64 largest = kLargestAnswer);
    QNetworkAccessManager& access();

    /// Made for the first request: a program that has no service's address never pays for it.
    QNetworkAccessManager* access_ = nullptr;
    QThreadPool worker_;
};

}  // namespace Webcam
