pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../custom"
import "../modules/cuspopup"
import "../modules/popup"
import "../modules/preference"

/// The pop-ups of the page of logs.
Item {
    id: feature

    /// The camera that has last been made a disk, until it has gone. Once it is plugged in again, it is another object.
    property CameraKorva leaving
    /// Its serial number.
    property string disk

    onLeavingChanged: {
        if (leaving)
            disk = leaving.serialNum
    }

    LazyPopup {
        name: "cameraLogPop"

        CameraLogPop {
            onConfirmed: {
                feature.leaving = Zeruzezera.camera
                awaited.name = Zeruzezera.camera.casingName
                awaited.start()
            }
        }
    }
    // With the camera goes the part of the page that says where its logs are. A camera that refuses stays.
    Timer {
        id: awaited

        property string name

        interval: 10000
    }
    Connections {
        target: Zeruzezera

        function onCameraListChanged() {
            const found = Zeruzezera.cameraList.find(camera => camera.serialNum === feature.disk)
            if (found && found !== feature.leaving) {
                logsOnDisk.close()
                CameraLogUploader.hasDeviceLog = false
            } else if (!found && awaited.running) {
                awaited.stop()
                logsOnDisk.open({ titleStr: TS.korTr("camera_logs_on_disk%1").arg(awaited.name) })
            }
        }
    }
    Connections {
        target: CameraLogUploader

        function onHasDeviceLogChanged() {
            if (CameraLogUploader.hasDeviceLog)
                feature.leaving = Zeruzezera.camera
            else
                diskHint.close()
        }
    }
    LazyPopup {
        id: logsOnDisk

        NoticePop { description: TS.korTr("device_in_upan") }
    }
    LazyPopup {
        name: "uploadLogPop"

        UploadLog {
            onOpenDeviceLogTipsPop: diskHint.open()
        }
    }
    LazyPopup {
        id: diskHint

        NoticePop {
            titleStr: TS.korTr("device_in_upan")
            onOkClicked: CameraLogUploader.hasDeviceLog = false
        }
    }
}
