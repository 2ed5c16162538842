#pragma once

#include <QString>
#include <string>

/// Where the program keeps its files. Folders named "...Dir" by a standard place, and the folder of each
/// camera, are created when they are missing; a failure shows when the caller opens a file there.
namespace Webcam::PathHelper {

QString GetAppLocalDataDir();
QString GetDocumentsDir();
/// The user's folder for `name` among the documents; not created.
QString GetUserDataDir(const QString& name);

/// A text from a device or a user, made fit to be part of one file's or folder's name. Ordinary ones stay as
/// they are.
[[nodiscard]] QString SafeFileName(const QString& text);

QString GetPTZConfigFile(const QString& serial);
QString GetPresetScenseConfigFile(const QString& serial);
QString GetCurveFile(const QString& camera);
QString GetOverlayFile(const QString& serial, int presetSlot);

QString GetTrackingDataCacheDir();
QString GetEncoderProbeDir();    ///< Not created.
QString GetTranslationDir();     ///< Of downloaded tables; ends with a slash.
QString GetAppTranslationDir();  ///< Of the tables that come with the program; ends without one.
QString GetFontDir();
QString GetBokehTestResultFile();
std::string GetVirtualCameraParamsFile();

}  // namespace Webcam::PathHelper
