#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

/// The picture of a video input. One program at a time streams from a camera.
namespace platform {

enum class VideoFormat : std::int32_t { Unknown = 0, I420 = 200, NV12 = 201, YUY2 = 301, MJPEG = 400 };

struct VideoStreamDevice {
    std::string name;
    std::string path;
};
/// Only cameras of this family can stream: their name holds this word, in any letter case.
inline constexpr const char* kFamilyName = "korvel";
/// All of them, a registered virtual camera among them.
std::vector<VideoStreamDevice> listVideoStreamDevices();

struct VideoStreamConfig {
    std::string name;
    std::string path;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int64_t frameInterval = 0;  ///< In 100 ns.
    VideoFormat format = VideoFormat::MJPEG;
};

enum class VideoStreamStart { Success = 0, InUse = 1, Error = 2 };

/// A stream in three steps, each of which may fail: configure, connect, start. One thread makes these calls.
class VideoStream {
public:
    /// A picture as the camera sent it, valid during the call, with its times in 100 ns. Called on the
    /// stream's thread.
    using OnSample =
        std::function<void(std::span<const std::byte> data, std::int64_t start, std::int64_t stop)>;
    /// The camera is gone. Called on a thread of its own; stop() must not be called from it.
    using OnLost = std::function<void()>;

    static std::unique_ptr<VideoStream> create();
    virtual ~VideoStream() = default;

    /// Chooses the device's closest mode and writes it back into `config`. An empty name or path matches no
    /// device.
    virtual bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) = 0;
    virtual bool connect() = 0;
    virtual VideoStreamStart start() = 0;
    /// Returns when no callback runs any more.
    virtual void stop() = 0;
};

}  // namespace platform
