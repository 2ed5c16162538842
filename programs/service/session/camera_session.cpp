#include "service/session/camera_session.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/log_mute.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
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

std::filesystem::file_time_type timeOfFile() {
    std::error_code missing;
    return last_write_time(VirtualCamParamsFile(), missing);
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
        LOG_CHECK(!camera_.id.name.empty());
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
    const auto earlierCall = CallFile::read(ReadStoredCameras(VirtualCamParamsFile()));
    std::unique_lock lock(lock_);
    if (earlierCall && live_.call().state == Call::State::None) live_.resume(*earlierCall);
    lock.unlock();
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

void CameraSession::FollowOthers() {
    const auto others = others_();
    std::unique_lock lock(lock_);
    if (others != false) {
        if (state_ > State::Searching && !isStopped()) live_.beginCall(lastChoice_, others == true);
    } else if (!CallFile::isRecent()) {
        live_.endCall();
    }
    const Call call = live_.call();
    lock.unlock();
    if (others == true && call.state == Call::State::Running) callFile_.keep(call);
}

CameraSession::Cameras CameraSession::List() {
    const auto found = ListCameras();
    std::unique_lock lock(lock_);
    if (std::ranges::equal(found, listed_, {}, {}, &IdentifiedCamera::info)) return listed_;
    lock.unlock();
    Cameras cameras = Identify(found);
    lock.lock();
    return listed_ = cameras;
}

const IdentifiedCamera* CameraSession::Next(const Cameras& cameras, StoredCameras stored) const {
    const CameraId due = live_.call().due();
    const auto kept = due == CameraId() ? std::vector<CameraId>() : std::vector{due, camera_.id};
    const auto next = std::ranges::min_element(
        cameras, {}, [&](const IdentifiedCamera& camera) { return turnOf(camera.id, stored, kept); });
    return next == cameras.end() ? nullptr : &*next;
}

void CameraSession::FollowCameras(const Cameras& cameras, StoredCameras stored) {
    std::lock_guard lock(lock_);
    const IdentifiedCamera* const next = Next(cameras, stored);
    LOG_V() << "config_camera.display_name_: " << (next ? next->id.name : "");
    LOG_V() << "cur_camera_info_.display_name: " << camera_.id.name;
    // Before the file was read, the right one will be chosen anyway.
    if (!next || isStopped() || state_ < State::Choosing || isSame(next->id, camera_.id)) return;
    StopThread();
    live_.useCamera(next->id);
}

CameraSession::Ending CameraSession::StartCameraImp(int request) {
    const Cameras cameras = WaitForCameras();
    const CameraId before = camera_.id;
    const auto stored = ChooseCamera(cameras);
    if (!stored) return Ending::Stopped;
    FollowOthers();  // Also where no picture comes.
    LOG_I() << "detect camera device : " << cameras.size();
    const bool cameraChanged = !before.name.empty() && !isSame(before, camera_.id);
    const auto camera = std::make_shared<Camera>(camera_.info);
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
    const bool isLost = cameras.empty() && !camera_.id.name.empty();
    if (isLost && !privacyKept_) {
        const VideoResolution last = resolution();
        pipeline_.PrepareStream(last.width, last.height, false, {});  // Else a late picture would stay.
        sink_.ClearUnlessWritten(last, kOpeningTime);
    }
    while (cameras.empty() && stay(1s))
        cameras = Look();
    return cameras;
}

CameraSession::Cameras CameraSession::Look() {
    plain_.endUnlessRenewed();
    FollowOthers();
    Cameras cameras = List();
    std::vector<CameraId> present;
    std::ranges::transform(cameras, std::back_inserter(present), &IdentifiedCamera::id);
    std::unique_lock lock(lock_);
    privacyKept_ = !live_.followCameras(present);
    lock.unlock();
    if (!privacyKept_) return cameras;
    sink_.Blacken();
    return {};
}

std::optional<VirtualCamParam> CameraSession::ChooseCamera(const Cameras& cameras) {
    std::lock_guard lock(lock_);
    if (cameras.empty() || !enter(State::Choosing)) return std::nullopt;
    // Read together with the change of the state: what clients ask for from here on is newer.
    fileRead_ = timeOfFile();
    const auto stored = ReadStoredCameras(VirtualCamParamsFile());
    lastChoice_ = lastChoice(stored);
    const IdentifiedCamera* const next = Next(cameras, stored);
    if (!next) return std::nullopt;
    camera_ = *next;
    if (!isSame(camera_.id, lastUsed(stored)))
        LOG_I() << "Device match fell back to first available: " << camera_.id.name;
    LOG_V() << "video device friendly_name: " << camera_.info.friendly_name
            << "video device display_name: " << camera_.info.display_name
            << " video_device_index: " << camera_.info.video_device_number;
    const VirtualCamParam entry = entryOf(camera_.id, stored);
    live_.useCamera(camera_.id);
    live_.restore(entry, backgroundOf(entry, stored));
    return entry;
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
        listed_.clear();  // Another one may come with the same name.
        StopThread();
    };
    VideoResolution opened = wanted;
    const auto start = source_.Open(camera_.info, opened, onFrame, onLost);
    if (start != platform::VideoStreamStart::Success) {
        LOG_E() << "FrameSource::Open failed";
        if (!isThere(camera_.info.display_name)) return Ending::Stopped;  // Its loss is no failure.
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
    constexpr int kLook = 30;
    Cameras known;
    for (int tenths = 1; stay(100ms); ++tenths) {
        FollowOthers();
        FollowFile();
        if (tenths % kLook > 0) continue;
        const Cameras cameras = List();
        if (std::exchange(known, cameras) != cameras)
            FollowCameras(cameras, ReadStoredCameras(VirtualCamParamsFile()));
    }
}

void CameraSession::FollowFile() {
    const auto written = timeOfFile();
    if (std::exchange(fileRead_, written) == written) return;
    const auto stored = ReadStoredCameras(VirtualCamParamsFile());
    std::lock_guard lock(lock_);
    if (!live_.isOlderThan(entryOf(camera_.id, stored))) return;
    live_.hear(stored, false);
    StopThread();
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
    if (live_.hangsOnCamera()) monitor.askNow();
    platform::clock::waitFor(changed_, lock, kQuickAnswer,
                             [&] { return live_.knownUntil() >= came || isStopped(); });
    if (isStopped()) return;
    live_.see(*frame, others_().value_or(true));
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

bool CameraSession::ResetCamParam(const CameraControl& control) {
    LOG_V() << "ResolveChangeRequest, param->type: " << ControlType_Name(control.type());
    LOG_I() << "Reset camera parameter";
    LOG_I() << "display_mode: " << ControlType_Name(control.type());
    const std::string& camera = control.device_name();
    std::unique_lock lock(lock_);
    const bool isForAnother = control.type() == SWITCH_DEVICE || camera != live_.camera().name;
    lock.unlock();
    if (isForAnother) HearChoice(control.param_type() == CHOSEN_BY_USER);
    lock.lock();
    const std::string& now = live_.camera().name;
    if (!camera.empty() && !now.empty() && camera != now) return false;  // Its own entry has it.
    bool holds = true;
    change([&] { holds = live_.apply(control); });
    if (live_.current().background.kind == kBareRoom)
        LOG_I() << "receive camera parameter, resolution: " << res_.ToString();
    return holds || camera.empty();
}

void CameraSession::HearChoice(bool shows) {
    const auto stored = ReadStoredCameras(VirtualCamParamsFile());
    const Cameras cameras = List();
    std::unique_lock lock(lock_);
    live_.hear(stored, shows);
    lastChoice_ = lastChoice(stored);
    lock.unlock();
    FollowCameras(cameras, stored);
}

void CameraSession::change(const std::function<void()>& effects) {
    const VideoResolution before = live_.due(wanted_);
    effects();
    if (live_.due(wanted_) != before) StopThread();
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
    const bool delivered = !request || (!privacyKept_ && isShown(lock, opening_, *request, 8s));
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
            .deviceDisplayName = camera_.id.name,
            .picture = sink_.pictureSize(),
            .keptBlur = live_.keptBlur(),
            .privacyKept = privacyKept_,
            .callCamera = live_.call().due()};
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
