#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/system/clock.h"
#include "platform/system/named_mutex.h"
#include "platform/system/shared_memory.h"
#include "service/stages/camera_config.h"
#include "vcam/frame_block.h"

struct AVFrame;

namespace korva::vcam {

struct PictureSize {
    int width = 0;
    int height = 0;
};

/// Writes pictures into the frame block that the video applications read (vcam/frame_block.h). Any thread. A
/// reader that keeps the block locked costs pictures, never more than two seconds each.
class FrameSink {
public:
    explicit FrameSink(std::string block = frame_block::kName) : block_(std::move(block)) {}

    bool InitMutex();
    /// Creates the block, or opens the one that is there.
    bool CreateBlock();
    /// The same, and makes it black.
    bool Init(const VideoResolution& resolution);

    /// Writes a YUV420P or BGRA picture under its mode's index. It must have that mode's size; any size that
    /// fits goes with an index of -1. False when it wasn't written.
    bool Write(const AVFrame& picture, int modeIndex);
    /// Tells the viewers that there is no camera, in a picture of this size; nothing before Init.
    void Clear(const VideoResolution& resolution);
    /// The same after some time; a picture that is written before that stays. For the thread that calls Init
    /// and Uninit.
    void ClearUnlessWritten(const VideoResolution& resolution, platform::clock::Duration after);

    /// Leaves nothing of the last picture. This one is no placeholder: viewers who open it now show it.
    void Blacken();

    /// Of what the block holds.
    PictureSize pictureSize() const { return pictureSize_; }

    void Uninit();
    void ReleaseMutex();

private:
    class BlockLock;

    void StampTime();
    void FillError(const VideoResolution& resolution, bool unlessWritten);
    std::shared_ptr<AVFrame> OccupiedFrame(const VideoResolution& resolution);

    const std::string block_;
    std::atomic<PictureSize> pictureSize_{};

    std::mutex guard_;  ///< Guards the next group: the block may be released while other threads write.
    std::optional<platform::NamedMutex> mutex_;
    std::optional<platform::SharedMemory> memory_;
    std::optional<platform::SharedMemory> time_;  ///< See frame_block::timeName.
    std::atomic<bool> written_ = false;           ///< Something has been shown since ClearUnlessWritten.

    std::mutex occupiedLock_;
    std::shared_ptr<AVFrame> occupiedFrame_;  ///< The last one: it is shown again while a camera is busy.
    std::jthread placeholder_;
};

}  // namespace korva::vcam
