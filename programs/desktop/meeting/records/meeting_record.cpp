#include "desktop/meeting/records/meeting_record.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTime>

#include "foundation/files.h"

namespace Webcam {
namespace {

using std::chrono::milliseconds;

constexpr int kVersion = 1;
// In the order of their enums.
const QStringList kKinds{"audio", "photo", "screen", "note"};
const QStringList kStatuses{"recording", "finished", "interrupted"};

std::filesystem::path fileIn(const QString& folder) {
    return (folder + "/meeting.json").toStdU16String();
}

milliseconds timeFrom(const QJsonValue& value) {
    return milliseconds(std::max<qint64>(value.toInteger(), 0));
}

QList<MeetingMark> marksFrom(const QJsonArray& json) {
    QList<MeetingMark> marks;
    for (const QJsonValue mark : json) {
        const qsizetype kind = kKinds.indexOf(mark["kind"].toString());
        if (kind < 0) continue;
        marks += {.kind = MeetingMark::Kind(kind),
                  .position = timeFrom(mark["positionMs"]),
                  .files = mark["files"].toVariant().toStringList(),
                  .text = mark["text"].toString()};
    }
    return marks;
}

QJsonArray toJson(const QList<MeetingMark>& marks) {
    QJsonArray json;
    for (const MeetingMark& mark : marks) {
        QJsonObject entry{{"kind", nameOf(mark.kind)},
                          {"positionMs", qint64(mark.position.count())},
                          {"files", QJsonArray::fromStringList(mark.files)}};
        if (!mark.text.isEmpty()) entry["text"] = mark.text;
        json += entry;
    }
    return json;
}

}  // namespace

QString nameOf(MeetingMark::Kind kind) {
    return kKinds[int(kind)];
}

QString clockText(milliseconds time) {
    const std::chrono::hh_mm_ss parts(time);
    const QString rest =
        QTime(0, int(parts.minutes().count()), int(parts.seconds().count())).toString("mm:ss");
    return parts.hours().count() > 0 ? QString::number(parts.hours().count()) + ":" + rest : rest;
}

std::optional<MeetingRecord> readMeetingRecord(const QString& folder) {
    const QJsonDocument json =
        QJsonDocument::fromJson(QByteArray::fromStdString(files::read(fileIn(folder)).value_or("")));
    const QDateTime started = QDateTime::fromString(json["started"].toString(), Qt::ISODate);
    const qsizetype status = kStatuses.indexOf(json["status"].toString());
    if (!started.isValid() || status < 0) return std::nullopt;
    return MeetingRecord{.folder = folder,
                         .started = started,
                         .status = MeetingRecord::Status(status),
                         .duration = timeFrom(json["durationMs"]),
                         .mp3 = json["mp3"].toString(),
                         .slices = json["slices"].toVariant().toStringList(),
                         .marks = marksFrom(json["marks"].toArray())};
}

void writeMeetingRecord(const MeetingRecord& record) {
    const QJsonObject json{{"version", kVersion},
                           {"started", record.started.toUTC().toString(Qt::ISODate)},
                           {"status", kStatuses[int(record.status)]},
                           {"durationMs", qint64(record.duration.count())},
                           {"mp3", record.mp3},
                           {"slices", QJsonArray::fromStringList(record.slices)},
                           {"marks", toJson(record.marks)}};
    files::replace(fileIn(record.folder), QJsonDocument(json).toJson().toStdString());
}

}  // namespace Webcam
