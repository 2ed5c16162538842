#pragma once

#include <atomic>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

#include "service/session/frame_sink.h"
#include "service/session/frame_source.h"
#include "service/session/live_config.h"
#include "service/stages/effect_pipeline.h"
#include "vcam/virtual_cam_param.h"

namespace korva::vcam {

struct CameraSessionStatus {
    bool opened = false;         ///< The camera delivers frames.
    bool occupied = false;       ///< Another program held the camera at the last attempt.
    int algFps = 0;              ///< Frames written in the last full second.
    bool lowResolution = false;  ///< The camera's own setting.
    std::string deviceDisplayName;
    VideoResolution res;  ///< As it was opened.
};

/// Keeps a camera open, its picture on the way to the frame block and the block filled. One thread runs it;
/// all others may change its parameters, ask for its state and end it.
class CameraSession {
public:
    CameraSession(const VideoResolution& resolution, PipelineEffects effects);
    ~CameraSession();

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

    /// A new resolution, or another camera in the parameter file, opens the camera anew; of the request's
    /// effects only type and path are then used. All else holds from the next picture on.
    void ResetCamParam(const ChangeRequest& request);
    /// Changes the resolution and waits for its first picture; false when the camera doesn't open or nothing
    /// comes within 8 s. The session goes on trying then.
    bool SyncResetCamParam(const ChangeRequest& request);

    CameraSessionStatus GetCameraStatus() const;
    CameraConfig GetConfig() const;
    /// The output's place in the mode table, or -1.
    int modeIndex() const { return modeIndex_; }
    ControlType activeEffectType() const { return pipeline_.activeEffectType(); }
    std::vector<std::pair<int, bool>> GetOverlayStatus() const { return pipeline_.GetOverlayStatus(); }

private:
    /// One attempt to open a camera and to stream from it until it is stopped.
    struct Iteration {
        int number = 0;
        std::stop_source stop;
    };
    std::optional<Iteration> BeginIteration();
    /// Ends the current iteration and returns its number.
    int StopThread();
    /// What became of an iteration: its first picture was written, or there won't be one.
    void ReportOpening(int iteration, bool delivered);

    /// How an iteration ended: on demand, or because the camera that is there doesn't stream.
    enum class Ending { Stopped, NoMode, NoPortrait, InUse, NotOpened };
    Ending StartCameraImp(const Iteration& iteration);
    void ChooseCamera(const std::vector<uvc::UVCCameraInfo>& cameras, const CamDefaultParam& defaults);
    VideoResolution PrepareConfig(const CamDefaultParam& defaults, const std::map<int, bool>& functions);
    Ending Stream(const Iteration& iteration, const VideoResolution& wanted, const std::string& serial);
    void TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                              const std::string& serial);
    Ending HandleFailedOpen(const VideoResolution& wanted, bool inUse);
    void ProcessFrame(PrivacyMonitor& monitor, std::stop_token stop);
    void OnFrame(PrivacyMonitor& monitor, std::shared_ptr<AVFrame> frame);
    bool effectWaitsForRoom() const;

    bool FileNamesOtherCamera() const;
    /// Opens the camera anew with the request's resolution; returns the number of the iteration that it
    /// ended.
    int Reopen(const ChangeRequest& request, bool cameraChanged);

    FrameSink sink_;

    mutable std::mutex configLock_;  ///< Guards the next group; no other lock is taken under it.
    LiveConfig live_;
    CameraSessionStatus status_;  ///< Without the values of the atomics below.
    /// What the camera in use was chosen by, or is being chosen by; nothing until the file has been read.
    std::optional<CamDefaultParam> chosenBy_;

    std::atomic<int> modeIndex_{-1};
    std::atomic<bool> opened_{false};
    std::atomic<bool> occupied_{false};
    std::atomic<int> algFps_{0};
    std::atomic<bool> switching_{false};  ///< The next iteration opens another camera, on demand.

    std::mutex runLock_;  ///< Guards the next group.
    std::condition_variable runChanged_;
    bool exit_ = false;
    bool running_ = false;
    Iteration iteration_;
    int reportedIteration_ = 0;  ///< The last one that delivered a picture, or failed to.
    bool delivered_ = false;

    std::mutex syncResetLock_;  ///< One change of resolution at a time.

    // The rest belongs to the thread that runs the session.
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> zeruzezera_;
    uvc::UVCCameraInfo camera_;
    std::optional<VideoResolution> lastGoodRes_;
    EffectPipeline pipeline_;
    FrameSource source_;
};

/// The size that a camera is asked for: the small ones are made from larger pictures.
VideoResolution AdjustResolution(VideoResolution resolution, bool lowResolution);

}  // namespace korva::vcam
