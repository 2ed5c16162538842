#include "service/session/camera_session.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/log_mute.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "service/session/device_enumerator.h"
#include "vcam/covered_camera.h"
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

bool isThere(const std::string& camera) {
    return std::ranges::count(ListCameras(), camera, &uvc::UVCCameraInfo::display_name) > 0;
}

/// A landscape size in place of an upright one.
VideoResolution landscapeOf(const VideoResolution& upright) {
    return {upright.height, upright.height * 9 / 16, upright.fps};
}

/// The entry of a camera that the parameter file doesn't name as the last one used.
VirtualCamParam StoredOf(const uvc::UVCCameraInfo& camera, const std::string& serial) {
    const auto entries =
        ReadVirtualCamParams(VirtualCamParamsFile()).value_or(std::vector<VirtualCamParam>());
    const auto entry = std::ranges::find_if(entries, [&](const VirtualCamParam& one) {
        return one.name == camera.display_name || (!serial.empty() && one.sn == serial);
    });
    return entry == entries.end() ? VirtualCamParam{.name = camera.display_name, .sn = serial} : *entry;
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
    if (!sink_.Init(wanted)) return false;
    sink_.ClearUnlessWritten(wanted, kOpeningTime);
    return true;
}

// The states

bool CameraSession::enter(State next) {
    using enum State;
    static const std::map<State, std::vector<State>> kWaysTo{
        {Ready, {Ended}},
        {Searching, {Ready, Closing}},
        {Choosing, {Searching}},
        {Opening, {Choosing}},
        {Streaming, {Opening}},
        {Closing, {Searching, Choosing, Opening, Streaming}},
        {Leaving, {Searching, Choosing, Opening, Streaming, Closing}},
        {Ended, {Ready, Leaving}}};
    if (std::ranges::count(kWaysTo.at(next), state_) == 0) return false;
    state_ = next;
    checkState();
    changed_.notify_all();
    return true;
}

void CameraSession::checkState() const {
    if (state_ == State::Opening) {
        LOG_CHECK(!camera_.display_name.empty());
        LOG_CHECK(modeIndex_ >= 0);
    } else if (state_ <= State::Searching) {
        LOG_CHECK(!source_.isOpen());
    }
}

bool CameraSession::stay(platform::clock::Duration time) {
    std::unique_lock lock(lock_);
    return !platform::clock::waitFor(changed_, lock, time, [this] { return isStopped(); });
}

void CameraSession::AllowRun() {
    std::lock_guard lock(lock_);
    enter(State::Ready);
}

void CameraSession::StopThread() {
    LOG_I() << "StopThread was called";
    enter(State::Closing);
}

void CameraSession::Exit() {
    LOG_I() << "Close Service";
    std::lock_guard lock(lock_);
    StopThread();
    enter(state_ == State::Ready ? State::Ended : State::Leaving);
}

bool CameraSession::SyncExitService() {
    LOG_V() << "Enter SyncExit";
    Exit();
    std::unique_lock lock(lock_);
    const bool ended = platform::clock::waitFor(
        changed_, lock, 3s, [this] { return state_ == State::Ended || state_ == State::Ready; });
    LOG_V() << "SyncExit return";
    return ended;
}

void CameraSession::OpenVideoStream() {
    // Also when an exception ends the run.
    const std::shared_ptr<void> atEnd(nullptr, [this](void*) {
        qelog::MuteThread(false);
        source_.Close();
        std::lock_guard lock(lock_);
        enter(State::Leaving);
        enter(State::Ended);
    });
    pipeline_.StartPipeline();
    RecallCoveredCamera();
    bool muted = false;
    Ending told = Ending::Stopped;
    while (const auto request = beginOpening()) {
        LOG_V() << "while loop looped once. config.res: " << resolution().ToString();
        const Ending ending = StartCameraImp(*request);
        LOG_I() << "Camera session iteration ended.";
        const bool failed = endOpening(*request, ending);
        // The log tells a failure once, however often it repeats.
        if (!muted) told = ending;
        muted = failed && platform::clock::sleep(200ms) && ending == told;
        qelog::MuteThread(muted);
    }
    pipeline_.StopPipeline();
    LOG_I() << "program exited!";
}

