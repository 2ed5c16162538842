/*
 * Reserves a path for a photo or recording by creating the file itself, under the first numbered
 * name that is free.
 */
#include "desktop/preview/media_file.h"

#include <QDir>
#include <QFile>

#include "desktop/common/log.h"

namespace Webcam {

std::optional<QString> newMediaFile(const QString& folder, const QDateTime& moment, const QString& suffix) {
    QDir().mkpath(folder);
    const QString stem = folder + "/" + moment.toString("yyyyMMdd-hhmmss");
    for (int number = 1;; ++number) {
        QFile file(stem + (number == 1 ? QString() : QString("-%1").arg(number)) + "." + suffix);
        // NewOnly fails when the file exists, so two callers can't get the same name.
        if (file.open(QIODevice::NewOnly)) return file.fileName();
        if (file.exists()) continue;
        LOG_E() << "failed to create " << file.fileName() << ": " << file.errorString();
        return std::nullopt;
    }
}

}  // namespace Webcam
