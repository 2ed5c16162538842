import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../bottompopup"

/// Shows the preview's format, and opens the menu of the others.
BarButton {
    id: button

    signal clickenableVertical(bool enable)
    /// Comes in place of the menu while several programs share the camera's one format.
    signal openAllowMultiAppAccessPop()

    implicitWidth: Math.max(80, label.implicitWidth + 24)
    hint: TS.korTr("choose_format")
    expanded: menu.shown
    // The menu stays through the switch that one of its own choices has begun.
    onEnabledChanged: if (!enabled && !Previewer.resolutionSwitching) menu.close()
    onClicked: {
        if (Zeruzezera.camera.allowMultiAppAccess)
            openAllowMultiAppAccessPop()
        else
            menu.setShown(!menu.shown)
    }

    CustomText {
        id: label
        anchors.centerIn: parent
        text: Previewer.selectShowName
        font.pixelSize: 13
        colorDisable: KorUI.text05
    }
    LazyPopup {
        id: menu
        secondary: false

        FormatPop {
            onClickenableVertical: enable => button.clickenableVertical(enable)
        }
    }
}
