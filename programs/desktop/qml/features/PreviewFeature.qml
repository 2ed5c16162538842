import QtQuick
import Webcam 1.0
import "../custom"
import "../modules/popup"

/// The pop-ups of the preview and of its recordings, and the signals that open them.
Item {
    Connections {
        target: Previewer

        function onRecordErrorOccurred(reason) { recordingFailure.open({ reason }) }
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
        RecordingErrPop {}
    }
    LazyPopup {
        id: stuttering
        FPSToLowPop {}
    }
}
