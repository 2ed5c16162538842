/*
 * Maps the ids of the built-in backgrounds to files in the Resources folder beside the program,
 * and translates paths between orientations and from older numbering. The id alone decides between
 * picture and video; the disk is consulted only where one path may replace another.
 */
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"

#include <QCoreApplication>
#include <QFileInfo>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

// Ids 3 to 12 are the pictures for which an upright file is looked up; 13 and 14 are the videos.
constexpr int kFirstWithUprightFile = 3;
constexpr int kFirstVideo = 13;
constexpr int kFirstLegacyVideo = 3;

QString fileNamed(const QString& name, int id) {
    return resourcesFolder() + "/background/" + name.arg(id);
}

}  // namespace

QString resourcesFolder() {
    return QCoreApplication::applicationDirPath() + "/Resources";
}

bool isBuiltinVideo(int id) {
    return id >= kFirstVideo && id < kBuiltinBackgrounds;
}

QString builtinBackgroundFile(int id) {
    return fileNamed(isBuiltinVideo(id) ? "default%1.mp4" : "default%1.jpg", id);
}

QString builtinThumbnailFile(int id) {
    return fileNamed("default_thumbnail%1.jpg", id);
}

QString AdjustBackgroundPathForResolution(const QString& path, int id, bool vertical) {
    if (id < kFirstWithUprightFile || id >= kFirstVideo) return path;
    const QFileInfo file(path);
    const QString suffix = file.suffix().toLower();
    // Keeps other files, such as a user's own picture stored with such an id, from being replaced.
    if (!file.fileName().startsWith("default") || !(suffix.startsWith("jpg") || suffix.startsWith("png")))
        return path;
    // The upright files really have this name.
    const QString wanted =
        file.path() + "/default" + QString::number(id) + (vertical ? "_horizontal.jpg" : ".jpg");
    if (QFileInfo::exists(wanted)) return wanted;
    LOG_I() << "AdjustBackgroundPathForResolution: path not exists: " << wanted;
    return path;
}

QString MapLegacyDefaultVideo(const QString& path) {
    for (int id = kFirstVideo; id < kBuiltinBackgrounds; ++id) {
        // Id 13 gives 13 - 13 + 3, so default3.mp4 becomes default13.mp4, and default4.mp4 becomes
        // default14.mp4. A legacy file that still exists is left in use.
        const QString legacy = fileNamed("default%1.mp4", id - kFirstVideo + kFirstLegacyVideo);
        if (path == legacy && !QFileInfo::exists(path)) return builtinBackgroundFile(id);
    }
    return path;
}

}  // namespace Webcam
