pragma ComponentBehavior: Bound

import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../popup"

/// Holds back what the camera can't do in privacy mode, and asks the user. A camera with a gimbal leaves privacy mode
/// on the user's word; a host camera has a cover that only the user's hand opens.
LazyPopup {
    id: gate

    /// Which blur the usage "backgroundblur" is about.
    property int blurMode: -1
    /// What waits for the end of privacy mode.
    property var waiting: []

    // The user has agreed. These come while privacy mode is still on: receivers act through afterPrivacy().
    signal startTrack()
    signal startWhiteboard()
    signal startOverheadShot()
    signal startDeskview()
    signal startAutoframing()
    signal startSmartWhite()
    signal startPTZIndex(int ptzIndex)
    signal startPTZReturn()

    /// In privacy mode it opens the box for this usage, with further properties of that box, and answers true.
    function holdsBack(usage, details) {
        const camera = Zeruzezera.camera
        if (!camera?.privacyModeChecked)
            return false
        if (camera.isHostCamera)
            Views.hostexitprivacyMsg.open({ usageFuc: usage })
        else
            open(Object.assign({ usageFuc: usage }, details))
        return true
    }
    /// Runs the action now or, in privacy mode, once the user has left it. No start signal comes for it.
    function guard(usage, action) {
        if (!holdsBack(usage, { action }))
            action()
    }
    /// For receivers of the start signals. The action is dropped if the camera stays in privacy mode.
    function afterPrivacy(action) {
        waiting.push(action)
    }

    function announce(box) {
        switch (box.usageFuc) {
        case "track": return startTrack()
        case "whiteboard": return startWhiteboard()
        case "overheadShot": return startOverheadShot()
        case "deskview": return startDeskview()
        case "autoframing": return startAutoframing()
        case "smartwhiteboard": return startSmartWhite()
        case "PTZ_Preset": return startPTZIndex(box.ptzIndex)
        case "PTZReturn": return startPTZReturn()
        }
    }
    function leavePrivacy(box) {
        const camera = Zeruzezera.camera
        waiting = []
        if (box.action)
            afterPrivacy(box.action)
        else
            announce(box)
        camera.privacyModeChecked = false
        const actions = waiting.splice(0)
        if (!camera.privacyModeChecked)
            actions.forEach(action => action())
    }

    ExitprivacyPop {
        id: question

        /// What guard() was given.
        property var action: null

        blurMode: gate.blurMode
        onConfirmed: gate.leavePrivacy(question)
        onAboutToHide: action = null
    }
}
