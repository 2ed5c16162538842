import QtQuick
import KorTS 1.0
import "../../custom"

/// A notice of the editor. A key that is held down doesn't make it come again and again.
Notice {
    id: toast

    property string key

    function tell(key) {
        if (rest.running)
            return
        rest.start()
        toast.key = key
        show = false  // Its time begins anew.
        show = true
    }

    anchors.horizontalCenter: parent?.horizontalCenter
    maxTextWidth: 520
    timeoutMs: 3000
    text: TS.korTr(key)
    kind: "failure"

    Timer {
        id: rest
        interval: 1200
    }
}
