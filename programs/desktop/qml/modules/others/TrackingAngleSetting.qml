pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../areas"

/// The editor of the angles within which the camera tracks.
AreaSheet {
    id: sheet

    readonly property bool inUse: TrackAreaSurface.enableTrackArea
    readonly property bool guiding: inUse && TrackAreaSurface.isGuiding
    /// `edge` is the number in the editor's editState.
    readonly property var edges: [
        { edge: 3, margin: "leftMargin", side: true, label: "tracking_angle_left", placed: "tracking_angle_left_setting_toast" },
        { edge: 4, margin: "rightMargin", side: true, label: "tracking_angle_right", placed: "tracking_angle_right_setting_toast" },
        { edge: 1, margin: "topMargin", side: false, label: "tracking_angle_top", placed: "tracking_angle_top_setting_toast" },
        { edge: 2, margin: "bottomMargin", side: false, label: "tracking_angle_bottom", placed: "tracking_angle_bottom_setting_toast" }
    ]
    readonly property var edited: edges.find(one => one.edge === TrackAreaSurface.editState)

    function toggle() {
        TrackAreaSurface.editState = 0
        TrackAreaSurface.enableTrackArea = !inUse
        TrackAreaSurface.isGuiding = inUse && Settings.enableTrackRegionGuide
    }
    function warnTooNarrow(side) {
        notify(side ? "tracking_angle_setting_title_horizontal_%1" : "tracking_angle_setting_title_vertical_%1",
               { value: String(TrackAreaSurface.leastSize) })
    }
    function wholeDegrees(angle) {
        return Math.round(Math.abs(angle)) + "°"
    }

    objectName: "trackingAngles"
    title: TS.korTr("track_area_angle_setting")
    onCloseRequested: TrackAreaSurface.enterSettingPage = false

    Binding {
        target: TrackAreaSurface
        property: "videoSurface"
        value: sheet.visible ? picture.videoSink : null
    }
    Connections {
        target: TrackAreaSurface

        function onEdgePlaced(edge) {
            sheet.notify(sheet.edges.find(one => one.edge === edge).placed, { kind: "success" })
            if (TrackAreaSurface.editState === edge)
                TrackAreaSurface.editState = 0
        }
        function onAreaReset() { sheet.notify("tracking_angle_reset_toast", { kind: "success" }) }
        function onHorizontalMarginToSmall() { sheet.warnTooNarrow(true) }
        function onVerticalMarginToSmall() { sheet.warnTooNarrow(false) }
        function onReachTheThreshold() { sheet.warnTooNarrow(sheet.edited.side) }
    }

    rows: [
        DefGestureControl {
            Layout.fillWidth: true
            labelName: TS.korTr("enable_tracking_angle")
            labelFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 14, weight: Font.Medium })
            checked: sheet.inUse
            onToggle: sheet.toggle()
        },
        Text {
            Layout.fillWidth: true
            Layout.topMargin: -6
            text: TS.korTr("disenable_tracking_angle_tip")
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
            wrapMode: Text.Wrap
        },
        AreaPicture {
            id: picture
            Layout.topMargin: 4
            color: sheet.inUse ? KorUI.black : KorUI.block01
            turnable: sheet.inUse && !(sheet.guiding && guide.step === 1)

            marks: [
                CustomText {
                    anchors.centerIn: parent
                    visible: !sheet.inUse
                    text: TS.korTr("tracking_angle_off")
                    font.pixelSize: 13
                    colorNormal: KorUI.text04
                },
                // The edge that is being placed goes through the middle of the picture.
                Rectangle {
                    anchors.centerIn: parent
                    width: sheet.edited?.side ? 2 : parent.width
                    height: sheet.edited?.side ? parent.height : 2
                    visible: sheet.edited !== undefined
                    color: KorUI.brandGreen
                },
                AnglesGuide {
                    id: guide
                    anchors.fill: parent
                    visible: sheet.guiding
                }
            ]
        },
        RowLayout {
            enabled: sheet.inUse
            spacing: 8

            Repeater {
                model: sheet.edges

                EdgeCard {
                    required property var modelData

                    Layout.fillWidth: true
                    edge: modelData.edge
                    margin: modelData.margin
                    label: TS.korTr(modelData.label)
                    cameraAngle: modelData.side ? TrackAreaSurface.currentYaw : TrackAreaSurface.currentPitch
                    border.width: editing || (sheet.guiding && guide.step === 1) ? 1 : 0
                }
            }
        },
        RowLayout {
            Layout.topMargin: 4
            enabled: sheet.inUse
            spacing: 12

            CustomText {
                text: TS.korTr("current.ptz.angle")
                colorNormal: KorUI.text03
                colorDisable: KorUI.text05
            }
            CustomText {
                text: TS.korTr("pitch:") + " " + sheet.wholeDegrees(TrackAreaSurface.currentPitch)
                colorDisable: KorUI.text05
            }
            CustomText {
                Layout.fillWidth: true
                text: TS.korTr("yaw:") + " " + sheet.wholeDegrees(TrackAreaSurface.currentYaw)
                horizontalAlignment: Text.AlignLeft
                colorDisable: KorUI.text05
            }
            DialogButton {
                implicitHeight: 32
                text: TS.korTr("tracking_angle_reset")
                onClicked: {
                    TrackAreaSurface.editState = 0
                    TrackAreaSurface.resetTrackArea()
                }
            }
        }
    ]
}
