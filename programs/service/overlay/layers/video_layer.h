#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <thread>

#include "service/overlay/layers/overlay_layer.h"
#include "service/overlay/layers/video_queue.h"

namespace korva::vcam {

/// Plays a video file to the clock of the camera's frames, in a loop or once. A thread of its own decodes
/// ahead. A file that can't be decoded isn't tried again.
class VideoLayer final : public IOverlayLayer {
public:
    bool UploadIfNeeded(const OverlayLayerSettings& settings) override;
    Texture* GetTexture(std::chrono::milliseconds time) override;
    Status GetStatus() const override { return {.finished = queue_.playedOut()}; }

private:
    using Time = VideoQueue::Time;

    void follow(bool paused);
    void StartDecode();
    void StopDecode();
    void DecodeLoop(std::stop_token stop);

    // These change only while no thread decodes.
    std::string path_;
    int id_ = 0;  ///< For the log, which must not tell the names of the user's files.
    bool paused_ = false;
    bool rebasePending_ = false;           ///< The video goes on from the picture that it shows.
    std::optional<Time> videoMinusClock_;  ///< Fixed by the first picture that is shown.
    Time lastFrameTime_{};
    Texture texture_;

    VideoQueue queue_;
    std::atomic<bool> loop_{true};
    std::atomic<bool> decodeFailed_{false};
    std::jthread decodeThread_;
};

}  // namespace korva::vcam
