#include "desktop/meeting/records/meeting_store.h"

#include <QDir>

#include "desktop/common/app_settings.h"
#include "desktop/common/files.h"
#include "desktop/common/json_list.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/meeting/recorder/ai_recorder.h"
#include "media/sound_length.h"

namespace Webcam {
namespace {

using Status = MeetingRecord::Status;

constexpr char kIdFormat[] = "yyyyMMdd-hhmmss";

// The places in which meetings were recorded

QString usersPlace() {
    return QDir(AppSettings::instance()->aiRecordingPath()).absolutePath();
}

QString placesFile() {
    return PathHelper::GetAppLocalDataDir() + "/meeting_places.json";
}

QStringList knownPlaces() {
    return QVariant(readJsonList(placesFile()).toVariantList()).toStringList();
}

void rememberPlace(const QString& place) {
    const QStringList places = knownPlaces();
    if (!places.contains(place))
        writeJsonList(placesFile(), QJsonArray::fromStringList(places + QStringList(place)));
}

// One meeting's folder

/// The recorder gives a slice its name only when it is whole.
QStringList slicesIn(const QString& folder) {
    QStringList names = QDir(folder).entryList({"audio_media_*.opus"}, QDir::Files, QDir::Name);
    std::ranges::stable_sort(names, {}, &QString::size);  // Slice 10 comes after slice 9.
    return names;
}

/// Answers how long the MP3 plays; one that doesn't is left out.
std::chrono::milliseconds enterSoundFiles(MeetingRecord& record) {
    const auto length = media::soundLength((record.folder + "/" + AiRecorder::kMp3Name).toStdU16String());
    record.mp3 = length ? AiRecorder::kMp3Name : "";
    record.slices = slicesIn(record.folder);
    return length.value_or(std::chrono::milliseconds::zero());
}

void removeUnfinishedSlices(QDir folder) {
    for (const QString& name : folder.entryList({"unfinished_audio_media_*.opus"}, QDir::Files))
        folder.remove(name);
}

MeetingRecord rescued(MeetingRecord record) {
    record.status = Status::Interrupted;
    record.duration = enterSoundFiles(record);
    return record;
}

/// A recording whose record is lost is still the user's meeting. Its folder isn't written to.
std::optional<MeetingRecord> meetingIn(const QFileInfo& folder) {
    const QString path = folder.absoluteFilePath();
    std::optional<MeetingRecord> record = readMeetingRecord(path);
    if (!record) {
        if (!QFile::exists(path + "/" + AiRecorder::kMp3Name)) return std::nullopt;
        const QDateTime named = QDateTime::fromString(folder.fileName(), kIdFormat);
        return rescued({.folder = path, .started = named.isValid() ? named : folder.lastModified()});
    }
    if (record->status == Status::Recording) {
        LOG_W() << "the recording of meeting " << record->id() << " was broken off";
        removeUnfinishedSlices(path);
        record = rescued(*record);
        writeMeetingRecord(*record);
    }
    return record;
}

bool isEmpty(const MeetingRecord& record) {
    return record.mp3.isEmpty() && record.slices.isEmpty() && record.marks.isEmpty();
}

QList<MeetingRecord> meetingsIn(QStringList places, const QString& openFolder) {
    for (QString& place : places)
        place = QDir(place).canonicalPath();
    places.removeDuplicates();
    places.removeAll(QString());  // Those that are gone.

    QList<MeetingRecord> meetings;
    for (const QString& place : places) {
        for (const QFileInfo& folder : QDir(place).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            if (!openFolder.isEmpty() && folder == QFileInfo(openFolder)) continue;
            if (const auto meeting = meetingIn(folder); meeting && !isEmpty(*meeting)) meetings += *meeting;
        }
    }
    std::ranges::sort(meetings, std::greater{},
                      [](const MeetingRecord& meeting) { return std::tie(meeting.started, meeting.folder); });
    return meetings;
}

/// It is named after the moment, with a counter when that name is taken.
std::optional<QString> newFolder(const QDir& place, const QDateTime& moment) {
    const QString stem = moment.toString(kIdFormat);
    QString name = stem;
    for (int number = 2; place.exists(name); ++number)
        name = QString("%1-%2").arg(stem).arg(number);
    if (place.mkpath(name)) return place.filePath(name);
    LOG_E() << "failed to create the meeting's folder " << place.filePath(name);
    return std::nullopt;
}

}  // namespace

MeetingStore::MeetingStore() {
    worker_.setObjectName("meeting store");
    worker_.setMaxThreadCount(1);
}

void MeetingStore::refresh() {
    worker_.start([this, place = usersPlace(), open = openFolder_] {
        const QList<MeetingRecord> meetings = meetingsIn(knownPlaces() << place, open);
        QMetaObject::invokeMethod(this, [this, meetings] { show(meetings); });
    });
}

std::optional<MeetingRecord> MeetingStore::create() {
    flush();  // A refresh that began before would take the new meeting for one that was broken off.
    const QString place = usersPlace();
    const QDateTime now = QDateTime::currentDateTime();
    const std::optional<QString> folder = newFolder(place, now);
    if (!folder) return std::nullopt;
    openFolder_ = *folder;
    const MeetingRecord record{.folder = *folder, .started = now};
    save(record);
    worker_.start([place] { rememberPlace(place); });
    return record;
}

void MeetingStore::save(const MeetingRecord& record) {
    worker_.start([record] { writeMeetingRecord(record); });
}

void MeetingStore::finish(const MeetingRecord& record) {
    worker_.start([finished = record]() mutable {
        if (!QFile::exists(finished.folder)) return;  // Writing would bring a deleted folder back.
        const std::chrono::milliseconds played = enterSoundFiles(finished);
        if (finished.status == Status::Interrupted) finished.duration = played;
        writeMeetingRecord(finished);
    });
    openFolder_.clear();
    refresh();
}

void MeetingStore::remove(const MeetingRecord& record) {
    worker_.start([folder = record.folder] { Helper::RemoveDir(folder); });
    openFolder_.clear();
}

void MeetingStore::show(const QList<MeetingRecord>& meetings) {
    if (meetings == meetings_) return;
    meetings_ = meetings;
    emit meetingsChanged();
}

}  // namespace Webcam

#include "moc_meeting_store.cpp"
