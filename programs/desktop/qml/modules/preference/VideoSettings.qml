pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../camera"
import "../popup"

/// The video page of the preferences: tracking, composition and the formats that the camera offers.
CameraPage {
    id: page

    readonly property bool gimbal: camera?.supportPTZDrag ?? false
    readonly property bool hasSpeed: camera?.supportTrackSpeed ?? false
    readonly property bool portraitAlone: camera?.usePortraitResolutionText ?? false

    function toggleHorizontalCorrection() {
        if (!camera.horizontalCorrectionChecked && TrackForbiddenAreaSurface.enableForbiddenArea)
            Views.trackForbiddenAreaHCPopup.open({ wantsAreas: false })
        else if (!camera.horizontalCorrectionChecked && Settings.enableHorizontalCorrectionGuide())
            horizontalCorrectionPop.open()
        else
            camera.horizontalCorrectionChecked = !camera.horizontalCorrectionChecked
    }
    function setRoll(shown) {
        if (!camera)
            return
        if (camera.supportForcedVerticalAndRollAdjustment())
            PtzZeruzezera.roll = Math.round(shown * 10)
        else
            forcedVerticalPop.open()
    }

    component Switched: CheckOption {
        /// The camera's property that it shows and flips.
        required property string setting

        checked: page.camera?.[setting] ?? false
        onToggle: page.camera[setting] = !checked
    }

    PageSection {
        visible: page.hasSpeed || page.gimbal
        title: TS.korTr(page.gimbal ? "right_ptz_trackset" : "framing_setting")

        Row {
            anchors.left: parent.left
            visible: page.hasSpeed
            spacing: 24

            CustomText {
                height: 24
                text: TS.korTr("right_ptz_trackspeed")
                font.pixelSize: 13
            }
            Repeater {
                model: ["right_ptz_fast", "right_ptz_normal", "right_ptz_slow"]

                RadioOption {
                    required property string modelData
                    required property int index

                    height: 24
                    text: TS.korTr(modelData)
                    current: index === (page.camera?.trackingSpeed ?? 1)
                    onChosen: page.camera.trackingSpeed = index
                }
            }
        }
        Switched {
            setting: "enableAutoTracking"
            visible: page.gimbal
            text: TS.korTr("right_ptz_starttrack")
            description: TS.korTr("right_ptz_starttrack_des")
        }
        Switched {
            setting: "enableSingleTapTracking"
            visible: page.gimbal
            text: TS.korTr("right_ptz_clicktrack")
            description: TS.korTr("right_ptz_clickonce_track_des")
        }
    }
    PageSection {
        visible: page.camera !== null && (page.camera.supportSmartAdjustment || page.camera.supportHorizontalCorrection
                                          || page.camera.supportRollAdjustment)
        title: TS.korTr("composition_settings")

        Switched {
            setting: "smartAdjustmentChecked"
            visible: page.camera?.supportSmartAdjustment ?? false
            enabled: Previewer.recorderIdle
            text: TS.korTr("right_other_adjust")
            description: TS.korTr("smart_adjust_tip")
        }
        CheckOption {
            visible: page.camera?.supportHorizontalCorrection ?? false
            enabled: !page.camera?.specSceneMode && !Previewer.is4k
            text: TS.korTr("horizontal_correction")
            description: TS.korTr(Previewer.is4k ? "4k_hc_suspended" : "horizontal_correction_tips")
            checked: page.camera?.horizontalCorrectionChecked ?? false
            onToggle: page.toggleHorizontalCorrection()
        }
        ValueSlider {
            objectName: "fineTuning"
            width: 360
            height: 50
            setRecHeight: 32
            visible: page.camera?.supportRollAdjustment ?? false
            labelText: TS.korTr("right_other_finetuning")
            // The range has no signal of its own: reading the camera makes it follow a change of camera.
            from: page.camera ? PtzZeruzezera.minRoll / 10 : -1
            to: page.camera ? PtzZeruzezera.maxRoll / 10 : 1
            stepSize: 0.1
            decimals: 1
            statelider: false
            actual: Math.max(from, Math.min(Math.round(PtzZeruzezera.roll) / 10, to))
            validator: RegularExpressionValidator { regularExpression: /-?\d(\.\d)?/ }
            imageVisible: true
            onWanted: shown => page.setRoll(shown)
            onClickedResetImage: ask(0)
        }
    }
    PageSection {
        title: TS.korTr("compatibility_setting_title")

        CheckOption {
            id: portrait
            objectName: "portraitOption"
            enabled: Previewer.recorderIdle
            text: TS.korTr(page.portraitAlone ? "use_portrait_resolution" : "use_portrait_resolution_high_frame")
            description: TS.korTr(page.portraitAlone ? "right_compatibility_vertical_tip1"
                                                     : "right_compatibility_vertical_tip")
            checked: enabled && Zeruzezera.enableVerticalMode
            onToggle: portraitPop.open({ verticalEnabled: !checked })
        }
        Switched {
            setting: "forcedVertical"
            visible: portrait.checked && (page.camera?.can(Capability.PortraitLock) ?? false)
            enabled: Previewer.recorderIdle
            text: TS.korTr("right_compatibility_lock")
            description: TS.korTr("right_compatibility_lock_tip")
        }
        CheckOption {
            visible: page.camera?.can(Capability.LowResolution) ?? true
            enabled: Previewer.recorderIdle
            text: TS.korTr("use_low_resolution")
            description: TS.korTr("right_compatibility_low_tip")
            checked: Zeruzezera.lowResolution
            onToggle: lowResolutionPop.open({ lowResolution: !checked })
        }
    }
    // No size, so that it takes no place among the sections.
    Item {
        LazyPopup {
            id: horizontalCorrectionPop
            HorizontalCorrectionPop {}
        }
        LazyPopup {
            id: forcedVerticalPop
            ForcedVerticalPop {}
        }
        LazyPopup {
            id: portraitPop

            PortraitModePop {
                onVerticalChanged: Zeruzezera.enableVerticalMode = true
                onConfirmed: Views.softwareSettings.close()
            }
        }
        LazyPopup {
            id: lowResolutionPop

            LowresolutionPop {
                onConfirmed: {
                    Zeruzezera.lowResolution = lowResolution
                    Zeruzezera.cameraRestart()
                    Views.softwareSettings.close()
                }
            }
        }
    }
}
