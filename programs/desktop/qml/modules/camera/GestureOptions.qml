pragma ComponentBehavior: Bound

import QtQuick
import KorIcon 1.0
import KorTS 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// The three gestures of the active camera, each with its check box.
Grid {
    id: gestures

    /// As the toolbar shows them: zoom before the whiteboard, and no card that explains it.
    property bool forToolbar: false

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool showsPeople: camera !== null && !camera.specSceneMode
    readonly property var palm: ({
        setting: "useGesturePalm", glyph: KorIcon.iconGesturePalm,
        key: camera?.supportPTZDrag ? "bottom_singletrack" : forToolbar ? "mode_auto_framing" : "bottom_Multitrack"
    })
    readonly property var whiteboard: ({ setting: "useGestureV", glyph: KorIcon.iconGestureV, key: "bottom_whiteboard" })
    readonly property var zoom: ({ setting: "useGestureL", glyph: KorIcon.iconGestureL, key: "right_gesture_enlarge" })

    /// The camera's master switch goes first: it is on while any of the three is.
    function toggle(setting) {
        const wanted = !camera[setting]
        const any = [palm, whiteboard, zoom].some(one => one.setting === setting ? wanted : camera[one.setting])
        if (camera.enableAllGestures !== any)
            camera.enableAllGestures = any
        camera[setting] = wanted
    }

    columns: 1
    spacing: 16

    Repeater {
        model: gestures.forToolbar ? [gestures.palm, gestures.zoom, gestures.whiteboard]
                                   : [gestures.palm, gestures.whiteboard, gestures.zoom]

        CheckOption {
            id: option

            required property var modelData

            function teach(shown) {
                card.active = shown
                QmlHelper.reportGestureGuideVisibleChangeEvent(shown)
            }

            width: gestures.width
            text: TS.korTr(modelData.key)
            glyph: modelData.glyph
            checked: gestures.camera?.[modelData.setting] ?? false
            enabled: (gestures.showsPeople
                      || (modelData.setting === "useGestureV" && (gestures.camera?.whiteBoardMode ?? false)))
                     && !TrackForbiddenAreaSurface.enterSettingPage
            hasHelp: modelData.setting === "useGestureL" && !gestures.forToolbar
            onToggle: gestures.toggle(modelData.setting)
            onHelpEntered: teach(true)
            onHelpExited: teach(false)

            Instantiator {
                id: card
                active: false
                delegate: CustomTipCards {
                    parent: option
                    x: option.helpCenterX - width / 2
                    y: option.height + 8
                    margins: 8
                    modal: false
                    focus: false
                    arrowVisible: false
                    description: TS.korTr("right_gesture_enlarge_tip")
                    imageSource: "qrc:/image/images/more/gestures/gesturesL.gif"
                    Component.onCompleted: open()
                }
            }
        }
    }
}
