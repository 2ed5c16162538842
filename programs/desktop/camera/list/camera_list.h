#pragma once

#include <QList>
#include <QObject>
#include <QThreadPool>
#include <QTimer>
#include <memory>
#include <vector>

#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;
struct CameraLink;

/// The connected cameras, in the order of their serial numbers. It looks for them every three seconds. New
/// ones are read completely before they are in the list, each on a thread of its own; all else happens on the
/// GUI thread.
class CameraList : public QObject {
    Q_OBJECT

public:
    using Cameras = QList<std::shared_ptr<CameraKorva>>;

    CameraList();
    /// Waits for the camera that is being read.
    ~CameraList() override;

    /// A camera stays the same object as long as it is connected.
    const Cameras& cameras() const { return cameras_; }
    /// The system has a camera, though it may not be in the list yet.
    bool anyConnected() const { return anyConnected_; }

public slots:
    /// Looks now, unless it does already, and from now on again and again.
    void look();
    /// Looks as soon as it can: something was plugged in or out.
    void lookSoon();

signals:
    /// A new camera, which isn't read yet, and may never get into the list.
    void found(Webcam::CameraKorva& camera);
    void anyConnectedChanged();
    /// New cameras have said who they are, in the list's order, and will be in it when the rest is read.
    void identified(const QList<Webcam::CameraLink>& cameras);
    /// The cameras that were connected before are told for the last time.
    void changed(const Webcam::CameraList::Cameras& before);
    /// No other camera is connected that answers.
    void complete();

private:
    void compare(std::vector<uvc::UVCCameraInfo> found);
    std::shared_ptr<CameraKorva> cameraFor(const uvc::UVCCameraInfo& record);
    void readNewCameras();
    std::vector<CameraKorva*> read(const std::vector<CameraKorva*>& cameras);
    void tellIdentified(const std::vector<CameraKorva*>& cameras);
    void adopt(const std::vector<CameraKorva*>& leftOut);

    Cameras cameras_;
    std::vector<uvc::UVCCameraInfo> records_;  ///< Of what the system had when it was last looked at.
    Cameras next_;                             ///< The list to be, while its new cameras are read.
    bool looking_ = false;
    bool anyConnected_ = false;
    QTimer timer_;
    QThreadPool worker_;
};

}  // namespace Webcam
