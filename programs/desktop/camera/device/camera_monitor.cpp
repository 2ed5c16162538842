/*
 * Lets the requests to one camera take turns on a thread with an event loop: posted commands,
 * steps of series and timed polls run there one after the other, so the state they share needs no
 * lock. takeStep() works through series_ and sets its timer again between steps, while pollMode()
 * reads the mode that applyPreset() waits for. changes_ counts changes, and a report carries the
 * count under which it was read, so that its receiver can tell a stale one. start() has to come
 * before the commands, since post() drops work while the monitor isn't running.
 */
#include "desktop/camera/device/camera_monitor.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <semaphore>
#include <thread>

#include "desktop/common/log.h"
#include "platform/system/thread_name.h"
#include "uvc/impatience.h"
#include "uvc/last_request.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

using namespace std::chrono_literals;
using uvc::VideoModeAuxiliaryData;

namespace {

// For send(): five tries with four pauses between them, so at most 200 ms of sleep on the
// monitor's thread beside the requests themselves.
constexpr int kTries = 5;
constexpr auto kRetryPause = 50ms;
/// A change of mode is over by then.
constexpr auto kPatience = 3s;
/// After so many in a row the whole camera is silent, not one setting.
constexpr int kTimeOuts = 3;
constexpr auto kModeUnknown = static_cast<VideoMode>(255);

}  // namespace

uvc::UVCPanTiltSpeed panTiltSpeed(double speed) {
    const double size = std::abs(speed);
    // The fraction is cut off: 0 gives 1, 0.5 gives 5 (from 5.5) and 1 gives 10. The cap of 255 is
    // reached at a speed of about 28.
    const auto value = static_cast<std::int32_t>(std::min(size * 9 + 1, 255.0));
    // Almost 0 counts as a stop. The second number tells the direction: 0 for none, 255 for
    // positive, 1 for negative.
    if (size <= 0.000001) return {value, 0};
    return {value, speed > 0 ? 255 : 1};
}

CameraMonitor::CameraMonitor(const CameraLink& link) : link_(link) {
    peopleTimer_.setInterval(200ms);
    boxesTimer_.setInterval(200ms);
    presetTimer_.setInterval(1200ms);
    stepTimer_.setSingleShot(true);
    // Once the monitor is told to stop, a timer that is due must not begin another request to the camera.
    const auto runs = [this](QTimer& timer, void (CameraMonitor::*work)()) {
        timer.callOnTimeout(this, [this, work] {
            if (running_) (this->*work)();
        });
    };
    runs(peopleTimer_, &CameraMonitor::pollPeople);
    runs(boxesTimer_, &CameraMonitor::pollDrawnBoxes);
    runs(modeTimer_, &CameraMonitor::pollModeInTurn);
    runs(presetTimer_, &CameraMonitor::applyPreset);
    runs(stepTimer_, &CameraMonitor::takeStep);

    // The timers are children of the monitor and move with it. listener_ has no parent, so it
    // stays in the thread that made the monitor, and what is invoked on it runs there.
    moveToThread(&thread_);
    connect(&thread_, &QThread::started, this, [this] {
        platform::nameThisThread("camera monitor");
        modeTimer_.start();
    });
    // Timers can only be stopped in their own thread.
    connect(
        &thread_, &QThread::finished, this,
        [this] {
            // The ending thread itself emits finished(), so the direct call runs in the thread
            // where the timers live.
            for (QTimer* timer : {&peopleTimer_, &boxesTimer_, &modeTimer_, &presetTimer_, &stepTimer_})
                timer->stop();
        },
        Qt::DirectConnection);
}

CameraMonitor::~CameraMonitor() {
    // The thread must be over before the members that its work uses are destroyed.
    stop();
}

void CameraMonitor::start(std::chrono::milliseconds interval) {
    // Set before the thread runs, because the timer belongs to that thread; the handler of
    // started() then starts it with this interval.
    modeTimer_.setInterval(interval);
    running_ = true;
    thread_.start();
}

