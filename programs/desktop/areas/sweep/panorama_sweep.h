#pragma once

#include <QObject>
#include <QVideoFrame>
#include <functional>
#include <thread>
#include <vector>

#include "desktop/areas/gimbal.h"
#include "desktop/areas/sweep/panorama_files.h"
#include "desktop/camera/device/camera_link.h"

namespace Webcam {

/// Makes a panorama on a thread of its own: turns the gimbal through its stops, takes a picture at each,
/// turns back, stitches the pictures and stores the result. Its signals come on this object's thread, and
/// none after cancel().
class PanoramaSweep : public QObject {
    Q_OBJECT

public:
    /// All that a sweep uses, so that it ends on the camera on which it began.
    struct Order {
        CameraLink camera;
        PictureForm form;
        PanoramaFiles files;
        /// The camera's picture; invalid while there is none. Called on the sweep's thread.
        std::function<QVideoFrame()> frame;
    };
    enum class Stage { Turning, Stitching };

    ~PanoramaSweep() override { cancelAndWait(); }

    /// A sweep that is under way is cancelled, and waited for.
    void start(Order order);
    /// Returns at once. The gimbal stays where it is.
    void cancel() { thread_.request_stop(); }
    /// Returns when the thread has ended and all that waited for that has run.
    void cancelAndWait();
    /// Runs a step now or, while a sweep's thread runs, when that has ended. Until then the sweep may still
    /// command its camera and write its files.
    void whenEnded(std::function<void()> step);

signals:
    /// `share` is of the whole work, from 0 to 1.
    void progressed(Webcam::PanoramaSweep::Stage stage, double share);
    /// After a failure the files of an earlier panorama are still there.
    void finished(bool stored);

private:
    void join();

    std::jthread thread_;
    std::vector<std::function<void()>> waiting_;
};

}  // namespace Webcam
