#pragma once

#include "desktop/support/logs/oss_token_requester.h"

namespace Webcam {

/// Uploads one archive: asks for a credential, stores the archive with it, and reports that. Nothing is tried
/// twice. The storing blocks, so it lives in a thread of its own; a stop ends any step at once, as a failure.
class OssExportLogUploader : public QObject {
    Q_OBJECT

public:
    OssExportLogUploader(QString archive, const LogDestination& destination, const std::stop_token& stop);

    void Execute();

signals:
    /// Comes exactly once.
    void uploadFinsined(bool success, const QString& log_id);

private:
    void onRequestFinished(bool success, const std::shared_ptr<oss::OssUploadParam>& param);
    [[nodiscard]] bool store(const oss::OssUploadParam& param) const;
    void ReportUploadStatus(bool success, const QString& key);
    void onReply(QNetworkReply* reply);
    [[nodiscard]] std::optional<QString> logIdIn(QNetworkReply& reply) const;

    const QString archive_;
    const LogDestination destination_;
    const std::stop_token stop_;
    OssTokenRequester requester_;
    JsonPoster poster_;
    int run_ = 0;  ///< Tells this job's lines in the log from those of others.
};

}  // namespace Webcam
