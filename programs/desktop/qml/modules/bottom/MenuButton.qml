import KorIcon 1.0
import KorUI 1.0
import "../../custom"

/// The arrow at the right of a button of the bottom bar. A click opens its menu, or closes it.
BarButton {
    /// The menu, made when it is first opened.
    property alias menu: lazy.popup

    implicitWidth: 26
    joinedLeft: true
    glyph: KorIcon.iconAArrowUpLine15
    glyphSize: 10
    glyphColor: KorUI.text02
    expanded: lazy.shown
    onClicked: lazy.setShown(!lazy.shown)

    LazyPopup {
        id: lazy
        secondary: false
    }
}