void CameraMonitor::stop() {
    // Comes first: work still in the queue then does nothing, and send() gives up its further
    // tries, so that wait() has little to wait for.
    running_ = false;
    thread_.quit();
    thread_.wait();
}

void CameraMonitor::post(std::function<void()> work) {
    if (!running_) return;
    // Queued even when called on the monitor's own thread, so work never runs inside other work.
    // running_ is tested again on arrival, as stop() may have come in between.
    QMetaObject::invokeMethod(
        this,
        [this, work = std::move(work)] {
            if (running_) work();
        },
        Qt::QueuedConnection);
}

// Series

void CameraMonitor::perform(Series series) {
    // Counted at the call, not when the work begins, so a report that was read before it is stale
    // from now on.
    ++changes_;
    post([this, series = std::move(series)] {
        // A replaced series goes even if some of its steps are done, and its `ended` isn't called.
        if (!series.subject.isEmpty())
            std::erase_if(series_, [&](const Series& older) { return older.subject == series.subject; });
        series_.push_back({series});
        // An active timer means that a step is due or waits to be repeated; takeStep() then comes
        // to the new series in its turn.
        if (stepTimer_.isActive()) return;
        // What no newer one replaces begins at once, so that a command which follows comes second.
        series.subject.isEmpty() ? takeStep() : stepTimer_.start(0ms);
    });
}

void CameraMonitor::follow(const QString& subject, std::function<bool()> request,
                           std::function<void(bool done)> ended) {
    // The single step bears the subject as its name. If the camera refuses it, that name is in
    // `refused`, so an empty list means that the value was taken.
    perform({.subject = subject,
             .steps = {{subject, std::move(request)}},
             .ended = [ended = std::move(ended)](const QStringList& refused) { ended(refused.isEmpty()); }});
}

void CameraMonitor::waitForSeries() {
    for (int round = 0; round < 2; ++round) {  // The end of one may ask for another.
        // Shared with the step, which may still release it after the wait here has timed out.
        const auto done = std::make_shared<std::binary_semaphore>(0);
        const auto release = [done] {
            done->release();
            return true;
        };
        // Without a subject it replaces nothing and stands last, so its release shows that the
        // earlier series have ended.
        perform({.steps = {{"end", release}}});
        if (running_ && !done->try_acquire_for(kPatience))
            LOG_W() << "the camera hasn't got all that it was to get";
        // Delivers the waiting `ended` calls without an event loop. It has to be the thread of
        // listener_, so don't call this from the monitor's thread.
        QCoreApplication::sendPostedEvents(&listener_);
    }
}

/// One at a time, so that a command to the gimbal needn't wait for the end of a series.
void CameraMonitor::takeStep() {
    UnderWay& series = series_.front();
    if (series.next < series.steps.size()) {
        const auto& [name, request] = series.steps[series.next];
        // Set at the first try and kept over the repeats, which come 50 ms after each refusal
        // until three seconds have passed.
        if (!refusing_) refusing_ = platform::clock::now();
        const uvc::Impatience impatience(kTimeOuts);
        const uvc::LastRequest last;
        if (request()) {
            refusing_.reset();
        } else if (!last.wasInVain() && platform::clock::now() - *refusing_ < kPatience) {
            // `next` stays as it is, so the same step is tried again. Other posted work can run
            // during the pause.
            return stepTimer_.start(kRetryPause);
        } else {
            LOG_E() << "the camera refuses: " << name;
            series.refused << name;
            // One that answers refuses only this, and the next step gets its own time.
            uvc::UVCDeviceStatus status;
            // Only whether the camera answers matters here, not the status. If it doesn't, the old
            // time runs on, and a following step that is refused gets a single try.
            if (last.wasInVain() || link_.vendor->GetDeviceStatus(status)) refusing_.reset();
        }
        ++series.next;
    }
    if (series.next >= series.steps.size()) {
        // The callback and the refused names are copied, because the series is removed before the
        // call runs.
        QMetaObject::invokeMethod(
            &listener_, [ended = series.ended, refused = series.refused] { ended(refused); },
            Qt::QueuedConnection);
        series_.pop_front();
    }
    // Going through the timer rather than a loop lets posted commands run between two steps.
    series_.empty() ? refusing_.reset() : stepTimer_.start(0ms);
}

