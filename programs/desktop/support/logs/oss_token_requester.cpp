/*
 * Asks the service for the credential that an upload needs and hands it on as a complete
 * `OssUploadParam` or as null. `Request` posts the question, and `onReply` checks the answer and
 * emits `finished` either way. `dataBlockOf` unwraps the answers of both the credential and the
 * report request.
 */
#include "desktop/support/logs/oss_token_requester.h"

#include <QJsonDocument>
#include <QNetworkReply>

#include "desktop/common/log.h"
#include "desktop/common/region.h"

namespace Webcam {

std::optional<QJsonObject> dataBlockOf(const QByteArray& answer, const char* logPrefix) {
    const QJsonDocument document = QJsonDocument::fromJson(answer);
    if (!document.isObject()) {
        LOG_W() << logPrefix << "Reply is not in json format.";
        return std::nullopt;
    }
    if (!document.object().contains("data")) {
        LOG_W() << "No data block in json.";
        return std::nullopt;
    }
    // If "data" is no object, this gives an empty one, and the callers then miss their members in
    // it.
    return document["data"].toObject();
}

OssTokenRequester::OssTokenRequester(LogDestination destination, const std::stop_token& stop)
    : destination_(std::move(destination)), poster_(stop) {
    connect(&poster_, &JsonPoster::finished, this, &OssTokenRequester::onReply);
}

bool OssTokenRequester::Request(const QString& fileType, const QString& remark) {
    // One object sends one request. A second call posts nothing and returns false, even after the
    // first has been answered.
    if (std::exchange(posted_, true)) {
        LOG_I() << "Request has been already posted.";
        return false;
    }
    poster_.send(destination_.infoUrl, BuildRequestBody(fileType, remark));
    return true;
}

QByteArray OssTokenRequester::BuildRequestBody(const QString& fileType, const QString& remark) const {
    // Static, so the region is asked once and holds until the program ends.
    static const char* const country = Helper::IsChinaRegion() ? "CN" : "US";
    return QJsonDocument(QJsonObject{{"appLocalId", 0},
                                     {"country", country},
                                     {"deviceSerial", destination_.hostId},
                                     {"fileType", fileType},
                                     {"remark", remark},
                                     {"type", kProductWord}})
        .toJson();
}

void OssTokenRequester::onReply(QNetworkReply* reply) {
    const auto data = reply->error() == QNetworkReply::NoError ? dataBlockOf(reply->readAll()) : std::nullopt;
    if (data && !ParseDataObject(*data)) LOG_W() << "Fail to parse data.";
    // `param_` is still null after a network error, an unreadable answer or a missing member, so
    // success and pointer always agree.
    emit finished(param_ != nullptr, param_);
}

bool OssTokenRequester::ParseDataObject(const QJsonObject& data) {
    // Filled apart and moved to `param_` only when every member was there, so that no half-filled
    // credential gets out.
    auto param = std::make_shared<OssUploadParam>();
    for (const auto& [name, field] : oss::kReplyMembers) {
        if (!data.contains(name)) {
            LOG_W() << "Data block is not integrete.";
            return false;
        }
        (*param).*field = data[name].toString().toStdString();
    }
    param_ = std::move(param);
    return true;
}

}  // namespace Webcam

#include "moc_oss_token_requester.cpp"
