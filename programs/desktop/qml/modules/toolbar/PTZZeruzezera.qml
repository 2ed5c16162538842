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

    /// The pointer rests on the joystick, or a key has pressed it.
    signal showPtzPanel()
    signal resetClicked()
    /// A tooltip's text for this button; empty when the pointer has left.
    signal hint(string text, Item button)

    function limitText(key, limit) {
        return TS.korTr(key).arg(limit)
    }

    // A button at its limit is disabled, and tells why all the same.
    component Slot: Item {
        property alias button: button
        property alias hovered: pointer.hovered
        property string tip

        width: button.width
        height: button.height

        HoverHandler { id: pointer }
        CustomButton {
            id: button
            imageW: 20
            imageH: 20
        }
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
    Slot {
        tip: section.zoom > 1 ? TS.korTr("ptz_zoom_out") : section.limitText("zoom_min_value%1", 1)
        onHoveredChanged: section.hint(hovered ? tip : "", this)
        button {
            enabled: Webcam.PtzZeruzezera.enableZoom && section.zoom > 1
            imgtext: KorIcon.iconASuoxiaoxin
            onMouseClicked: {
                actions.zoomOut()
                Webcam.Zeruzezera.reportToolbarClickEvent("zoom-")
            }
        }
        Accessible.name: TS.korTr("ptz_zoom_out")
    }
    Text {
        anchors.verticalCenter: parent.verticalCenter
        width: 40
        horizontalAlignment: Text.AlignHCenter
        text: section.zoom.toFixed(1) + "x"
        color: Webcam.PtzZeruzezera.enableZoom ? KorUI.text01 : KorUI.text05
        font { family: KorUI.fontFamily; pixelSize: 14 }
    }
    Slot {
        tip: section.zoom < 4 ? TS.korTr("ptz_zoom_in") : section.limitText("zoom_max_value%1", 4)
        onHoveredChanged: section.hint(hovered ? tip : "", this)
        button {
            enabled: Webcam.PtzZeruzezera.enableZoom && section.zoom < 4
            imgtext: KorIcon.iconAFangdaxin
            onMouseClicked: {
                actions.zoomIn()
                Webcam.Zeruzezera.reportToolbarClickEvent("zoom+")
            }
        }
        Accessible.name: TS.korTr("ptz_zoom_in")
    }
    CustomButton {
        enabled: Webcam.PtzZeruzezera.enablePanTilt
        imgtext: KorIcon.iconZhongzhi1
        imageW: 20
        imageH: 20
        Accessible.name: TS.korTr("smartboard_reset")
        onHoveredChanged: section.hint(hovered ? Accessible.name : "", this)
        onMouseClicked: {
            section.resetClicked()
            actions.returnHome()
            Webcam.Zeruzezera.reportToolbarClickEvent("reset")
        }
    }
}
