import QtQuick
import QtQuick.Layouts
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../guide"

/// Lies over the picture of the tracking angles and tells, once, in two steps how an edge is set.
Rectangle {
    id: guide

    /// 1 is about the edges, 2 about the arrows.
    property int step: 1

    function finish() {
        Settings.enableTrackRegionGuide = false
        TrackAreaSurface.isGuiding = false
    }

    radius: KorUI.radiusStandard
    color: KorUI.mask01
    onVisibleChanged: step = 1

    // Doing what a step asks for counts like its button.
    Connections {
        target: TrackAreaSurface
        enabled: guide.visible

        function onEditStateChanged() { guide.step = 2 }
        function onEdgePlaced() { guide.finish() }
    }
    ColumnLayout {
        anchors.centerIn: parent
        width: parent.width - 128
        spacing: 16

        Text {
            Layout.fillWidth: true
            text: guide.step === 1 ? TS.korTr("tracking_angle_setting_guide_step_1")
                                   : TS.korTr("tracking_angle_setting_guide_step_2")
            color: KorUI.white100
            font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.Medium }
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
        }
        GuideButton {
            Layout.alignment: Qt.AlignHCenter
            text: guide.step === 1 ? TS.korTr("next_step_button") : TS.korTr("Got it")
            onClicked: {
                if (guide.step++ === 2)
                    guide.finish()
            }
        }
    }
}
