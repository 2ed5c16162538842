import QtQuick
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../controls"

/// The toolbar's buttons for where the camera looks and how near.
Row {
    id: section

    readonly property real zoom: Webcam.PtzZeruzezera.zoom
    /// The button over which the toolbar lays the direction pad.
    readonly property alias joystick: joystick

    /// The pointer rests on the joystick, or a key has pressed it.
    signal showPtzPanel()
    signal resetClicked()
    /// A tooltip's text for this button; empty when the pointer has left.
    signal hint(string text, Item button)

    /// Disabled at a limit, it still tells why.
    component Tool: CustomButton {
        readonly property alias pointed: pointer.hovered
        property string tip: Accessible.name

        imageW: 20
        imageH: 20

        HoverHandler { id: pointer }
    }

    spacing: 4
    enabled: actions.camera !== null

    PtzActions { id: actions }

    CustomButton {
        id: joystick

        /// Without a gimbal there is nothing to move until the camera zooms in.
        readonly property bool hasPanel: enabled && (actions.camera?.supportPTZDrag || section.zoom > 1)

        enabled: Webcam.PtzZeruzezera.enablePanTilt
        imgtext: KorIcon.iconYaoganqiu
        Accessible.name: TS.korTr("ptz_joystick")
        onMouseClicked: if (hasPanel && !hovered) section.showPtzPanel()

        Timer {
            interval: 300
            running: joystick.hovered && joystick.hasPanel
            onTriggered: section.showPtzPanel()
        }
    }
    Tool {
        enabled: Webcam.PtzZeruzezera.enableZoom && section.zoom > 1
        imgtext: KorIcon.iconASuoxiaoxin
        Accessible.name: TS.korTr("ptz_zoom_out")
        tip: section.zoom > 1 ? Accessible.name : TS.korTr("zoom_min_value%1").arg(1)
        onPointedChanged: section.hint(pointed ? tip : "", this)
        onMouseClicked: {
            actions.zoomOut()
            Webcam.Zeruzezera.reportToolbarClickEvent("zoom-")
        }
    }
    Text {
        anchors.verticalCenter: parent.verticalCenter
        width: 40
        horizontalAlignment: Text.AlignHCenter
        text: section.zoom.toFixed(1) + "x"
        color: Webcam.PtzZeruzezera.enableZoom ? KorUI.text01 : KorUI.text05
        font { family: KorUI.fontFamily; pixelSize: 14 }
    }
    Tool {
        enabled: Webcam.PtzZeruzezera.enableZoom && section.zoom < 4
        imgtext: KorIcon.iconAFangdaxin
        Accessible.name: TS.korTr("ptz_zoom_in")
        tip: section.zoom < 4 ? Accessible.name : TS.korTr("zoom_max_value%1").arg(4)
        onPointedChanged: section.hint(pointed ? tip : "", this)
        onMouseClicked: {
            actions.zoomIn()
            Webcam.Zeruzezera.reportToolbarClickEvent("zoom+")
        }
    }
    Tool {
        enabled: Webcam.PtzZeruzezera.enablePanTilt
        imgtext: KorIcon.iconZhongzhi1
        Accessible.name: TS.korTr("smartboard_reset")
        onPointedChanged: section.hint(pointed ? tip : "", this)
        onMouseClicked: {
            section.resetClicked()
            actions.returnHome()
            Webcam.Zeruzezera.reportToolbarClickEvent("reset")
        }
    }
}
