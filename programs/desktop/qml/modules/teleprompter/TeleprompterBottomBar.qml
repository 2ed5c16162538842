pragma ComponentBehavior: Bound

import QtQuick
import QtQuick.Controls.Basic
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"

/// The player's lower bar: play and pause, the way back to the top, and the two sheets of settings.
TeleprompterBar {
    id: bar

    /// A press on one of these doesn't move the window.
    readonly property var buttons: [style, playGroup, playback]
    readonly property bool settingsShown: styleSettings.shown || playbackSettings.shown
    readonly property bool playing: TeleprompterZeruzezera.playState === TeleprompterZeruzezera.Playing
    readonly property bool paused: TeleprompterZeruzezera.playState === TeleprompterZeruzezera.Paused

    signal playClicked()
    signal backToTopClicked()

    function closeSettings() {
        styleSettings.close()
        playbackSettings.close()
    }

    /// The one opens before the other closes, so that the text doesn't play in between.
    function toggle(sheet, other) {
        sheet.setShown(!sheet.shown)
        other.close()
    }

    atTop: false

    component SettingsButton: IconButton {
        anchors.verticalCenter: parent.verticalCenter
        width: 36
        height: 36
        radius: 10
        glyphSize: 20
    }

    SettingsButton {
        id: style
        objectName: "styleSettingsButton"
        anchors { left: parent.left; leftMargin: 15 }
        glyph: KorIcon.iconADisplaysettings
        text: TS.korTr("teleprompter_style_settings")
        highlighted: styleSettings.shown
        onClicked: bar.toggle(styleSettings, playbackSettings)
    }
    Rectangle {
        id: playGroup
        anchors.centerIn: parent
        width: play.width + backToTop.width
        height: 36
        radius: 10
        color: KorUI.block01

        AbstractButton {
            id: play
            objectName: "playScript"
            anchors.left: parent.left
            width: clock.text.length > 5 ? 88 : 78
            height: parent.height
            enabled: TeleprompterZeruzezera.hasActiveScript
            hoverEnabled: true
            focusPolicy: Qt.TabFocus
            text: bar.playing ? TS.korTr("pause") : TS.korTr("play")
            Accessible.role: Accessible.Button
            Accessible.name: text
            onClicked: bar.playClicked()

            background: Rectangle {
                radius: playGroup.radius
                color: play.hovered ? KorUI.block02 : "transparent"
                border { width: play.visualFocus ? 1 : 0; color: KorUI.brandGreen }
            }

            KorIconText {
                id: playGlyph
                anchors { left: parent.left; leftMargin: 6; verticalCenter: parent.verticalCenter }
                width: 22
                height: 22
                text: bar.playing ? KorIcon.iconPause : KorIcon.iconPlay
                colorNormal: KorUI.brandText
            }
            CustomText {
                id: clock
                anchors { left: playGlyph.right; right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
                text: TeleprompterZeruzezera.elapsedText
                font.pixelSize: 13
                elide: Text.ElideNone

                SequentialAnimation on opacity {
                    running: bar.paused && TeleprompterZeruzezera.elapsedSec > 0
                    loops: Animation.Infinite
                    onStopped: clock.opacity = 1

                    NumberAnimation { to: 0.35; duration: 900; easing.type: Easing.InOutSine }
                    NumberAnimation { to: 1; duration: 900; easing.type: Easing.InOutSine }
                }
            }
            Hint { text: play.text }
        }
        IconButton {
            id: backToTop
            objectName: "backToTop"
            anchors.left: play.right
            width: 34
            height: parent.height
            radius: playGroup.radius
            glyph: KorIcon.iconReturn
            glyphSize: 20
            text: TS.korTr("back_to_top")
            onClicked: bar.backToTopClicked()
        }
    }
    SettingsButton {
        id: playback
        objectName: "playbackSettingsButton"
        anchors { right: parent.right; rightMargin: 15 }
        glyph: KorIcon.iconAPlaybacksettings
        text: TS.korTr("teleprompter_playback_settings")
        highlighted: playbackSettings.shown
        onClicked: bar.toggle(playbackSettings, styleSettings)
    }

    LazyPopup {
        id: styleSettings
        secondary: false

        TeleprompterStyleSettings { x: KorUI.mirroredX(15, width, bar.width) }
    }
    LazyPopup {
        id: playbackSettings
        secondary: false

        TeleprompterBackgroundSettings { x: KorUI.mirroredX(bar.width - width - 15, width, bar.width) }
    }
}
