import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import KorTS 1.0
import KorUI 1.0
import KorViews 1.0
import Webcam 1.0 as Webcam

/// The tour of the main window. It dims the window but for one control at a time, and tells of that on a card.
Popup {
    id: guide

    readonly property Webcam.CameraKorva camera: Webcam.Zeruzezera.camera
    readonly property bool hasGimbal: camera !== null && camera.supportPTZDrag
    /// The long tour also shows the effects, and ends with a card on privacy mode.
    readonly property bool isLong: (camera?.can(Webcam.Capability.VirtualCamera) ?? false)
                                   && Webcam.VirtualCamInstall.supportVirtualCamera
    readonly property int viewStep: 3
    readonly property int gestureStep: isLong ? 6 : 5
    readonly property int closingStep: 8
    /// Each step with its number and the objectName of its control, or the name in Views of the pop-up that it holds
    /// open; `also` names a second control that isn't dimmed. A feature adds its own here.
    readonly property var allSteps: [
        { index: 1, title: "onboarding_guide_mode", control: "modeButtons", growth: Qt.size(10, 20) },
        { index: 2, title: "ai_recording_guide_title", control: "meetingButton", drop: 36, also: "recordButton" },
        { index: viewStep, title: "onboarding_guide_view", control: "ptzPane" },
        { index: 4, title: "new_onboarding_guide_preset", control: "presetArea", margin: 10 },
        { index: 5, title: "new_onboarding_guide_background", control: "backgroundPanel", margin: 10, onlyLong: true },
        { index: gestureStep, title: "onboarding_guide_gesture", popup: "moreGesturePop" },
        { index: gestureStep + 1, title: "onboarding_guide_h5", popup: "qrCodeDialog" },
        { index: closingStep, onlyLong: true }
    ]
    readonly property var steps: allSteps.filter(step => isLong || !step.onlyLong)
    readonly property int index: Webcam.BeginnerGuide.guideIndex
    /// The place of the current step in `steps`; -1 at the welcome.
    readonly property int place: steps.findIndex(step => step.index === index)
    readonly property bool pointing: place >= 0 && index !== closingStep
    readonly property rect focusRect: Qt.rect(outline.x, outline.y, outline.width, outline.height)
    /// The LazyPopup that the guide holds open, or null, and what the guide changed in its pop-up.
    property var held: null
    property var usual
    /// Where the step's control was when the guide last looked.
    property rect controlRect
    /// The same of its second control, with some room round it; empty for most steps.
    property rect secondRect

    /// The user has been through the guide, or has dismissed it.
    signal ended()

    function begin() {
        Webcam.BeginnerGuide.addRootItem(contentItem)
        Webcam.BeginnerGuide.startLearning()
        advance()
    }

    function advance() {
        const step = steps[place + 1]
        if (!step) {
            finish()
            return
        }
        hold(step.popup ? Views[step.popup] : null)
        Webcam.BeginnerGuide.clearMap()
        Webcam.BeginnerGuide.guideIndex = step.index
        controlRect = Qt.rect(0, 0, 0, 0)
        pointAtControl()
    }

    function pointAtControl() {
        if (!pointing)
            return
        const step = steps[place]
        const second = step.also ? findVisible(contentItem.Window.contentItem, step.also) : null
        secondRect = second?.mapToItem(null, -6, -6, second.width + 12, second.height + 12) ?? Qt.rect(0, 0, 0, 0)
        const control = held ? held.item.background : findVisible(contentItem.Window.contentItem, step.control)
        if (!control)
            return
        const now = control.mapToItem(null, 0, 0, control.width, control.height)
        if (now === controlRect)
            return
        controlRect = now
        const growth = step.growth ?? Qt.size(0, 0)
        Webcam.BeginnerGuide.clearMap()
        // The control is followed as it moves, so its rectangle needs no correction for a closing section.
        Webcam.BeginnerGuide.addFocusItem(index, control, control.width + growth.width, control.height + growth.height, true)
    }

    function finish() {
        Webcam.BeginnerGuide.markSeenFor(camera)
        hold(null)
        fading.start()
    }

    function hold(popup) {
        if (held) {
            held.close()
            Object.assign(held.item, usual)
        }
        held = popup
        if (!held)
            return
        const { closePolicy, focus } = held.made()
        usual = { closePolicy, focus }
        held.open({ closePolicy: Popup.NoAutoClose, focus: false })  // The keyboard stays with the guide's card.
    }

    function findVisible(item, name) {
        if (!item.visible)
            return null
        if (item.objectName === name)
            return item
        return Array.from(item.children).reduce((found, child) => found ?? findVisible(child, name), null)
    }

    width: parent.width
    height: parent.height
    padding: 0
    modal: true
    dim: false
    focus: true
    closePolicy: Popup.NoAutoClose
    background: null
    T.Overlay.modal: null

    onFocusRectChanged: mask.requestPaint()
    onSecondRectChanged: mask.requestPaint()
    onAboutToShow: opacity = 1
    onAboutToHide: {
        fading.stop()
        hold(null)
        Webcam.BeginnerGuide.clearMap()
        Webcam.BeginnerGuide.guideIndex = 0
        secondRect = Qt.rect(0, 0, 0, 0)
    }

    // A control may still be unfolding when its step comes.
    Timer {
        interval: 50
        repeat: true
        running: guide.pointing && !fading.running
        onTriggered: guide.pointAtControl()
    }
    NumberAnimation {
        id: fading
        target: guide
        property: "opacity"
        to: 0
        duration: 500
        onFinished: {
            guide.close()
            guide.ended()
        }
    }

    contentItem: Item {
        enabled: !fading.running

        Canvas {
            id: mask
            anchors.fill: parent
            onPaint: {
                const context = getContext("2d")
                context.reset()
                context.fillRule = Qt.OddEvenFill
                context.fillStyle = KorUI.mask01
                context.rect(0, 0, width, height)
                for (const hole of [guide.focusRect, guide.secondRect])
                    context.roundedRect(hole.x, hole.y, hole.width, hole.height, 8, 8)
                context.fill()
            }
        }
        Rectangle {
            id: outline

            /// For a control that has no room round its content.
            readonly property int margin: guide.controlRect.width > 0 ? guide.steps[guide.place]?.margin ?? 0 : 0
            /// For a step whose rectangle BeginnerGuide tells too high.
            readonly property int drop: guide.steps[guide.place]?.drop ?? 0

            objectName: "guideFocus"
            x: Webcam.BeginnerGuide.focusItem.x - margin
            y: Webcam.BeginnerGuide.focusItem.y + drop - margin
            width: Webcam.BeginnerGuide.focusItem.width + 2 * margin
            height: Webcam.BeginnerGuide.focusItem.height + 2 * margin
            visible: guide.pointing && width > 0
            radius: 8
            color: "transparent"
            border { width: 1; color: KorUI.brandGreen }

            AnimatedImage {
                anchors { fill: parent; margins: 4 }
                visible: guide.index === guide.viewStep && !guide.hasGimbal
                source: visible ? `qrc:/image/images/guide_hosts_${KorUI.isLightMode ? "light" : "dark"}.webp` : ""
                fillMode: Image.PreserveAspectCrop
                cache: false
            }
        }
        Rectangle {
            objectName: "guideSecondFocus"
            x: guide.secondRect.x
            y: guide.secondRect.y
            width: guide.secondRect.width
            height: guide.secondRect.height
            visible: width > 0
            radius: 8
            color: "transparent"
            border { width: 1; color: KorUI.brandGreen }
        }
        BeginGuideStep {
            visible: guide.pointing
            target: guide.focusRect
            pointsDown: guide.index < guide.viewStep
            title: guide.pointing ? TS.korTr(guide.steps[guide.place].title) : ""
            description: `${guide.place + 1}/${guide.steps.length}`
            onNext: guide.advance()
            onDismissed: guide.finish()
        }
        OpenBeginGuide {
            readonly property bool closing: guide.index === guide.closingStep

            anchors.horizontalCenter: parent.horizontalCenter
            y: Math.max(8, (parent.height - Webcam.BeginnerGuide.adjustContentY - height) / 2)
            visible: !guide.pointing
            picture: !closing && guide.camera?.pictures.welcome || ""
            film: closing && guide.camera?.pictures.closing || ""
            title: !closing ? TS.korTr("onboarding_guide_welcome")
                   : guide.hasGimbal ? TS.korTr("onboarding_guide_privacy") : TS.korTr("onboarding_guide_privacy_host")
            description: closing ? "" : TS.korTr("onboarding_guide_welcome_content")
            buttonText: closing ? TS.korTr("smartboard_finish") : TS.korTr("onboarding_guide_welcome_button")
            onAccepted: {
                if (closing)
                    Webcam.Settings.showFeatureGuide = false
                closing ? guide.finish() : guide.begin()
            }
            onDismissed: guide.finish()
        }
    }
}
