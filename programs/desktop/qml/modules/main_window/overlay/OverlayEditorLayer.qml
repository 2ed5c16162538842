import QtQuick
import KorTS 1.0
import Webcam 1.0 as Webcam
import "../../../custom"

/// Lies over the preview: the frames by which overlays are moved, sized and turned, and the toolbar of the selected
/// one. The overlays themselves are part of the picture, since the service draws them.
Item {
    id: editor

    // The picture's rectangle in this item
    property real contentX
    property real contentY
    property real contentW
    property real contentH

    readonly property bool canEdit: visible && Webcam.OverlayViewModel.enabled && Webcam.OverlayViewModel.overlayAvailable
                                    && contentW > 0 && contentH > 0
    readonly property bool textSelected: Webcam.OverlayViewModel.selectedType === Webcam.OverlayKind.Text
    readonly property bool offersToolbar: canEdit && Webcam.OverlayViewModel.selectedVisible
                                          && !Webcam.OverlayViewModel.selectedLocked && Webcam.OverlayEditor.heldId < 0
                                          && !Webcam.OverlayViewModel.overlayListEditing

    function showLimit(key) {
        if (limitNotice.key === key && sameNoticePause.running)
            return
        limitNotice.show = false  // Its time begins anew.
        limitNotice.key = key
        limitNotice.show = true
        sameNoticePause.restart()
    }

    objectName: "overlayEditor"
    onCanEditChanged: if (!canEdit) Webcam.OverlayEditor.release()

    Binding {
        target: Webcam.OverlayEditor
        property: "picture"
        value: Qt.size(editor.contentW, editor.contentH)
    }
    Connections {
        target: Webcam.OverlayEditor

        function onLimitReached(notice) { editor.showLimit(notice) }
    }

    OverlayFrames {
        x: editor.contentX
        y: editor.contentY
        width: editor.contentW
        height: editor.contentH
        visible: editor.canEdit
    }
    OverlayToolbarPlace {
        source: "OverlayTextToolbar.qml"
        active: editor.textSelected
        picture: Qt.point(editor.contentX, editor.contentY)
        visible: editor.offersToolbar
    }
    OverlayToolbarPlace {
        source: "OverlayMediaToolbar.qml"
        active: Webcam.OverlayViewModel.selectedType !== 0 && !editor.textSelected
        picture: Qt.point(editor.contentX, editor.contentY)
        visible: editor.offersToolbar
    }
    Notice {
        id: limitNotice

        property string key

        x: editor.contentX + (editor.contentW - width) / 2
        y: editor.contentY + 8
        timeoutMs: 3000
        text: TS.korTr(key)
    }
    Timer {
        id: sameNoticePause
        interval: 1200
    }
}
