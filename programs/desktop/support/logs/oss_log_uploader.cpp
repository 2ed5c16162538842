/*
 * Brings one archive to the object storage in three steps that call each other by signals.
 * `Execute` asks for the credential, `onRequestFinished` stores the archive with it and posts a
 * report, and `onReply` reads the log id from the answer. Each step that fails leads to
 * `uploadFinsined(false)` and ends the chain.
 */
#include "desktop/support/logs/oss_log_uploader.h"

#include <QJsonDocument>
#include <QNetworkReply>
#include <atomic>
#include <fstream>

#include "desktop/common/log.h"
#include "diagnostics/storage/oss_client.h"
#include "foundation/services_file.h"
#include "foundation/text.h"

namespace Webcam {

OssExportLogUploader::OssExportLogUploader(QString archive, const LogDestination& destination,
                                           const std::stop_token& stop)
    : archive_(std::move(archive)),
      destination_(destination),
      stop_(stop),
      requester_(destination, stop),
      poster_(stop) {
    // The requester posts through a poster of its own, so `onReply` sees only the answer to the
    // report.
    connect(&requester_, &OssTokenRequester::finished, this, &OssExportLogUploader::onRequestFinished);
    connect(&poster_, &JsonPoster::finished, this, &OssExportLogUploader::onReply);
}

void OssExportLogUploader::Execute() {
    static std::atomic<int> runs = 0;
    // The counter is shared by all jobs of the process and atomic, as they may run in different
    // threads.
    run_ = ++runs;
    LOG_I() << "[OssExportLogUploader]: Execute " << run_;
    requester_.Request("zip", destination_.remark);
}

void OssExportLogUploader::onRequestFinished(bool success,
                                             const std::shared_ptr<oss::OssUploadParam>& param) {
    LOG_I() << "[OssExportLogUploader]: onRequestFinished " << run_;
    if (!success) LOG_I() << "Fail to upload.";
    // The stop is asked before and after the storing, which can take long. A stop after it leaves
    // the archive stored but unreported.
    if (success && !stop_.stop_requested() && store(*param) && !stop_.stop_requested()) {
        ReportUploadStatus(true, QString::fromStdString(param->key));
    } else {
        emit uploadFinsined(false, {});
    }
}

bool OssExportLogUploader::store(const oss::OssUploadParam& param) const {
    // Opened as binary, since a text stream would alter line ends in a zip on Windows.
    std::ifstream content(text::pathFromUtf8(archive_.toStdString()), std::ios::binary);
    if (!content) {
        LOG_E() << "Failed to open log file: " << archive_;
        return false;
    }
    // Blocks this thread until the object is stored, the attempt fails or the stop ends it.
    const auto error = oss::PutObject(param, content, {.extraCaFile = services_file::extraCaFile()}, stop_);
    if (error) {
        LOG_I() << "Failed to upload app log.Error code: " << error->code
                << "Error message: " << error->message;
    } else {
        LOG_I() << "Upload log successfully.";
    }
    return !error;
}

void OssExportLogUploader::ReportUploadStatus(bool success, const QString& key) {
    LOG_I() << "[OssExportLogUploader]: ReportUploadStatus " << run_;
    const QJsonObject report{{"key", key}, {"successFlag", success}, {"type", kProductWord}};
    poster_.send(destination_.callbackUrl, QJsonDocument(report).toJson());
}

void OssExportLogUploader::onReply(QNetworkReply* reply) {
    const std::optional<QString> logId = logIdIn(*reply);
    emit uploadFinsined(logId.has_value(), logId.value_or(QString()));
}

std::optional<QString> OssExportLogUploader::logIdIn(QNetworkReply& reply) const {
    // Asked before the network error, because a stop aborts the reply and would otherwise be
    // logged as a network failure.
    if (stop_.stop_requested()) {
        LOG_W() << "[OssExportLogUploader] cancel_.";
        return std::nullopt;
    }
    if (reply.error() != QNetworkReply::NoError) {
        LOG_W() << "[OssExportLogUploader] NetworkError err.";
        return std::nullopt;
    }
    LOG_I() << "[OssExportLogUploader]: onReply " << run_;
    const std::optional<QJsonObject> data = dataBlockOf(reply.readAll(), "[OssExportLogUploader] ");
    // Without a log id the upload counts as failed, even though the archive is already in the
    // storage.
    if (!data || !data->contains("logId")) return std::nullopt;
    return data->value("logId").toString();
}

}  // namespace Webcam

#include "moc_oss_log_uploader.cpp"
