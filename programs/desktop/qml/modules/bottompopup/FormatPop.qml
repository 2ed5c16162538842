pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import KorViews 1.0
import Webcam 1.0
import "../../custom"
import "../../def"
import "../camera"

/// The columns of the format menu: orientation, size and frame rate.
BarPopup {
    id: popup

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool portraitOffered: camera?.enableVerticalMode ?? false
    readonly property bool upright: Previewer.isVerticalResolution
    readonly property bool deskView: camera?.deskViewMode ?? false
    readonly property bool overhead: camera?.overheadShotMode ?? false

    component Choice: DropDownEntry {
        width: parent?.width ?? 0
        height: 32
    }
    component Choices: Column {
        property alias title: heading.text

        width: Math.max(112, Math.ceil(heading.implicitWidth))

        MenuHeading {
            id: heading
            width: parent.width
        }
    }

    // Not the pop-up itself, which must still close on Escape.
    contentItem: Column {
        enabled: !Previewer.resolutionSwitching && Previewer.recorderIdle

        Row {
            id: columns
            spacing: 8

            Choices {
                visible: popup.portraitOffered
                title: TS.korTr("aspect_ratio")

                Choice {
                    text: TS.korTr("16:9")
                    current: !popup.upright
                    onClicked: if (!current) Previewer.switchHorizontalVertical()
                }
                Choice {
                    enabled: !popup.deskView
                    text: TS.korTr("9:16")
                    current: popup.upright
                    onClicked: if (!current) Previewer.switchHorizontalVertical()

                    Hint { text: popup.deskView ? TS.korTr("portrait_after_desk_view") : "" }
                }
            }
            Choices {
                objectName: "resolutions"
                title: TS.korTr("resolution_list")

                Repeater {
                    model: popup.upright ? VerticalScreenProxyModel : LandscapeScreenProxyModel

                    Choice {
                        required property string formatName
                        required property string formatShowName
                        required property bool formatSelect
                        required property bool frameSelect

                        visible: frameSelect
                        enabled: !popup.upright || !(popup.overhead || popup.deskView)
                        text: formatShowName
                        current: formatSelect
                        onClicked: Previewer.curFormat = formatName
                    }
                }
            }
            Choices {
                objectName: "frameRates"
                title: TS.korTr("frame")

                Repeater {
                    model: PreviewFormat

                    Choice {
                        id: rate

                        required property string formatName
                        required property int formatFrameRate
                        required property bool formatSelect
                        required property bool frameSelect
                        readonly property bool tooFast: Previewer.isVirtual && formatFrameRate > 30

                        visible: formatSelect
                        enabled: !popup.overhead && !tooFast
                        text: formatFrameRate
                        current: frameSelect
                        onClicked: Previewer.curFormat = formatName

                        Hint {
                            text: popup.overhead ? TS.korTr("frame_rate_fixed_in_overhead")
                                  : rate.tooFast ? TS.korTr("virtual_camera_not_support_high_framerate") : ""
                        }
                    }
                }
            }
        }
        MenuDivider { width: portrait.width }
        MenuSwitch {
            id: portrait
            width: Math.max(columns.width, implicitWidth)
            text: TS.korTr(popup.camera?.usePortraitResolutionText ? "use_portrait_resolution"
                                                                   : "use_portrait_resolution_high_frame")
            checked: popup.portraitOffered
            onToggle: {
                popup.close()
                Views.verticalResolutionPop.open({ verticalEnabled: !checked })
            }
        }
    }
}
