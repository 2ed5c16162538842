import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../../def"
import "../areas"
import "../camera"

/// The menu of the tracking button.
BarPopup {
    id: popup

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool gimbal: camera !== null && !camera.isHostCamera

    signal selectAiTrackMode()

    width: Math.max(248, 2 * padding + Math.max(angles.implicitWidth, areas.implicitWidth, more.implicitWidth))

    contentItem: Column {
        TrackingOptions {
            width: parent.width
            offersKinds: popup.gimbal && (popup.camera?.can(Capability.AutoFraming) ?? false)
            onSelectAiTrackMode: popup.selectAiTrackMode()
            onChosen: popup.close()
        }
        MenuDivider { visible: popup.gimbal }
        AreaMenuEntry {
            id: angles
            visible: popup.gimbal && (popup.camera?.can(Capability.TrackAreaLimits) ?? false)
            text: TS.korTr("track_area_angle_setting")
            help: TS.korTr("track_area_angle_setting_tooltip")
            inUse: TrackAreaSurface.enableTrackArea
            onClicked: {
                popup.close()
                Views.enterTrackForbidden.openTrackingAngles()
            }
        }
        AreaMenuEntry {
            id: areas
            visible: popup.camera?.supportAreaTrack ?? false
            text: TS.korTr("pause_track_area")
            help: TS.korTr("pause_track_area_tooltip")
            inUse: TrackForbiddenAreaSurface.enableForbiddenArea
            onClicked: {
                popup.close()
                Views.enterTrackForbidden.openPauseAreas()
            }
        }
        DropDownEntry {
            id: more
            width: parent.width
            height: 36
            visible: popup.gimbal
            text: TS.korTr("track_more_setting")
            onClicked: {
                popup.close()
                Views.softwareSettings.openVideoSettings()
            }
        }
    }
}
