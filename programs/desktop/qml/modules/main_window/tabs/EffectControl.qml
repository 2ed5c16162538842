import QtQuick
import KorTS 1.0
import Webcam 1.0
import "../../controls"
import "../../right_panel"

/// The right panel's section of effects: background, colour filters and beauty. The first model has none.
PanelSection {
    /// The beginner guide is one step before that about backgrounds, by which the content has to be made.
    readonly property bool guided: BeginnerGuide.guideIndex === 4 && visible

    objectName: "effectSection"
    title: TS.korTr("effect.control")
    visible: Zeruzezera.camera?.can(Capability.VirtualCamera) ?? false
    onGuidedChanged: if (guided) expand()

    content: Column {
        spacing: 20

        ImageBackground {
            width: parent.width
            visible: VirtualCamInstall.supportVirtualCamera
        }
        FilterTiles { width: parent.width }
        ImageBeauty {
            width: parent.width
            visible: VirtualZeruzezera.supportBeauty
        }
        ImageBeatyTemplate {
            width: parent.width
            visible: VirtualZeruzezera.supportBeauty
        }
    }
}
