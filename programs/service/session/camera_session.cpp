#include "service/session/camera_session.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/log_mute.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "service/session/device_enumerator.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

constexpr int kWhiteboardModeOfCamera = 8;
/// Cameras need less until their first picture.
constexpr auto kOpeningTime = 3s;

bool isUpright(const VideoResolution& resolution) {
    return resolution.width < resolution.height;
}

bool isOff(const std::map<int, bool>& functions, uvc::ExtendFunc function) {
    const auto found = functions.find(static_cast<int>(function));
    return found != functions.end() && !found->second;
}

/// A landscape size in place of an upright one.
VideoResolution landscapeOf(const VideoResolution& upright) {
    return {upright.height, upright.height * 9 / 16, upright.fps};
}

void logConfig(const CameraConfig& config, const VideoResolution& resolution) {
    LOG_V() << "#################Config parameter#################";
    LOG_V() << "resolution: " << resolution.ToString();
    LOG_V() << "display_mode: " << ControlType_Name(config.background.kind);
    LOG_V() << "background_path: " << text::oneLine(config.background.file);
    LOG_V() << "##################################################";
}

}  // namespace

VideoResolution AdjustResolution(VideoResolution resolution, bool lowResolution) {
    const auto [width, height, fps] = resolution;
    if (width / 4 == height / 3 && width < 1280) return {1280, 960, fps};
    if (width / 16 == height / 9 && width < 1280) {
        return lowResolution && width == 640 && height == 360 ? resolution : VideoResolution{1280, 720, fps};
    }
    if (width / 9 == height / 16 && width < 1080) return {1080, 1920, fps};
    return resolution;
}

CameraSession::CameraSession(const VideoResolution& resolution, PipelineEffects effects)
    : wanted_(resolution),
      res_(resolution),
      pipeline_(
          std::move(effects),
          [this](const AVFrame& picture, int modeIndex) { return sink_.Write(picture, modeIndex); },
          algFps_) {
    LOG_V() << "in CameraSession, resolution: " << resolution.ToString();
}

CameraSession::~CameraSession() {
    source_.Close();
    pipeline_.StopPipeline();
}

bool CameraSession::InitSharedMemory() {
    const VideoResolution wanted = resolution();
    modeIndex_ = wanted.modeIndex();
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid resolution: " << wanted.ToString();
        return false;
    }
    return sink_.Init(wanted);
}

// Running and ending

void CameraSession::AllowRun() {
    std::lock_guard lock(lock_);
    exit_ = false;
}

void CameraSession::OpenVideoStream() {
    const auto setRunning = [this](bool running) {
        std::lock_guard lock(lock_);
        running_ = running;
        changed_.notify_all();
    };
    setRunning(true);
    // Also when an exception ends the run.
    const std::shared_ptr<void> atEnd(nullptr, [&](void*) {
        qelog::MuteThread(false);
        setRunning(false);
    });

    pipeline_.StartPipeline();
    bool muted = false;
    Ending told = Ending::Stopped;
    while (const auto iteration = BeginIteration()) {
        LOG_V() << "while loop looped once. config.res: " << resolution().ToString();
        const std::stop_token stop = iteration->stop.get_token();
        const Ending ending = StartCameraImp(*iteration);
        opened_ = false;
        LOG_I() << "Camera session iteration ended.";

        const bool failed = ending != Ending::Stopped && !stop.stop_requested();
        if (failed) ReportOpening(iteration->number, false);
        // The log tells a failure once, however often it repeats.
        if (!muted) told = ending;
        muted = failed && platform::clock::sleep(200ms, stop) && ending == told;
        qelog::MuteThread(muted);
    }
    pipeline_.StopPipeline();
    LOG_I() << "program exited!";
}

std::optional<CameraSession::Iteration> CameraSession::BeginIteration() {
    std::lock_guard lock(lock_);
    chosenBy_.reset();
    isChosen_ = false;
    if (exit_) return std::nullopt;
    iteration_ = {iteration_.number + 1, std::stop_source()};
    return iteration_;
}

int CameraSession::StopThread() {
    iteration_.stop.request_stop();
    LOG_I() << "StopThread was called";
    return iteration_.number;
}

void CameraSession::Exit() {
    LOG_I() << "Close Service";
    std::lock_guard lock(lock_);
    exit_ = true;
    changed_.notify_all();
    StopThread();
}

