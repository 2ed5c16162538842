pragma Singleton

import QtQml
import Webcam 1.0

/// The windows and pop-ups that views of several features reach by name: `Views.exitprivacyMsg.open()`.
/// A LazyPopup enters itself under its `name`.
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

    // Virtual camera
    property var virtualCameraInstaller
    property var firstBackVirtualPop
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
    property var qrCodeDialog

    // Logs
    property var cameraLogPop
    property var uploadLogPop

    /// How many pop-ups cover the preview.
    property int coveringPopups: 0

    onCoveringPopupsChanged: Zeruzezera.hasSecondaryPopup = coveringPopups > 0
}
