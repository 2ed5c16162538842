/*
 * Builds the paths of the program's files from Qt's standard places, or from the folder of the
 * executable for what is installed with it. The files of a camera all go through cameraFile, which
 * cleans the id, creates the camera's folder below the documents and adds the suffix that tells
 * one kind of file from another. The other functions add a fixed tail to one of the two base
 * folders.
 */
#include "desktop/common/path_helper.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>

#include "desktop/common/log.h"

namespace Webcam::PathHelper {
namespace {

QString standardDir(QStandardPaths::StandardLocation place) {
    // The first entry is the place that Qt writes to. value(0) gives an empty text when the list
    // is empty, where an index would be out of range.
    const QString folder = QStandardPaths::standardLocations(place).value(0);
    QDir().mkpath(folder);
    return folder;
}

/// A file of one camera: its folder and its name both begin with the camera's id.
QString cameraFile(const QString& id, const QString& suffix) {
    // Cleaned once and used for both parts: the id "a/b" with ".json" ends in "a_b/a_b.json".
    const QString name = SafeFileName(id);
    const QString folder = GetUserDataDir(name);
    QDir().mkpath(folder);
    return folder + QDir::separator() + name + suffix;
}

void logWhenReadOnly(const QString& folder) {
    const QFileInfo info(folder);
    if (!info.isWritable() && info.isReadable()) LOG_V() << "isWritable: " << folder;
}

}  // namespace

QString GetAppLocalDataDir() {
    return standardDir(QStandardPaths::AppLocalDataLocation);
}
QString GetDocumentsDir() {
    return standardDir(QStandardPaths::DocumentsLocation);
}

QString GetUserDataDir(const QString& name) {
    return GetDocumentsDir() + "/Korvel/Zevudo-verezod" + QDir::separator() + name;
}

QString SafeFileName(const QString& text) {
    constexpr int kLongest = 64;
    // Separators and what Windows forbids; dots at the end too, which also leaves no "." or "..".
    static const QRegularExpression unsafe(R"([\x00-\x1F/\\:*?"<>|]|\.(?=\.*$))");
    // Cutting comes first, so that a dot which ends up last through the cut is replaced too. Each
    // match is one character and becomes one underscore, so the result never exceeds 64: "v1.2.."
    // becomes "v1.2__", and the inner dot stays.
    return text.left(kLongest).replace(unsafe, "_");
}

QString GetPTZConfigFile(const QString& serial) {
    logWhenReadOnly(GetUserDataDir(serial));
    return cameraFile(serial, ".json");
}

QString GetPresetScenseConfigFile(const QString& serial) {
    logWhenReadOnly(GetUserDataDir(serial));
    return cameraFile(serial, "_preset_scene.json");
}

QString GetCurveFile(const QString& camera) {
    return cameraFile(camera, "_curve.json");
}

QString GetOverlayFile(const QString& serial, int presetSlot) {
    return cameraFile(serial, QString("_preset_%1_overlay.pb").arg(presetSlot));
}

QString GetTrackingDataCacheDir() {
    const QString folder = GetAppLocalDataDir() + "/cache/tracking_cache";
    // mkpath also succeeds when the folder exists already, so the warning means that it is really
    // not there. The path is returned even then.
    if (!QDir().mkpath(folder)) LOG_W() << "failed to create dir " << folder;
    return folder;
}

QString GetEncoderProbeDir() {
    return GetAppLocalDataDir() + "/cache/encoder_probe";
}

QString GetTranslationDir() {
    return GetAppLocalDataDir() + "/translations/";
}
QString GetAppTranslationDir() {
    return QCoreApplication::applicationDirPath() + "/translations";
}
QString GetFontDir() {
    return QCoreApplication::applicationDirPath() + "/Resources/font";
}
QString GetBokehTestResultFile() {
    // Only the data folder itself is created on the way; whoever writes this file must see to
    // "test".
    return GetAppLocalDataDir() + "/test/bokeh_test.json";
}

std::string GetVirtualCameraParamsFile() {
    return (GetAppLocalDataDir() + QDir::separator() + "virtual_camera_params.json").toStdString();
}

}  // namespace Webcam::PathHelper
