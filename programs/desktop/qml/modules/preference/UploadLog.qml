import QtQuick
import QtQuick.Templates as T
import KorTS 1.0
import Webcam 1.0
import "../../custom"
import "../others"
import "logs"

/// Asks for a day and a description, uploads that day's logs, and tells how it went.
UpdateSheet {
    id: sheet

    enum UploadState { UploadSetting, Uploading, UploadFinished, UploadFailed }

    property int uploadState: UploadLog.UploadSetting
    /// The user has cancelled, and the run has yet to end.
    property bool cancelling: false
    /// The uploader's errCode for a run that the user has cancelled.
    readonly property int cancelledCode: 4

    /// The pop-up has closed, and the camera is still a disk.
    signal openDeviceLogTipsPop()

    function upload() {
        CameraLogUploader.logDate = form.selectedDate
        CameraLogUploader.logInfo = form.problemDescription
        CameraLogUploader.startLogUpload()
        uploadState = UploadLog.Uploading
    }

    function leave() {
        if (uploadState === UploadLog.Uploading)
            CameraLogUploader.cancelLogUpload()
        close()
        if (CameraLogUploader.hasDeviceLog)
            openDeviceLogTipsPop()
    }

    function copyLogId() {
        if (CameraLogUploader.hostID === "")
            return
        QmlHelper.copyToClipboard(CameraLogUploader.hostID)
        copied.show = true
    }

    height: uploadState === UploadLog.UploadSetting ? Math.min(528, T.Overlay.overlay?.height ?? 528) : 346
    padding: 0
    onAboutToShow: {
        uploadState = UploadLog.UploadSetting
        cancelling = false
        form.reset()
    }

    Connections {
        target: CameraLogUploader

        function onProgressChanged() {
            if (CameraLogUploader.progress > 0 && CameraLogUploader.progress < 100)
                sheet.uploadState = UploadLog.Uploading
        }
        function onUploadFinished(success) {
            sheet.cancelling = false
            if (sheet.uploadState !== UploadLog.Uploading)
                return
            sheet.uploadState = success ? UploadLog.UploadFinished
                              : CameraLogUploader.errCode === sheet.cancelledCode ? UploadLog.UploadSetting
                                                                                  : UploadLog.UploadFailed
        }
    }

    SheetTitleBar {
        id: titleBar
        title: TS.korTr("upload_log")
        onCloseClicked: sheet.leave()
    }

    Item {
        anchors { fill: parent; margins: 24; topMargin: titleBar.height + 20 }

        UploadLogForm {
            id: form
            anchors.fill: parent
            visible: sheet.uploadState === UploadLog.UploadSetting
            onSubmitted: sheet.upload()
        }
        UploadLogStatus {
            anchors.fill: parent
            visible: sheet.uploadState === UploadLog.Uploading
            picture: "qrc:/image/images/uploadLog/uploading.png"
            message: TS.korTr("upload_log_progress%1").arg(CameraLogUploader.progress)
            progress: CameraLogUploader.progress / 100
            button { text: TS.korTr("pop_cancel"); enabled: !sheet.cancelling }
            button.onClicked: {
                sheet.cancelling = true
                CameraLogUploader.cancelLogUpload()
            }
        }
        UploadLogStatus {
            anchors.fill: parent
            visible: sheet.uploadState === UploadLog.UploadFinished
            picture: "qrc:/image/images/uploadLog/upload_success.png"
            message: TS.korTr("upload_log_success")
            button { text: TS.korTr("copy_log_id"); primary: true }
            button.onClicked: sheet.copyLogId()
        }
        UploadLogStatus {
            anchors.fill: parent
            visible: sheet.uploadState === UploadLog.UploadFailed
            picture: "qrc:/image/images/uploadLog/upload_fail.png"
            message: CameraLogUploader.err ? TS.korTr("upload_log_fail%1").arg(CameraLogUploader.err) : ""
            button { text: TS.korTr("reupload_log"); primary: true }
            button.onClicked: {
                CameraLogUploader.startLogUpload(true)
                sheet.uploadState = UploadLog.Uploading
            }
        }
    }

    Notice {
        id: copied
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.top; bottomMargin: 8 }
        text: TS.korTr("copy_id_success")
        kind: "success"
        timeoutMs: 2000
    }
}
