pragma ComponentBehavior: Bound

import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../popup"

/// Holds back what the camera can't do in privacy mode, and asks the user. A camera with a gimbal leaves privacy mode
/// on the user's word; a host camera has a cover that only the user's hand opens.
LazyPopup {
    id: gate

    /// Runs the action now or, in privacy mode, once the user has left it. The usage chooses the question, and the
    /// details are further properties of its box.
    function guard(usage, action = () => {}, details = {}) {
        const camera = Zeruzezera.camera
        // The room shows only a while after privacy mode. So these are left to another click.
        const needsPicture = ["capture", "record"].includes(usage)
        if (!camera?.privacyModeChecked)
            action()
        else if (camera.isHostCamera && !needsPicture)
            Views.hostexitprivacyMsg.openInFront({ usageFuc: usage })
        else
            openInFront(Object.assign({ usageFuc: usage, action: needsPicture ? null : action }, details))
    }

    ExitprivacyPop {
        property var action

        onConfirmed: {
            const camera = Zeruzezera.camera
            camera.privacyModeChecked = false
            if (!camera.privacyModeChecked)
                action?.()
        }
    }
}
