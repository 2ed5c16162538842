pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Layouts
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../custom"

/// What a message box shows: a film, a title, a description, a picture, a check box and two buttons.
Item {
    id: box

    property var titleStr: ""
    property bool titleVisible: false
    /// The title is made by spliceLinkText. All other texts are shown as they are, whatever names they hold.
    property bool titleRich: false
    property string description: ""
    property bool desciVisible: false
    /// The description is des1, lightText as a link to helpLink, and des2.
    property bool textRich: false
    property string des1: ""
    property string des2: ""
    property string lightText: TS.korTr("customer_service_web")
    property string lightTextColor: KorUI.isLightMode ? "#00B26B" : "#0FB874"
    property string helpLink: QmlHelper.getCustomerServiceUrl()
    property var okText: TS.korTr("pop_confirm")
    property var cancelText: TS.korTr("pop_cancel")
    property bool okVisible: true
    property bool okEnabled: true
    property bool cancelVisible: true
    /// What the confirm button does can't be undone, so the button is red.
    property bool destroys: false
    property color okTextColor: destroys ? KorUI.white100 : KorUI.black
    property color okColor: destroys ? KorUI.error : KorUI.brandGreen
    property color okColorHover: destroys ? Qt.darker(KorUI.error, 1.1) : KorUI.brandHover
    property color okColorPress: okColor
    property color okColorDisable: KorUI.bg03
    /// A longer text makes the button wider.
    property int buttonWidth: 150
    property bool checkboxVisible: false
    property string checkboxStr: ""
    property bool checkboxChecked: false
    /// The tooltip of the help glyph beside the check box, which tipImgVis shows.
    property string tip: TS.korTr("right_compatibility_Lock_tip")
    property bool tipImgVis: true
    /// Shows the film animatedSource above the title.
    property bool hostDevice: false
    property string animatedSource: ""
    property bool imageVisible: false
    property url imageSource
    /// Shows the film animationViceSource under the description.
    property bool animationViceVisible: false
    property string animationViceSource: ""
    /// Anything else to look at, under the description.
    property Component illustration: null
    /// What the user is to fill in, under the description.
    property alias fields: form.data

    signal okClicked()
    signal cancelClicked()
    /// The check box changed.
    signal toggle()
    /// The text of the check box was clicked.
    signal nameToggle()

    function spliceLinkText(before, linkText, after, target, color) {
        return `<p>${before}<a href="${target}"><font color="${color}">${linkText}</font></a>${after}</p>`
    }

    implicitWidth: Math.max(480, buttons.implicitWidth + 2 * 32)
    implicitHeight: column.implicitHeight

    // Loaded only while it can be seen, so that a closed box holds no frames.
    component Film: AnimatedImage {
        property string film
        Layout.fillWidth: true
        Layout.preferredHeight: 240
        source: box.visible ? film : ""
        asynchronous: true
        cache: false
        fillMode: Image.PreserveAspectFit
    }
    component Words: Text {
        Layout.fillWidth: true
        Layout.leftMargin: 32
        Layout.rightMargin: 32
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
        linkColor: box.lightTextColor
        onLinkActivated: link => Qt.openUrlExternally(link)

        HoverHandler { cursorShape: parent.hoveredLink === "" ? Qt.ArrowCursor : Qt.PointingHandCursor }
    }

    ColumnLayout {
        id: column
        width: parent.width
        spacing: 0

        Film {
            visible: box.hostDevice
            film: box.hostDevice ? box.animatedSource : ""
            layer.enabled: GraphicsInfo.api !== GraphicsInfo.Software
            layer.effect: RoundMask { corner: 8 }

            Rectangle {
                anchors.fill: parent
                radius: 8
                color: "transparent"
                border { width: 1; color: KorUI.border02 }
            }
        }
        Words {
            Layout.topMargin: box.hostDevice ? 24 : 32
            visible: box.titleVisible
            text: box.titleStr
            textFormat: box.titleRich ? Text.StyledText : Text.PlainText
            color: KorUI.text01
            font { family: KorUI.fontFamily; pixelSize: 16; weight: Font.Medium }
        }
        Words {
            Layout.topMargin: box.titleVisible ? 12 : box.hostDevice ? 24 : 32
            visible: box.desciVisible
            text: box.textRich ? box.spliceLinkText(box.des1, box.lightText, box.des2, box.helpLink,
                                                    box.lightTextColor)
                               : box.description
            textFormat: box.textRich ? Text.StyledText : Text.PlainText
            color: KorUI.text02
            font { family: KorUI.fontFamily; pixelSize: 13 }
        }
        Column {
            id: form
            Layout.topMargin: 16
            Layout.leftMargin: 32
            visible: children.length > 0
        }
        Image {
            Layout.topMargin: 12
            Layout.fillWidth: true
            Layout.preferredHeight: 240
            visible: box.imageVisible
            source: box.imageVisible ? box.imageSource : ""
            fillMode: Image.PreserveAspectFit
            asynchronous: true
            cache: false
        }
        Loader {
            Layout.topMargin: 16
            Layout.alignment: Qt.AlignHCenter
            visible: box.illustration !== null
            sourceComponent: box.illustration
        }
        Film {
            Layout.topMargin: 12
            visible: box.animationViceVisible
            film: box.animationViceVisible ? box.animationViceSource : ""
        }
        RowLayout {
            Layout.topMargin: 12
            Layout.leftMargin: 32
            Layout.rightMargin: 32
            visible: box.checkboxVisible
            spacing: 8

            KorMultiCheckBox {
                implicitWidth: 14
                implicitHeight: 14
                focusPolicy: Qt.TabFocus
                checked: box.checkboxChecked
                onToggled: {
                    box.checkboxChecked = checked
                    box.toggle()
                }
            }
            Text {
                Layout.maximumWidth: 370
                text: box.checkboxStr
                color: KorUI.text01
                font { family: KorUI.fontFamily; pixelSize: 13 }
                wrapMode: Text.Wrap
                TapHandler { onTapped: box.nameToggle() }
            }
            KorIconText {
                width: 16
                height: 16
                visible: box.tipImgVis
                text: KorIcon.iconBangzhu1
                colorNormal: KorUI.text03

                HoverHandler { id: help }
                BalloonToolTips {
                    z: 1  // As the box itself.
                    x: (parent.width - width) / 2
                    y: -height - 5
                    visible: help.hovered
                    tooltipText: box.tip
                }
            }
        }
        RowLayout {
            id: buttons
            Layout.topMargin: 20
            Layout.leftMargin: 32
            Layout.rightMargin: 32
            Layout.preferredHeight: 36
            spacing: 12

            component Choice: CustomButton {
                property real usualWidth: 150

                Layout.fillWidth: true
                Layout.maximumWidth: Math.max(usualWidth, Math.ceil(implicitWidth))
                Layout.preferredWidth: Layout.maximumWidth
                Layout.preferredHeight: 36
                bgRadius: 10
                HoverHandler { cursorShape: Qt.PointingHandCursor }
            }

            Item { Layout.fillWidth: true }
            Choice {
                visible: box.cancelVisible
                text: box.cancelText
                txtColor: KorUI.text01
                bgColor: KorUI.block01
                bgColorHover: KorUI.block02
                onClicked: box.cancelClicked()
            }
            Choice {
                usualWidth: box.buttonWidth
                visible: box.okVisible
                enabled: box.okEnabled
                focus: true
                text: box.okText
                txtColor: box.okTextColor
                bgColor: box.okColor
                bgColorHover: box.okColorHover
                bgColorPress: box.okColorPress
                bgColorDisable: box.okColorDisable
                onClicked: box.okClicked()
            }
        }
    }
}
