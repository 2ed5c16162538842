#include "desktop/meeting/detection/audio_session_monitor_impl.h"

#include <algorithm>
#include <iostream>
#include <utility>

#include "foundation/log.h"
#include "platform/devices/screens.h"
#include "platform/system/clock.h"
#include "platform/system/other_program.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using Sessions = IAudioSessionMonitor::Sessions;

constexpr std::chrono::seconds kPollPause{2};
constexpr qsizetype kLongestTitle = 255;
constexpr const char* kUnknown = "Unknown";

QString orUnknown(const std::optional<std::string>& text) {
    return QString::fromStdString(text.value_or(kUnknown));
}

/// Nothing for a session that isn't asked for.
std::optional<AudioSessionInfo> describe(const platform::AudioSession& session,
                                         const QSet<QString>& targetProcesses, const QString& deviceFilter) {
    const QString deviceName = orUnknown(session.deviceName);
    if (session.processId == 0 || !deviceName.contains(deviceFilter)) return std::nullopt;
    const auto program = platform::programOfProcess(session.processId);
    const bool isTarget =
        program && targetProcesses.contains(QString::fromStdString(program->name).toLower());
    if (!isTarget && !targetProcesses.isEmpty()) return std::nullopt;

    const bool plays = session.endpoint == platform::AudioSource::Loudspeaker;
    return AudioSessionInfo{
        .sessionId = QString::fromStdString(session.identifier) + QString::number(session.processId),
        .deviceName = deviceName,
        .processPath = program ? QString::fromStdString(program->file.string()) : kUnknown,
        .windowTitle = orUnknown(platform::screens::firstWindowTitle(session.processId)).left(kLongestTitle),
        .direction = plays ? AudioSessionInfo::kRender : AudioSessionInfo::kCapture,
        .pid = session.processId,
        .active = session.active};
}

bool haveSameStates(const Sessions& a, const Sessions& b) {
    return a.size() == b.size() && std::ranges::all_of(a, [&](const AudioSessionInfo& session) {
               const auto other = b.find(session.sessionId);
               return other != b.end() && other->active == session.active;
           });
}

}  // namespace

AudioSessionMonitorImpl::AudioSessionMonitorImpl(OpenSessions open) : open_(std::move(open)) {}

AudioSessionMonitorImpl::~AudioSessionMonitorImpl() {
    Stop();
}

bool AudioSessionMonitorImpl::Start() {
    if (system_) return true;
    platform::DeviceResult failure = platform::device_result::kOk;
    system_ = open_([this] { requestRefresh(); }, failure);
    if (!system_) {
        std::cerr << qelog::StringPrintf("CoCreateInstance(MMDeviceEnumerator) fail hr=0x%x\n",
                                         static_cast<unsigned>(failure));
        return false;
    }
    requestRefresh();
    worker_ = std::jthread([this](const std::stop_token& stop) {
        platform::nameThisThread("audio sessions");
        while (const auto orders = awaitRefresh(stop))
            refresh(*orders);
    });
    return true;
}

void AudioSessionMonitorImpl::Stop() {
    worker_ = {};
    system_.reset();
    const std::lock_guard lock(mutex_);
    sessions_.clear();
}

void AudioSessionMonitorImpl::Pause() {
    const std::lock_guard lock(mutex_);
    paused_ = true;
}

void AudioSessionMonitorImpl::Resume() {
    const std::lock_guard lock(mutex_);
    paused_ = false;
    woken_.notify_one();
}

void AudioSessionMonitorImpl::SetTargetProcesses(const std::vector<QString>& executables,
                                                 const QString& deviceFilter) {
    const std::lock_guard lock(mutex_);
    orders_.targetProcesses.clear();
    for (const QString& name : executables)
        orders_.targetProcesses.insert(name.toLower());
    orders_.deviceFilter = deviceFilter;
}

Sessions AudioSessionMonitorImpl::GetSessions() const {
    const std::lock_guard lock(mutex_);
    return sessions_;
}

void AudioSessionMonitorImpl::SetSessionsChangedCallback(std::function<void(bool)> callback) {
    const std::lock_guard lock(mutex_);
    orders_.changedCallback = std::move(callback);
}

void AudioSessionMonitorImpl::requestRefresh() {
    const std::lock_guard lock(mutex_);
    refreshDue_ = true;
    woken_.notify_one();
}

std::optional<AudioSessionMonitorImpl::Orders> AudioSessionMonitorImpl::awaitRefresh(
    const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    woken_.wait_for(lock, stop, platform::clock::onMachine(kPollPause), [this] { return refreshDue_; });
    woken_.wait(lock, stop, [this] { return !paused_; });
    refreshDue_ = false;
    return stop.stop_requested() ? std::nullopt : std::optional(orders_);
}

void AudioSessionMonitorImpl::refresh(const Orders& orders) {
    Sessions now;
    for (const platform::AudioSession& session : system_->list())
        if (const auto info = describe(session, orders.targetProcesses, orders.deviceFilter))
            now.insert(info->sessionId, *info);

    std::unique_lock lock(mutex_);
    if (paused_) return;
    const Sessions before = std::exchange(sessions_, now);
    lock.unlock();
    if (orders.changedCallback && !haveSameStates(before, now))
        orders.changedCallback(std::ranges::any_of(std::as_const(now), &AudioSessionInfo::active));
}

}  // namespace Webcam
