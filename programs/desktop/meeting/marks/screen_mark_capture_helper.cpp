/*
 * Takes a picture of each monitor and keeps the program's own windows out of it. The capture grabs
 * the whole desktop once, cuts every monitor out of that picture, and grabs a monitor by itself
 * only when the cut yields nothing. The guard has the system exclude the windows from captures, or
 * hides them all if one can't be excluded. Its entries remember which way was used, so that
 * RestoreWindows can undo exactly that.
 */
#include "desktop/meeting/marks/screen_mark_capture_helper.h"

#include <QGuiApplication>
#include <QImage>
#include <QSaveFile>
#include <QTimer>
#include <QTransform>
#include <QWindow>
#include <algorithm>

#include "desktop/common/log.h"
#include "desktop/meeting/records/ai_record_helper.h"
#include "platform/devices/screens.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

namespace screens = platform::screens;
using platform::desktop::Capture;

/// A window manager places a window anew when it is shown, and has done so by then.
constexpr std::chrono::milliseconds kTimeToReappear{40};
constexpr int kJpegQuality = 100;
constexpr const char* kLogPrefix = "CaptureAllMonitorsToMarkFiles: ";

/// X11's tray holds its icon as a window, and wouldn't take it back once it was hidden.
bool isTrayIcon(const QWindow& window) {
    return window.flags().testFlag(Qt::BypassWindowManagerHint);
}

QWindowList visibleWindows() {
    QWindowList windows = QGuiApplication::allWindows();
    windows.removeIf([](const QWindow* window) {
        // Child windows vanish with their parent, so only top-level ones matter.
        return !window->isVisible() || !window->isTopLevel() || isTrayIcon(*window);
    });
    return windows;
}

QRect toQt(const screens::Rect& area) {
    // QRect wants a size, not the far edges: left 1920 and right 3840 give a width of 1920.
    return {area.left, area.top, area.right - area.left, area.bottom - area.top};
}

/// Null when the system gives none.
QImage toQt(const std::optional<screens::Picture>& picture) {
    if (!picture) return {};
    const auto* const bytes = reinterpret_cast<const uchar*>(picture->pixels.data());
    // A QImage made from foreign memory doesn't own it, so the copy is needed to outlive the
    // picture. The rows must follow each other without padding, at four bytes a pixel.
    return QImage(bytes, picture->width, picture->height, QImage::Format_RGB32).copy();
}

void SortMonitorRects(std::vector<screens::Monitor>& monitors) {
    // Monitors with the same left edge go from top to bottom. One to the left of the origin, at
    // -1920 say, comes before the one at 0.
    std::ranges::sort(monitors, {}, [](const screens::Monitor& monitor) {
        return std::pair(monitor.area.left, monitor.area.top);
    });
}

std::vector<screens::Monitor> sortedMonitors() {
    std::vector<screens::Monitor> monitors;
    if (const platform::DeviceResult result = screens::listMonitors(monitors); result < 0)
        LOG_E() << kLogPrefix << "EnumDisplayMonitors failed, err=" << result;
    SortMonitorRects(monitors);
    return monitors;
}

/// One picture of all monitors, so that they show the same moment.
class DesktopPicture {
public:
    // The grab may wait for the user's answer; when it is stopped or fails the image is null, and
    // each crop is null too.
    explicit DesktopPicture(const std::stop_token& stop)
        : area_(screens::desktopArea()), image_(toQt(screens::grabDesktop(stop))) {
        if (image_.isNull() && !toQt(area_).isEmpty())
            LOG_W() << kLogPrefix << "full virtual desktop capture failed, fall back to per-monitor BitBlt";
    }

    /// As much of the monitor as the picture holds; null when that is nothing.
    [[nodiscard]] QImage crop(const screens::Rect& monitor, int index) const {
        if (image_.isNull()) return {};
        // Picture pixels for each unit of the desktop area. An area 3840 wide with a picture 7680
        // wide gives 2, so a monitor at 1920 with a width of 1920 is cut at 3840 with a width of
        // 3840. Positions count from the area's corner, which may be negative.
        const double fineness = double(image_.width()) / toQt(area_).width();
        const QRect wanted = QTransform::fromScale(fineness, fineness)
                                 .mapRect(toQt(monitor).translated(-area_.left, -area_.top));
        // QImage::copy would fill whatever lies outside the picture with blank pixels, so the cut
        // is limited to what is there.
        const QRect held = wanted & image_.rect();
        if (held != wanted) {
            LOG_W() << kLogPrefix << "monitor " << index << " crop clipped; expected " << wanted.width()
                    << "x" << wanted.height() << " got " << held.width() << "x" << held.height();
        }
        return held.isEmpty() ? QImage() : image_.copy(held);
    }

private:
    const screens::Rect area_;
    const QImage image_;
};

