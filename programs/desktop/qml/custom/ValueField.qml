import QtQuick
import KorUI 1.0
import Webcam 1.0

/// A number with its unit that can be typed over. It shows txt until the user enters something, reports that, and goes
/// on showing it until txt changes or refresh() is called.
Rectangle {
    id: box

    property string txt
    /// What was shown before the edit.
    property string tempName
    property bool isShutter: false
    property string unit: ""
    property alias validator: input.validator
    property alias hover: pointer.hovered
    /// An emptied field confirms the value of before; otherwise it only shows it again.
    property bool confirmsEmpty: false
    property alias input: input
    property alias unitItem: unitText
    property color textColor: KorUI.text04
    property color textColorDisable: KorUI.text05

    signal confirm(string value)

    function shown(value) {
        return isShutter && value !== "" && !value.startsWith("1/") ? "1/" + value : value
    }
    function refresh() {
        input.text = shown(txt)
    }
    function finish() {
        if (!input.editing)
            return
        input.editing = false
        if (input.focus)
            box.focus = true
        // To confirm what was only looked at would round the value, and count as a change of it.
        if (!input.typed)
            return refresh()
        const emptied = input.text === ""
        if (emptied)
            input.text = tempName
        input.text = input.text === "-0.0" || input.text === "-0" ? "0.0" : shown(input.text)
        if (!emptied || confirmsEmpty)
            confirm(input.text)
    }

    LayoutMirroring.enabled: false  // A number stands before its unit in every language.
    LayoutMirroring.childrenInherit: true

    // Tab doesn't stop here, since it reaches the slider. Unheard, it would begin anew at the window's first button.
    Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
    Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)

    onTxtChanged: if (!input.editing) refresh()
    onIsShutterChanged: refresh()

    TextInput {
        id: input
        property bool editing: false
        /// The user has changed the text since the edit began.
        property bool typed: false

        height: parent.height
        verticalAlignment: Text.AlignVCenter
        color: enabled ? box.textColor : box.textColorDisable
        selectionColor: KorUI.brandTransparent
        selectedTextColor: color
        font { family: KorUI.fontFamily; pixelSize: 12 }
        selectByMouse: true
        clip: true
        validator: RegularExpressionValidator { regularExpression: /0|[1-9][0-9]?|100/ }

        onActiveFocusChanged: {
            if (activeFocus) {
                box.tempName = text
                typed = false
                editing = true
            } else {
                box.finish()
            }
        }
        onTextEdited: typed = true
        onEditingFinished: box.finish()
        Keys.onReturnPressed: box.finish()
        Keys.onEnterPressed: box.finish()

        TapHandler { onDoubleTapped: input.selectAll() }
    }
    Text {
        id: unitText
        height: parent.height
        verticalAlignment: Text.AlignVCenter
        visible: box.unit !== ""
        text: box.unit
        color: input.color
        font: input.font
    }
    HoverHandler {
        id: pointer
        cursorShape: Qt.IBeamCursor
    }
    // The frame round the text; below whatever else its user puts into it.
    MouseArea {
        anchors.fill: parent
        z: -1
        onPressed: input.forceActiveFocus()
        onDoubleClicked: input.selectAll()
    }
    Connections {
        target: input.editing ? Zeruzezera.camera : null
        ignoreUnknownSignals: true
        function onHandleGlobalMouseChanged() {
            if (!pointer.hovered)
                box.finish()
        }
    }
}
