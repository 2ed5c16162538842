#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "platform/system/named_mutex.h"
#include "platform/system/shared_memory.h"
#include "service/stages/camera_config.h"

struct AVFrame;

namespace korva::vcam {

/// Writes pictures into the frame block that the video applications read (vcam/frame_block.h). Any thread. A
/// reader that keeps the block locked costs pictures, never more than two seconds each.
class FrameSink {
public:
    bool InitMutex();
    /// Creates the block and shows the placeholder in it.
    bool Init(const VideoResolution& resolution);

    /// Writes a YUV420P or BGRA picture under its mode's index. It must have that mode's size; any size that
    /// fits goes with an index of -1. False when it wasn't written.
    bool Write(const AVFrame& picture, int modeIndex);
    /// Tells the viewers that there is no camera, in a picture of this size; nothing before Init.
    void Clear(const VideoResolution& resolution);

    void Uninit();
    void ReleaseMutex();

private:
    class BlockLock;

    bool FillErrorLocked(const VideoResolution& resolution);
    std::shared_ptr<AVFrame> OccupiedFrame(const VideoResolution& resolution);

    std::mutex guard_;  ///< Guards all below: the block may be released while other threads write.
    std::optional<platform::NamedMutex> mutex_;
    std::optional<platform::SharedMemory> memory_;
    std::shared_ptr<AVFrame>
        occupiedFrame_;  ///< The last placeholder: it is shown again and again while a camera is busy.
};

}  // namespace korva::vcam
