import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "../../custom"

/// A section of the right panel that its title opens and closes. Its content is made when it first opens.
Column {
    id: section

    property Component content
    property string title
    /// The sections of which only one is open at a time.
    required property ButtonGroup group
    readonly property bool open: header.checked
    /// Whether there is a reset button beside the title, and whether it can be used now.
    property bool hasReset: false
    property bool canReset: true
    /// A control beside the title, such as the switch of what the section is about.
    property alias accessory: accessories.data
    /// While it isn't empty the section is closed, and its title has this tooltip.
    property string unavailableBecause
    /// The content; null until it is made.
    readonly property var item: body.item

    signal reset()

    function expand() {
        header.checked = unavailableBecause === ""
    }

    width: parent.width
    onOpenChanged: body.active = true
    onUnavailableBecauseChanged: if (open && unavailableBecause !== "") group.checkState = Qt.Unchecked

    AbstractButton {
        id: header

        width: parent.width
        height: 48
        leftPadding: mirrored ? 80 : 20
        rightPadding: mirrored ? 20 : 80
        hoverEnabled: true
        focusPolicy: Qt.TabFocus
        text: section.title
        ButtonGroup.group: section.group
        onClicked: checked ? section.group.checkState = Qt.Unchecked : section.expand()

        contentItem: CustomText {
            text: header.text
            font { pixelSize: 14; weight: Font.Medium; underline: header.visualFocus }
            horizontalAlignment: Text.AlignLeft
            colorNormal: section.unavailableBecause === "" ? KorUI.text01 : KorUI.text05
            truncatedToolTipEnabled: true
        }

        Hint {
            z: 1  // Above the title, which would take the pointer for its own tooltip.
            visible: text !== ""
            text: section.unavailableBecause
        }
        Row {
            id: accessories
            anchors { right: arrow.left; rightMargin: 12; verticalCenter: parent.verticalCenter }
        }
        KorIconText {
            id: arrow
            anchors { right: parent.right; rightMargin: 22; verticalCenter: parent.verticalCenter }
            width: 12
            height: 12
            text: KorIcon.iconAArrowUpLine15
            rotation: section.open ? 0 : 180
            colorNormal: header.hovered ? KorUI.text01 : KorUI.text03

            Behavior on rotation {
                NumberAnimation { duration: KorUI.durationAnimationNormal }
            }
        }
        IconButton {
            objectName: "reset"
            anchors { right: arrow.left; rightMargin: 10; verticalCenter: parent.verticalCenter }
            visible: section.hasReset && section.open
            enabled: section.canReset
            text: TS.korTr("smartboard_reset")
            glyph: KorIcon.iconZhongzhi1
            onClicked: section.reset()
            onDoubleClicked: {}  // The one that has opened the section isn't meant for what came with it.
        }
    }
    Item {
        width: parent.width
        height: body.height + 20
        visible: section.open

        Loader {
            id: body
            x: 20
            width: parent.width - 2 * x
            active: false
            asynchronous: true
            visible: status === Loader.Ready
            sourceComponent: section.content
        }
        Timer {  // On a slow PC the preview's pictures leave no time for it.
            interval: 500
            running: body.status === Loader.Loading
            onTriggered: body.asynchronous = false
        }
    }
    Divider {}
}
