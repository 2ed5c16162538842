#include "service/session/camera_session.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/log_mute.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "service/session/default_parameters.h"
#include "service/session/device_enumerator.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

constexpr int kWhiteboardModeOfCamera = 8;

bool isUpright(const VideoResolution& resolution) {
    return resolution.width < resolution.height;
}

bool isOff(const std::map<int, bool>& functions, uvc::ExtendFunc function) {
    const auto found = functions.find(static_cast<int>(function));
    return found != functions.end() && !found->second;
}

void logRequest(const ChangeRequest& request) {
    LOG_I() << "Reset camera parameter";
    if (request.resolution) LOG_I() << "resolution: " << request.resolution->ToString();
    if (request.type) LOG_I() << "display_mode: " << ControlType_Name(*request.type);
    if (request.path) LOG_I() << "background_path: " << text::oneLine(*request.path);
}

void logConfig(const CameraConfig& config) {
    LOG_V() << "#################Config parameter#################";
    LOG_V() << "resolution: " << config.res.ToString();
    LOG_V() << "display_mode: " << ControlType_Name(config.type);
    LOG_V() << "background_path: " << text::oneLine(config.path);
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
    : live_(resolution),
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
    const VideoResolution resolution = GetConfig().res;
    modeIndex_ = resolution.modeIndex();
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid resolution: " << resolution.ToString();
        return false;
    }
    return sink_.Init(resolution);
}

// Running and ending

void CameraSession::AllowRun() {
    std::lock_guard lock(runLock_);
    exit_ = false;
}

void CameraSession::OpenVideoStream() {
    const auto setRunning = [this](bool running) {
        std::lock_guard lock(runLock_);
        running_ = running;
        runChanged_.notify_all();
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
        LOG_V() << "while loop looped once. config.res: " << GetConfig().res.ToString();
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
    {
        std::lock_guard lock(configLock_);
        chosenBy_.reset();
    }
    std::lock_guard lock(runLock_);
    if (exit_) return std::nullopt;
    iteration_ = {iteration_.number + 1, std::stop_source()};
    return iteration_;
}

int CameraSession::StopThread() {
    Iteration current;
    {
        std::lock_guard lock(runLock_);
        current = iteration_;
    }
    current.stop.request_stop();
    LOG_I() << "StopThread was called";
    return current.number;
}

void CameraSession::Exit() {
    LOG_I() << "Close Service";
    {
        std::lock_guard lock(runLock_);
        exit_ = true;
        runChanged_.notify_all();
    }
    StopThread();
}

bool CameraSession::SyncExitService() {
    LOG_V() << "Enter SyncExit";
    Exit();
    std::unique_lock lock(runLock_);
    const bool ended = platform::clock::waitFor(runChanged_, lock, 3s, [this] { return !running_; });
    LOG_V() << "SyncExit return";
    return ended;
}

// One iteration

CameraSession::Ending CameraSession::StartCameraImp(const Iteration& iteration) {
    const std::stop_token stop = iteration.stop.get_token();
    const auto cameras = WaitForCameras(stop);
    if (stop.stop_requested() || cameras.empty()) return Ending::Stopped;

    CamDefaultParam defaults;
    {
        // With the reading: who asks meanwhile hears what was read.
        std::lock_guard lock(configLock_);
        live_.beginRestoring();
        defaults = ReadLastUsedParam(VirtualCamParamsFile());
        chosenBy_ = defaults;
    }
    LOG_I() << "detect camera device : " << cameras.size();
    const std::string previousCamera = camera_.display_name;
    ChooseCamera(cameras, defaults);
    const bool cameraChanged = !previousCamera.empty() && previousCamera != camera_.display_name;
    std::map<int, bool> functions;
    zeruzezera_->GetExtendFuncStatus(functions);

    const VideoResolution wanted = PrepareConfig(defaults, functions);
    modeIndex_ = wanted.modeIndex();
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid resolution: " << wanted.ToString();
        return Ending::NoMode;
    }
    pipeline_.PrepareStream(wanted.width, wanted.height, cameraChanged,
                            [this, number = iteration.number] { ReportOpening(number, true); });
    pipeline_.SetResolutionIndex(modeIndex_);
    // Only now: the last pictures of the camera before don't come any more.
    if (switching_.exchange(false)) sink_.ClearUnlessWritten(wanted);
    if (isUpright(wanted) && isOff(functions, uvc::ExtendFunc::VerticalMode)) {
        sink_.Clear(wanted);
        return Ending::NoPortrait;
    }
    if (GetConfig().type == USE_SMART_WHITEBOARD)
        zeruzezera_->SetSmartWhiteboardMode(kWhiteboardModeOfCamera);
    return Stream(iteration, wanted, defaults.sn);
}

