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

#include "platform/system/clock.h"
#include "service/session/frame_sink.h"
#include "service/session/frame_source.h"
#include "service/session/live_config.h"
#include "service/stages/effect_pipeline.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_cam_param.h"

namespace korva::vcam {

struct CameraSessionStatus {
    bool opened = false;    ///< The camera delivers frames.
    bool occupied = false;  ///< Another program held the camera at the last attempt.
    int algFps = 0;         ///< Frames written in the last full second.
    std::string deviceDisplayName;
    PictureSize picture;  ///< What is written for all viewers, whatever size each of them wants.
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

    /// Holds from the next picture on. Another camera in the parameter file opens that one, and then holds
    /// for it.
    void ResetCamParam(const CameraControl& control);
    /// Opens the camera in another resolution. Returns the number of the opening that has to follow, or
    /// nothing when the camera is open in this one.
    std::optional<int> changeResolution(const VideoResolution& resolution);
    /// The same, and waits for the first picture; false when the camera doesn't open or nothing comes within
    /// 8 s. The session goes on trying then.
    bool SyncResetCamParam(const VideoResolution& resolution);
    /// Lets one process have the camera's bare picture beside that of all others (vcam/frame_block.h).
    /// Returns when it has the first one; false when none comes within a second.
    bool showPlainPicture(const std::string& process);
    void endPlainPicture(const std::string& process);
    /// Returns when the picture shows all that clients have asked for; false when none comes within 5 s.
    bool showEffects();

    CameraSessionStatus GetCameraStatus() const;
    CameraConfig GetConfig() const;
    VideoResolution resolution() const;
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
    /// Ends the current iteration and returns its number; under the lock. No picture takes over what changes
    /// before the lock is given back: that is for the next iteration.
    int StopThread();
    /// What became of an iteration: its first picture was written, or there won't be one.
    void ReportOpening(int iteration, bool delivered);

    /// How an iteration ended: on demand, or because the camera that is there doesn't stream.
    enum class Ending { Stopped, NoMode, InUse, NotOpened };
    Ending StartCameraImp(const Iteration& iteration);
    VirtualCamParam TakeStoredParam();
    /// Whether it takes over from another one.
    bool ChooseCamera(const std::vector<uvc::UVCCameraInfo>& cameras, const VirtualCamParam& stored);
    VideoResolution ChooseResolution(const std::map<int, bool>& functions);
    Ending Stream(const Iteration& iteration, const VideoResolution& wanted, const std::string& serial);
    void TakeOpenedResolution(const VideoResolution& wanted, const VideoResolution& opened,
                              const std::string& serial);
    void takeOverlays(const std::string& serial, const VideoResolution& picture);
    Ending HandleFailedOpen(const VideoResolution& wanted, bool inUse);
    void ProcessFrame(PrivacyMonitor& monitor, std::stop_token stop);
    void OnFrame(PrivacyMonitor& monitor, const std::stop_token& stop, std::shared_ptr<AVFrame> frame);
    bool effectWaitsForRoom() const;

    /// The current iteration's number if the file's last camera is there and isn't the one in use.
    std::optional<int> iterationWithOtherCamera(const VirtualCamParam& file) const;

    /// The camera's bare picture, for one process.
    struct PlainPicture {
        explicit PlainPicture(const std::string& process)
            : process(process), sink(frame_block::plainName(process)) {}
        const std::string process;
        FrameSink sink;
        platform::clock::Duration end{};
    };
    void writePlain(PlainPicture& plain, const AVFrame& picture);
    void reportEffects(int asked);

    FrameSink sink_;
    std::atomic<int> modeIndex_{-1};
    std::atomic<bool> opened_{false};
    std::atomic<bool> occupied_{false};
    std::atomic<int> algFps_{0};

    mutable std::mutex lock_;  ///< Guards the next group.
    std::condition_variable changed_;
    LiveConfig live_;
    VideoResolution wanted_;  ///< By the viewers.
    VideoResolution res_;     ///< What the camera is opened in for that.
    std::string deviceDisplayName_;
    /// The entry that the camera in use was chosen by, or is being chosen by; nothing until the file was
    /// read.
    std::optional<VirtualCamParam> chosenBy_;
    bool isChosen_ = false;
    std::shared_ptr<PlainPicture> plain_;
    int plainPictures_ = 0;
    int effectsAsked_ = 0;  ///< How often showEffects() was called, and the last call that has its picture.
    int effectsShown_ = 0;
    bool exit_ = false;
    bool running_ = false;
    Iteration iteration_;
    int reportedIteration_ = 0;  ///< The last one that delivered a picture, or failed to.
    bool delivered_ = false;

    // The rest belongs to the thread that runs the session.
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> zeruzezera_;
    uvc::UVCCameraInfo camera_;
    bool lowResolution_ = false;  ///< The camera's own setting.
    std::optional<VideoResolution> lastGoodRes_;
    EffectPipeline pipeline_;
    FrameSource source_;
};

/// The size that a camera is asked for: the small ones are made from larger pictures.
VideoResolution AdjustResolution(VideoResolution resolution, bool lowResolution);

}  // namespace korva::vcam
