pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0 as Webcam
import "../custom"

/// The active camera's name; with several cameras, a list to choose from.
AbstractButton {
    id: combo

    readonly property bool offersChoice: Webcam.Zeruzezera.cameraSize > 1
    /// The cameras' names, by their places in the list.
    readonly property var names: Array.from(Webcam.Zeruzezera.cameraList, camera => camera.displayName)

    signal selectIndex(int index)

    function close() {
        list.close()
    }

    text: names[Webcam.Zeruzezera.cameraIdx] ?? TS.korTr("video_device_connect")
    implicitWidth: leftPadding + Math.min(Math.ceil(label.implicitWidth), 124) + rightPadding
    implicitHeight: 28
    leftPadding: offersChoice && mirrored ? 20 : 4
    rightPadding: offersChoice && !mirrored ? 20 : 4
    hoverEnabled: true
    focusPolicy: offersChoice ? Qt.TabFocus : Qt.NoFocus
    Accessible.role: Accessible.ComboBox
    onClicked: list.visible = offersChoice && !list.visible
    onOffersChoiceChanged: close()

    contentItem: CustomText {
        id: label
        text: combo.text
        font { pixelSize: 13; weight: Font.Medium }
        minimumPixelSize: 12
        fontSizeMode: Text.HorizontalFit
        horizontalAlignment: Text.AlignLeft
        elide: Text.ElideMiddle  // Cameras of one model differ only at the end.
        truncatedToolTipEnabled: true
    }
    indicator: KorIconText {
        anchors { right: parent.right; rightMargin: 5; verticalCenter: parent.verticalCenter }
        width: 10
        height: 10
        visible: combo.offersChoice
        rotation: list.visible ? 0 : 180
        text: KorIcon.iconAArrowUpLine15
        colorNormal: KorUI.text02
    }
    background: Rectangle {
        radius: 6
        visible: combo.offersChoice && (combo.hovered || combo.visualFocus || list.visible)
        color: KorUI.block02
    }

    HoverHandler { cursorShape: combo.offersChoice ? Qt.PointingHandCursor : Qt.ArrowCursor }
    FontMetrics {
        id: metrics
        font { family: KorUI.fontFamily; pixelSize: 13 }
    }

    CustomPopup {
        id: list

        y: combo.height + 4
        width: Math.min(Math.max(76, ...combo.names.map(name => Math.ceil(metrics.advanceWidth(name)) + 32)), 180)
        height: Math.min(rows.contentHeight + 2 * padding, 160)
        padding: 4
        margins: 4
        cusRadius: 8
        focus: true

        contentItem: ListView {
            id: rows
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            model: list.visible ? Webcam.CameraDeviceInfo : null
            ScrollIndicator.vertical: ScrollIndicator {}

            delegate: MenuEntry {
                id: row
                required property int index
                required property string cameraName

                objectName: "cameraRow" + index
                width: ListView.view.width
                padding: 8
                text: cameraName
                onClicked: {
                    combo.selectIndex(index)
                    combo.close()
                }

                contentItem: Text {
                    text: row.text
                    textFormat: Text.PlainText
                    wrapMode: Text.Wrap
                    font: metrics.font
                    color: row.index === Webcam.Zeruzezera.cameraIdx ? KorUI.brandText : KorUI.text01
                }
                background: Rectangle {
                    radius: 6
                    color: row.hovered || row.visualFocus ? KorUI.block02 : "transparent"
                }
            }
        }
    }
}
