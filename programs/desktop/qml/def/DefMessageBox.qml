import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorUI 1.0
import KorViews 1.0
import "../custom"

/// A question or a notice. It stays open until its user closes it, in the handlers of its two buttons.
CustomPopup {
    id: box

    /// These are described in MessageBoxBody.
    property alias titleStr: body.titleStr
    property alias titleVisible: body.titleVisible
    property alias titleRich: body.titleRich
    property alias description: body.description
    property alias desciVisible: body.desciVisible
    property alias textRich: body.textRich
    property alias des1: body.des1
    property alias des2: body.des2
    property alias lightText: body.lightText
    property alias lightTextColor: body.lightTextColor
    property alias helpLink: body.helpLink
    property alias okText: body.okText
    property alias cancelText: body.cancelText
    property alias okVisible: body.okVisible
    property alias okEnabled: body.okEnabled
    property alias cancelVisible: body.cancelVisible
    property alias destroys: body.destroys
    property alias okTextColor: body.okTextColor
    property alias okColor: body.okColor
    property alias okColorHover: body.okColorHover
    property alias okColorPress: body.okColorPress
    property alias okColorDisable: body.okColorDisable
    property alias buttonWidth: body.buttonWidth
    property alias checkboxVisible: body.checkboxVisible
    property alias checkboxStr: body.checkboxStr
    property alias checkboxChecked: body.checkboxChecked
    property alias tip: body.tip
    property alias tipImgVis: body.tipImgVis
    property alias hostDevice: body.hostDevice
    property alias animatedSource: body.animatedSource
    property alias imageVisible: body.imageVisible
    property alias imageSource: body.imageSource
    property alias animationViceVisible: body.animationViceVisible
    property alias animationViceSource: body.animationViceSource
    property alias illustration: body.illustration
    property alias fields: body.fields
    /// What a shared box was opened for; its user writes and reads it.
    property string usageFuc: ""
    /// In each window, one shows after the other.
    readonly property Item queue: T.Overlay.overlay
    readonly property int sheetHeight: Math.ceil(body.implicitHeight) + 32

    signal okClicked()
    signal cancelClicked()
    signal toggle()
    signal nameToggle()

    /// Closes it also while it still waits until other messages are closed.
    function takeBack() {
        close()
        Views.endTurn(box)
    }

    function spliceLinkText(before, linkText, after, target, color) {
        return body.spliceLinkText(before, linkText, after, target, color)
    }

    width: body.implicitWidth
    z: 1  // What opens meanwhile, as the preferences from the tray, comes up under it.
    // Even or odd like the window's height, so that the centred box begins at a whole pixel and stays sharp.
    height: sheetHeight + ((T.Overlay.overlay?.height ?? 0) - sheetHeight) % 2
    anchors.centerIn: T.Overlay.overlay
    modal: true
    focus: true
    closePolicy: Popup.NoAutoClose
    backgroundColor: KorUI.bg02
    cusRadius: 10
    borderWidth: 0
    shadowRadius: 24
    shadowSamples: 49
    shadowColor: KorUI.black30

    contentItem: MessageBoxBody {
        id: body
        onOkClicked: box.okClicked()
        onCancelClicked: box.cancelClicked()
        onToggle: box.toggle()
        onNameToggle: box.nameToggle()
    }
}
