import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../virtual_camera"

/// The scrolling body of the toolbar's background pop-up.
Flickable {
    id: scroller

    contentHeight: content.height + 20
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    flickDeceleration: KorUI.flickDeceleration

    ScrollBar.vertical: ScrollBar {}

    Column {
        id: content
        x: 20
        width: scroller.width - 2 * x
        spacing: 14

        WrappedText {
            text: TS.korTr(VirtualCamInstall.whyUnseen || "other_software_select_virtual_cam_stream_output_effect")
            color: KorUI.text03
        }
        ToolbarImageBackground { width: parent.width }
    }
}
