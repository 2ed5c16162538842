pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import Qt.labs.platform as Platform
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../../custom"
import "../../virtual_camera"

/// The choice of what shows behind the person: nothing new, a blur, or a background of the library.
Column {
    id: panel

    /// The grid shows all backgrounds, not only its first rows.
    property bool isDropDownOpen: false

    readonly property int capacity: 35
    readonly property int shownWhenCollapsed: effects.blurShows ? 4 : 8

    function addBackgrounds() {
        if (!addTile.available)
            return Zeruzezera.showBackgroundCountExceedToast()
        if (effects.showVirtualCameraMessageBox())
            return
        VirtualZeruzezera.reportAddBackground()
        fileChoice.open()
    }

    objectName: "backgroundPanel"
    spacing: 12
    enabled: effects.camera !== null

    EffectChoices { id: effects }
    GroupTitle { text: TS.korTr("right_virtual_back") }
    WrappedText {
        visible: text !== ""
        text: TS.korTr(VirtualCamInstall.whyUnseen)
    }
    TileGrid {
        NoEffectTile { choices: effects }
        EffectTile {
            id: addTile
            objectName: "addBackgroundTile"
            text: TS.korTr("add_own_background")
            hint: available ? text : TS.korTr("background_count_exceed")
            glyph: KorIcon.iconAdd
            available: VirtualZeruzezera.imageBackgroundCount < panel.capacity
            Accessible.role: Accessible.Button
            onClicked: panel.addBackgrounds()

            LazyPopup {
                id: fileChoice
                secondary: false

                Platform.FileDialog {
                    title: TS.korTr("add_own_background")
                    nameFilters: [TS.korTr("pictures_and_videos") + " (*.jpg *.jpeg *.png *.bmp *.mp4 *.avi *.mov)"]
                    fileMode: Platform.FileDialog.OpenFiles
                    folder: Platform.StandardPaths.writableLocation(Platform.StandardPaths.HomeLocation)
                    onAccepted: if (VirtualZeruzezera.appendFiles(files)) effects.showVirtualCamera()
                }
            }
        }
        BlurTile { choices: effects }
        BlurTile {
            choices: effects
            pro: true
        }
    }
    BlurSlider {
        width: parent.width
        choices: effects
    }
    TileGrid {
        Repeater {
            model: VirtualZeruzezera.backgroundSortListSingleton()

            BackgroundTile {
                choices: effects
                visible: panel.isDropDownOpen || index < panel.shownWhenCollapsed
            }
        }
    }
    AbstractButton {
        id: expander

        objectName: "moreBackgrounds"
        anchors.horizontalCenter: parent.horizontalCenter
        visible: VirtualZeruzezera.imageBackgroundCount > panel.shownWhenCollapsed
        text: TS.korTr(panel.isDropDownOpen ? "image_collapse" : "image_expand")
        hoverEnabled: true
        focusPolicy: Qt.TabFocus
        onClicked: panel.isDropDownOpen = !panel.isDropDownOpen

        contentItem: Row {
            spacing: 6

            CustomText {
                id: words
                text: expander.text
                font.underline: expander.visualFocus
                hovered: expander.hovered
                colorNormal: KorUI.text03
            }
            KorIconText {
                anchors.verticalCenter: words.verticalCenter
                width: 10
                height: 10
                text: KorIcon.iconAArrowUpLine15
                rotation: panel.isDropDownOpen ? 0 : 180
                colorNormal: words.color
            }
        }
    }
    GreenScreenRow {
        width: parent.width
        choices: effects
    }
}
