import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The top of the recorder's window: what the recorder does, and the window's buttons.
RowLayout {
    id: header

    /// The camera's picture is folded out.
    property bool previewShown: false

    signal previewClicked()
    signal discardClicked()
    signal hideClicked()

    spacing: 2

    Rectangle {
        Layout.rightMargin: 6
        implicitWidth: 8
        implicitHeight: 8
        radius: 4
        color: AiRecordingViewModel.paused ? KorUI.warning : KorUI.error
    }
    CustomText {
        Layout.fillWidth: true
        text: AiRecordingViewModel.paused ? TS.korTr("airecording.paused") : TS.korTr("airecording.started")
        font { pixelSize: 13; weight: Font.Medium }
        horizontalAlignment: Text.AlignLeft
    }
    IconButton {
        objectName: "meetingPreviewButton"
        glyph: KorIcon.iconCamera
        lit: header.previewShown
        text: header.previewShown ? TS.korTr("airecording.hide_picture") : TS.korTr("airecording.show_picture")
        onClicked: header.previewClicked()
    }
    IconButton {
        objectName: "discardMeeting"
        glyph: KorIcon.iconTrashmini
        text: TS.korTr("airecording.discard")
        onClicked: header.discardClicked()
    }
    IconButton {
        objectName: "hideRecorder"
        Layout.rightMargin: -6
        glyph: KorIcon.iconZuixiaohua
        text: TS.korTr("airecording.hide")
        onClicked: header.hideClicked()
    }
}
