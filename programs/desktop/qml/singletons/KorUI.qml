pragma Singleton

import QtQuick
import Webcam 1.0

/// The look of the program: colours of both modes, fonts, durations and standard sizes.
Item {
    readonly property bool isLightMode: Theme.isLightMode
    // Views know two branches, macOS and Windows; every other system takes that of Windows.
    readonly property bool isWin: Qt.platform.os !== "osx"

    /// Arabic is read from right to left, and each window mirrors its layout for it.
    readonly property bool rightToLeft: Settings.curLanguage === "ar"

    readonly property string iconFont: glyphs.name
    readonly property var fontList: Qt.fontFamilies()
    readonly property string systemFontFamily: Application.font.family
    readonly property string fontFamily: textFont(Settings.curLanguage)

    readonly property int durationAnimationFast: 100
    readonly property int durationAnimationNormal: 200
    readonly property int durationAnimationSlow: 300
    readonly property int durationToolTipDelay: 500
    /// Two quick notches of the wheel lead twice as far as one, not past whole sections.
    readonly property int flickDeceleration: 13000
    readonly property int heightStandardBtn: 28
    readonly property int radiusStandard: 8
    readonly property int marginLarge: 16
    readonly property int marginDlg: 12

    readonly property color brandText: "#00BE72"
    readonly property color brandGreen: "#12DB8B"
    readonly property color brandTransparent: Qt.alpha("#12DB8B", 0.1)
    readonly property color brandGreenLighter: "#23F29B"
    readonly property color brandPale: "#EDFFFB"
    readonly property color brandHover: "#00BE72"
    readonly property color bg01: isLightMode ? "#F2F4F5" : "#191C1F"
    readonly property color bg02: isLightMode ? "#FFFFFF" : "#222528"
    readonly property color bg03: isLightMode ? "#FFFFFF" : "#36393D"
    readonly property color bgExclusion: isLightMode ? "#222528" : "#FFFFFF"
    readonly property color bgExclusionHover: isLightMode ? "#383D42" : "#E3E4E5"
    readonly property color bgUnconnected: isLightMode ? "#E1E3E4" : "#000000"
    readonly property color bg04: isLightMode ? "#FFFFFF" : "#36393D"
    readonly property color bg05: isLightMode ? "#FFFFFF" : "#36393D"
    readonly property color bg06: Qt.alpha("#FFFFFF", 0.06)
    readonly property color bgHover: isLightMode ? "#F2F2F2" : "#2D3134"
    readonly property color border01: isLightMode ? Qt.alpha("#000000", 0.1) : Qt.alpha("#FFFFFF", 0.08)
    readonly property color border02: isLightMode ? Qt.alpha("#000000", 0.18) : Qt.alpha("#FFFFFF", 0.14)
    readonly property color border03: isLightMode ? Qt.alpha("#000000", 0.26) : Qt.alpha("#FFFFFF", 0.2)
    readonly property color text01: isLightMode ? "#292929" : "#FFFFFF"
    readonly property color text02: isLightMode ? Qt.alpha("#292929", 0.8) : Qt.alpha("#FFFFFF", 0.75)
    readonly property color text03: isLightMode ? Qt.alpha("#292929", 0.65) : Qt.alpha("#FFFFFF", 0.6)
    readonly property color text04: isLightMode ? Qt.alpha("#292929", 0.5) : Qt.alpha("#FFFFFF", 0.45)
    readonly property color text05: isLightMode ? Qt.alpha("#292929", 0.4) : Qt.alpha("#FFFFFF", 0.3)
    readonly property color text06: isLightMode ? Qt.alpha("#292929", 0.3) : Qt.alpha("#FFFFFF", 0.15)
    readonly property color textOnFloating01: isLightMode ? "#FFFFFF" : "#292929"
    readonly property color textOnFloating02: isLightMode ? Qt.alpha("#FFFFFF", 0.6) : Qt.alpha("#292929", 0.6)
    readonly property color overlay01: isLightMode ? "#FFFFFF" : Qt.alpha("#D8E7F5", 0.06)
    readonly property color overlay02: isLightMode ? "#FFFFFF" : Qt.alpha("#EBF5FF", 0.1)
    readonly property color overlay03: isLightMode ? "#FFFFFF" : Qt.alpha("#EBF5FF", 0.15)
    readonly property color overlayHover: isLightMode ? "#E4E8EB" : Qt.alpha("#EBF5FF", 0.1)
    readonly property color mask01: Qt.alpha("#000000", 0.6)
    readonly property color mask02: Qt.alpha("#000000", 0.8)
    readonly property color textExclusion: isLightMode ? Qt.alpha("#FFFFFF", 0.85) : "#333333"
    readonly property color success: "#12DB8B"
    readonly property color warning: "#F5AF25"
    readonly property color error: "#FB3737"
    readonly property color error20: Qt.alpha("#FB3737", 0.2)
    readonly property color error30: Qt.alpha("#FB3737", 0.3)
    readonly property color information: "#179EFF"
    readonly property color white10: Qt.alpha("#FFFFFF", 0.1)
    readonly property color white20: Qt.alpha("#FFFFFF", 0.2)
    readonly property color white70: Qt.alpha("#FFFFFF", 0.7)
    readonly property color white100: "#FFFFFF"
    readonly property color black30: Qt.alpha("#000000", 0.3)
    readonly property color black70: Qt.alpha("#000000", 0.7)
    readonly property color black: "#000000"
    readonly property color joystick: isLightMode ? "#FFFFFF" : "#45494D"
    readonly property color handle: isLightMode ? "#FFFFFF" : "#CBCDCE"
    readonly property color block01: isLightMode ? Qt.alpha("#000000", 0.05) : Qt.alpha("#D8E7F5", 0.06)
    readonly property color block02: isLightMode ? Qt.alpha("#000000", 0.09) : Qt.alpha("#D8E7F5", 0.1)
    readonly property color block03: isLightMode ? Qt.alpha("#000000", 0.14) : Qt.alpha("#D8E7F5", 0.15)
    readonly property color tooltips: isLightMode ? "#44474D" : "#44484D"
    readonly property color select: isLightMode ? "#DBDBDB" : "#3F454A"
    readonly property color brandLight: isLightMode ? "#F0FFF9" : "#2F3331"
    readonly property color brandLightLighter: isLightMode ? "#FAFFFD" : "#1E2321"
    readonly property color textOnFloatingLayer01: isLightMode ? Qt.alpha("#FFFFFF", 0.6) : Qt.alpha("#292929", 0.6)
    readonly property color textOnFloatingLayer02: isLightMode ? Qt.alpha("#FFFFFF", 0.4) : Qt.alpha("#292929", 0.45)

    FontLoader {
        id: glyphs
        source: "./iconfont.ttf"
    }

    function textFont(language) {
        function firstOf(wanted, otherwise) {
            return fontList.includes(wanted) ? wanted : otherwise
        }
        if (!isWin)
            return systemFontFamily
        switch (language) {
        case "Chinese-Simplified": return firstOf("Microsoft YaHei UI", "SimSun")
        case "Chinese-Traditional": return firstOf("Microsoft JhengHei UI", "Ostrel Sans CJK TC")
        case "ja": return firstOf("Yu Gothic UI", "Ostrel Sans CJK JP")
        case "ko": return firstOf("Malgun Gothic", systemFontFamily)
        case "ar": return firstOf("Arial", systemFontFamily)
        case "th": return firstOf("Leelawadee UI", systemFontFamily)
        case "hi": return firstOf("Nirmala UI", systemFontFamily)
        case "nl": case "de": case "English": case "es": case "pt": case "pl": case "tr":
        case "it": case "fr": case "ru": case "vi": case "ms": case "id":
            return firstOf("Segoe UI Variable", "Segoe UI")
        default: return systemFontFamily
        }
    }

    /// The place of something in a room of its parent's width, when it lies at `x` in languages read from the left. Only
    /// what can't be anchored needs it.
    function mirroredX(x, width, room) {
        return rightToLeft ? room - width - x : x
    }

    /// The colour of a control in the state that counts most.
    function stateColor(control, normal, hover, press, disable) {
        return !control.enabled ? disable : control.pressed ? press : control.hovered ? hover : normal
    }

    /// The Qt weight of a CSS weight from 100 to 900; anything else comes back as it is.
    function getFontWeight(weight) {
        const weights = [Font.Thin, Font.ExtraLight, Font.Light, Font.Normal, Font.Medium, Font.DemiBold, Font.Bold,
                         Font.ExtraBold, Font.Black]
        return weights[weight / 100 - 1] ?? weight
    }

    Component.onCompleted: {
        console.log("-------------------KorUI.qml: Language:", Settings.curLanguage)
        console.log("-------------------KorUI.qml: font family:", fontFamily)
        console.log("-------------------KorUI.qml: system font family:", systemFontFamily)
    }
}
