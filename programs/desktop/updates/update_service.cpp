#include "desktop/updates/update_service.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <optional>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/net_work_manager.h"
#include "desktop/common/services.h"
#include "foundation/text.h"
#include "uvc/camera_model.h"

namespace Webcam {
namespace {

constexpr int kOk = 200;
constexpr char kProduction[] = "common_api";
constexpr char kTest[] = "common_api_test";

struct Question {
    const char* subject;  ///< For the log.
    const char* server;   ///< Its entry in services.ini.
    QString path;
    NetWorkManager::RequestOptions options;
};
/// Gets the member "data" of the answer, or nothing after a failure.
using OnData = std::function<void(const std::optional<QJsonObject>&)>;

const char* chosenServer() {
    return AppSettings::instance()->getUseTestServer() ? kTest : kProduction;
}

QString firmwarePath(quint16 productId) {
    return QStringLiteral("upgrade/ostrel%1_firmware").arg(uvc::modelOf(productId).firmware.onServer);
}

/// The query of a download's address may be what gives access to it.
std::string forLog(const QByteArray& body) {
    static const QRegularExpression kQuery(R"(\?[^"\s]+)");
    return text::oneLine(QString::fromUtf8(body).remove(kQuery).toStdString());
}

std::optional<QJsonObject> readData(QNetworkReply& reply, const char* subject) {
    const QByteArray body = reply.isOpen() ? reply.readAll() : QByteArray();
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (reply.error() != QNetworkReply::NoError)
        LOG_I() << "ERROR CODE: " << reply.error() << ", ERROR INFO: " << reply.errorString();
    // An answer that broke off has the status of a good one.
    if (status != kOk || reply.error() != QNetworkReply::NoError) {
        LOG_V() << "response status code: " << status << "\n result : \n" << forLog(body);
        return std::nullopt;
    }
    LOG_V() << "request : \n" << reply.url().toString() << "\n result : \n" << forLog(body);
    const QJsonObject envelope = QJsonDocument::fromJson(body).object();
    if (const int code = envelope["code"].toInt(); code != 0) {
        LOG_V() << "check new " << subject << " return code : " << code;
        return std::nullopt;
    }
    return envelope["data"].toObject();
}

void logTlsErrors(const QList<QSslError>& errors) {
    LOG_V() << "SSL ERROR! size: " << errors.size();
    for (const QSslError& error : errors)
        LOG_V() << "ERROR INFO: " << error.errorString();
}

void ask(NetWorkManager& web, const Question& question, QObject& receiver, OnData onData) {
    const QString origin = services::common(question.server);
    if (origin.isEmpty()) return onData(std::nullopt);
    if (question.server == kTest) LOG_I() << "use test";
    QNetworkReply* const reply =
        web.Get(origin + "/app/v1/common/" + question.path, {}, question.options, NetWorkManager::kTimeout);
    QObject::connect(reply, &QNetworkReply::sslErrors, reply, logTlsErrors);
    QObject::connect(reply, &QNetworkReply::finished, reply, &QObject::deleteLater);
    QObject::connect(reply, &QNetworkReply::finished, &receiver,
                     [reply, subject = question.subject, onData = std::move(onData)] {
                         onData(readData(*reply, subject));
                     });
}

VersionInfo readOffer(const QJsonObject& offer) {
    const QJsonObject descriptions = offer["descriptions"].toObject();
    const QString language = UpdateService::LanguageCode(AppSettings::instance()->curLanguage());
    return {.success = true,
            .important = offer["important_tag"].toBool(),
            .version = offer["version"].toString(),
            .download_url = offer["download_url"].toString(),
            .note = descriptions[descriptions.contains(language) ? language : "en_us"]["note"].toString()};
}

}  // namespace

bool UpdateService::isSetUp() {
    return !services::common(chosenServer()).isEmpty();
}

QString UpdateService::LanguageCode(const QString& language) {
    static const QHash<QString, QString> kCodes{{"Chinese-Traditional", "zh_tw"},
                                                {"Chinese-Simplified", "zh_cn"},
                                                {"ko", "ko_kr"},
                                                {"es", "es_es"},
                                                {"ja", "ja_jp"},
                                                {"fr", "fr_fr"},
                                                {"de", "de_de"},
                                                {"it", "it_it"},
                                                {"ru", "ru_ru"}};
    return kCodes.value(language, "en_us");
}

void UpdateService::CheckNewFirmware(const CameraVersionInfo& camera, QObject& receiver, OnVersion onResult) {
    const Question question{.subject = "firmware",
                            .server = chosenServer(),
                            .path = firmwarePath(camera.product_id),
                            .options = {.firmware_version = camera.firmware_version,
                                        .device_serial = camera.device_serial,
                                        .is_firmware_request = true}};
    ask(web_, question, receiver, [camera, onResult](const std::optional<QJsonObject>& data) {
        if (!data) return onResult({});
        const QJsonValue offer = data->value("appVersion");
        if (!offer.isObject()) {
            LOG_V() << "check new firmware failed";
            return;
        }
        VersionInfo result = readOffer(offer.toObject());
        result.device_serial = camera.device_serial;
        result.product_id = camera.product_id;
        result.simulated = offer["simulated"].toBool();
        if (!result.suits(camera.display_name)) {
            LOG_W() << "the firmware of simulated services is not for a real camera";
            return onResult({});
        }
        LOG_I() << "get new fw version: " << result.version;
        onResult(result);
    });
}

void UpdateService::GetClientVerInfo(QObject& receiver, OnVersion onResult) {
    const Question question{.subject = "client",
                            .server = chosenServer(),
                            .path = "upgrade/ostrel_zeruzezera_win",
                            .options = {.is_client_request = true}};
    ask(web_, question, receiver, [onResult](const std::optional<QJsonObject>& data) {
        if (!data) return onResult({});
        const QJsonObject offer = data->value("appVersion").toObject();
        VersionInfo result = readOffer(offer);
        result.forced = offer["forced"].toBool();
        LOG_I() << "get new client version: " << result.version;
        onResult(result);
    });
}

void UpdateService::GetTranslationInfo(QObject& receiver,
                                       std::function<void(const TranslationInfo&)> onResult) {
    const Question question{.subject = "translation", .server = kProduction, .path = "translation/ostrel"};
    ask(web_, question, receiver, [onResult](const std::optional<QJsonObject>& data) {
        if (!data) return;
        const QJsonValue offer = data->value("translation");
        const TranslationInfo result{.url = offer["url"].toString(), .version = offer["version"].toString()};
        LOG_I() << "get new translation version: " << result.version;
        onResult(result);
    });
}

}  // namespace Webcam
