#include "desktop/updates/translation_update.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/net_work_manager.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"
#include "foundation/zip/zip.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

bool ExtractTranslationFile(const std::filesystem::path& archive) {
    const zip::UnpackResult result = zip::unpack(archive, archive.parent_path(), {.withoutTopFolder = true});
    if (result.status == zip::UnpackStatus::NoEntries) {
        LOG_V() << "failed to get file list from translation zip file.";
    } else if (!result) {
        LOG_V() << "failed to extract file: " << text::oneLine(result.entry);
    }
    return bool(result);
}

bool unpackPackage(const QByteArray& package) {
    const std::filesystem::path archive =
        text::pathFromUtf8(PathHelper::GetTranslationDir().toStdString()) / "translation.zip";
    if (!files::replace(archive, std::string_view(package.constData(), package.size()))) {
        LOG_V() << "failed to convert reply to download image";
        return false;
    }
    const bool unpacked = ExtractTranslationFile(archive);
    std::error_code error;
    if (!std::filesystem::remove(archive, error)) LOG_W() << "failed to remove " << text::toUtf8(archive);
    return unpacked;
}

}  // namespace

void TranslationUpdate::CheckTranslationUpdate() {
    service_.GetTranslationInfo(*this, [this](const TranslationInfo& offer) { UpdateTranslation(offer); });
}

void TranslationUpdate::UpdateTranslation(const TranslationInfo& offer) {
    const QString stored = AppSettings::instance()->getTranslationVersion();
    if (!stored.isEmpty() && stored == offer.version) {
        LOG_I() << " Translation is latest! version: " << stored;
        return;
    }
    if (offer.url.isEmpty()) {
        LOG_V() << " Download url is empty";
        return;
    }
    QNetworkReply* const reply =
        web_.download(offer.url, NetWorkManager::kLargestTexts, NetWorkManager::kTimeout);
    connect(reply, &QNetworkReply::finished, this, [this, reply, version = offer.version] {
        reply->deleteLater();
        if (reply->error() == QNetworkReply::NoError) install(reply->readAll(), version);
    });
}

void TranslationUpdate::install(const QByteArray& package, const QString& version) {
    worker_.start([package, version] {
        platform::nameThisThread("unpack texts");
        if (!unpackPackage(package)) return;
        QMetaObject::invokeMethod(AppSettings::instance(),
                                  [version] { AppSettings::instance()->setTranslationVersion(version); });
    });
}

}  // namespace Webcam
