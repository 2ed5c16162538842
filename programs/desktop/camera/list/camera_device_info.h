#pragma once

#include <QStandardItemModel>

#include "desktop/camera/list/camera_list.h"

namespace Webcam {

/// The connected cameras as rows for the views that let the user choose one or tell about each. QML knows it
/// as "CameraDeviceInfo".
class CameraDeviceInfo : public QStandardItemModel {
    Q_OBJECT

public:
    CameraDeviceInfo();

    /// One row a camera, in their order. A row that stays is only written anew, so that a button of it which
    /// the user presses meanwhile does its work.
    void setCameras(const CameraList::Cameras& cameras);
    void setName(int cameraIndex, const QString& name);
    /// Newer firmware for a camera: `update` when it can be downloaded, `upgrade` when it only has to be
    /// installed.
    void updateVersionInfo(const QString& serial, const QString& version, const QStringList& notes,
                           bool update, bool upgrade);
};

}  // namespace Webcam