bool CameraSession::SyncExitService() {
    LOG_V() << "Enter SyncExit";
    Exit();
    std::unique_lock lock(lock_);
    const bool ended = platform::clock::waitFor(changed_, lock, 3s, [this] { return !running_; });
    LOG_V() << "SyncExit return";
    return ended;
}

// One iteration

CameraSession::Ending CameraSession::StartCameraImp(const Iteration& iteration) {
    const std::stop_token stop = iteration.stop.get_token();
    const auto cameras = WaitForCameras(stop);
    if (stop.stop_requested() || cameras.empty()) return Ending::Stopped;

    const VirtualCamParam stored = TakeStoredParam();
    LOG_I() << "detect camera device : " << cameras.size();
    const bool cameraChanged = ChooseCamera(cameras, stored);
    std::map<int, bool> functions;
    zeruzezera_->GetExtendFuncStatus(functions);

    const VideoResolution wanted = ChooseResolution(functions);
    takeOverlays(stored.sn, wanted);
    modeIndex_ = wanted.modeIndex();
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid resolution: " << wanted.ToString();
        return Ending::NoMode;
    }
    pipeline_.PrepareStream(wanted.width, wanted.height, cameraChanged,
                            [this, number = iteration.number] { ReportOpening(number, true); });
    pipeline_.SetResolutionIndex(modeIndex_);
    // Only now: the last pictures of the camera before don't come any more.
    if (cameraChanged) sink_.ClearUnlessWritten(wanted, kOpeningTime);
    if (GetConfig().background.kind == USE_SMART_WHITEBOARD)
        zeruzezera_->SetSmartWhiteboardMode(kWhiteboardModeOfCamera);
    return Stream(iteration, wanted, stored.sn);
}

/// With the reading: who asks meanwhile hears what was read, and what clients ask for from here on is newer.
VirtualCamParam CameraSession::TakeStoredParam() {
    std::lock_guard lock(lock_);
    chosenBy_ = ReadLastUsedParam(VirtualCamParamsFile());
    live_.restore(*chosenBy_);
    return *chosenBy_;
}

/// Opens the chosen camera, and sends its picture on until the iteration ends.
CameraSession::Ending CameraSession::Stream(const Iteration& iteration, const VideoResolution& wanted,
                                            const std::string& serial) {
    const std::stop_token stop = iteration.stop.get_token();
    VideoResolution opened = wanted;
    const auto monitor = std::make_shared<PrivacyMonitor>(zeruzezera_, [this](const auto& state) {
        std::lock_guard lock(lock_);
        live_.follow(state);
    });
    const auto onFrame = [this, monitor, stop](std::shared_ptr<AVFrame> frame) {
        opened_ = true;
        OnFrame(*monitor, stop, std::move(frame));
    };
    const auto onLost = [source = iteration.stop]() mutable { source.request_stop(); };
    const auto start = source_.Open(camera_, opened, onFrame, onLost);
    if (start != platform::VideoStreamStart::Success) {
        LOG_E() << "FrameSource::Open failed";
        return HandleFailedOpen(wanted, start == platform::VideoStreamStart::InUse);
    }
    qelog::MuteThread(false);  // A failure's end is news.
    TakeOpenedResolution(wanted, opened, serial);
    occupied_ = false;
    ProcessFrame(*monitor, stop);
    source_.Close();
    LOG_I() << "----return StartCamera";
    return Ending::Stopped;
}

bool CameraSession::ChooseCamera(const std::vector<uvc::UVCCameraInfo>& cameras,
                                 const VirtualCamParam& stored) {
    if (const auto found = FindCamera(cameras, stored.sn, stored.name)) {
        camera_ = *found;
    } else {
        camera_ = cameras.front();
        LOG_I() << "Device match fell back to first available: " << camera_.display_name;
    }
    zeruzezera_ = std::make_shared<uvc::UVCCameraExtendZeruzezera>(camera_);
    LOG_V() << "video device friendly_name: " << camera_.friendly_name
            << "video device display_name: " << camera_.display_name
            << " video_device_index: " << camera_.video_device_number;

    std::lock_guard lock(lock_);
    isChosen_ = true;
    const std::string before = std::exchange(deviceDisplayName_, camera_.display_name);
    const bool changed = !before.empty() && before != camera_.display_name;
    if (changed) live_.forgetCamera();
    return changed;
}

