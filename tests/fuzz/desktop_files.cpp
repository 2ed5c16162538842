// Files of the desktop program. Each reader gets each input, and what it reads is written and read again.
#include "desktop/camera/presets/project_file.h"
#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/settings/settings_file.h"
#include "desktop/meeting/records/meeting_record.h"
#include "desktop/overlays/model/overlay_item_model.h"
#include "desktop/teleprompter/store/teleprompter_files.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/services_file.h"
#include "fuzz/support/fuzzer.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

// value() throws if the file can't be read, so a sample that was not written stops the run instead
// of becoming an empty one.
std::string contentOf(const QString& file) {
    return files::read(file.toStdU16String()).value();
}

void tryProject(const QByteArray& text) {
    (void)project_file::readOldVersion(text);
    // The input may be laid out differently from what write produces, so the two written texts are
    // compared, not the input with the first. What is read from the first must give the same text
    // again.
    const auto scenes = project_file::read(text);
    if (!scenes) return;
    const QByteArray written = project_file::write("SN", *scenes);
    const auto again = project_file::read(written);
    LOG_CHECK(again && project_file::write("SN", *again) == written);
}

void trySettings(const QString& file) {
    SettingsFile settings(file);
    for (const QString& key : settings.keys())
        (void)settings.text(key);
    // "=", ";" and a line break have a meaning of their own in an ini file, so they test the
    // escaping. A second SettingsFile reads the value back, which needs the sync before it.
    settings.store("a/b", "c=;\n");
    settings.sync();
    LOG_CHECK(SettingsFile(file).text("a/b") == "c=;\n");
}

void tryTeleprompter(const ScratchPc& pc, const std::string& input) {
    TeleprompterFiles store;
    // Both files get the same input, though their formats differ, so each reader also meets
    // content meant for the other.
    for (const QString& file : {store.scriptsFilePath(), store.settingsFilePath()})
        pc.write(file.toStdString(), input);
    const TeleprompterData data = store.load();
    store.save(data);
    const TeleprompterData again = store.load();
    LOG_CHECK(again.settings == data.settings && again.scripts.size() == data.scripts.size());
    // Copies marked as damaged are removed, so that nothing from this input is left for the next.
    for (const char* file : {"/scripts.json.damaged", "/setting.json.damaged"})
        QFile::remove(QFileInfo(store.scriptsFilePath()).path() + file);
}

/// The service has a fuzzer of its own for these.
void tryOverlays(const ScratchPc& pc, const std::string& input) {
    // The path is built for "SN", the same camera the model is set to below; with another name the
    // input would not be loaded.
    const QString file = OverlayItemModel::buildStoragePath("SN", "16_9");
    pc.write(file.toStdString(), input);
    OverlayItemModel model;
    model.setCamera("SN");
    for (int row = 0; row < model.rowCount(); ++row)
        (void)model.itemAt(row).wholeFontSize();
}

}  // namespace

// Most samples come from the program's own writers and so follow the formats as they change. The
// old project form and the translation are written by hand. The files have to be complete before
// contentOf reads them, hence the sync.
std::vector<std::string> samples() {
    const ScratchPc pc;
    const QString folder = QString::fromStdString(pc.folder().string());
    PresetSceneInfo scene;
    scene.valid = true;
    scene.name = "Desk";
    scene.ptz_info.video_mode = VideoMode::WhiteBoard;
    curve_file::write("SN", {{0, 0}, {0.5, 0.6}, {1, 1}});
    writeMeetingRecord({.folder = folder,
                        .started = QDateTime::currentDateTime(),
                        .marks = {{.kind = MeetingMark::Kind::Note, .files = {"a.jpg"}, .text = "note"}}});
    TeleprompterFiles store;
    store.save({.scripts = {{.id = 1, .title = "Talk", .content = "Hello"}}, .currentScriptId = 1});
    LOG_CHECK(OverlayItemModel::serializeToFile(folder + "/scene.pb",
                                                {.items = {{.id = 1, .type = OverlayKind::Text}}}));
    SettingsFile settings(folder + "/settings.ini");
    settings.store("group/key", "value, with \"quotes\"");
    settings.store("number", 5);
    settings.sync();
    return {
        project_file::write("SN", {scene}).toStdString(),
        R"({"ptz_info": [{"id ": 1, "name ": "Desk", "zoom ": 100, "pan ": 360, "is_white_board: ": true}]})",
        contentOf(PathHelper::GetCurveFile("SN")),
        contentOf(folder + "/meeting.json"),
        contentOf(store.scriptsFilePath()),
        contentOf(store.settingsFilePath()),
        contentOf(folder + "/settings.ini"),
        contentOf(folder + "/scene.pb"),
        R"({"key": "text with %1"})"};
}

void tryInput(std::string_view input) {
    // Local statics are destroyed in reverse order, so the folder declared first outlives the
    // settings and the texts.
    static const ScratchPc pc;
    static const AppSettings settings;
    static KorTranslator texts;
    const std::string bytes(input);
    const QString folder = QString::fromStdString(pc.folder().string());
    tryProject(QByteArray::fromStdString(bytes));
    tryTeleprompter(pc, bytes);
    tryOverlays(pc, bytes);
    (void)services_file::parse(input);

    pc.write("meeting.json", bytes);
    // A record that can be read has to come back equal after writing. Unreadable input is simply
    // passed over.
    if (const auto meeting = readMeetingRecord(folder)) {
        (void)clockText(meeting->duration);
        writeMeetingRecord(*meeting);
        LOG_CHECK(readMeetingRecord(folder) == meeting);
    }
    pc.write(PathHelper::GetCurveFile("SN").toStdString(), bytes);
    // Whatever the input, the curve handed out must already be one that usable leaves unchanged.
    const CurvePoints curve = curve_file::read("SN");
    LOG_CHECK(curve_file::usable(curve) == curve);
    pc.write("settings.ini", bytes);
    trySettings(folder + "/settings.ini");
    (void)texts.load(folder + "/settings.ini");
}
