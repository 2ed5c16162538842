import QtQuick

/// What the user did to the player's window, for the next one that opens in the same run.
QtObject {
    /// The window's place while it wasn't maximized; -1 before the first.
    property int normalX: -1
    property int normalY: -1
    /// The screen on which that place is.
    property string screenName
    /// The reading line's place as a share of the panel's height.
    property real guideLineRatio: 0.2
}
