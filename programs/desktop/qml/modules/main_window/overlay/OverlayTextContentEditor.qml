import QtQuick
import QtQuick.Controls.Basic
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// Where the selected text is typed. Each key changes the overlay at once.
Rectangle {
    id: editor

    readonly property int overlayId: Webcam.OverlayViewModel.selectedId
    readonly property string stored: Webcam.OverlayViewModel.selectedContent
    /// One of the two texts is being made like the other.
    property bool adjusting: false

    function fill(text, cursor) {
        adjusting = true
        input.text = text
        input.cursorPosition = Math.min(cursor ?? input.length, input.length)
        adjusting = false
    }
    function reload() {
        if (input.text !== Webcam.OverlayViewModel.selectedContent)
            fill(Webcam.OverlayViewModel.selectedContent)
    }
    function applyTyped() {
        adjusting = true
        const accepted = Webcam.OverlayEditor.applyText(input.text)
        adjusting = false
        if (accepted !== input.text)
            fill(accepted, input.cursorPosition)
    }

    implicitHeight: Math.max(KorUI.heightStandardBtn, input.contentHeight / input.lineCount * Math.min(input.lineCount, 2)
                                                      + input.topPadding + input.bottomPadding)
    radius: 6
    color: KorUI.block01
    border { width: input.activeFocus ? 1 : 0; color: KorUI.brandGreen }
    onOverlayIdChanged: reload()
    onStoredChanged: if (!adjusting) reload()  // A preset may bring another text while the user types.
    onVisibleChanged: {
        input.focus = false
        // The caret that was painted when the field was hidden stays until it changes in sight.
        input.cursorVisible = visible
        input.cursorVisible = false
    }
    Component.onCompleted: reload()

    Connections {
        target: Webcam.OverlayZeruzezera

        function onTextAdded() {
            if (!editor.visible)
                return
            input.forceActiveFocus()
            input.selectAll()
        }
    }
    Flickable {
        anchors { left: parent.left; right: counter.left; top: parent.top; bottom: parent.bottom }
        boundsBehavior: Flickable.StopAtBounds
        clip: true

        TextArea.flickable: TextArea {
            id: input
            objectName: "overlayText"
            leftPadding: 8
            topPadding: 5
            bottomPadding: 5
            placeholderText: TS.korTr("input_text_olverlay")
            placeholderTextColor: KorUI.text05
            color: KorUI.text01
            selectionColor: Qt.alpha(KorUI.brandGreen, 0.3)
            selectedTextColor: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 13 }
            textFormat: TextEdit.PlainText
            wrapMode: TextEdit.Wrap
            Accessible.name: placeholderText
            onTextChanged: if (activeFocus && !editor.adjusting) editor.applyTyped()
            onActiveFocusChanged: editor.reload()
            Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
        }
    }
    Row {
        id: counter
        layoutDirection: KorUI.rightToLeft ? Qt.RightToLeft : Qt.LeftToRight  // Mirrored once more: "2/50", never "/502".
        anchors { right: parent.right; rightMargin: 8; bottom: parent.bottom }

        CustomText {
            height: KorUI.heightStandardBtn
            text: input.length
            colorNormal: input.length >= Webcam.OverlayEditor.maxOverlayContentLength ? KorUI.error : KorUI.text04
        }
        CustomText {
            height: KorUI.heightStandardBtn
            text: "/" + Webcam.OverlayEditor.maxOverlayContentLength
            colorNormal: KorUI.text04
        }
    }
}
