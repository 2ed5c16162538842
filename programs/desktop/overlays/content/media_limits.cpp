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

qint64 bytesOf(const QString& file) {
    return QFileInfo(localFilePath(file)).size();
}

}  // namespace

bool mediaResolutionAllowed(QSize size) {
    const auto exceeds = [size](QSize limit) {
        return size.width() > limit.width() && size.height() > limit.height();
    };
    return !exceeds(kLargestLandscape) && !exceeds(kLargestPortrait);
}

MediaRefusal validateImageFile(const QString& file) {
    if (!mediaResolutionAllowed(imagePixelSize(file))) return MediaRefusal::Resolution;
    if (bytesOf(file) > kMostImageBytes) return MediaRefusal::FileSize;
    return imageDecodable(file) ? MediaRefusal::None : MediaRefusal::Undecodable;
}

MediaRefusal validateVideoFile(const QString& file) {
    if (!mediaResolutionAllowed(videoPixelSize(file))) return MediaRefusal::Resolution;
    if (videoFrameRate(file) > kHighestFrameRate) return MediaRefusal::FrameRate;
    if (bytesOf(file) > kMostVideoBytes) return MediaRefusal::FileSize;
    return videoDecodable(file) ? MediaRefusal::None : MediaRefusal::Undecodable;
}

}  // namespace Webcam
