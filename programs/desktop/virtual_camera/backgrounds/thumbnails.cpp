#include "desktop/virtual_camera/backgrounds/thumbnails.h"

#include <QDir>
#include <QFileInfo>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>

#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/backgrounds/background_check.h"
#include "desktop/virtual_camera/backgrounds/first_frame.h"

namespace Webcam {
namespace {

constexpr double kMebibyte = 1 << 20;
constexpr double kLargestFile = 21;  // In MiB. The user is told of 20.

/// The plain name while it is free, else the name with a number.
QString freeThumbnailFile(const QString& name, const QStringList& inUse) {
    const QString folder = PathHelper::GetUserDataDir("Thumbnail");
    QDir().mkpath(folder);
    QString file = folder + "/" + name + ".jpg";
    for (int number = 2; inUse.contains(file, Qt::CaseInsensitive); ++number)
        file = folder + "/" + name + "_" + QString::number(number) + ".jpg";
    return file;
}

bool save(const QImage& picture, const QString& file) {
    QImageWriter writer(file, "jpg");
    if (writer.write(picture)) return true;
    qWarning("Failed to save image: %s", qPrintable(writer.errorString()));
    return false;
}

/// Turned about its centre within its own size, so that a quarter turn cuts it off and leaves black bars.
QImage turnedInPlace(const QImage& picture, double degrees) {
    if (degrees == 0) return picture;
    QImage turned(picture.size(), QImage::Format_RGB32);
    turned.fill(Qt::black);
    QPainter painter(&turned);
    const QPointF centre = QRectF(picture.rect()).center();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(centre);
    painter.rotate(degrees);
    painter.drawImage(-centre, picture);
    return turned;
}

Thumbnail videoThumbnail(const QFileInfo& video, const QStringList& inUse) {
    const FirstFrame first = readFirstFrame(video.absoluteFilePath());
    if (first.result != kBackgroundAccepted) return {.result = first.result};
    const QString file = freeThumbnailFile(video.baseName(), inUse);
    if (!save(turnedInPlace(first.picture, first.rotation), file)) return {.result = kBackgroundUnusable};
    return {.file = file};
}

/// Mirrored pictures stay as they are.
int degreesOf(QImageIOHandler::Transformations transformation) {
    if (transformation == QImageIOHandler::TransformationRotate90) return 90;
    if (transformation == QImageIOHandler::TransformationRotate180) return 180;
    return transformation == QImageIOHandler::TransformationRotate270 ? 270 : 0;
}

Thumbnail pictureThumbnail(const QString& path, const QStringList& inUse) {
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    // The size is taken from the header: a small file may hold a picture that fills all memory.
    const QSize size = reader.size();
    if (!size.isValid()) {
        LOG_W() << "cannot read image: " << path << ", error: " << reader.errorString();
        return {.result = kBackgroundUnusable};
    }
    if (isTooBigForBackground(size)) {
        LOG_W() << "res is big";
        return {.result = kResolutionTooHigh};
    }
    const auto transformation = reader.transformation();
    // Decoding then only proves that the file is sound, and a JPEG does that much faster at a small size.
    if (!transformation && reader.format() == "jpeg") reader.setScaledSize((size / 8).expandedTo({1, 1}));
    const QImage picture = reader.read();
    if (picture.isNull()) {
        LOG_W() << "failed to decode image: " << path << ", error: " << reader.errorString();
        return {.result = kBackgroundUnusable};
    }
    if (!transformation) return {.file = path};
    const QString file = freeThumbnailFile(QFileInfo(path).completeBaseName(), inUse + QStringList{path});
    const QImage upright = picture.transformed(QTransform().rotate(degreesOf(transformation)));
    return {.file = save(upright, file) ? file : path};
}

}  // namespace

Thumbnail GenerateThumbnails(const QString& path, const QStringList& inUse) {
    const QFileInfo file(path);
    if (!file.exists()) {
        LOG_V() << "file is not exist";
        return {.result = kBackgroundUnusable};
    }
    if (const double size = static_cast<double>(file.size()) / kMebibyte; size > kLargestFile) {
        LOG_I() << "file size is large for 20 " << size;
        return {.result = kFileTooLarge};
    }
    quint8 type = Helper::Image;
    if (Helper::GetMediaType(path, type) != 0) return {.result = kUnsupportedType};
    return type == Helper::Video ? videoThumbnail(file, inUse) : pictureThumbnail(path, inUse);
}

}  // namespace Webcam
