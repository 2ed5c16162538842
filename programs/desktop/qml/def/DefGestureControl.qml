import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorUI 1.0
import "../custom"

/// A row of a settings page: a label, or a name with a description, and a switch.
Item {
    id: row

    property string labelName
    property font labelFont: Qt.font({ family: KorUI.fontFamily, pixelSize: 13 })
    property color labelColor: enabled ? KorUI.text01 : KorUI.text04
    /// A name and its description, in place of labelName.
    property string label1Name
    property string label2Name
    property font label1Font: labelFont
    property color label1EnableColor: KorUI.text02
    property color label1unEnableColor: KorUI.text04
    property bool nameVisible: labelPicVisible
    property bool descVisible: nameVisible
    property real desWidth: 224
    /// A glyph before the switch.
    property string labelPic
    property color labelPicColor: KorUI.text01
    property bool labelPicVisible: false
    /// A glyph before the label.
    property string labelBeforePicText
    property color labelBeforePicColor: KorUI.text01
    /// A help glyph after the label.
    property bool label2PicVisible: false
    property string labelPic2: KorIcon.iconBangzhu1
    /// Moves the help glyph to the right.
    property real label2PicX: 0
    readonly property real labelPic2X: help.x
    /// With less, its text is cut.
    readonly property real neededWidth: line.implicitWidth
    readonly property real label2PicCenterX: help.x + label2PicX + help.width / 2
    property string toolTipStr
    property bool toolTipEnabled: true
    property alias checked: switcher.checked
    property alias switchEnabled: switcher.enabled
    property bool switchVisible: true
    property alias checkedcusbox: box.checked
    property alias checkedEnabled: box.enabled
    property bool checkboxVisble: false
    /// The switch stands at the top of a row of several lines.
    property bool switchButtonTop: false
    /// Shows labelName even beside labelPic.
    property bool labelTextDlide: false
    /// A click anywhere asks for a change, which the user of the row makes. Otherwise switch and check box change
    /// themselves.
    property bool mouseAreaEnabled: true
    property real textAsapcing: 4

    signal toggle()
    signal helpClicked()
    signal helpEntered()
    signal helpExited()

    implicitWidth: 264
    implicitHeight: Math.max(line.implicitHeight, 20)

    function onUserToggled(control) {
        if (mouseAreaEnabled)
            control.toggle()
        toggle()
    }

    MouseArea {
        anchors.fill: parent
        enabled: row.mouseAreaEnabled
        onClicked: row.toggle()
    }
    RowLayout {
        id: line
        anchors.fill: parent
        spacing: row.textAsapcing

        KorMultiCheckBox {
            id: box
            Layout.preferredWidth: 16
            Layout.preferredHeight: 16
            visible: row.checkboxVisble
            focusPolicy: Qt.TabFocus
            onToggled: row.onUserToggled(box)
        }
        Item {
            Layout.preferredWidth: row.desWidth
            Layout.preferredHeight: (row.nameVisible ? 16 : 0) + (row.descVisible ? description.implicitHeight : 0) + 3
            visible: row.nameVisible || row.descVisible

            CustomText {
                id: name
                width: parent.width
                height: visible ? 16 : 0
                visible: row.nameVisible
                text: row.label1Name
                font: row.label1Font
                horizontalAlignment: Text.AlignLeft
                colorNormal: row.label1EnableColor
                colorDisable: row.label1unEnableColor
                truncatedToolTipEnabled: true
            }
            Text {
                id: description
                y: name.height
                width: parent.width
                visible: row.descVisible
                text: row.label2Name
                color: KorUI.text03
                font { family: KorUI.fontFamily; pixelSize: 12 }
                wrapMode: Text.Wrap
            }
        }
        KorIconText {
            Layout.preferredWidth: 24
            Layout.preferredHeight: 24
            width: 24
            height: 24
            visible: row.labelBeforePicText !== ""
            text: row.labelBeforePicText
            colorNormal: row.labelBeforePicColor
        }
        CustomText {
            Layout.fillWidth: true
            Layout.maximumWidth: Math.ceil(implicitWidth)
            visible: !row.labelPicVisible || row.labelTextDlide
            text: row.labelName
            font: row.labelFont
            horizontalAlignment: Text.AlignLeft
            colorNormal: row.labelColor
            colorDisable: row.labelColor
            truncatedToolTipEnabled: true
        }
        KorIconText {
            id: help
            Layout.preferredWidth: 14
            Layout.preferredHeight: 14
            width: 14
            height: 14
            visible: row.label2PicVisible
            opacity: row.toolTipEnabled ? 1 : 0.6
            transform: Translate { x: KorUI.rightToLeft ? -row.label2PicX : row.label2PicX }
            text: row.labelPic2
            colorNormal: KorUI.text03

            MouseArea {
                id: helpArea
                anchors.fill: parent
                hoverEnabled: true
                onClicked: row.helpClicked()
                onEntered: row.helpEntered()
                onExited: row.helpExited()
            }
            CustomToolTip {
                visible: helpArea.containsMouse && row.toolTipEnabled && text !== ""
                text: row.toolTipStr
            }
        }
        Item { Layout.fillWidth: true }
        Item {
            Layout.preferredWidth: 32
            Layout.preferredHeight: 32
            visible: row.labelPicVisible

            KorIconText {
                anchors.centerIn: parent
                width: 28
                height: 28
                text: row.labelPic
                colorNormal: row.labelPicColor
            }
        }
        CustomSwitch {
            id: switcher
            Layout.preferredWidth: 32
            Layout.preferredHeight: 18
            Layout.alignment: row.switchButtonTop ? Qt.AlignTop : Qt.AlignVCenter
            visible: row.switchVisible
            onToggled: row.onUserToggled(switcher)
        }
    }
}
