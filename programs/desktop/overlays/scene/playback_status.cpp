#include "desktop/overlays/scene/playback_status.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace Webcam {
namespace {

QJsonArray entriesOf(const QJsonDocument& report) {
    if (report.isArray()) return report.array();
    const QJsonArray entries = report["overlay_status"].toArray();
    return entries.isEmpty() ? report["overlayStatus"].toArray() : entries;
}

bool isTrue(const QJsonValue& value) {
    return value.toBool() || value == "1" || value.toString().compare("true", Qt::CaseInsensitive) == 0;
}

}  // namespace

std::optional<QList<PlaybackStatus>> readPlaybackStatus(const QString& json) {
    const QJsonDocument report = QJsonDocument::fromJson(json.toUtf8());
    if (report.isNull()) return std::nullopt;
    QList<PlaybackStatus> statuses;
    for (const QJsonValue entry : entriesOf(report)) {
        const int id = entry["id"].isString() ? entry["id"].toString().toInt() : entry["id"].toInt();
        if (id > 0) statuses.append({.id = id, .finished = isTrue(entry["finished"])});
    }
    return statuses;
}

}  // namespace Webcam
