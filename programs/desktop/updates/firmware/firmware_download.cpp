/*
 * Fetches a firmware image on the owner's thread, then writes and checks it on a worker thread, so
 * that the disk doesn't hold up the user interface. The end of the transfer and the end of the
 * storing are told by separate signals. A run number that cancel() raises makes the result of an
 * outdated storing go unheard.
 */
#include "desktop/updates/firmware/firmware_download.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/net_work_manager.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kTimeout = 6min;
constexpr int kOk = 200;

/// Empty when the whole image has arrived.
QString errorOf(const QNetworkReply& reply) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    // Both are needed: a status such as 206 is no error to Qt but doesn't bring the whole image.
    // Without an HTTP answer the status is 0.
    if (status == kOk && reply.error() == QNetworkReply::NoError) return {};
    // Qt's text names the address, whose query may be what gives access to it.
    const QString error = reply.errorString().remove(reply.url().query());
    LOG_V() << "DownloadFirmware: http_code: " << status << ", error_code: " << reply.error()
            << ", error_str: " << error;
    return error;
}

bool storeChecked(const FirmwareDownload::Image& image, const QByteArray& content) {
    // The digest is taken from the stored file, so a faulty write is noticed as well. If either
    // step fails, the download directory is cleared.
    const bool stored = AppSettings::UpdateDownloadedFirmware(image.version, content, image.productId) &&
                        Helper::CheckMd5(AppSettings::GetFirmwareFilePath(image.productId));
    LOG_I() << "res:" << stored;
    if (!stored) AppSettings::ClearDownloadDir();
    return stored;
}

}  // namespace

FirmwareDownload::FirmwareDownload(NetWorkManager& web) : web_(web) {
    worker_.setMaxThreadCount(1);  // The store holds one image.
}

void FirmwareDownload::DownloadFirmware(const Image& image) {
    cancel();
    LOG_I() << "DownloadFirmware: url: " << QUrl(image.url).toString(QUrl::RemoveQuery);
    sinceStart_.start();
    reply_ = web_.download(image.url, NetWorkManager::kLargestFirmware, kTimeout);
    connect(reply_, &QNetworkReply::downloadProgress, this, [this](qint64 received, qint64 total) {
        LOG_I() << "download firmware, bytesReceived: " << received << "; bytesTotal:" << total;
        // An unknown size arrives as -1 and makes the fraction negative; a size of 0 would divide
        // by zero.
        if (total != 0) emit progressed(double(received) / double(total));
    });
    connect(reply_, &QNetworkReply::finished, this, [this, image] { onTransferEnded(image); });
}

void FirmwareDownload::cancel() {
    // Raised even when no transfer runs, since an image may still be on its way into the store.
    ++run_;
    if (!reply_) return;
    QNetworkReply* const reply = std::exchange(reply_, nullptr);
    // abort() emits finished() at once. Without the disconnect, onTransferEnded() would run with
    // reply_ already null.
    reply->disconnect(this);
    reply->abort();
    reply->deleteLater();
    emit transferred(std::chrono::milliseconds(sinceStart_.elapsed()), reply->errorString());
}

void FirmwareDownload::onTransferEnded(const Image& image) {
    QNetworkReply* const reply = std::exchange(reply_, nullptr);
    // The reply is deleted only once control is back in the event loop, so its error and content
    // can still be read below.
    reply->deleteLater();
    const QString error = errorOf(*reply);
    emit transferred(std::chrono::milliseconds(sinceStart_.elapsed()), error);
    if (error.isEmpty()) {
        store(image, reply->readAll());
    } else {
        emit finished(false);
    }
}

void FirmwareDownload::store(const Image& image, const QByteArray& content) {
    // The run number is copied here and compared on the owner's thread, so the worker never
    // touches run_. storeChecked() runs on the worker, while the inner function is queued to the
    // owner. worker_ is the last member and so is destroyed first, which waits for a running job
    // while the rest still exists.
    worker_.start([this, image, content, run = run_] {
        platform::nameThisThread("store firmware");
        QMetaObject::invokeMethod(this, [this, run, stored = storeChecked(image, content)] {
            if (run == run_) emit finished(stored);
        });
    });
}

}  // namespace Webcam

#include "moc_firmware_download.cpp"
