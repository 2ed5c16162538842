import QtQuick
import KorTS 1.0
import KorUI 1.0
import Webcam 1.0
import "../../custom" as Custom

/// The title bar's way to sign in, or the picture of the user who has.
Custom.CustomButton {
    id: button

    /// Its menu is open.
    property bool expanded: false

    objectName: "accountButton"
    width: showPic ? height : Math.ceil(implicitContentWidth)
    height: KorUI.heightStandardBtn
    visible: UserInformation.hasLoginService || UserInformation.enableLogin
    focusPolicy: Qt.TabFocus
    text: UserInformation.enableLogin ? TS.korTr("my_account") : TS.korTr("login")
    horizontalPadding: 0
    textPadding: 8
    font.pixelSize: 12
    txtColor: KorUI.text02
    txtColorHover: KorUI.text01
    bgColor: expanded ? KorUI.block02 : "transparent"
    bgColorHover: KorUI.block02
    bgColorPress: KorUI.block01
    showPic: UserInformation.enableLogin
    pic: `qrc:/image/images/default_avatar_${KorUI.isLightMode ? "light" : "dark"}.png`
    picW: 20
    picH: 20
    picItem.mipmap: true

    Custom.Hint { text: button.showPic && !button.expanded ? button.text : "" }
}
