import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../custom"
import "../modules/popup"

/// The pop-ups of the preview and of its recordings, and the signals that open them.
Item {
    /// The window's entrance is over.
    required property bool coldStartPlayed

    onColdStartPlayedChanged: {
        const file = Previewer.takeCutOffRecording()
        if (file !== "")
            cutOffRecording.open({ file })
    }

    Connections {
        target: Previewer

        function onRecordErrorOccurred(reason) { recordingFailure.openInFront({ reason }) }
        function onPromptFPSToLow() { stuttering.open() }
    }

    LazyPopup {
        name: "exitRecordingPreviewer"
        ExitRecordingClosePreviewer {}
    }
    LazyPopup {
        name: "verticalResolutionPop"
        VerticalResolutionPop {}
    }
    LazyPopup {
        name: "previewOpenMsg"
        PreviewopenPop {}
    }
    LazyPopup {
        id: recordingFailure
        oneByOne: true
        RecordingErrPop {}
    }
    LazyPopup {
        id: cutOffRecording
        NoticePop {
            property string file

            titleStr: TS.korTr("recording_cut_off")
            description: TS.korTr("recording_cut_off_text").replace("%1", () => "\u200E" + file)
        }
    }
    LazyPopup {
        id: stuttering
        FPSToLowPop {}
    }
}
