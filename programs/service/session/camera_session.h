#pragma once

#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/clock.h"
#include "service/session/device_enumerator.h"
#include "service/session/doubtful_pictures.h"
#include "service/session/frame_sink.h"
#include "service/session/frame_source.h"
#include "service/session/handshake.h"
#include "service/session/live_config.h"
#include "service/session/plain_picture.h"
#include "service/stages/effect_pipeline.h"
#include "vcam/call.h"

namespace korva::vcam {

struct CameraSessionStatus {
    bool opened = false;    ///< The camera delivers frames.
    bool occupied = false;  ///< Another program held the camera at the last attempt.
    int algFps = 0;         ///< Frames written in the last full second.
    std::string deviceDisplayName;
    PictureSize picture;        ///< What is written for all viewers, whatever size each of them wants.
    std::int32_t keptBlur = 0;  ///< Hides the room by a camera that doesn't hide it itself.
    bool privacyKept = false;   ///< The picture is black, since the camera that hid the user is gone.
    CameraId callCamera;        ///< The one that the call keeps.
};

/// Keeps a camera open, its picture on the way to the frame block and the block filled. One thread runs it,
/// from state to state; all others may change its parameters, ask for its state and end it:
///
///     Ready ─> Searching ─> Choosing ─> Opening ─> Streaming
///       ^          ^  │         │          │           │      another size or camera, loss, failure
///       │          │  └─────────┴──────────┴───────────┴───> Closing
///       │          └────────────────────────────────────────────┘
///       └─ AllowRun() ─ Ended <─ Leaving <─ Exit() in any state
///
/// What others may see when the camera changes, the call knows (vcam/call.h), and whose turn it is, follows
/// from that and the parameter file (vcam/next_camera.h). After a camera that hid the user no other one opens
/// until he chooses it.
class CameraSession {
public:
    CameraSession(const VideoResolution& resolution, PipelineEffects effects);
    ~CameraSession();

    /// `others` tells whether somebody sees the picture besides the program that sets the effects; nothing
    /// while that isn't known. Before all else.
    void setOthers(std::function<std::optional<bool>()> others) { others_ = std::move(others); }

    bool InitSharedMemoryMutex() { return sink_.InitMutex(); }
    /// False also for a resolution that the virtual camera doesn't have.
    bool InitSharedMemory();
    void ReleaseSharedMemory() { sink_.Uninit(); }
    void ReleaseSharedMemoryMutex() { sink_.ReleaseMutex(); }

    /// Opens one camera after the other until Exit(). May be called again after AllowRun().
    void OpenVideoStream();
    /// Forgets an earlier Exit(). Whoever may call Exit() for good reason must still be able to after this.
    void AllowRun();
    void Exit();
    /// The same, and waits until the camera is closed; false when that takes more than 3 s.
    bool SyncExitService();

    /// Holds from the next picture on. One for another camera opens that, if it is its turn, and then holds
    /// for it. False when what the parameter file has for its camera holds instead, or will when that is
    /// opened.
    bool ResetCamParam(const CameraControl& control);
    /// Opens the camera in another resolution. Returns the request that its first picture answers, or nothing
    /// when the camera is open in this one.
    std::optional<int> changeResolution(const VideoResolution& resolution);
    /// The same, and waits for the first picture; false when the camera doesn't open or nothing comes within
    /// 8 s, and at once while others see black. The session goes on trying then.
    bool SyncResetCamParam(const VideoResolution& resolution);
    /// Returns when the picture shows all that clients have asked for; false when none comes within 5 s.
    bool showEffects();
    PlainPicture& plainPicture() { return plain_; }

    CameraSessionStatus GetCameraStatus() const;
    CameraConfig GetConfig() const;
    VideoResolution resolution() const;
    /// The output's place in the mode table, or -1.
    int modeIndex() const { return modeIndex_; }
    ControlType activeEffectType() const { return pipeline_.activeEffectType(); }
    std::vector<std::pair<int, bool>> GetOverlayStatus() const { return pipeline_.GetOverlayStatus(); }

private:
    using Camera = uvc::UVCCameraExtendZeruzezera;