/// Opens the chosen camera, and sends its picture on until the iteration ends.
CameraSession::Ending CameraSession::Stream(const Iteration& iteration, const VideoResolution& wanted,
                                            const std::string& serial) {
    const std::stop_token stop = iteration.stop.get_token();
    VideoResolution opened = wanted;
    const auto monitor = std::make_shared<PrivacyMonitor>(zeruzezera_, [this](const auto& state) {
        std::lock_guard lock(configLock_);
        live_.follow(state);
    });
    const auto onFrame = [this, monitor, stop](std::shared_ptr<AVFrame> frame) {
        opened_ = true;
        if (!stop.stop_requested()) OnFrame(*monitor, std::move(frame));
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

void CameraSession::ChooseCamera(const std::vector<uvc::UVCCameraInfo>& cameras,
                                 const CamDefaultParam& defaults) {
    if (const auto found = FindCamera(cameras, defaults.sn, defaults.display_name_)) {
        camera_ = *found;
    } else {
        camera_ = cameras.front();
        LOG_I() << "Device match fell back to first available: " << camera_.display_name;
    }
    zeruzezera_ = std::make_shared<uvc::UVCCameraExtendZeruzezera>(camera_);
    LOG_V() << "video device friendly_name: " << camera_.friendly_name
            << "video device display_name: " << camera_.display_name
            << " video_device_index: " << camera_.video_device_number;

    std::lock_guard lock(configLock_);
    if (status_.deviceDisplayName != camera_.display_name) {
        live_.forgetCamera();
        if (!status_.deviceDisplayName.empty()) live_.endWhiteboard();  // It was another camera's.
    }
    status_.deviceDisplayName = camera_.display_name;
}

VideoResolution CameraSession::PrepareConfig(const CamDefaultParam& defaults,
                                             const std::map<int, bool>& functions) {
    std::lock_guard lock(configLock_);
    live_.restore(defaults);
    const auto lowResolution = functions.find(static_cast<int>(uvc::ExtendFunc::LowResolution));
    if (lowResolution != functions.end()) status_.lowResolution = lowResolution->second;
    VideoResolution resolution = AdjustResolution(live_.current().res, status_.lowResolution);
    // Who asks for an upright picture while the camera has none would take theirs from all others.
    if (isUpright(resolution) && isOff(functions, uvc::ExtendFunc::VerticalMode) && lastGoodRes_)
        resolution = *lastGoodRes_;
    live_.setResolution(resolution);
    logConfig(live_.current());
    return resolution;
}

void CameraSession::TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                                         const std::string& serial) {
    auto overlays = LoadOverlaySceneFromDisk(serial, GetOverlayAspectName(opened.width, opened.height));
    lastGoodRes_ = opened;
    modeIndex_ = opened.modeIndex();
    pipeline_.SetResolutionIndex(modeIndex_);

    std::lock_guard lock(configLock_);
    status_.res = opened;
    live_.correctResolution(wanted, opened);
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
        std::lock_guard lock(configLock_);
        live_.correctResolution(wanted, next);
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

void CameraSession::OnFrame(PrivacyMonitor& monitor, std::shared_ptr<AVFrame> frame) {
    // Only an answer that is younger than the picture tells that it isn't the room again.
    if (effectWaitsForRoom()) monitor.askNow();
    auto record = std::make_shared<PipelineFrame>();
    record->frame = std::move(frame);
    {
        std::lock_guard lock(configLock_);
        live_.describe(*record);
    }
    pipeline_.SubmitFrame(std::move(record));
}

bool CameraSession::effectWaitsForRoom() const {
    std::lock_guard lock(configLock_);
    return live_.effectWaitsForRoom();
}

// Changes from outside

void CameraSession::ResetCamParam(const ChangeRequest& request) {
    logRequest(request);
    const bool cameraChanged = FileNamesOtherCamera();
    if (request.resolution || cameraChanged) {
        Reopen(request, cameraChanged);
        return;
    }
    std::lock_guard lock(configLock_);
    live_.apply(request);
}

bool CameraSession::SyncResetCamParam(const ChangeRequest& request) {
    std::lock_guard oneAtATime(syncResetLock_);
    if (request.resolution && request.resolution->ToString() == GetConfig().res.ToString()) {
        LOG_I() << "Resolution not change";
        return true;
    }
    logRequest(request);
    const int ended = Reopen(request, FileNamesOtherCamera());

    std::unique_lock lock(runLock_);
    platform::clock::waitFor(runChanged_, lock, 8s, [&] { return reportedIteration_ > ended || exit_; });
    const bool delivered = reportedIteration_ > ended && delivered_;
    LOG_V() << "In SyncResetCamParam, param_reseted: " << delivered << ", exit: " << exit_;
    return delivered;
}

int CameraSession::Reopen(const ChangeRequest& request, bool cameraChanged) {
    {
        std::lock_guard lock(configLock_);
        live_.applyBeforeReopening(request);
    }
    if (cameraChanged) switching_ = true;
    return StopThread();
}

void CameraSession::ReportOpening(int iteration, bool delivered) {
    std::lock_guard lock(runLock_);
    reportedIteration_ = iteration;
    delivered_ = delivered;
    runChanged_.notify_all();
}

bool CameraSession::FileNamesOtherCamera() const {
    const CamDefaultParam file = ReadLastUsedParam(VirtualCamParamsFile());
    {
        std::lock_guard lock(configLock_);
        LOG_V() << "config_camera.display_name_: " << file.display_name_;
        LOG_V() << "cur_camera_info_.display_name: " << status_.deviceDisplayName;
        if (file.display_name_.empty()) return false;
        const bool sameEntry =
            chosenBy_ && file.display_name_ == chosenBy_->display_name_ && file.sn == chosenBy_->sn;
        if (live_.isRestoring()) return !sameEntry;  // A camera is being chosen by the entry that was read.
        // Without an entry, the next camera will be chosen by this very file.
        if (!chosenBy_ || file.display_name_ == status_.deviceDisplayName) return false;
        if (!sameEntry) return true;
    }
    // The camera in use was chosen by this very entry, as the named one wasn't there. Opening it again with
    // each control would leave no picture; only the named camera's return is a change.
    const auto cameras = ListCameras();
    return std::ranges::find(cameras, file.display_name_, &uvc::UVCCameraInfo::display_name) != cameras.end();
}

// State

CameraSessionStatus CameraSession::GetCameraStatus() const {
    std::lock_guard lock(configLock_);
    CameraSessionStatus status = status_;
    status.opened = opened_;
    status.occupied = occupied_;
    status.algFps = algFps_;
    return status;
}

CameraConfig CameraSession::GetConfig() const {
    std::lock_guard lock(configLock_);
    return live_.current();
}

}  // namespace korva::vcam