std::optional<int> CameraSession::beginOpening() {
    std::lock_guard lock(lock_);
    return enter(State::Searching) ? std::optional(opening_.asked()) : std::nullopt;
}

bool CameraSession::endOpening(int request, Ending ending) {
    std::lock_guard lock(lock_);
    if (!enter(State::Closing) || ending == Ending::Stopped) return false;
    opening_.answer(request, false);
    return true;
}

// One opening

/// Others saw black by that one, from an earlier service.
void CameraSession::RecallCoveredCamera() {
    const auto covered = ReadCoveredCamera();
    std::lock_guard lock(lock_);
    if (!covered || !camera_.display_name.empty()) return;
    camera_.display_name = covered->name;
    serial_ = covered->sn;
    named_ = covered->name;
    live_.useCamera(covered->name);
    live_.restore(StoredOf(camera_, serial_));
    live_.blacken();
}

void CameraSession::TellNextService() {
    isCoverStored_ = live_.isPrivate();
    isCoverStored_ ? StoreCoveredCamera({camera_.display_name, serial_}) : ForgetCoveredCamera();
}

CameraSession::Ending CameraSession::StartCameraImp(int request) {
    const Cameras cameras = WaitForCameras();
    const std::string before = camera_.display_name;
    const auto stored = ChooseCamera(cameras);
    if (!stored) return Ending::Stopped;
    LOG_I() << "detect camera device : " << cameras.size();
    const bool cameraChanged = !before.empty() && before != camera_.display_name;
    const auto camera = std::make_shared<Camera>(camera_);
    const VideoResolution wanted = ChooseResolution(*camera);
    takeOverlays(stored->sn, wanted);
    modeIndex_ = wanted.modeIndex();
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid resolution: " << wanted.ToString();
        return Ending::NoMode;
    }
    pipeline_.PrepareStream(wanted.width, wanted.height, cameraChanged,
                            [this, request] { answer(opening_, request); });
    pipeline_.SetResolutionIndex(modeIndex_);
    // Only now: the last pictures of the camera before don't come any more.
    if (cameraChanged) sink_.ClearUnlessWritten(wanted, kOpeningTime);
    return Stream(camera, wanted, stored->sn);
}

CameraSession::Cameras CameraSession::WaitForCameras() {
    Cameras cameras = Look();
    const bool isLost = cameras.empty() && !camera_.display_name.empty();
    if (isLost && !privacyKept_) {
        const VideoResolution last = resolution();
        pipeline_.PrepareStream(last.width, last.height, false, {});  // Else a late picture would stay.
        sink_.ClearUnlessWritten(last, kOpeningTime);
    }
    while (cameras.empty() && stay(1s))
        cameras = Look();
    return cameras;
}

/// After a camera in privacy mode that is only this one, and the one that the user has chosen since.
CameraSession::Cameras CameraSession::Look() {
    plain_.endUnlessRenewed();
    Cameras cameras = ListCameras();
    std::unique_lock lock(lock_);
    const bool isPrivate = live_.isPrivate();
    const std::string chosen = chosen_;
    lock.unlock();
    if (isPrivate) {
        const auto same = FindCamera(cameras, serial_, camera_.display_name);
        std::erase_if(cameras, [&](const uvc::UVCCameraInfo& camera) {
            return camera.display_name != chosen && !(same && camera.display_name == same->display_name);
        });
    }
    privacyKept_ = isPrivate && cameras.empty();
    if (privacyKept_) sink_.Blacken();
    return cameras;
}