// Commands

bool CameraMonitor::send(const char* what, const std::function<bool()>& request) {
    const uvc::LastRequest last;
    for (int i = 0; i < kTries && running_ && !last.wasInVain(); ++i) {
        if (i > 0) std::this_thread::sleep_for(kRetryPause);
        if (request()) {
            LOG_V() << "set " << what;
            return true;
        }
    }
    LOG_E() << "failed to set " << what;
    return false;
}

void CameraMonitor::MovePanTilt(double pan, double tilt) {
    post([=, this] { sendSpeed(pan, tilt); });
}

void CameraMonitor::sendSpeed(double pan, double tilt) {
    const bool taken = send("pan and tilt speed", [&] {
        return link_.vendor->SetPanTiltSpeed(panTiltSpeed(pan), panTiltSpeed(tilt));
    });
    // A refused stop is remembered until some speed is taken. If (0, 0) fails and then (0.5, 0)
    // fails too, the stop is still owed; if the second is taken, it isn't. pollMode() sends an
    // owed stop again once the camera answers.
    stopOwed_ = !taken && (stopOwed_ || (pan == 0 && tilt == 0));
}

void CameraMonitor::SetPanTilt(int pan, int tilt) {
    post([=, this] { send("pan tilt", [&] { return link_.vendor->SetPanTiltAbsolute(pan, tilt); }); });
}

void CameraMonitor::SetZoom(int percent) {
    ++changes_;
    post([=, this] { sendZoom(percent); });
}

void CameraMonitor::sendZoom(int percent) {
    // Rounds to the nearest ten: 114 becomes 110 and 115 becomes 120.
    send("zoom", [&] { return link_.standard->SetZoom((percent + 5) / 10 * 10); });
    // Counted a second time, since reports read between SetZoom() and this moment still hold the
    // old zoom.
    ++changes_;
}

void CameraMonitor::SetRoll(double roll) {
    post([=, this] { send("roll", [&] { return link_.standard->SetRoll(static_cast<int>(roll)); }); });
}

void CameraMonitor::ResetPanTiltZoom(int minZoom) {
    SetPanTilt(0, 0);
    SetZoom(minZoom);
}

void CameraMonitor::SetPresetPositionParams(VideoMode mode, const VideoModeAuxiliaryData& preset) {
    // The step only stores the preset and starts the timer, so the series goes on at once. A
    // second preset replaces the values without delaying a timer that already runs.
    const auto begin = [=, this] {
        presetMode_ = mode;
        preset_ = preset;
        if (!presetTimer_.isActive()) presetTimer_.start();
        return true;
    };
    perform({.steps = {{"preset", begin}}});
}

void CameraMonitor::applyPreset() {
    // mode_ is what the last report said, not what was sent. A refused mode leaves the timer
    // running, which tries again after 1.2 seconds.
    if (presetMode_ != mode_) {
        if (!link_.sendMode(presetMode_, preset_)) return;
        ++changes_;
    }
    if (!link_.can(Capability::KeepsZoomWithMode) && preset_.zoom > 0) {
        // True right after a mode was sent, as mode_ changes only with a report. The timer goes
        // on, and the zoom follows once a report shows the mode.
        if (presetMode_ != mode_) return;  // The camera is still on its way.
        sendZoom(preset_.zoom);
    }
    presetTimer_.stop();
}

// Questions

void CameraMonitor::SetCheckTrack(bool check) {
    post([=, this] {
        if (check) return peopleTimer_.start();
        peopleTimer_.stop();
        emit checkTrackObjTimerStopped();
    });
}

void CameraMonitor::SetCheckDrawRects(bool check) {
    post([=, this] {
        if (check) return boxesTimer_.start();
        boxesTimer_.stop();
        emit gotDrawRects({});
    });
}

bool CameraMonitor::changeMode(VideoMode mode, const VideoModeAuxiliaryData& data) {
    // Touches timers, so it must run on the monitor's thread. The preset is dropped even if the
    // camera then refuses this mode.
    presetTimer_.stop();
    if (!link_.sendMode(mode, data)) return false;
    ++changes_;
    modeTimer_.start();  // The camera gets a whole interval before it is asked again.
    return true;
}

