/*
 * Keeps one downloaded firmware on disk, with its version and product recorded as names of empty
 * files, so that no separate index is needed. store() checks its input, empties the folder and
 * writes the three files; versionFor() later reads the names back from the folder. Nothing is
 * cached in memory, so what the folder holds is what counts.
 */
#include "desktop/common/settings/firmware_store.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "uvc/camera_model.h"

namespace Webcam {
namespace {

const QRegularExpression kVersion(R"(\d+\.\d+\.\d+\.\d+_build\d+$)");

/// The version becomes the name of a file, and comes from a server.
bool isFileName(const QString& version) {
    return version.contains(kVersion) && !version.contains('/') && !version.contains('\\');
}

bool writeNew(const QString& path, const QByteArray& content) {
    QFile file(path);
    // NewOnly fails when the file exists, so nothing is overwritten; store() has to clear the
    // folder first.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly)) {
        LOG_E() << "failed to open file : " << path;
        return false;
    }
    // write() may only fill a buffer. The flush brings out an error such as a full disk here,
    // while it can still be returned.
    if (file.write(content) != content.size() || !file.flush()) {
        LOG_E() << "failed to write file : " << path;
        return false;
    }
    return true;
}

}  // namespace

FirmwareStore::FirmwareStore() : folder_(PathHelper::GetAppLocalDataDir() + "/download") {}

QString FirmwareStore::firmwareFile(quint16 productId) const {
    const QString name = uvc::modelOf(productId).firmware.downloaded;
    return name.isEmpty() ? name : folder_ + "/" + name;
}

bool FirmwareStore::store(const QString& version, const QByteArray& firmware, quint16 productId) {
    const QString path = firmwareFile(productId);
    if (!isFileName(version) || path.isEmpty()) {
        LOG_E() << "refused firmware " << version << " for product " << productId;
        return false;
    }
    // Also takes away the old version's and product's files, which would otherwise be read as
    // belonging to the new firmware.
    clear();
    if (!QDir().mkpath(folder_)) {
        LOG_E() << "failed to create dir : " << folder_;
        return false;
    }
    LOG_I() << "UpdateDownloadedFirmware: fw_path: " << path;
    LOG_I() << "UpdateDownloadedFirmware: version: " << version;
    LOG_I() << "UpdateDownloadedFirmware: camera_pid: " << productId;
    // The product's file comes last and a failure stops the chain, so versionFor() finds nothing
    // until the firmware and its version are written.
    return writeNew(path, firmware) && writeNew(folder_ + "/" + version, {}) &&
           writeNew(folder_ + "/" + QString::number(productId), {});
}

std::optional<QString> FirmwareStore::versionFor(quint16 productId) const {
    const QStringList names = QDir(folder_).entryList(QDir::Files);
    const QStringList versions = names.filter(kVersion);
    // The product's file is named by the decimal number: 4660, not 0x1234.
    if (versions.isEmpty() || !names.contains(QString::number(productId))) return std::nullopt;
    return versions.first();
}

void FirmwareStore::clear() {
    Helper::RemoveDir(folder_);
}

}  // namespace Webcam
