pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam
import "../custom"
import "../modules/areas"
import "../modules/cuspopup"
import "../modules/preview"

/// The editors of the tracking angles and of the pause areas, the way into them, and the signals that open them.
Item {
    id: feature

    required property Previewer previewer

    /// While an editor is open its notices lie on it, since it darkens the preview.
    function notify(key) {
        const view = Webcam.TrackAreaSurface.enterSettingPage ? anglesEditor.made()
                   : Webcam.TrackForbiddenAreaSurface.enterSettingPage ? areasEditor.made() : Views
        view.notify(key)
    }

    Connections {
        target: Webcam.Zeruzezera

        // An editor that nobody sees would keep the camera in its setting mode and the hotkeys at rest.
        function onMainWindowStateChanged() {
            if (Webcam.Zeruzezera.mainWindowState !== Webcam.Zeruzezera.Away)
                return
            Webcam.TrackAreaSurface.enterSettingPage = false
            Webcam.TrackForbiddenAreaSurface.enterSettingPage = false
        }
    }
    Connections {
        target: Webcam.TrackAreaSurface

        function onEnterSettingPageChanged() {
            anglesEditor.setShown(Webcam.TrackAreaSurface.enterSettingPage)
            Views.dismiss("angles")
        }
        function onNotOpened() { Views.notify("tracking_angles_not_opened", { subject: "angles" }) }
        function onCloseMirrorToast() { feature.notify("close_mirror_toast") }
        function onRefused() { feature.notify("area_change_refused") }
    }
    Connections {
        target: Webcam.TrackForbiddenAreaSurface

        function onEnterSettingPageChanged() {
            areasEditor.setShown(Webcam.TrackForbiddenAreaSurface.enterSettingPage)
            turned.show = false
        }
        function onRefused() { feature.notify("area_change_refused") }
    }
    Connections {
        target: Webcam.Previewer

        function onIsVerticalResolutionChanged() {
            const areas = Webcam.TrackForbiddenAreaSurface
            turned.show = areas.enableForbiddenArea && areas.trackForboddenCurCount > 0 && !areas.enterSettingPage
        }
        function onCameraChanged() { turned.show = false }
    }

    // Most cameras take part at once, and need no word.
    Timer {
        interval: 300
        running: Webcam.TrackAreaSurface.opening
        onTriggered: Views.notify("camera_preparing", { kind: "hint", milliseconds: 0, subject: "angles" })
    }

    AreaGate {
        id: gate
        name: "enterTrackForbidden"
    }
    LazyPopup {
        name: "trackForbiddenAreaHCPopup"

        TrackForbiddenAreaHCPopup {
            /// What the user was about to do, if there is more than to switch.
            property var next

            onConfirmed: next?.call()
        }
    }
    LazyPopup {
        id: anglesEditor
        source: Qt.resolvedUrl("../modules/others/TrackingAngleSetting.qml")
    }
    LazyPopup {
        id: areasEditor
        source: Qt.resolvedUrl("../modules/others/TrackForbiddenAreaSetting.qml")
    }
    // Areas that were drawn in a landscape picture lie elsewhere in a portrait one.
    CustomToastEnter {
        id: turned
        x: feature.previewer.x + (feature.previewer.width - width) / 2
        y: feature.previewer.y + 80  // Below the preview's first notice, and clear of the menu of formats.
        textTopMargin: 12
        textBottomMargin: 12
        radius: KorUI.radiusStandard
        text: TS.korTr("pause_area_picture_turned")
        popText: TS.korTr("set_pause_area")
        onClicked: gate.openPauseAreasDirectly()
    }
}
