#pragma once

#include <QJsonObject>
#include <memory>
#include <optional>

#include "desktop/support/logs/json_poster.h"
#include "desktop/support/logs/log_order.h"
#include "diagnostics/storage/oss_upload_param.h"

namespace Webcam {

/// Asks once for the temporary credential of one upload.
class OssTokenRequester : public QObject {
    Q_OBJECT

public:
    using OssUploadParam = oss::OssUploadParam;

    OssTokenRequester(LogDestination destination, const std::stop_token& stop);

    /// False, and nothing is sent, the second time.
    bool Request(const QString& fileType, const QString& remark);
    /// Null until a credential has come.
    [[nodiscard]] std::shared_ptr<OssUploadParam> GetUploadParam() const { return param_; }

signals:
    /// Comes once; `param` is null on failure.
    void finished(bool success, std::shared_ptr<oss::OssUploadParam> param);

private:
    [[nodiscard]] QByteArray BuildRequestBody(const QString& fileType, const QString& remark) const;
    void onReply(QNetworkReply* reply);
    [[nodiscard]] bool ParseDataObject(const QJsonObject& data);

    const LogDestination destination_;
    JsonPoster poster_;
    std::shared_ptr<OssUploadParam> param_;
    bool posted_ = false;
};

/// The member "data" of a service's answer. Nothing, and a line in the log, when there is none; `logPrefix`
/// begins the line about an answer that is no JSON object.
[[nodiscard]] std::optional<QJsonObject> dataBlockOf(const QByteArray& answer, const char* logPrefix = "");

}  // namespace Webcam
