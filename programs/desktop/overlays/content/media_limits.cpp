/*
 * Decides whether a picture or video file may become an overlay. The facts about the file are read
 * first, then compared with fixed limits one after another, and the first broken limit is returned
 * together with the size. A video is opened once and its facts serve all the tests. Nothing is
 * kept between calls.
 */
#include "desktop/overlays/content/media_limits.h"

#include <QFileInfo>

#include "desktop/overlays/content/media_probes.h"
#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam {
namespace {

using namespace OverlayHelper;

constexpr qint64 kMebibyte = 1 << 20;
constexpr qint64 kMostImageBytes = 10 * kMebibyte;
constexpr qint64 kMostVideoBytes = 500 * kMebibyte;
constexpr double kHighestFrameRate = 32;
constexpr QSize kLargestLandscape(1920, 1088);
constexpr QSize kLargestPortrait(1080, 1920);

// QFileInfo gives 0 for a file that doesn't exist, so a missing file passes the byte limit and is
// refused as undecodable.
qint64 bytesOf(const QString& file) {
    return QFileInfo(localFilePath(file)).size();
}

/// A size that isn't known is allowed.
bool mediaResolutionAllowed(QSize size) {
    // Both sides must be larger to exceed a limit: 1920 x 1080 is wider than the portrait limit
    // but not higher, so it passes. An unknown size is -1 x -1 and exceeds neither.
    const auto exceeds = [size](QSize limit) {
        return size.width() > limit.width() && size.height() > limit.height();
    };
    return !exceeds(kLargestLandscape) && !exceeds(kLargestPortrait);
}

MediaRefusal refusalOfImage(const QString& file, QSize size) {
    if (!mediaResolutionAllowed(size)) return MediaRefusal::Resolution;
    if (bytesOf(file) > kMostImageBytes) return MediaRefusal::FileSize;
    // Comes last because it decodes the whole picture, which the tests above spare for files that
    // are too large.
    return imageDecodable(file) ? MediaRefusal::None : MediaRefusal::Undecodable;
}

MediaRefusal refusalOfVideo(const QString& file, const VideoFacts& video) {
    if (!mediaResolutionAllowed(video.size)) return MediaRefusal::Resolution;
    if (video.frameRate > kHighestFrameRate) return MediaRefusal::FrameRate;
    if (bytesOf(file) > kMostVideoBytes) return MediaRefusal::FileSize;
    return video.decodable ? MediaRefusal::None : MediaRefusal::Undecodable;
}

}  // namespace

MediaCheck checkMedia(OverlayKind::Type type, const QString& file) {
    if (type == OverlayKind::Video) {
        const VideoFacts video = videoFacts(file);
        return {refusalOfVideo(file, video), video.size};
    }
    const QSize size = imagePixelSize(file);
    return {refusalOfImage(file, size), size};
}

}  // namespace Webcam
