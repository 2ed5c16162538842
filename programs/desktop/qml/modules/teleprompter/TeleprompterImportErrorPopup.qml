import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Layouts
import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// Tells why a file was not imported.
CustomPopup {
    id: popup

    property string errorMessage

    anchors.centerIn: T.Overlay.overlay
    width: 480
    padding: 32
    modal: true
    focus: true
    closePolicy: Popup.CloseOnEscape
    backgroundColor: KorUI.bg02

    T.Overlay.modal: Rectangle { color: KorUI.mask01 }

    contentItem: ColumnLayout {
        spacing: 24

        CustomText {
            Layout.fillWidth: true
            text: popup.errorMessage
            font { pixelSize: 16; weight: Font.Medium }
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
        }
        CustomButton {
            Layout.alignment: Qt.AlignRight
            Layout.minimumWidth: 80
            Layout.preferredHeight: 32
            focus: true
            text: TS.korTr("pop_got_it")
            bgColor: KorUI.brandGreen
            bgColorHover: KorUI.brandHover
            onClicked: popup.close()
        }
    }
}
