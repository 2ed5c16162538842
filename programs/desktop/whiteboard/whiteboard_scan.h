#pragma once

#include <QObject>
#include <QUrl>
#include <QVideoFrame>
#include <functional>
#include <thread>

#include "desktop/whiteboard/rectangles_file.h"

namespace Webcam {

/// Looks for whiteboards on a thread of its own, about once a second, until it has found one or is stopped.
/// Only its destruction waits for that thread.
class WhiteboardScan : public QObject {
    Q_OBJECT

public:
    /// The functions are called on the scan's thread.
    struct Sources {
        /// The camera comes from a mode in which it looked elsewhere, and needs time to turn back.
        bool turningBack = false;
        /// Whether the camera is still setting itself up for the whiteboard.
        std::function<bool()> cameraSettles;
        /// The latest picture; invalid while there is none to scan.
        std::function<QVideoFrame()> frame;
    };
    struct Result {
        QList<BoardCorners> boards;
        QSize picture;
        QUrl thumbnail;  ///< The scanned picture, if there are boards in it.
    };

    /// A scan that is under way is stopped first.
    void StartScanThread(Sources sources);
    /// Nothing more is heard of the scan that is under way.
    void StopScanThread() { thread_.request_stop(); }

signals:
    /// After each look at a picture, on this object's thread. One with boards is the scan's last.
    void scanned(const Webcam::WhiteboardScan::Result& result);

private:
    void run(const std::stop_token& stop, const Sources& sources);

    std::jthread thread_;
};

}  // namespace Webcam