std::optional<VirtualCamParam> CameraSession::ChooseCamera(const Cameras& cameras) {
    if (cameras.empty()) return std::nullopt;
    const VirtualCamParam lastUsed = ReadLastUsedParam(VirtualCamParamsFile());
    const auto found = FindCamera(cameras, lastUsed.sn, lastUsed.name);
    const uvc::UVCCameraInfo& next = found ? *found : cameras.front();
    if (!found) LOG_I() << "Device match fell back to first available: " << next.display_name;
    LOG_V() << "video device friendly_name: " << next.friendly_name
            << "video device display_name: " << next.display_name
            << " video_device_index: " << next.video_device_number;
    const std::string serial = found ? lastUsed.sn : SerialOf(next);

    std::lock_guard lock(lock_);
    if (!enter(State::Choosing)) return std::nullopt;
    // Read together with the change of the state: what clients ask for from here on is newer.
    const VirtualCamParam named = ReadLastUsedParam(VirtualCamParamsFile());
    if (named.name != lastUsed.name) return std::nullopt;
    named_ = named.name;
    // Others may have seen the user by that one, before this service was there.
    const bool isFirst = camera_.display_name.empty();
    if (!found && isFirst && backgroundOf(named).hidesRoom()) {
        live_.useCamera(named.name);
        live_.restore(named);
    }
    VirtualCamParam stored = found ? named : StoredOf(next, serial);
    camera_ = next;
    serial_ = stored.sn;
    if (chosen_ != next.display_name) chosen_.clear();
    live_.useCamera(next.display_name);
    live_.restore(stored, [this] { return mayShowRoom(); });
    return stored;
}

bool CameraSession::mayShowRoom() {
    if (chosen_.empty()) return false;
    const std::string call = call_();
    return call.empty() || bared_.contains({call, chosen_});
}

VideoResolution CameraSession::ChooseResolution(Camera& camera) {
    std::map<int, bool> functions;
    camera.GetExtendFuncStatus(functions);
    const auto lowResolution = functions.find(static_cast<int>(uvc::ExtendFunc::LowResolution));
    if (lowResolution != functions.end()) lowResolution_ = lowResolution->second;
    std::lock_guard lock(lock_);
    res_ = AdjustResolution(live_.due(wanted_), lowResolution_);
    if (isUpright(res_) && isOff(functions, uvc::ExtendFunc::VerticalMode)) res_ = landscapeOf(res_);
    logConfig(live_.current(), res_);
    return res_;
}

void CameraSession::takeOverlays(const std::string& serial, const VideoResolution& picture) {
    auto overlays = LoadOverlaysFor(serial, picture.width, picture.height);
    std::lock_guard lock(lock_);
    if (overlays) live_.setOverlays(std::move(*overlays));
}

/// Opens the chosen camera, and sends its picture on until somebody ends that.
CameraSession::Ending CameraSession::Stream(const std::shared_ptr<Camera>& camera,
                                            const VideoResolution& wanted, const std::string& serial) {
    std::unique_lock lock(lock_);
    if (!enter(State::Opening)) return Ending::Stopped;
    const bool hasBoard = live_.hasBoard();
    lock.unlock();
    if (hasBoard) camera->SetSmartWhiteboardMode(kWhiteboardModeOfCamera);
    const auto monitor = std::make_shared<PrivacyMonitor>(camera, [this](const auto& state) {
        std::lock_guard lock(lock_);
        if (isStopped()) return;  // Another camera may be next.
        change([&] { live_.follow(state); });
        changed_.notify_all();
    });
    const auto onFrame = [this, monitor, pictures = DoubtfulPictures()](auto frame) mutable {
        OnFrame(*monitor, pictures, std::move(frame));
    };
    const auto onLost = [this] {
        std::lock_guard lock(lock_);
        StopThread();
    };
    VideoResolution opened = wanted;
    const auto start = source_.Open(camera_, opened, onFrame, onLost);
    if (start != platform::VideoStreamStart::Success) {
        LOG_E() << "FrameSource::Open failed";
        if (!isThere(camera_.display_name)) return Ending::Stopped;  // Its loss is no failure.
        return HandleFailedOpen(*camera, wanted, start == platform::VideoStreamStart::InUse);
    }
    qelog::MuteThread(false);  // A failure's end is news.
    TakeOpenedResolution(wanted, opened, serial);
    LOG_I() << "ProcessFrame: WIDTH: " << opened.width << ", HEIGHT: " << opened.height;
    StayWithCamera();
    LOG_I() << "stream_thread exited";
    source_.Close();
    LOG_I() << "----return StartCamera";
    return Ending::Stopped;
}

