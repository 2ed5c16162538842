#include "desktop/shell/qml_helper.h"

#include <QClipboard>
#include <QFile>
#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>
#include <QUrl>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/common/services.h"
#include "desktop/updates/website.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

constexpr int kMeetingRecording = 1;
constexpr int kMeetingPaused = 2;
constexpr int kMeetingUploading = 3;
constexpr int kUnsavedScripts = 4;

void reportWithSource(const char* event, EventProperties properties) {
    EventTracker& events = *EventTracker::instance();
    properties.insert(events.collect(EventBlock::GreenScreenSource));
    events.reportWithFirmwareVersion(event, std::move(properties));
}

QString enabledText(bool on) {
    return on ? "enable" : "disable";
}

bool isMeetingOn(const RunningWork& work) {
    return work.meetingState == kMeetingRecording || work.meetingState == kMeetingPaused;
}

QString helpPath(const CameraKorva* camera) {
    const bool chinese = AppSettings::instance()->curLanguage() == "Chinese-Simplified" &&
                         (!camera || camera->can(Capability::ChineseHelp));
    const QString page =
        camera ? "/support/supportdetail?name=" + services::common(camera->link().model().productCode)
               : "/support/product-support";
    return chinese ? "/cn" + page : page;
}

}  // namespace

void QmlHelper::setAiRecordPosition(QObject* object, int width, int height) {
    constexpr double margin = 24;
    const auto* const item = qobject_cast<QQuickItem*>(object);
    if (!item || !item->window() || !item->window()->contentItem()) return;
    const QPointF corner = item->mapToItem(item->window()->contentItem(), {0, 0}) - QPointF(margin, margin);
    const QRect position(int(corner.x()), int(corner.y()), width > 0 ? width : int(item->width()),
                         height > 0 ? height : int(item->height()));
    if (position == aiRecordPosition_) return;
    aiRecordPosition_ = position;
    emit aiRecordPositionChanged();
}

void QmlHelper::quitApp(const QString&) {
    if (work_().preview)
        EventTracker::instance()->ReportEventWithCameraInfo("preview_off", {{"reason", "app_closed"}});
}

bool QmlHelper::appExitNeedsRecordingConfirm() const {
    const RunningWork work = work_();
    return work.recording || isMeetingOn(work) || work.meetingUploads > 0 || work.unsavedScripts;
}

int QmlHelper::appExitRecordingConfirmType() const {
    const RunningWork work = work_();
    if (work.recording) return 0;
    if (isMeetingOn(work)) return work.meetingState;
    if (work.meetingUploads > 0) return kMeetingUploading;
    return work.unsavedScripts ? kUnsavedScripts : 0;
}

void QmlHelper::restartApp() {
    QCoreApplication::exit(kRestartExitCode);
}

void QmlHelper::restartRoot() {
    platform::desktop::rebootComputer();
    QCoreApplication::quit();
}

void QmlHelper::languageChangedApp() {
    emit languageChanged(AppSettings::instance()->curLanguage());
}

QString QmlHelper::getUrlBySystemRegion() const {
    return Helper::GetUrlBySystemRegion();
}

QString QmlHelper::getCustomerServiceUrl() const {
    return services::common("customer_service");
}

void QmlHelper::openCommunity() const {
    platform::desktop::open(getUrlBySystemRegion().toStdString());
}

void QmlHelper::openHelp(CameraKorva* camera) const {
    Website::open(helpPath(camera));
}

QString QmlHelper::getSupportMail() const {
    return services::common("support_mail");
}

void QmlHelper::openSupportMail() const {
    platform::desktop::open("mailto:" + getSupportMail().toStdString());
}

QStringList QmlHelper::getLogDateDirectories(int maxCount) const {
    return Helper::GetLogDateDirectories(maxCount);
}

void QmlHelper::copyToClipboard(const QString& text) const {
    QGuiApplication::clipboard()->setText(text);
}

void QmlHelper::openLegalNotice() const {
    const QString file = Helper::GetLegalNoticeFile();
    if (QFile::exists(file)) {
        platform::desktop::open(QUrl::fromLocalFile(file).toString().toStdString());
    } else {
        LOG_W() << "Legal notice file not found: " << file;
    }
}

bool QmlHelper::setWindowCaptureProtected(QObject* object, bool enabled) const {
    using platform::desktop::Capture;
    auto* const window = qobject_cast<QWindow*>(object);
    if (!window) return false;
    const std::uintptr_t id = window->winId();  // Makes the native window if there is none yet.
    if (id == 0) return false;
    if (AppSettings::instance()->enableDevelop()) return true;
    if (!enabled) return platform::desktop::setCapture(id, Capture::Allowed);
    return platform::desktop::setCapture(id, Capture::Excluded) ||
           platform::desktop::setCapture(id, Capture::Black);
}

void QmlHelper::reportGestureGuideVisibleChangeEvent(bool visible) {
    if (visible) {
        gestureGuideShown_.start();
        EventTracker::instance()->ReportEventWithCameraInfo("gesture_tutorial_on");
    } else {
        const qint64 shown = gestureGuideShown_.isValid() ? gestureGuideShown_.elapsed() : 0;
        EventTracker::instance()->ReportEventWithCameraInfo("gesture_tutorial_off",
                                                            {{"kor_duration", float(shown + 5) / 1000}});
    }
}

void QmlHelper::reportShowAboutCollectionWinEvent(bool isAbout) {
    EventTracker::instance()->Report("show_about_collection_window",
                                     {{"window_type", isAbout ? "about" : "collection"}});
}

void QmlHelper::reportWhetherAllowDataCollectionEvent(bool isAbout, bool allow) {
    const QString result = isAbout ? (allow ? "tick" : "untick") : (allow ? "agree" : "cancel");
    EventTracker::instance()->Report("click_about_collection", {{"result", result}});
}

void QmlHelper::reportGreenScreenToggleClickEvent(bool on) {
    reportWithSource("greenscreen_toggle_click", {{"toggle_status", enabledText(on)}});
}

void QmlHelper::reportGreenScreenConfirmEvent(bool confirm) {
    reportWithSource("greenscreen_confirm", {{"confirm_status", enabledText(confirm)}});
}

void QmlHelper::reportGreenScreenSettingClickEvent() {
    EventTracker::instance()->reportWithFirmwareVersion("greenscreen_setting_click");
}

void QmlHelper::reportGreenScreenPipetteClickEvent() {
    EventTracker::instance()->reportWithFirmwareVersion("pipette_click");
}

void QmlHelper::reportGreenScreenColorSelectEvent(const QColor& color) {
    const bool green = color.rgba() == qRgb(0, 255, 0);
    if (!green && color.rgba() != qRgb(0, 0, 255)) return;
    EventTracker::instance()->reportWithFirmwareVersion("greenscreen_color_select",
                                                        {{"color_type", green ? "green" : "blue"},
                                                         {"rgb_value", green ? "0,255,0" : "0,0,255"},
                                                         {"selection_method", "preset"}});
}

}  // namespace Webcam

#include "moc_qml_helper.cpp"
