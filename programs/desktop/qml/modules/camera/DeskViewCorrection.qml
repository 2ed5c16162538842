import QtQuick
import KorTS 1.0
import Webcam 1.0

/// Straightens the desk in the desk view of a host camera: the content of both desk-view pop-ups.
ValueSlider {
    readonly property int usualPitch: 45
    readonly property bool inDeskView: Zeruzezera.camera?.deskViewMode ?? false
    readonly property bool previewing: Previewer.previewing

    /// The desk view, or the picture, has ended.
    signal ended()

    labelText: TS.korTr("desk_view_vertical_correction")
    from: 10
    to: 80
    stepSize: 1
    actual: Zeruzezera.camera ? PtzZeruzezera.pitch : from
    validator: RegularExpressionValidator { regularExpression: /[0-7]?[0-9]|80/ }
    imageVisible: true
    onWanted: pitch => PtzZeruzezera.setPitch(pitch)
    onClickedResetImage: ask(usualPitch)
    onInDeskViewChanged: if (!inDeskView) ended()
    onPreviewingChanged: if (!previewing) ended()
}
