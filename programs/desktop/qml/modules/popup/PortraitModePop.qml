import KorTS 1.0
import Webcam 1.0

/// The video page's question, which also offers to keep the camera to portrait formats.
PortraitQuestion {
    readonly property bool hasLock: camera?.can(Capability.PortraitLock) ?? false
    readonly property bool locked: camera?.forcedVertical ?? false

    /// The user has agreed to switch them on.
    signal verticalChanged(bool okClicked)

    function toggleLock() {
        camera.forcedVertical = !locked
        checkboxChecked = Qt.binding(() => locked)
    }

    hostDevice: verticalEnabled && !hasLock
    animatedSource: camera?.pictures.upright ?? ""
    checkboxVisible: verticalEnabled && hasLock
    checkboxStr: TS.korTr("right_compatibility_lock")
    checkboxChecked: locked
    tip: TS.korTr("right_compatibility_lock_tip")
    onToggle: toggleLock()
    onNameToggle: toggleLock()
    onConfirmed: {
        if (verticalEnabled) {
            verticalChanged(true)
        } else {
            camera.forcedVertical = false
            Zeruzezera.enableVerticalMode = false
        }
        Zeruzezera.cameraRestart()
    }
}
