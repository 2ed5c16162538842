import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// One edge of the tracking area: its angle, with buttons to look at it and to place it anew.
Rectangle {
    id: card

    /// Its number in the editor's editState.
    required property int edge
    /// The editor's property that holds its angle.
    required property string margin
    /// What the user calls it.
    required property string label
    /// Where the edge would lie if the user confirmed now, in degrees.
    required property real cameraAngle

    readonly property bool editing: TrackAreaSurface.editState === edge

    objectName: margin
    implicitHeight: 60
    radius: KorUI.radiusStandard
    color: editing ? KorUI.brandTransparent : KorUI.block01
    border { width: editing ? 1 : 0; color: KorUI.brandGreen }
    Accessible.role: Accessible.Grouping
    Accessible.name: label

    component Action: IconButton {
        implicitWidth: 26
        implicitHeight: 26
        radius: 6
    }

    CustomText {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 10; topMargin: 8 }
        text: card.label
        horizontalAlignment: Text.AlignLeft
        colorNormal: KorUI.text03
        colorDisable: KorUI.text05
    }
    RowLayout {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 6; leftMargin: 10 }
        spacing: 0

        CustomText {
            Layout.fillWidth: true
            text: Math.round(card.editing ? card.cameraAngle : TrackAreaSurface[card.margin]) + "°"
            font { pixelSize: 16; weight: Font.DemiBold }
            horizontalAlignment: Text.AlignLeft
            colorNormal: card.editing ? KorUI.brandText : KorUI.text01
            colorDisable: KorUI.text05
        }
        Action {
            visible: !card.editing
            enabled: TrackAreaSurface.editState === 0
            glyph: KorIcon.iconDingwei
            text: TS.korTr("tracking_angle_value_set_tip")
            onClicked: TrackAreaSurface.turnToEdge(card.edge)
        }
        Action {
            visible: card.editing
            glyph: KorIcon.iconGuanbi
            text: TS.korTr("pop_cancel")
            onClicked: TrackAreaSurface.editState = 0
        }
        // One button, so that Enter confirms what a click has begun.
        Action {
            focusPolicy: Qt.StrongFocus
            lit: card.editing
            glyph: card.editing ? KorIcon.iconDuigou : KorIcon.iconEdit
            text: TS.korTr(card.editing ? "pop_confirm" : "edit")
            onClicked: {
                if (card.editing)
                    TrackAreaSurface[card.margin] = card.cameraAngle
                else
                    TrackAreaSurface.editState = card.edge
            }
        }
    }
}
