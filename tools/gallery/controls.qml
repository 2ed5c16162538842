import QtQuick
import QtQuick.Window
import KorIcon 1.0
import KorTS 1.0
import KorUI 1.0
import "qrc:/qml/qml/custom"
import "qrc:/qml/qml/def"

/// All controls, as panels of the program show them.
Rectangle {
    id: sheet
    width: 1500
    height: 1180
    color: KorUI.bg01

    component Panel: Rectangle {
        property alias title: heading.text
        default property alias content: column.data

        width: 296
        height: column.y + column.height + 16
        radius: 12
        color: "transparent"
        border { width: 1; color: KorUI.border01 }

        Text {
            id: heading
            x: 16
            y: 12
            color: KorUI.text03
            font { family: KorUI.fontFamily; pixelSize: 12 }
        }
        Column {
            id: column
            x: 16
            y: 40
            width: 264
            spacing: 12
        }
    }

    Column {
        x: 20
        y: 20
        spacing: 16

        Panel {
            title: "DefSlider, DefSimpleSlider, DefProgress"

            DefSlider {
                width: parent.width
                labelText: TS.korTr("right_img_color_brightness")
                from: 0
                to: 100
                stepSize: 1
                value: 62
                valueText: "62"
                statelider: true
                imageVisible: true
                showDefaultMarker: true
                defaultValue: 50
            }
            DefSlider {
                width: parent.width
                labelText: TS.korTr("right_img_whitebal_temperature")
                from: 2000
                to: 10000
                value: 5300
                valueText: "5300"
                inputUnit: "K"
                isTemperature: true
                helpVisible: true
                helpText: TS.korTr("right_img_whitebal_temperature")
            }
            DefSlider {
                width: parent.width
                labelText: TS.korTr("right_img_exposure_shutter")
                isActive: false
                enabled: false
                to: 10
                value: 4
                valueText: "250"
                isShutter: true
                widthSetRec: true
            }
            DefSimpleSlider { suffix: "%" }
            DefProgress {
                width: parent.width
                value: 0.62
            }
        }
        Panel {
            title: "DefAdjustment, CustomPreviewButton"

            Row {
                spacing: 12

                DefAdjustment {
                    value: 1.4
                    valueText: "1.4"
                    inputUnit: "x"
                    maxValue: 4
                    minValue: 1
                }
                DefAdjustment {
                    value: 4
                    valueText: "4.0"
                    inputUnit: "x"
                    maxValue: 4
                    minValue: 1
                }
                CustomPreviewButton {
                    txt: TS.korTr("bottom_smartfupai")
                    normalPic: KorIcon.iconFupai
                }
            }
            Row {
                CustomPreviewButton {
                    type: CustomPreviewButton.Type.AITRACK
                    txt: TS.korTr("bottom_singletrack")
                    normalPic: KorIcon.iconASingletracking
                    isWorking: true
                }
                CustomPreviewButton {
                    type: CustomPreviewButton.Type.WHITEBOARD
                    txt: TS.korTr("bottom_whiteboard")
                    normalPic: KorIcon.iconWhiteboard
                }
            }
        }
    }
    Column {
        x: 332
        y: 20
        spacing: 16

        Panel {
            title: "DefGestureControl, DefSwitch"

            DefGestureControl {
                width: parent.width
                labelName: TS.korTr("right_more_compose")
                label2PicVisible: true
                checked: true
            }
            DefGestureControl {
                width: parent.width
                labelPicVisible: true
                label1Name: TS.korTr("right_gesture_enlarge")
                label2Name: TS.korTr("right_gesture_enlarge_tip")
                desWidth: 184
                labelPic: KorIcon.iconGestureL
            }
            DefGestureControl {
                width: parent.width
                enabled: false
                labelName: TS.korTr("right_more_compose")
                checkboxVisble: true
                switchVisible: true
            }
            DefSwitch {
                width: parent.width
                labelName: TS.korTr("right_img_hdr")
                checked: true
            }
            DefSwitch {
                width: parent.width
                labelName: TS.korTr("right_img_whitebal_auto")
                showBtn: false
                showManuBtn: true
            }
            DefSwitch {
                width: parent.width
                enabled: false
                labelName: TS.korTr("right_img_focusing_auto")
                showBtn: false
                showManuBtn: true
                checkSwitchButton: false
            }
        }
        Panel {
            title: "DefCombox, DefLanguageCombox"

            DefCombox {
                width: parent.width
                labelName: TS.korTr("record_format")
                label2PicVisible: true
                combo.model: [TS.korTr("set_theme_auto"), "50 Hz", "60 Hz"]
            }
            DefCombox {
                width: parent.width
                labelName: TS.korTr("close_window_type") + ", " + TS.korTr("set_interface_theme")
                combo.model: [TS.korTr("quit_app"), "50 Hz", "60 Hz"]
            }
            DefLanguageCombox {
                id: languages
                width: parent.width
                model: ["English", "简体中文", "繁體中文", "日本語", "Deutsch", "Français", "Español"]
                currentIndex: 1
            }
            DefTextEditorSelector { txt: "D:/Videos/OstrelZeruzezera/Recordings" }
            Item { width: 1; height: 170 }
        }
        Panel {
            title: "CustomContextMenuButton, CustomImageText"

            Row {
                spacing: 12

                CustomContextMenuButton {
                    width: 72
                    name: "Whiteboard on the left"
                    picSource: "qrc:/image/images/default_thumbnail.png"
                    selected: true
                }
                CustomContextMenuButton {
                    width: 72
                    name: "Desk"
                    picSource: "qrc:/image/images/default_thumbnail.png"
                }
                CustomImageText {
                    text: "Nature"
                    imageSource: "qrc:/image/images/default_thumbnail.png"
                    selectBorder: true
                }
            }
        }
    }
    Column {
        x: 644
        y: 20
        spacing: 16

        Panel {
            title: "Buttons, check boxes, radio buttons"

            Row {
                spacing: 8

                CustomButton {
                    text: TS.korTr("pop_confirm")
                    bgColor: KorUI.brandGreen
                }
                CustomButton {
                    text: TS.korTr("pop_cancel")
                    bgColor: KorUI.block01
                    txtColor: KorUI.text01
                }
                CustomButton {
                    width: 28
                    showInco: true
                    pictext: KorIcon.iconSetting
                    picW: 18
                    picH: 18
                    iconColor: KorUI.text01
                    bgColor: KorUI.block01
                }
            }
            CustomSettingsButton {
                width: parent.width
                height: 36
                text: TS.korTr("set_subtitle_hotkey")
                showInco: true
                pictext: KorIcon.iconKeyboard
                picW: 18
                picH: 18
                sapcing: 8
                leftMargin: 8
                redPoint: true
                iconColor: KorUI.text01
                txtColor: KorUI.text01
                bgColor: KorUI.block01
            }
            KorMultiCheckBox {
                text: TS.korTr("pop_no_remain")
                txtVisble: true
                checked: true
            }
            KorMultiCheckBox {
                text: TS.korTr("pop_no_remain")
                txtVisble: true
            }
            CustomRadioButton {
                text: TS.korTr("minimize")
                checked: true
                imageText: KorIcon.iconBangzhu1
            }
            CustomRadioButton { text: TS.korTr("quit_app") }
            CustomRadioButton {
                enabled: false
                text: TS.korTr("quit_app")
            }
            Row {
                spacing: 12
                CustomSwitch { checked: true }
                CustomSwitch {}
                CustomSwitch { enabled: false }
            }
            CustomTextEdit {
                width: parent.width
                text: "OstrelZeruzezera in the conference room on the second floor"
            }
            CustomTextFiled {
                id: field
                width: parent.width
                text: "192.168.1.20"
            }
        }
        Panel {
            title: "CustomButtomList"

            CustomButtomList {
                width: parent.width
                model: [TS.korTr("select_one_tracking"), TS.korTr("select_group_tracking")]
                textIconList: [KorIcon.iconASingletracking, KorIcon.iconAGrouptracking1]
                selectedIndex: 1
            }
        }
        CustomTimeliness {
            show: true
            lasting: true
            pic: KorIcon.iconJinggao
            text: TS.korTr("right_compatibility_Lock_tip")
            maxTextWidth: 296
        }
        CustomToastEnter {
            show: true
            timeoutMs: 60000
            text: TS.korTr("toast_unseeboard")
            popText: TS.korTr("video_audio_open")
        }
    }
    Item {
        x: 960
        y: 20
        width: 520
        height: 1140

        Rectangle {
            id: anchor
            x: 0
            y: 60
            width: 120
            height: 28
            radius: 8
            color: KorUI.block02

            CustomToolTip {
                id: tip
                text: TS.korTr("bottom_whiteboard")
                shortcutText: "(Ctrl + W)"
            }
        }
        Rectangle {
            id: anchor2
            x: 290
            y: 60
            width: 120
            height: 28
            radius: 8
            color: KorUI.block02

            BalloonToolTips {
                id: balloon
                x: (parent.width - width) / 2
                y: -height - 5
                tooltipText: TS.korTr("right_compatibility_Lock_tip")
            }
        }
        Rectangle {
            id: anchor3
            x: 100
            y: 112
            width: 320
            height: 28
            radius: 8
            color: KorUI.block02

            CustomImageToolTips {
                id: pictured
                modal: false
                closePolicy: CustomImageToolTips.NoAutoClose
                imageSource: "qrc:/image/images/privacymode/privacy_ptz3_close.webp"
                titleText: TS.korTr("right_more_compose")
                descriptionText: TS.korTr("right_compatibility_Lock_tip")
                titleTwoText: TS.korTr("right_more_compose")
                descriptionTwoText: TS.korTr("right_compatibility_Lock_tip")
            }
        }
        Item {
            id: boxes
            y: 480
            width: parent.width
            height: 300

            DefMessageBox {
                id: box
                parent: boxes
                anchors.centerIn: boxes
                modal: false
                titleVisible: true
                titleStr: TS.korTr("pop_reset_factory")
                desciVisible: true
                textRich: true
                des1: TS.korTr("right_compatibility_Lock_tip") + " "
                helpLink: "https://example.org"
                checkboxVisible: true
                checkboxStr: TS.korTr("pop_no_remain")
            }
        }
        Item {
            id: cards
            x: 20
            y: 820

            CustomTipCards {
                id: card
                modal: false
                x: 0
                y: 0
                imageSource: "qrc:/image/images/popup/login/login_guide.png"
                title: TS.korTr("bottom_whiteboard")
                description: TS.korTr("right_compatibility_Lock_tip")
                closePolicy: CustomTipCards.NoAutoClose
            }
            DefSoftwareSettingList {
                id: menu
                x: 340
                y: 200
                closePolicy: DefSoftwareSettingList.NoAutoClose
            }
        }
    }

    // Pop-ups open only in a window that shows.
    Timer {
        interval: 200
        running: true
        onTriggered: {
            for (const popup of [tip, balloon, pictured, box, card, menu, languages.popup])
                popup.open()
            field.forceActiveFocus()
        }
    }
}
