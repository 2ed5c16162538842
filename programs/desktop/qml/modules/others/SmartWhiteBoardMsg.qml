pragma ComponentBehavior: Bound

import QtMultimedia
import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../camera"
import "../toolbar/popup"

/// The smart whiteboard's window: the live picture while it is scanned, the boards that were found, and the corner
/// editor.
ToolbarPopup {
    id: sheet

    /// It opens in the middle of this window, or of its screen while that window is away.
    required property var mainWindow
    readonly property bool alone: Zeruzezera.mainWindowState === Zeruzezera.Away

    readonly property bool adjusting: SmartVideo.adjustSmartWhite
    readonly property bool found: SmartVideo.smartWhiteCount > 0
    readonly property bool misshapen: adjusting && !editor.valid

    function defaultArea() {
        const x = editor.width / 2, y = editor.height / 2, reach = SmartVideo.landScreen ? 200 : 50
        return [Qt.point(x - reach, y - 100), Qt.point(x + reach, y - 100),
                Qt.point(x + reach, y + 100), Qt.point(x - reach, y + 100)]
    }
    function adjust() {
        SmartVideo.adjustSmartWhite = true
        scanLine.stop()
        const stored = found ? SmartVideo.getCurSmartWhitePoints(SmartVideo.curUseID, editor.width, editor.height) : []
        editor.points = stored.length > 0 ? stored.map(point => Qt.point(point.x, point.y)) : defaultArea()
    }
    function cancelOrRescan() {
        if (adjusting)
            SmartVideo.adjustSmartWhite = false
        else
            SmartVideo.rescanWhiteBoard()
    }
    function use() {
        if (Settings.enableSmartboardPop())
            Settings.setSmartboardPop(false)
        if (adjusting)
            SmartVideo.sendAndConvert(SmartVideo.curUseID, editor.points, editor.width, editor.height)
        SmartVideo.isSmartboard = false
        SmartVideo.reportUseEvent()
    }
    function leave() {
        modes.leaveSmartWhiteboard()
    }
    function centre() {
        Views.centre(sheet, alone ? Zeruzezera.screenAvailableGeometryForWindow(mainWindow) : mainWindow)
    }

    objectName: "smartWhiteboardWindow"
    title: TS.korTr("smartboard_name")
    flags: Qt.Dialog | Qt.FramelessWindowHint | Qt.WindowStaysOnTopHint
    modality: Qt.ApplicationModal
    transientParent: alone ? null : mainWindow
    width: 642
    height: 474
    radius: 10
    color: KorUI.bg02
    onClosing: leave()
    Component.onCompleted: SmartVideo.videoSurface = video.videoSink

    component BarButton: CustomButton {
        Layout.preferredHeight: 40
        Layout.minimumWidth: 96
        enabled: !SmartVideo.enableScanLine && !sheet.misshapen
        bgRadius: 6
        bgColorDisable: KorUI.block01
        txtColorDisable: KorUI.text05
        font.weight: Font.Medium
    }

    CameraModes { id: modes }

    Item {
        id: titleBar
        width: parent.width
        height: 48

        DragHandler {
            target: null
            onActiveChanged: if (active) sheet.startSystemMove()
        }
        CustomText {
            anchors.centerIn: parent
            text: sheet.title
            font { pixelSize: 16; weight: Font.Medium }
        }
        IconButton {
            objectName: "closeWhiteboard"
            anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter }
            width: 32
            height: 32
            radius: 3
            glyph: KorIcon.iconGuanbi
            glyphSize: 20
            hasToolTip: false
            text: TS.korTr("window_close")
            onClicked: sheet.leave()
        }
    }

    Rectangle {
        id: picture
        anchors { top: titleBar.bottom; topMargin: 1; horizontalCenter: parent.horizontalCenter }
        width: 640
        height: 360
        clip: true
        color: KorUI.black

        VideoOutput {
            id: video
            anchors.fill: parent
        }
        WheelHandler {
            enabled: Zeruzezera.camera !== null
            acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
            onWheel: wheel => wheel.angleDelta.y > 0 ? PtzZeruzezera.addZoom(0.1) : PtzZeruzezera.reduceZoom(0.1)
        }
        ScanLine {
            id: scanLine
            scanning: SmartVideo.enableScanLine
        }
        SmartWhiteBoardBox {
            id: editor
            anchors.centerIn: parent
            width: SmartVideo.landScreen ? picture.width : Math.round(picture.height * 9 / 16)
            height: SmartVideo.landScreen ? picture.width * 9 / 16 : picture.height
            visible: SmartVideo.smartWhiteAutobox
            clip: true
        }
        ScannedBoards {
            anchors { left: parent.left; leftMargin: 15; bottom: parent.bottom; bottomMargin: 15 }
            visible: sheet.found && !sheet.adjusting
        }
        DefAdjustment {
            objectName: "whiteboardZoom"
            anchors { left: parent.left; leftMargin: 15; bottom: parent.bottom; bottomMargin: 15 }
            visible: sheet.adjusting && SmartVideo.showZoom
            color: KorUI.bg03
            value: PtzZeruzezera.zoom
            valueText: Zeruzezera.camera ? PtzZeruzezera.zoom.toFixed(1) : "1"
            inputUnit: "x"
            minValue: 1
            maxValue: 4
            validator: RegularExpressionValidator { regularExpression: /^(4(\.0?)?|[1-3](\.\d)?)$/ }
            onAddPressAndHold: PtzZeruzezera.addZoom(0.1)
            onReducePressAndHold: PtzZeruzezera.reduceZoom(0.1)
            onConfirm: {
                PtzZeruzezera.zoom = Math.max(minValue, Math.min(parseFloat(outValue), maxValue))
                updateInputText()
            }
        }
        Notice {
            objectName: "noBoardHint"
            anchors { top: parent.top; topMargin: 7; horizontalCenter: parent.horizontalCenter }
            show: !sheet.adjusting && SmartVideo.smartWhiteCount === 0  // It is -1 until the picture was looked at.
            lasting: true
            text: TS.korTr("toast_unseeboard")
        }
        CustomToastEnter {
            objectName: "misshapenNotice"
            anchors { top: parent.top; topMargin: 12; horizontalCenter: parent.horizontalCenter }
            visible: sheet.misshapen
            textTopMargin: 12
            textBottomMargin: 12
            radius: KorUI.radiusStandard
            text: TS.korTr("smartboard_nouse")
            popText: TS.korTr("smartboard_reset")
            Accessible.role: Accessible.AlertMessage
            Accessible.name: text
            onClicked: editor.points = sheet.defaultArea()
        }
    }

    RowLayout {
        anchors { left: parent.left; right: parent.right; leftMargin: 12; rightMargin: 12; bottom: parent.bottom }
        height: 64
        spacing: 12

        CustomButton {
            objectName: "adjustCorners"
            Layout.preferredWidth: 40
            Layout.preferredHeight: 40
            visible: !sheet.adjusting
            showInco: true
            pictext: KorIcon.iconShoudongtiaozheng
            picW: 20
            picH: 20
            iconColor: KorUI.text01
            bgRadius: 6
            bgColor: KorUI.block02
            bgColorHover: KorUI.block03
            Accessible.name: TS.korTr("smartboard_adjust")
            onClicked: sheet.adjust()

            Hint { text: TS.korTr("smartboard_adjust") }
        }
        Row {
            visible: sheet.adjusting
            leftPadding: 10
            spacing: 8

            KorIconText {
                width: 20
                height: 20
                text: KorIcon.iconShoudongtiaozheng
            }
            CustomText {
                height: 20
                text: TS.korTr("smartboard_adjust")
                font.pixelSize: 13
            }
        }
        Item { Layout.fillWidth: true }
        BarButton {
            objectName: "rescan"
            text: TS.korTr(sheet.adjusting ? "smartboard_cancel" : "smartboard_rescan")
            txtColor: KorUI.text01
            bgColor: KorUI.block02
            bgColorHover: KorUI.block03
            onClicked: sheet.cancelOrRescan()
        }
        BarButton {
            objectName: "useBoard"
            text: TS.korTr(sheet.adjusting ? "pop_confirm" : "smartboard_useboard")
            bgColor: KorUI.brandGreen
            bgColorHover: KorUI.brandGreenLighter
            onClicked: sheet.use()
        }
    }
}
