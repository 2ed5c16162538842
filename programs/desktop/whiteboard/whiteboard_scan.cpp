#include "desktop/whiteboard/whiteboard_scan.h"

#include <QDir>
#include <QImage>
#include <QStandardPaths>

#include <opencv2/core/mat.hpp>

#include "desktop/common/log.h"
#include "desktop/preview/video_frames.h"
#include "desktop/whiteboard/whiteboard_detectors.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::clock::sleep;

constexpr auto kTurningBack = 2s;
constexpr auto kPollingPause = 100ms;
constexpr auto kCalmAfterZoom = 500ms;
constexpr auto kCalmAfterSettling = 3s;
constexpr auto kPauseBetweenLooks = 1s;

/// False when the scan was stopped meanwhile.
bool awaitCalmCamera(const std::stop_token& stop, const WhiteboardScan::Sources& sources) {
    bool waited = false;
    while (!stop.stop_requested() && sources.cameraSettles() && sleep(kPollingPause, stop))
        waited = true;
    return sleep(waited ? kCalmAfterZoom + kCalmAfterSettling : kCalmAfterZoom, stop);
}

/// Empty on failure. The system's temporary folder won't do: the users of a PC may share it.
QUrl saveThumbnail(const cv::Mat& frame) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) +
                      "/Korvel/Zevudo-verezod/Thumbnail");
    const QString path = folder.filePath("SmartWhiteBoard.jpg");
    const QImage image(frame.data, frame.cols, frame.rows, static_cast<qsizetype>(frame.step),
                       QImage::Format_BGR888);
    if (!folder.mkpath(".") || !image.save(path, "JPG")) {
        LOG_W() << "failed to save the scanned picture: " << path;
        return {};
    }
    return QUrl::fromLocalFile(path);
}

}  // namespace

void WhiteboardScan::StartScanThread(Sources sources) {
    StopScanThread();
    // The thread before may be in the middle of a picture. The new one waits for it, and the window doesn't.
    thread_ = std::jthread([this, sources = std::move(sources),
                            before = std::move(thread_)](const std::stop_token& stop) mutable {
        platform::nameThisThread("whiteboard scan");
        if (before.joinable()) {
            LOG_I() << "Enter Joinable";
            before.join();
        }
        LOG_I() << "Exit Joinable";
        run(stop, sources);
    });
}

void WhiteboardScan::run(const std::stop_token& stop, const Sources& sources) try {
    if (sources.turningBack && !sleep(kTurningBack, stop)) return;
    const auto start = platform::clock::now();
    if (!awaitCalmCamera(stop, sources)) return;
    WhiteboardDetectors detectors;
    LOG_I() << "zoom changed 100 cost : " << (platform::clock::now() - start) / 1ms;

    while (!stop.stop_requested()) {
        const cv::Mat frame = convertQVideoFrameToMat(sources.frame());
        if (frame.empty()) {
            sleep(kPollingPause, stop);
            continue;
        }
        LOG_I() << "virtual_camera_opened_: " << true;
        Result result{.boards = detectors.DetectorWhiteBoard(frame), .picture = {frame.cols, frame.rows}};
        if (!result.boards.isEmpty()) result.thumbnail = saveThumbnail(frame);
        const auto tell = [this, stop, result] {
            if (!stop.stop_requested()) emit scanned(result);
        };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
        if (!result.boards.isEmpty()) return;
        sleep(kPauseBetweenLooks, stop);
    }
} catch (const std::exception& error) {
    LOG_E() << "the scan for whiteboards failed: " << error.what();
}

}  // namespace Webcam

#include "moc_whiteboard_scan.cpp"
