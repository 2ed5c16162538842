#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QThreadPool>

class QNetworkReply;

namespace Webcam {

class NetWorkManager;

/// Fetches one firmware image into the store of downloaded firmware. An image whose digest is wrong is not
/// kept.
class FirmwareDownload : public QObject {
    Q_OBJECT

public:
    struct Image {
        quint16 productId = 0;
        QString version;
        QString url;
    };

    explicit FirmwareDownload(NetWorkManager& web);

    /// Takes the place of a download that still runs.
    void DownloadFirmware(const Image& image);
    /// Breaks the transfer off. No finished() follows.
    void cancel();

signals:
    /// From 0 to 1; negative when the server doesn't tell the size.
    void progressed(double fraction);
    /// The transfer is over, also by cancel(); `error` is empty when all has arrived.
    void transferred(std::chrono::milliseconds duration, const QString& error);
    void finished(bool stored);

private:
    void onTransferEnded(const Image& image);
    void store(const Image& image, const QByteArray& content);

    NetWorkManager& web_;
    QNetworkReply* reply_ = nullptr;  ///< Null unless a transfer runs.
    QElapsedTimer sinceStart_;
    unsigned run_ = 0;  ///< Tells the storing of a cancelled download from that of the current one.
    QThreadPool worker_;
};

}  // namespace Webcam
