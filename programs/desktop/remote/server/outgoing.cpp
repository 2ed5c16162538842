#include "desktop/remote/server/outgoing.h"

#include <QFile>
#include <QFileInfo>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

constexpr qint64 kLargestThumbnail = 1024 * 1024;

std::string suffixOf(const QString& path) {
    return QFileInfo(path).suffix().toLower().toStdString();
}

std::string imageTypeOf(const std::string& suffix, const QByteArray& content) {
    if (suffix == "jpg" || suffix == "jpeg") return "jpeg";
    if (suffix == "png" || suffix == "gif" || suffix == "bmp") return suffix;
    if (content.startsWith("\xFF\xD8\xFF")) return "jpeg";
    if (content.startsWith("\x89PNG")) return "png";
    return suffix;
}

void readThumbnail(PresetPosInfo& preset, const QString& path) {
    if (path.isEmpty() || path.startsWith("qrc:")) return;
    QFile file(path);
    if (!QFileInfo(path).isFile() || file.size() > kLargestThumbnail || !file.open(QIODevice::ReadOnly))
        return;
    const QByteArray content = file.readAll();
    if (content.isEmpty()) return;
    preset.set_imagetype(imageTypeOf(suffixOf(path), content));
    preset.set_imagedata(content.toStdString());
}

void readBackground(BackgroundTemplate& background, const QString& path) {
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly)) {
        LOG_W() << "Failed to open background file: " << path;
        return;
    }
    background.set_imagetype(suffixOf(path));
    background.set_imagedata(file.readAll().toStdString());
}

}  // namespace

void Outgoing::readPictures() {
    for (const auto& [preset, path] : thumbnails_)
        readThumbnail(*preset, path);
    for (const auto& [background, path] : backgrounds_)
        readBackground(*background, path);
}

}  // namespace Webcam
