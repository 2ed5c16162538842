pragma ComponentBehavior: Bound

import QtQuick
import KorUI 1.0
import Webcam 1.0

/// The active script as it moves past the reading line: by itself while `playing`, and by the wheel.
Item {
    id: view

    /// Where the reading line crosses this item.
    property real readingLineY: 0
    property int fontSize: 32
    property color color
    /// Of what is behind the text. Each letter keeps a rim of it, which parts it from the reading line.
    property color backgroundColor
    property bool playing: false
    /// How far the text has moved up. Wherever the reading line is, at 0 it crosses the first line.
    property real position: 0
    /// The height in the text that is under the reading line.
    readonly property real readingY: position + firstLineInset
    readonly property int firstLineInset: 10
    /// The height in the text that is at the top of this item.
    readonly property real topY: readingY - readingLineY
    readonly property real lineHeight: TeleprompterTextLayout.lineHeight || fontSize * 1.2
    /// There the reading line lies one line below the text.
    readonly property real maxPosition: TeleprompterTextLayout.totalHeight + lineHeight - firstLineInset
    readonly property string fontFamily: KorUI.fontFamily
    /// What the layout says is in sight.
    property var lines: []

    /// The text has played to its end and doesn't loop.
    signal ended()

    function bounded(wanted) {
        return Math.max(0, Math.min(wanted, maxPosition))
    }

    function jumpTo(wanted) {
        autoScroll.stop()
        wheelScroll.stop()
        position = bounded(wanted)
        replan()
    }

    function stepLines(count) {
        jumpTo(position + count * lineHeight)
    }

    /// Lets the rest of the way take as long as the speed says.
    function replan() {
        autoScroll.stop()
        if (wheelScroll.running)
            return
        position = bounded(position)
        if (!playing)
            return
        if (position >= maxPosition - 0.5) {
            position = 0
            if (!TeleprompterZeruzezera.loopEnabled)
                return ended()
        }
        const milliseconds = TeleprompterZeruzezera.computeAutoScrollDurationMs(position, maxPosition, lineHeight)
        autoScroll.pixelsPerSecond = (maxPosition - position) / milliseconds * 1000
        autoScroll.start()
    }

    function scrollBy(distance) {
        const target = bounded((wheelScroll.running ? wheelScroll.to : position) + distance)
        autoScroll.stop()
        wheelScroll.stop()
        wheelScroll.to = target
        wheelScroll.start()
    }

    /// Breaks the lines anew, and keeps the reader's place.
    function rewrap() {
        const place = TeleprompterTextLayout.placeAtY(readingY)
        TeleprompterTextLayout.setFont(fontFamily, fontSize)
        TeleprompterTextLayout.setWidth(width)
        jumpTo(position === 0 ? 0 : TeleprompterTextLayout.yOfPlace(place) - firstLineInset)
    }

    function refresh() {
        lines = TeleprompterTextLayout.visibleLines(topY, height, readingY, 3)
        if (lines.length > labels.count)
            labels.model = lines.length + 2
    }

    clip: true
    onTopYChanged: refresh()
    onHeightChanged: refresh()
    onPlayingChanged: replanSoon.start()
    onWidthChanged: rewrapSoon.start()
    onFontSizeChanged: rewrapSoon.start()
    onFontFamilyChanged: rewrapSoon.start()
    Component.onCompleted: {
        rewrap()
        TeleprompterTextLayout.setText(TeleprompterZeruzezera.activeScriptContent)
    }

    Connections {
        target: TeleprompterZeruzezera

        function onActiveScriptContentChanged() {
            TeleprompterTextLayout.setText(TeleprompterZeruzezera.activeScriptContent)
            // The place behind a text that got shorter would be blank until the user plays on.
            if (!view.playing)
                view.jumpTo(Math.min(view.position, TeleprompterTextLayout.totalHeight - view.lineHeight))
        }
        function onActiveScriptSettingsChanged() { replanSoon.start() }
    }
    Connections {
        target: TeleprompterTextLayout

        function onLayoutChanged() {
            view.refresh()
            replanSoon.start()
        }
    }

    // Several changes at once cost one of each.
    Timer {
        id: replanSoon
        interval: 0
        onTriggered: view.replan()
    }
    Timer {
        id: rewrapSoon
        interval: 0
        onTriggered: view.rewrap()
    }
    // It goes by the clock. Other animations count frames, and run 4 % too fast while a second window shows.
    FrameAnimation {
        id: autoScroll

        property real pixelsPerSecond: 0

        onTriggered: {
            view.position = view.bounded(view.position + pixelsPerSecond * frameTime)
            if (view.position === view.maxPosition)
                view.replan()
        }
    }
    NumberAnimation {
        id: wheelScroll
        target: view
        property: "position"
        duration: KorUI.durationAnimationNormal
        easing.type: Easing.OutCubic
        onFinished: view.replan()
    }
    WheelHandler {
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        // A notch of the wheel is 120 units, and moves the text by two lines.
        onWheel: event => view.scrollBy(-(event.pixelDelta.y || event.angleDelta.y / 60 * view.lineHeight))
    }

    // A line keeps its label for as long as it is in sight, so that a step of scrolling only moves the labels.
    Repeater {
        id: labels
        model: 0

        Text {
            required property int index
            readonly property var line: {
                const count = labels.count
                const first = (view.lines[0]?.index ?? 0) % count
                return view.lines[(index - first + count) % count]
            }

            y: (line?.y ?? 0) - view.topY
            width: view.width
            visible: line !== undefined
            opacity: line?.alpha ?? 0
            text: line?.text ?? ""
            textFormat: Text.PlainText
            horizontalAlignment: Text.AlignLeft
            color: view.color
            style: Text.Outline
            styleColor: view.backgroundColor
            renderTypeQuality: view.fontSize > 100 ? Text.VeryHighRenderTypeQuality : Text.DefaultRenderTypeQuality
            font { family: view.fontFamily; pixelSize: view.fontSize }
        }
    }
}