VideoResolution CameraSession::ChooseResolution(const std::map<int, bool>& functions) {
    const auto lowResolution = functions.find(static_cast<int>(uvc::ExtendFunc::LowResolution));
    if (lowResolution != functions.end()) lowResolution_ = lowResolution->second;
    std::lock_guard lock(lock_);
    res_ = AdjustResolution(wanted_, lowResolution_);
    if (isUpright(res_) && isOff(functions, uvc::ExtendFunc::VerticalMode)) res_ = landscapeOf(res_);
    logConfig(live_.current(), res_);
    return res_;
}

void CameraSession::TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                                         const std::string& serial) {
    if (opened != wanted) takeOverlays(serial, opened);
    lastGoodRes_ = opened;
    modeIndex_ = opened.modeIndex();
    pipeline_.SetResolutionIndex(modeIndex_);

    std::lock_guard lock(lock_);
    if (res_ == wanted) res_ = opened;  // Otherwise somebody has asked for another one meanwhile.
}

/// Those of the picture's shape, if there are any.
void CameraSession::takeOverlays(const std::string& serial, const VideoResolution& picture) {
    auto overlays = LoadOverlaySceneFromDisk(serial, GetOverlayAspectName(picture.width, picture.height));
    std::lock_guard lock(lock_);
    if (overlays) live_.setOverlays(std::move(*overlays));
}

CameraSession::Ending CameraSession::HandleFailedOpen(const VideoResolution& wanted, bool inUse) {
    VideoResolution next = wanted;
    // The other program may have let go of the camera since: that is no reason for another resolution.
    uvc::UVCDeviceStatus device;
    inUse = inUse || (zeruzezera_->GetDeviceStatus(device) && device.streaming);
    if (inUse) {
        occupied_ = true;
    } else if (lastGoodRes_) {
        next = *lastGoodRes_;
        LOG_W() << "Fall back resolution " << wanted.ToString() << " -> " << next.ToString();
        std::lock_guard lock(lock_);
        if (res_ == wanted) wanted_ = res_ = next;
    }
    sink_.Clear(next);
    return inUse ? Ending::InUse : Ending::NotOpened;
}

void CameraSession::ProcessFrame(PrivacyMonitor& monitor, std::stop_token stop) {
    LOG_I() << "ProcessFrame: WIDTH: " << lastGoodRes_->width << ", HEIGHT: " << lastGoodRes_->height;
    const std::jthread watching = monitor.watch();
    std::mutex never;
    std::unique_lock lock(never);
    std::condition_variable_any().wait(lock, stop, [] { return false; });
    LOG_I() << "stream_thread exited";
}

// Each picture

void CameraSession::OnFrame(PrivacyMonitor& monitor, const std::stop_token& stop,
                            std::shared_ptr<AVFrame> frame) {
    // Only an answer that is younger than the picture tells that it isn't the room again. Until it comes, the
    // viewers keep the last picture.
    const bool mayBeRoom = effectWaitsForRoom() && !monitor.askNow();
    auto record = std::make_shared<PipelineFrame>();
    record->frame = std::move(frame);
    std::shared_ptr<PlainPicture> plain;
    {
        std::lock_guard lock(lock_);
        if (stop.stop_requested()) return;
        live_.describe(*record);
        if (effectsShown_ != effectsAsked_)
            record->onWritten = [this, asked = effectsAsked_] { reportEffects(asked); };
        if (plain_ && platform::clock::now() >= plain_->end) plain_.reset();
        plain = plain_;
    }
    if (plain) writePlain(*plain, *record->frame);
    if (!mayBeRoom) pipeline_.SubmitFrame(std::move(record));
}

bool CameraSession::effectWaitsForRoom() const {
    std::lock_guard lock(lock_);
    return live_.effectWaitsForRoom();
}

void CameraSession::writePlain(PlainPicture& plain, const AVFrame& picture) {
    if (!plain.sink.Write(picture, modeIndex_)) return;
    std::lock_guard lock(lock_);
    ++plainPictures_;
    changed_.notify_all();
}

// What clients ask for

void CameraSession::ResetCamParam(const CameraControl& control) {
    LOG_V() << "ResolveChangeRequest, param->type: " << ControlType_Name(control.type());
    LOG_I() << "Reset camera parameter";
    LOG_I() << "display_mode: " << ControlType_Name(control.type());
    const VirtualCamParam file = ReadLastUsedParam(VirtualCamParamsFile());
    const bool isForAnother = control.has_device_name() && control.device_name() != file.name;
    if (isForAnother && !file.name.empty()) return;  // The user has left that camera meanwhile.
    const auto other = iterationWithOtherCamera(file);

    std::lock_guard lock(lock_);
    if (other == iteration_.number) {
        StopThread();
        live_.forgetCamera();
    }
    live_.apply(control);
    if (live_.current().background.kind == kBareRoom)
        LOG_I() << "receive camera parameter, resolution: " << res_.ToString();
}

