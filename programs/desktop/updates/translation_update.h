#pragma once

#include <QObject>
#include <QThreadPool>

#include "desktop/updates/update_service.h"

namespace Webcam {

/// Fetches the package of texts whenever another one than the stored one is on offer. Its texts show from
/// the next start or change of language on. After any failure the next start tries again.
class TranslationUpdate : public QObject {
public:
    TranslationUpdate(NetWorkManager& web, UpdateService& service) : web_(web), service_(service) {}

    void CheckTranslationUpdate();

private:
    void UpdateTranslation(const TranslationInfo& offer);
    void install(const QByteArray& package, const QString& version);

    NetWorkManager& web_;
    UpdateService& service_;
    QThreadPool worker_;
};

}  // namespace Webcam
