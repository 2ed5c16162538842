pragma ComponentBehavior: Bound

import QtQuick
import Qt.labs.platform as Platform
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// Fills the current script from a text file: it offers the choice of one, and shows the import while it runs.
Item {
    id: panel

    /// A file is being dragged over the editor.
    property bool isDragOver: false
    /// The file that waits until the panel shows that it is busy; empty when none does.
    property string pendingImportPath: ""
    readonly property bool isImportBusy: pendingImportPath !== "" || TeleprompterViewModel.importInProgress
    /// How far a file is read isn't known; the bar only shows that something goes on.
    property real importVisualProgress: 0

    /// Emitted before the import begins.
    signal aboutToImport()
    signal failed(string errorMessage)

    function importFile(fileUrlOrPath) {
        if (!isImportBusy)
            pendingImportPath = fileUrlOrPath
    }

    function startPending() {
        aboutToImport()
        if (!TeleprompterViewModel.startImportTextFileToCurrentScript(pendingImportPath))
            failed(TS.korTr("teleprompter_import_error_unknown"))
        pendingImportPath = ""
    }

    function cancel() {
        pendingImportPath = ""
        TeleprompterViewModel.cancelImport()
    }

    onIsImportBusyChanged: importVisualProgress = isImportBusy ? 0.28 : 0
    Window.onVisibilityChanged: if (Window.visibility === Window.Hidden) fileChoice.close()

    component PlainButton: CustomButton {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.max(136, implicitWidth)
        height: 36
        bgRadius: 10
        txtColor: KorUI.text01
        bgColor: KorUI.block02
        bgColorHover: KorUI.block03
    }

    Timer {
        interval: 0
        running: panel.pendingImportPath !== ""
        onTriggered: panel.startPending()
    }
    Timer {
        interval: 420
        repeat: true
        running: panel.isImportBusy
        onTriggered: panel.importVisualProgress = panel.importVisualProgress < 0.72 ? panel.importVisualProgress + 0.12 : 0.3
    }
    Connections {
        target: TeleprompterViewModel

        function onImportStateChanged() {
            if (TeleprompterViewModel.importState === TeleprompterViewModel.ImportFailed)
                panel.failed(TS.korTr(TeleprompterViewModel.importStatusKey))
        }
    }

    DashedFrame {
        anchors.fill: parent
        ink: panel.isDragOver ? KorUI.brandGreen : KorUI.text05
    }

    Column {
        anchors.centerIn: parent
        visible: !panel.isImportBusy
        spacing: 12

        KorIconText {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 36
            height: 36
            visible: panel.isDragOver
            text: KorIcon.iconAdd
            colorNormal: KorUI.brandGreen
        }
        PlainButton {
            visible: !panel.isDragOver
            text: TS.korTr("select_file")
            onClicked: fileChoice.open()
        }
        CustomText {
            anchors.horizontalCenter: parent.horizontalCenter
            text: TS.korTr("drag_txt_file_here")
            font.pixelSize: 13
            colorNormal: KorUI.text04
        }
    }
    Column {
        anchors.centerIn: parent
        visible: panel.isImportBusy
        spacing: 16

        Image {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 80
            height: 80
            source: "qrc:/image/images/teleprompter/import_file.png"
            mipmap: true
        }
        CustomText {
            anchors.horizontalCenter: parent.horizontalCenter
            text: TS.korTr("importing_file")
            font.pixelSize: 14
        }
        DefProgress {
            width: 240
            height: 6
            value: panel.importVisualProgress
            bgColor: KorUI.block02
            Accessible.name: TS.korTr("importing_file")

            Behavior on value {
                NumberAnimation { duration: 220; easing.type: Easing.OutCubic }
            }
        }
        PlainButton {
            text: TS.korTr("cancel")
            onClicked: panel.cancel()
        }
    }

    LazyPopup {
        id: fileChoice
        secondary: false

        Platform.FileDialog {
            title: TS.korTr("select_file")
            nameFilters: [TS.korTr("text_files") + " (*.txt)"]
            folder: Platform.StandardPaths.writableLocation(Platform.StandardPaths.DocumentsLocation)
            onAccepted: panel.importFile(file)
        }
    }
}