void CameraSession::StayWithCamera() {
    std::unique_lock lock(lock_);
    TellNextService();
    while (!isStopped()) {
        const bool isNews = platform::clock::waitFor(
            changed_, lock, 3s, [this] { return isStopped() || live_.isPrivate() != isCoverStored_; });
        if (isNews) TellNextService();
        // One that stands in gives way to the camera that was used last.
        if (!isNews && !isInUse(named_) && isDue(named_)) StopThread();
    }
}

void CameraSession::TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                                         const std::string& serial) {
    if (opened != wanted) takeOverlays(serial, opened);
    lastGoodRes_ = opened;
    modeIndex_ = opened.modeIndex();
    pipeline_.SetResolutionIndex(modeIndex_);

    std::lock_guard lock(lock_);
    occupied_ = false;
    if (isStopped()) return;  // Somebody has asked for another one meanwhile.
    live_.useResolution(opened);
    res_ = opened;
}

CameraSession::Ending CameraSession::HandleFailedOpen(Camera& camera, const VideoResolution& wanted,
                                                      bool inUse) {
    VideoResolution next = wanted;
    // The other program may have let go of the camera since: that is no reason for another resolution.
    uvc::UVCDeviceStatus device;
    inUse = inUse || (camera.GetDeviceStatus(device) && device.streaming);
    std::unique_lock lock(lock_);
    const bool wasOccupied = occupied_;
    if (inUse) {
        occupied_ = true;
    } else if (lastGoodRes_) {
        next = *lastGoodRes_;
        LOG_W() << "Fall back resolution " << wanted.ToString() << " -> " << next.ToString();
        if (res_ == wanted) wanted_ = res_ = next;
    }
    lock.unlock();
    if (!inUse) {
        sink_.Clear(next);
    } else if (!wasOccupied) {
        sink_.ClearUnlessWritten(next, kOpeningTime);  // The desktop program lets go of it in a moment.
    }
    return inUse ? Ending::InUse : Ending::NotOpened;
}

// Each picture

void CameraSession::OnFrame(PrivacyMonitor& monitor, DoubtfulPictures& pictures,
                            std::shared_ptr<AVFrame> frame) {
    // Where the answer comes so soon, the picture needn't wait for the next one to take it along.
    constexpr auto kQuickAnswer = 10ms;
    const auto came = platform::clock::now();
    plain_.write(*frame, modeIndex_);
    std::unique_lock lock(lock_);
    enter(State::Streaming);
    live_.see(*frame);
    if (live_.isPrivate() && !isCoverStored_) changed_.notify_all();  // This service may end any moment.
    if (live_.hangsOnCamera()) monitor.askNow();
    platform::clock::waitFor(changed_, lock, kQuickAnswer,
                             [&] { return live_.knownUntil() >= came || isStopped(); });
    if (isStopped()) return;
    auto picture = pictures.pass({std::move(frame), came}, live_.knownUntil());
    if (!picture) return;
    auto record = std::make_shared<PipelineFrame>();
    record->frame = std::move(picture->frame);
    live_.describe(*record, picture->came);
    if (effects_.isOpen()) record->onWritten = [this, asked = effects_.asked()] { answer(effects_, asked); };
    lock.unlock();
    pipeline_.SubmitFrame(std::move(record));
}

// What clients ask for

