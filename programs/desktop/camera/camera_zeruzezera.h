#pragma once

#include "desktop/common/single.h"
#include "desktop/common/user_interface.h"

namespace Webcam {

/// The connected cameras and the active one among them, through which the user interface reaches everything that has to
/// do with cameras. QML knows it as "Zeruzezera".
class CameraZeruzezera : public UserInterface, public Single<CameraZeruzezera> {
    Q_OBJECT
    Q_PROPERTY(QObject* camera READ camera NOTIFY cameraChanged)

public:
    /// The active camera; null while none is connected.
    QObject* camera() const { return nullptr; }

public slots:
    /// Looks for cameras now.
    void onRefreshingCameras() {}
    /// A device was plugged in or out.
    void onDeviceChanged() { onRefreshingCameras(); }

signals:
    void cameraChanged();
};

}  // namespace Webcam