std::optional<int> CameraSession::iterationWithOtherCamera(const VirtualCamParam& file) const {
    int current = 0;
    {
        std::lock_guard lock(lock_);
        LOG_V() << "config_camera.display_name_: " << file.name;
        LOG_V() << "cur_camera_info_.display_name: " << deviceDisplayName_;
        // Without an entry, the next camera will be chosen by this very file.
        if (file.name.empty() || !chosenBy_) return std::nullopt;
        current = iteration_.number;
        const bool sameEntry = file.name == chosenBy_->name && file.sn == chosenBy_->sn;
        if (!isChosen_) return sameEntry ? std::nullopt : std::optional(current);
        if (file.name == deviceDisplayName_) return std::nullopt;
        if (!sameEntry) return current;
    }
    // The camera in use was chosen by this very entry, as the named one wasn't there. Opening it again with
    // each control would leave no picture; only the named camera's return is a change.
    const auto cameras = ListCameras();
    const bool isBack =
        std::ranges::find(cameras, file.name, &uvc::UVCCameraInfo::display_name) != cameras.end();
    return isBack ? std::optional(current) : std::nullopt;
}

std::optional<int> CameraSession::changeResolution(const VideoResolution& resolution) {
    std::lock_guard lock(lock_);
    wanted_ = resolution;
    if (resolution == res_) {
        LOG_I() << "Resolution not change";
        return std::nullopt;
    }
    LOG_I() << "resolution: " << resolution.ToString();
    res_ = resolution;
    return StopThread() + 1;
}

bool CameraSession::SyncResetCamParam(const VideoResolution& resolution) {
    const auto opening = changeResolution(resolution);
    if (!opening) return true;
    std::unique_lock lock(lock_);
    platform::clock::waitFor(changed_, lock, 8s, [&] { return reportedIteration_ >= *opening || exit_; });
    const bool delivered = reportedIteration_ >= *opening && delivered_;
    LOG_V() << "In SyncResetCamParam, param_reseted: " << delivered << ", exit: " << exit_;
    return delivered;
}

void CameraSession::ReportOpening(int iteration, bool delivered) {
    std::lock_guard lock(lock_);
    reportedIteration_ = iteration;
    delivered_ = delivered;
    changed_.notify_all();
}

bool CameraSession::showPlainPicture(const std::string& process) {
    std::unique_lock lock(lock_);
    if (!plain_ || plain_->process != process) {
        auto plain = std::make_shared<PlainPicture>(process);
        if (!plain->sink.InitMutex() || !plain->sink.CreateBlock()) return false;
        plain_ = std::move(plain);
    }
    plain_->end = platform::clock::now() + kLongestEffectPause;
    const int before = plainPictures_;
    platform::clock::waitFor(changed_, lock, 1s, [&] { return plainPictures_ > before || exit_; });
    return plainPictures_ > before;
}

void CameraSession::endPlainPicture(const std::string& process) {
    std::lock_guard lock(lock_);
    if (plain_ && plain_->process == process) plain_.reset();
}

bool CameraSession::showEffects() {
    std::unique_lock lock(lock_);
    const int asked = ++effectsAsked_;
    platform::clock::waitFor(changed_, lock, 5s, [&] { return effectsShown_ >= asked || exit_; });
    return effectsShown_ >= asked;
}

void CameraSession::reportEffects(int asked) {
    std::lock_guard lock(lock_);
    effectsShown_ = asked;
    changed_.notify_all();
}

// State

CameraSessionStatus CameraSession::GetCameraStatus() const {
    std::lock_guard lock(lock_);
    return {.opened = opened_,
            .occupied = occupied_,
            .algFps = algFps_,
            .deviceDisplayName = deviceDisplayName_,
            .picture = sink_.pictureSize()};
}

CameraConfig CameraSession::GetConfig() const {
    std::lock_guard lock(lock_);
    return live_.current();
}

VideoResolution CameraSession::resolution() const {
    std::lock_guard lock(lock_);
    return res_;
}

}  // namespace korva::vcam