void CameraMonitor::pollPeople() {
    const auto people = link_.readPeople();
    if (!people) {
        LOG_E() << "failed to get track obj list";
        // The failed question may have taken seconds, which pollMode() would otherwise take for a
        // pause in the polling.
        sincePoll_.start();
    } else if (!people->empty()) {
        withoutPeople_.invalidate();
    } else if (!withoutPeople_.isValid()) {
        // The minute begins with the first empty answer, and anyone in view ends it. A failed
        // question neither starts nor ends it.
        withoutPeople_.start();
    } else if (withoutPeople_.hasExpired(60000)) {
        withoutPeople_.invalidate();
        peopleTimer_.stop();
        emit checkTrackObjTimerStopped();
        return;
    }
    if (people) emit peopleCounted(people->size());
    emit gotRect(people.value_or(std::vector<uvc::UVCRect>()));
}

void CameraMonitor::pollDrawnBoxes() {
    std::int32_t type = 0;
    std::vector<uvc::DrawBoxInfo> boxes;
    if (link_.vendor->GetDrawBoxInfo(type, boxes)) {
        emit gotDrawRects(boxes);
    } else {
        LOG_E() << "failed to get draw boxes";
        sincePoll_.start();
    }
}

/// While the user drags something, its newest value goes first. But never twice in a row: a slow camera
/// always has another value waiting, and its report also tells what no drag changes.
void CameraMonitor::pollModeInTurn() {
    // The remaining time is 0 for a step that is due, -1 for an idle timer and more than 0 while a
    // refused step waits. With a step due at each turn, every other report is fetched.
    const bool isStepDue = stepTimer_.remainingTime() == 0;
    gaveWay_ = isStepDue && !gaveWay_;
    if (!gaveWay_) pollMode();
}

void CameraMonitor::pollMode() {
    // After a pause in the polling nobody knows how long the camera has been away. The seconds that a poll
    // waits for a silent camera are no pause.
    const bool paused = sincePoll_.isValid() && sincePoll_.hasExpired(2000);
    // Otherwise a long pause would count as silence of the camera and could at once be reported as
    // a failed connection.
    if (paused || !unanswered_.isValid()) unanswered_.start();
    // Taken before the reading, so a change made meanwhile outdates the report. While a series is
    // under way, one less than the count can't match, which makes the report stale from the start.
    const unsigned stamp = series_.empty() ? changes_.load() : changes_ - 1;
    std::optional<ModeReport> report = link_.readMode();
    if (!report) return notAnswered();
    if (stopOwed_) sendSpeed(0, 0);

    // Even an unknown mode is an answer, so the clocks start again before it is dropped.
    for (QElapsedTimer* clock : {&unanswered_, &sinceRescan_, &sincePoll_})
        clock->start();
    if (report->mode == kModeUnknown) return;
    mode_ = report->mode;
    if (uvc::UVCDeviceStatus status; link_.vendor->GetDeviceStatus(status)) report->status = status;
    emit gotReport(*report, stamp);
}

void CameraMonitor::notAnswered() {
    // A waiting preset of another mode is thereby sent again, whatever the camera showed before.
    mode_ = VideoMode::Normal;
    sincePoll_.start();
    // The clock becomes valid with the first answer, so a camera that has never answered causes no
    // rescan.
    if (sinceRescan_.isValid() && sinceRescan_.hasExpired(5000)) {
        sinceRescan_.start();
        emit rescanDevice();
    }
    if (unanswered_.hasExpired(10000)) {
        unanswered_.start();
        emit uvcConnectFailed();
    }
}

void CameraMonitor::FetchCameraEvents() {
    post([this] {
        std::vector<std::string> events;
        // A failed transfer is neither told nor repeated here; the next call asks again.
        if (link_.vendor->TransferCameraData(events)) emit gotCameraEvents(events);
    });
}

}  // namespace Webcam

#include "moc_camera_monitor.cpp"
