import KorTS 1.0
import Webcam 1.0

/// The video page's question, which also offers to keep the camera to portrait formats.
PortraitQuestion {
    readonly property bool vzt3: camera?.isVzt3 ?? false
    readonly property bool hasLock: camera?.can(Capability.PortraitLock) ?? false
    readonly property bool locked: camera?.forcedVertical ?? false
    readonly property string film: (camera?.supportPTZDrag ? "ptz" : "host") + (vzt3 ? "3" : "")
                                   + (camera?.whiteVer ? "_white" : "") + (vzt3 ? ".webp" : ".gif")

    /// The user has agreed to switch them on.
    signal verticalChanged(bool okClicked)

    function toggleLock() {
        camera.forcedVertical = !locked
        checkboxChecked = Qt.binding(() => locked)
    }

    hostDevice: verticalEnabled && !hasLock
    animatedSource: "qrc:/image/images/popup/verticalresolution/vertical_switch_" + film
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
