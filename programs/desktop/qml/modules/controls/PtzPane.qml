import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../../custom"
import "../../def"
import "../areas"

/// The right panel's controls for where the camera looks and how near.
Item {
    readonly property bool dragging: pad.dragging || map.dragging || zoom.dragging

    function returnHome() {
        zoom.stopAllOperations()
        actions.returnHome()
    }

    implicitHeight: pauseAreas.offered ? pauseAreas.y + pauseAreas.height : row.height
    enabled: actions.camera !== null

    PtzActions { id: actions }

    component Reason: Hint {
        visible: text !== ""  // It lies over the controls.
        text: Webcam.PtzZeruzezera.enablePanTilt ? "" : TS.korTr("view_chosen_by_mode")
    }

    Row {
        id: row
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: map.visible && !map.upright ? 20 : 32

        DirectionPad {
            id: pad
            anchors.verticalCenter: parent.verticalCenter
            visible: actions.camera?.supportPTZDrag ?? false
            enabled: Webcam.PtzZeruzezera.enablePanTilt

            Reason {}
        }
        HostViewMap {
            id: map
            anchors.verticalCenter: parent.verticalCenter
            visible: actions.camera?.isHostCamera ?? false
            enabled: Webcam.PtzZeruzezera.enablePanTilt

            Reason {}
        }
        DefAdjustment {
            id: zoom
            objectName: "zoom"
            anchors.verticalCenter: parent.verticalCenter
            isActive: Webcam.PtzZeruzezera.enableZoom
            value: Webcam.PtzZeruzezera.zoom
            valueText: Webcam.PtzZeruzezera.zoom.toFixed(1)
            inputUnit: "x"
            minValue: 1
            maxValue: 4
            validator: RegularExpressionValidator { regularExpression: /^(4(\.0?)?|[1-3](\.\d)?)$/ }
            onAddPressAndHold: actions.zoomIn()
            onReducePressAndHold: actions.zoomOut()
            onConfirm: {
                actions.zoomTo(Math.max(minValue, Math.min(parseFloat(outValue), maxValue)))
                updateInputText()
            }
        }
    }
    AreaMenuEntry {
        id: pauseAreas

        readonly property bool offered: actions.camera?.supportAreaTrack ?? false

        y: row.height + 12
        visible: offered
        text: TS.korTr("set_pause_area")
        help: TS.korTr("pause_track_area_tooltip")
        inUse: Webcam.TrackForbiddenAreaSurface.enableForbiddenArea
        onClicked: Views.enterTrackForbidden.openPauseAreasDirectly()
    }
}
