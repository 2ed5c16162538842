#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <string>

#include "platform/system/named_mutex.h"
#include "platform/system/shared_memory.h"

namespace korva::vcam {

/// Exists exactly as long as the service runs; others only test for it.
inline constexpr const char* kServiceMutex = "Global\\KorvelVirtualCamService";

/// The picture that the service shares with the video applications: one YUY2 frame, rows packed back to back,
/// with a trailer of three bytes. A smaller frame leaves the bytes behind it as they were.
namespace frame_block {
inline constexpr const char* kName = "KorvelVCam";
inline constexpr const char* kMutex = "Global\\virtual_camera_mutex";  ///< Held while reading or writing.
inline constexpr std::size_t kFrameArea = 0xFF0000;                    ///< The largest mode's frame.
inline constexpr std::size_t kMarkerAt = 0xFF0000;  ///< kLiveMarker after every live frame.
inline constexpr std::size_t kModeAt = 0xFF0002;    ///< The frame's index in the mode table.
inline constexpr std::size_t kSize = 0xFF0003;
inline constexpr std::byte kLiveMarker{2};

using Clock = std::chrono::steady_clock;  ///< The same in all processes.
/// The small block beside one of the above that tells when its last live frame was written: a time_point of
/// the clock, all zeros before the first one, under the same mutex.
std::string timeName(const std::string& block);

/// The bare picture, without background, beauty and overlays, for the process that sends PAUSE_APPLY_EFFECT.
/// It lies in a block of its own beside the one above, so it never is in the virtual camera's stream. When
/// the control's reply tells of success, the block has a picture that is younger than the control. It is gone
/// with END_PLAIN_PICTURE, or kLongestEffectPause after the last PAUSE_APPLY_EFFECT.
std::string plainName(const std::string& process);
}  // namespace frame_block

/// Fills a YUY2 buffer with black.
void FillBlackYuy2(std::span<std::byte> buffer);

/// Reads the shared picture.
class FrameBlockReader {
public:
    /// Nothing while no service has created the block. Nothing either when the block's mutex can't be had;
    /// `mutexError` then gets the system's error number.
    static std::optional<FrameBlockReader> open(int* mutexError = nullptr);
    /// The bare picture that this process has asked for; nothing while there is none.
    static std::optional<FrameBlockReader> openPlain();

    /// Hands out the whole block, which stays unchanged during the call. False when the lock can't be had in
    /// this time.
    bool read(std::chrono::milliseconds time,
              const std::function<void(std::span<const std::byte> block)>& use);
    /// When the camera's picture that was read last was written. The clock's beginning stands for a service
    /// that hasn't told.
    frame_block::Clock::time_point written() const { return written_; }

private:
    static std::optional<FrameBlockReader> open(const std::string& name, int* mutexError);
    FrameBlockReader(platform::SharedMemory memory, std::optional<platform::SharedMemory> time,
                     platform::NamedMutex mutex);

    platform::SharedMemory memory_;
    std::optional<platform::SharedMemory> time_;
    frame_block::Clock::time_point written_;
    platform::NamedMutex mutex_;
};

}  // namespace korva::vcam
