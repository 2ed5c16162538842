import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../custom"

/// A bubble over its parent, the desk-view button, when a camera with a gimbal first turns down to the desk.
CustomTipCards {
    id: tip

    x: parent ? (parent.width - width) / 2 : 0
    y: -height - 20
    title: TS.korTr("first_ptz_tip")
    imageSource: "qrc:/image/images/popup/deskview_tip.png"
    arrowVisible: false
    arrow1Visible: true
    modal: false  // So that the button, which the text asks to click, gets that click.
    onOpened: Settings.setPTZDeckViewPop(false)

    Connections {
        target: Previewer

        function onStateChanged() {
            if (!Previewer.previewing)
                tip.close()
        }
    }
}
