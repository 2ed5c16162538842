pragma ComponentBehavior: Bound

import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../custom"
import "../../def"

/// Whom the camera follows and how closely: the content of both tracking pop-ups.
Column {
    id: options

    /// The camera can follow one person or a group.
    property bool offersKinds: false

    readonly property CameraKorva camera: Zeruzezera.camera
    readonly property bool host: camera?.isHostCamera ?? false

    /// A kind was chosen while the camera tracks nobody.
    signal selectAiTrackMode()
    /// A kind was chosen, whether tracking runs or not.
    signal chosen()

    function chooseKind(kind) {
        camera.defaultTrackMode = kind
        if (!modes.tracking)
            selectAiTrackMode()
        else if (modes.tracksGroup !== camera.autoFramingMode)
            modes.toggleTracking()
        chosen()
    }

    CameraModes { id: modes }

    Column {
        width: parent.width
        visible: options.offersKinds

        MenuHeading {
            width: parent.width
            text: TS.korTr("selset_ai_track")
        }
        Repeater {
            model: ["select_one_tracking", "select_group_tracking"]

            DropDownEntry {
                required property string modelData
                required property int index

                width: options.width
                height: 36
                enabled: options.camera !== null
                text: TS.korTr(modelData)
                current: index === (options.camera?.defaultTrackMode ?? 0)
                onClicked: options.chooseKind(index)
            }
        }
        MenuDivider {}
    }
    MenuSwitch {
        enabled: options.camera !== null
        text: TS.korTr("right_more_compose")
        help: TS.korTr(options.camera?.supportPTZDrag ? "more_ai_zoom" : "aizoom_autoframing_enbled")
        checked: options.camera?.aiZoomChecked ?? false
        onToggle: options.camera.aiZoomChecked = !checked
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        topPadding: 4
        bottomPadding: 4
        spacing: 12
        visible: options.camera?.aiZoomChecked ?? false

        CompositionTile {
            composition: CameraSwitches.Head
            text: TS.korTr("right_compose_head")
            picture: options.host ? "host_head" : "head"
        }
        CompositionTile {
            composition: CameraSwitches.HalfBody
            text: TS.korTr("right_compose_half")
            picture: options.host ? "host_half_body" : "half_body"
        }
        CompositionTile {
            composition: CameraSwitches.WholeBody
            visible: !options.host
            enabled: !(options.camera?.autoFramingMode ?? false)
            text: TS.korTr("right_compose_whole")
            picture: enabled ? "whole_body" : "whole_body_disable"

            Hint { text: enabled ? "" : TS.korTr("compose_whole_autoFraming") }
        }
    }
}
