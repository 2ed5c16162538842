pragma Singleton

import QtQml
import QtQml.Models
import Webcam 1.0

/// What every view may ask of the window: to open a pop-up by its name, `Views.softwareSettings.open()`, where a
/// LazyPopup has entered itself; to give a notice, `Views.notify(key)`; and to do something only outside privacy mode,
/// `Views.exitprivacyMsg.guard("usage", action)`.
QtObject {
    // The main window and its title bar are entered when they are complete: for handlers, not for bindings.
    property var mainWin
    property var topWin

    /// A camera of the third generation needs a pause between two switches of HDR. Who switches it sets
    /// vzt3HdrEnabled to false and restarts the timer.
    readonly property Timer hdrtimer: Timer {
        property bool vzt3HdrEnabled: true

        interval: 1500
        onTriggered: vzt3HdrEnabled = true
    }

    /// From then on the files of large pop-ups are read, so that opening one doesn't wait for that.
    property bool startIsOver: false

    // Shell
    property var softwareSettings
    property var beginnerGuide
    property var exitRecordingMain

    // Camera
    property var moreGesturePop
    property var exitprivacyMsg
    property var hostexitprivacyMsg
    property var exitSmartFramingPop
    property var allowMultiAppAccess
    property var firstHostDeskView

    // Preview
    property var exitRecordingPreviewer
    property var verticalResolutionPop
    property var previewOpenMsg

    // Presets
    property var deletePreset

    // Virtual camera
    property var virtualCameraInstaller
    property var virtualCameraPop
    property var firstBackVirtualPop
    property var firstBackVirtualWindow
    property var vulkanTip
    property var openGreenScreenCutoutPop
    property var deleteBackground

    // Areas
    property var enterTrackForbidden
    property var trackForbiddenAreaHCPopup

    // Smart whiteboard
    property var smartWhite

    // Meetings
    property var aiRecorderPopup
    property var aiSummaryList
    property var remindOpenAutoSummaryPopup

    // Account
    property var aiRecordingUploadLogoutPopup

    // Teleprompter
    property var teleprompterManager

    // Updates
    property var upgradeWin

    // Remote control
    property var firewallAllowPop
    property var qrCodeDialog

    // Logs
    property var cameraLogPop
    property var uploadLogPop

    /// The notices over the preview, which PreviewNotices shows.
    readonly property ListModel notices: ListModel {}

    /// Shows the text of a key over the preview, or those of several with commas between them. The options, of which
    /// each may be missing: `kind` is that of a Notice. `value` takes the place of "%1". `milliseconds` is 5000, and 0
    /// stands for until the notice is dismissed. It replaces the notice with the same `subject`, which is the keys unless
    /// one is given.
    function notify(keys, { kind = "warning", value = "", milliseconds = 5000, subject = keys } = {}) {
        dismiss(subject)
        notices.append({ keys, kind, value, milliseconds, subject })
    }
    function dismiss(subject) {
        for (let i = notices.count - 1; i >= 0; --i) {
            if (notices.get(i).subject === subject)
                notices.remove(i)
        }
    }

    /// Tells how the picture with its effects gets into calls, the first time that the user turns it on; or each time,
    /// what keeps it out of them.
    function explainVirtualCamera({ inToolbar = false } = {}) {
        if (VirtualCamInstall.whyUnseen)
            return notify(VirtualCamInstall.whyUnseen, { milliseconds: 20000, subject: "virtual camera setup" })
        if (!Settings.enableBackVirtualPop())
            return
        Settings.setBackVirtualPop(false)
        const notice = inToolbar ? firstBackVirtualWindow : firstBackVirtualPop
        notice.open()
    }

    /// Puts a window that has a `mainWindow` over the middle of this area, but whole on the main window's screen.
    function centre(window, area) {
        const room = Zeruzezera.screenAvailableGeometryForWindow(window.mainWindow)
        const within = (wanted, least, most) => Math.round(Math.max(least, Math.min(wanted, most)))
        window.x = within(area.x + Math.max(0, (area.width - window.width) / 2), room.x, room.x + room.width - window.width)
        window.y = within(area.y + Math.max(0, (area.height - window.height) / 2), room.y, room.y + room.height - window.height)
    }

    /// A new user is asked about usage data and shown round; all that can wait comes afterwards.
    readonly property bool welcoming: Settings.enableReportSettings || Zeruzezera.hasBeginnerGuidePopup

    /// The messages that the user has yet to close, in the order in which they came. Of each queue he sees the first.
    property var messages: []

    onMessagesChanged: {
        const queues = []
        for (const message of messages) {
            if (!queues.includes(message.queue))
                message.visible = true
            queues.push(message.queue)
        }
    }

    function showInTurn(message) {
        if (!messages.includes(message))
            messages = [...messages, message]
    }
    function endTurn(message) {
        if (messages.includes(message))
            messages = messages.filter(other => other !== message)
    }
    /// Closes the questions for this usage: nobody waits for their answers any more.
    function takeBack(usage) {
        messages.filter(message => message.usageFuc === usage).forEach(message => message.takeBack())
    }

    /// How many pop-ups cover the preview.
    property int coveringPopups: 0

    onCoveringPopupsChanged: Zeruzezera.hasSecondaryPopup = coveringPopups > 0
}