    enum class State {
        Ended,      ///< OpenVideoStream() returns at once.
        Ready,      ///< Nobody runs the session.
        Searching,  ///< No camera may be there.
        Choosing,   ///< The parameter file is read, which says whose turn it is.
        Opening,    ///< The camera and its mode are chosen.
        Streaming,  ///< Its pictures come.
        Closing,    ///< The next opening follows.
        Leaving,    ///< The run is over when the camera is closed.
    };
    /// Refuses, with false, what the present state doesn't allow; under the lock. So the session's thread
    /// hears that somebody has ended its opening.
    bool enter(State next);
    void checkState() const;
    [[nodiscard]] bool isOver() const { return state_ == State::Leaving || state_ == State::Ended; }
    /// Somebody has ended the opening.
    [[nodiscard]] bool isStopped() const { return state_ == State::Closing || isOver(); }
    /// Waits; false when somebody ends the opening.
    bool stay(platform::clock::Duration time);
    /// No picture takes over what changes before the lock is given back: that is for the next opening.
    void StopThread();

    /// How an opening ended: on demand, or because the camera that is there doesn't stream.
    enum class Ending { Stopped, NoMode, InUse, NotOpened };
    /// The last request that the new opening answers; nothing after Exit().
    std::optional<int> beginOpening();
    /// Whether it has failed, not been stopped.
    bool endOpening(int request, Ending ending);
    Ending StartCameraImp(int request);
    using Cameras = std::vector<IdentifiedCamera>;
    /// Begins or ends the call, and writes it down for the next service.
    void FollowOthers();
    /// All that are there. When one has come or gone, all are asked for their serial numbers.
    Cameras List();
    /// The one whose turn it is, or null. Under the lock.
    const IdentifiedCamera* Next(const Cameras& cameras, StoredCameras stored) const;
    /// Opens that one, if it is another.
    void FollowCameras(const Cameras& cameras, StoredCameras stored);
    /// Empty when somebody ends the opening.
    Cameras WaitForCameras();
    /// Those that may be shown.
    Cameras Look();
    /// The next camera's stored values; nothing when the opening has to begin anew.
    std::optional<VirtualCamParam> ChooseCamera(const Cameras& cameras);
    VideoResolution ChooseResolution(Camera& camera);
    Ending Stream(const std::shared_ptr<Camera>& camera, const VideoResolution& wanted,
                  const std::string& serial);
    /// Until somebody ends the opening.
    void StayWithCamera();
    /// The service before this one may have been told of a choice that the parameter file gets only now.
    void FollowFile();
    void TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                              const std::string& serial);
    void takeOverlays(const std::string& serial, const VideoResolution& picture);
    Ending HandleFailedOpen(Camera& camera, const VideoResolution& wanted, bool inUse);
    void OnFrame(PrivacyMonitor& monitor, DoubtfulPictures& pictures, std::shared_ptr<AVFrame> frame);

    /// The user has chosen, and perhaps `shows` himself by another camera. The parameter file has it.
    void HearChoice(bool shows);
    /// Under the lock. A smart whiteboard that begins or ends may need another picture of the camera.
    void change(const std::function<void()>& effects);

    void answer(Handshake& handshake, int request);
    /// False when no picture shows it in this time, or the session ends.
    bool isShown(std::unique_lock<std::mutex>& lock, const Handshake& handshake, int request,
                 platform::clock::Duration time);

    FrameSink sink_;
    PlainPicture plain_;
    std::function<std::optional<bool>()> others_ = [] { return false; };
    std::atomic<int> modeIndex_{-1};
    std::atomic<int> algFps_{0};
    std::atomic<bool> privacyKept_ = false;

    mutable std::mutex lock_;  ///< Guards the next group.
    std::condition_variable changed_;
    State state_ = State::Ready;
    LiveConfig live_;
    VideoResolution wanted_;       ///< By the viewers.
    VideoResolution res_;          ///< What the camera is opened in for that.
    Cameras listed_;               ///< When they were last looked for.
    IdentifiedCamera camera_;      ///< The last one that was opened.
    std::int32_t lastChoice_ = 0;  ///< Of the user's, in the parameter file when it was read.
    bool occupied_ = false;
    Handshake opening_;  ///< For the first picture of an opening.
    Handshake effects_;  ///< For one that shows all that was asked for.

    // The rest belongs to the thread that runs the session.
    bool lowResolution_ = false;  ///< The camera's own setting.
    std::optional<VideoResolution> lastGoodRes_;
    std::filesystem::file_time_type fileRead_;  ///< When the parameter file was written that was read last.
    EffectPipeline pipeline_;
    FrameSource source_;
    CallFile callFile_;
};

/// The size that a camera is asked for: the small ones are made from larger pictures.
VideoResolution AdjustResolution(VideoResolution resolution, bool lowResolution);

}  // namespace korva::vcam
