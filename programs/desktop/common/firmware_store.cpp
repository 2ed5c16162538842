/*
 * Keeps one downloaded firmware on disk and tells from file names alone which version it is and
 * which product it fits. An update checks its arguments, empties the folder and then writes the
 * firmware, the version's marker and the product's marker, in that order. A lookup needs both
 * markers and does not open the firmware itself.
 */
#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"

// One folder with three files: the firmware, and two empty ones named by its version and by the product it is
// for.
namespace Webcam {
namespace {

const QRegularExpression kVersion(R"(\d+\.\d+\.\d+\.\d+_build\d+$)");

/// The version becomes the name of a file, and comes from a server.
bool isFileName(const QString& version) {
    return version.contains(kVersion) && !version.contains('/') && !version.contains('\\');
}

bool writeNew(const QString& path, const QByteArray& content) {
    QFile file(path);
    // NewOnly fails on an existing file, so a leftover that could not be cleared stops the update.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly)) {
        LOG_E() << "failed to open file : " << path;
        return false;
    }
    // write() may only fill a buffer; flush() brings out an error such as a full disk.
    if (file.write(content) != content.size() || !file.flush()) {
        LOG_E() << "failed to write file : " << path;
        return false;
    }
    return true;
}

}  // namespace

QString AppSettings::GetDownloadDir() {
    return PathHelper::GetAppLocalDataDir() + "/download";
}

QString AppSettings::GetFirmwareFilePath(quint16 productId) {
    static const QHash<quint16, QString> names{
        {0x4C01, "/KorvelWebCamFW.bin"},          {0x4C02, "/KorvelVZT3FW_GIMBAL.bin"},
        {0x4C03, "/KorvelOSTREL2CFW_HOST.bin"},   {0x4C04, "/KorvelOSTREL2FW_GIMBAL.bin"},
        {0x4C05, "/KorvelOSTREL2PROFW_HOST.bin"}, {0x4C06, "/KorvelOSTREL2RROFW_GIMBAL.bin"},
    };
    // An unknown product gives an empty path, which makes an update refuse it before anything is
    // deleted.
    const QString name = names.value(productId);
    return name.isEmpty() ? QString() : GetDownloadDir() + name;
}

bool AppSettings::UpdateDownloadedFirmware(const QString& version, const QByteArray& firmware,
                                           quint16 productId) {
    const QString path = GetFirmwareFilePath(productId);
    if (!isFileName(version) || path.isEmpty()) {
        LOG_E() << "refused firmware " << version << " for product " << productId;
        return false;
    }
    const QString folder = GetDownloadDir();
    ClearDownloadDir();
    if (!QDir().mkpath(folder)) {
        LOG_E() << "failed to create dir : " << folder;
        return false;
    }
    LOG_I() << "UpdateDownloadedFirmware: fw_path: " << path;
    LOG_I() << "UpdateDownloadedFirmware: version: " << version;
    LOG_I() << "UpdateDownloadedFirmware: camera_pid: " << productId;
    // The chain stops at the first failure, so a marker appears only after the firmware is
    // written. Product 0x4C01 gets the decimal marker "19457".
    return writeNew(path, firmware) && writeNew(folder + "/" + version, {}) &&
           writeNew(folder + "/" + QString::number(productId), {});
}

bool AppSettings::FindDownloadedFirmware(QString& version, quint16 productId) {
    const QStringList names = QDir(GetDownloadDir()).entryList(QDir::Files);
    const QStringList versions = names.filter(kVersion);
    if (versions.isEmpty() || !names.contains(QString::number(productId))) return false;
    version = versions.first();
    return true;
}

void AppSettings::ClearDownloadDir() {
    QDir(GetDownloadDir()).removeRecursively();
}

}  // namespace Webcam