void CameraSession::ResetCamParam(const CameraControl& control) {
    LOG_V() << "ResolveChangeRequest, param->type: " << ControlType_Name(control.type());
    LOG_I() << "Reset camera parameter";
    LOG_I() << "display_mode: " << ControlType_Name(control.type());
    std::unique_lock lock(lock_);
    const std::string& camera = control.device_name();
    if (control.type() == SWITCH_DEVICE && control.param_type() == CHOSEN_BY_USER) chosen_ = camera;
    if (isInUse(camera)) {
        named_ = camera;
    } else {
        lock.unlock();
        const std::string named = ReadLastUsedParam(VirtualCamParamsFile()).name;
        lock.lock();
        if (isDue(named)) {
            StopThread();
            live_.useCamera(named);
        }
        named_ = named;
        const bool isForAnother = !camera.empty() && !live_.camera().empty() && camera != live_.camera();
        if (isForAnother) return;  // Its own entry has it.
    }
    change([&] { live_.apply(control); });
    if (live_.current().background.kind != kBareRoom) return;
    LOG_I() << "receive camera parameter, resolution: " << res_.ToString();
    if (control.type() == kBareRoom) bared_.emplace(call_(), live_.camera());
}

void CameraSession::change(const std::function<void()>& effects) {
    const VideoResolution before = live_.due(wanted_);
    effects();
    if (live_.due(wanted_) != before) StopThread();
}

bool CameraSession::isInUse(const std::string& camera) const {
    return (state_ == State::Opening || state_ == State::Streaming) && camera == camera_.display_name;
}

/// Whether a camera that the parameter file names has to take over. Before the file was read it will be
/// chosen anyway.
bool CameraSession::isDue(const std::string& camera) const {
    LOG_V() << "config_camera.display_name_: " << camera;
    LOG_V() << "cur_camera_info_.display_name: " << camera_.display_name;
    if (camera.empty() || isStopped() || isInUse(camera)) return false;
    if (live_.isPrivate()) return camera == chosen_ && camera != camera_.display_name;
    if (state_ < State::Choosing) return false;
    if (camera != named_) return true;
    // It wasn't there when another one was chosen in its place. Opening that again with each control would
    // leave no picture; only the named one's return is a change.
    return state_ != State::Choosing && isThere(camera);
}

std::optional<int> CameraSession::changeResolution(const VideoResolution& resolution) {
    std::lock_guard lock(lock_);
    wanted_ = resolution;
    const VideoResolution due = live_.due(resolution);
    if (due == res_) {
        LOG_I() << "Resolution not change";
        return std::nullopt;
    }
    LOG_I() << "resolution: " << resolution.ToString();
    res_ = due;
    StopThread();
    return opening_.ask();
}

bool CameraSession::SyncResetCamParam(const VideoResolution& resolution) {
    const auto request = changeResolution(resolution);
    std::unique_lock lock(lock_);
    const bool delivered = !request || isShown(lock, opening_, *request, 8s);
    LOG_V() << "In SyncResetCamParam, param_reseted: " << delivered << ", exit: " << isOver();
    return delivered;
}

bool CameraSession::showEffects() {
    std::unique_lock lock(lock_);
    return isShown(lock, effects_, effects_.ask(), 5s);
}

void CameraSession::answer(Handshake& handshake, int request) {
    std::lock_guard lock(lock_);
    handshake.answer(request);
    changed_.notify_all();
}

bool CameraSession::isShown(std::unique_lock<std::mutex>& lock, const Handshake& handshake, int request,
                            platform::clock::Duration time) {
    platform::clock::waitFor(changed_, lock, time, [&] { return handshake.isAnswered(request) || isOver(); });
    return handshake.isShown(request);
}

// State

CameraSessionStatus CameraSession::GetCameraStatus() const {
    std::lock_guard lock(lock_);
    return {.opened = state_ == State::Streaming,
            .occupied = occupied_,
            .algFps = algFps_,
            .deviceDisplayName = camera_.display_name,
            .picture = sink_.pictureSize(),
            .backgroundKept = live_.keepsBackground(),
            .privacyKept = privacyKept_ || (live_.isPrivate() && named_ != camera_.display_name)};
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
