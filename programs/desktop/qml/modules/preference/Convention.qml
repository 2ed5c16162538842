import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// The general page of the preferences.
PreferencePage {
    id: page

    /// Each language in its own words, with the identifier under which the settings know it.
    readonly property var languages: [
        ["English", "English"], ["简体中文", "Chinese-Simplified"], ["繁體中文", "Chinese-Traditional"], ["日本語", "ja"],
        ["Deutsch", "de"], ["Español", "es"], ["Français", "fr"], ["Italiano", "it"], ["한국어", "ko"],
        ["Русский", "ru"], ["Português", "pt"], ["العربية", "ar"], ["Bahasa Malaysia", "ms"],
        ["Bahasa Indonesia", "id"], ["ไทย", "th"], ["हिन्दी", "hi"], ["Nederlands", "nl"], ["Tiếng Việt", "vi"],
        ["Polski", "pl"], ["Türkçe", "tr"]
    ]

    function chooseLanguage(identifier) {
        if (identifier === Settings.curLanguage)
            return
        Settings.curLanguage = identifier
        QmlHelper.languageChangedApp()
    }

    component Outline: Rectangle {
        anchors.fill: parent
        radius: KorUI.radiusStandard
        color: "transparent"
        border { width: 1; color: KorUI.border01 }
    }
    component Choice: DefLanguageCombox {
        width: parent.width
        height: 36

        Outline {}
    }
    component Folder: DefTextEditorSelector {
        width: parent.width
        height: 36

        Outline {}
    }

    PageSection {
        title: TS.korTr("set_language")

        Choice {
            objectName: "language"
            Accessible.name: TS.korTr("set_language")
            model: page.languages.map(language => language[0])
            currentIndex: Math.max(0, page.languages.findIndex(language => language[1] === Settings.curLanguage))
            onSelectIndex: index => page.chooseLanguage(page.languages[index][1])
        }
    }
    PageSection {
        title: TS.korTr("set_screenshot_save_location")

        Folder {
            objectName: "capturePath"
            Accessible.name: TS.korTr("set_screenshot_save_location")
            txt: Settings.capturePath
            onSelectFodderStr: folder => Settings.capturePath = folder
        }
    }
    PageSection {
        title: TS.korTr("set_recording_save_location")

        Folder {
            objectName: "recordingPath"
            Accessible.name: TS.korTr("set_recording_save_location")
            txt: Settings.recordingPath
            onSelectFodderStr: folder => Settings.recordingPath = folder
        }
    }
    PageSection {
        title: TS.korTr("record_format")

        Choice {
            objectName: "recordFormat"
            Accessible.name: TS.korTr("record_format")
            model: Previewer.recordFormats
            currentIndex: Previewer.recordFormatIndex
            onSelectIndex: index => Previewer.recordFormatIndex = index
        }
    }
    PageSection {
        title: TS.korTr("close_window_type")

        Row {
            anchors.left: parent.left
            spacing: 32

            CustomRadioButton {
                text: TS.korTr("close_window_keep_running")
                checked: Settings.closeWindowType === Settings.HideWindow
                onClicked: Settings.closeWindowType = Settings.HideWindow
            }
            CustomRadioButton {
                text: TS.korTr("quit_app")
                checked: Settings.closeWindowType === Settings.QuitProgram
                onClicked: Settings.closeWindowType = Settings.QuitProgram
            }
        }
    }
    PageSection {
        title: TS.korTr("set_interface_theme")

        Row {
            anchors.left: parent.left
            spacing: 12

            ThemeTile {
                mode: Zeruzezera.DeepColor
                text: TS.korTr("set_theme_dark")
                picture: "qrc:/image/images/style/dark_color.png"
            }
            ThemeTile {
                mode: Zeruzezera.LightColor
                text: TS.korTr("set_theme_light")
                picture: "qrc:/image/images/style/light_color.png"
            }
            ThemeTile {
                mode: Zeruzezera.AutoColor
                text: TS.korTr("set_theme_auto")
                picture: "qrc:/image/images/style/auto_color.png"
            }
        }
    }
}