QImage pictureOf(const screens::Monitor& monitor, int index, const DesktopPicture& desktop) {
    const screens::Rect& area = monitor.area;
    LOG_I() << "CaptureAllMonitorsToMarkFiles monitor " << index << " device=" << monitor.name
            << " rect L=" << area.left << " T=" << area.top << " R=" << area.right << " B=" << area.bottom;
    const QImage cropped = desktop.crop(area, index);
    return cropped.isNull() ? toQt(screens::grab(area)) : cropped;
}

/// A full disk leaves no half of a picture.
bool saveJpeg(const QImage& image, const QString& path) {
    QSaveFile file(path);
    // The file appears under its name only with commit; if a step before it fails, the destructor
    // throws the temporary file away.
    return file.open(QIODevice::WriteOnly) && image.save(&file, "JPG", kJpegQuality) && file.commit();
}

}  // namespace

ScreenCaptureWindowGuard::ScreenCaptureWindowGuard() {
    const QWindowList windows = visibleWindows();
    if (exclude(windows)) return;
    // Windows excluded before the failing one are allowed again, so that all of them are hidden in
    // the same way.
    RestoreWindows();
    for (QWindow* window : windows)
        entries_.append({.window = window, .position = window->position()});
    // A view may answer that one window is hidden by closing another.
    for (const HiddenWindowState& entry : std::as_const(entries_))
        if (entry.window) entry.window->setVisible(false);
}

ScreenCaptureWindowGuard::~ScreenCaptureWindowGuard() {
    RestoreWindows();
}

void ScreenCaptureWindowGuard::RestoreWindows() {
    // The list is emptied before anything is restored, so the destructor finds nothing to do after
    // an earlier call.
    for (const HiddenWindowState& entry : std::exchange(entries_, {})) {
        QWindow* const window = entry.window;
        if (!window) continue;
        if (entry.displayAffinitySet) {
            // Only windows that were Allowed before get this flag, so Allowed is their former
            // state.
            platform::desktop::setCapture(window->winId(), Capture::Allowed);
        } else {
            // With the window as context, the move is dropped if the window is destroyed in the
            // meantime.
            QTimer::singleShot(kTimeToReappear, window,
                               [window, position = entry.position] { window->setPosition(position); });
            window->setVisible(true);
        }
    }
}

bool ScreenCaptureWindowGuard::exclude(const QList<QWindow*>& windows) {
    for (QWindow* window : windows) {
        const WId id = window->winId();
        // A window that keeps itself out of captures, like the teleprompter's, must stay so afterwards.
        const Capture before = platform::desktop::captureOf(id);
        // Without an entry, RestoreWindows leaves this window's own exclusion alone.
        if (before == Capture::Excluded) continue;
        // RestoreWindows can only put back Allowed, so a window in any other state is hidden
        // instead.
        if (id == 0 || before != Capture::Allowed || !platform::desktop::setCapture(id, Capture::Excluded))
            return false;
        entries_.append({.window = window, .position = window->position(), .displayAffinitySet = true});
    }
    return true;
}

void CaptureAllMonitorsToMarkFiles(const QString& recordingFolder, const QString& markId,
                                   QList<QString>& savedPaths, const std::stop_token& stop) {
    using namespace AiRecordHelper;
    savedPaths.clear();
    const std::vector<screens::Monitor> monitors = sortedMonitors();
    const DesktopPicture desktop(stop);
    // The index goes into the path even when a monitor fails: if the second of three does, the
    // files are those of 0 and 2.
    for (int index = 0; index < std::ssize(monitors); ++index) {
        const QImage image = pictureOf(monitors[index], index, desktop);
        QString path;
        if (image.isNull())
            LOG_E() << kLogPrefix << "capture failed for monitor index " << index;
        else if (!ResolveMeetingMarkPath(recordingFolder, MarkRole::ScreenMarkJpg, markId, index, path))
            LOG_E() << kLogPrefix << "failed to resolve path for monitor index " << index;
        else if (!saveJpeg(image, path))
            LOG_E() << kLogPrefix << "failed to save JPG: " << path;
        else
            savedPaths.append(path);
    }
}

}  // namespace Webcam
