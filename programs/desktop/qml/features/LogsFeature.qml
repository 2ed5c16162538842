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

        CameraLogPop {}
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
