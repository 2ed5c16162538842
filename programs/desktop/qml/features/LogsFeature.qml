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
    LazyPopup {
        name: "cameraLogPop"

        CameraLogPop {
            onConfirmed: {
                awaited.camera = Zeruzezera.camera
                awaited.disk = awaited.camera.casingName
                awaited.start()
            }
        }
    }
    // With the camera goes the part of the page that says where its logs are. A camera that refuses stays.
    Timer {
        id: awaited

        property CameraKorva camera
        property string disk

        interval: 10000
    }
    Connections {
        target: Zeruzezera
        enabled: awaited.running

        function onCameraChanged() {
            if (Zeruzezera.cameraList.includes(awaited.camera))
                return
            awaited.stop()
            logsOnDisk.open({ titleStr: TS.korTr("camera_logs_on_disk%1").arg(awaited.disk) })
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
