#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/devices/device_result.h"
#include "platform/system/guid.h"

/// Cameras: finding them, and everything about them but their picture. Any thread may call; any number of
/// programs may hold the same camera.
namespace platform {

/// One video input of the system. A name that can't be read is missing.
struct VideoInputEntry {
    std::optional<std::string> friendlyName;
    std::optional<std::string> displayName;  ///< Holds the device path.
    std::string reference;                   ///< Opens this entry; means nothing else.
};

/// Appends all video inputs in the system's order. kFailed when there is none at all.
DeviceResult listVideoInputs(std::vector<VideoInputEntry>& inputs);

/// Names one property of a camera: a control of an extension unit (with its node) or of a standard property
/// set.
struct PropertyAddress {
    Guid set{};
    std::uint32_t id = 0;
    std::optional<std::uint32_t> node;

    bool operator==(const PropertyAddress&) const = default;
};

/// Numbers of the system's camera controls and video-processing controls.
enum class CameraControl : std::int32_t { Pan, Tilt, Roll, Zoom, Exposure, Iris, Focus };
enum class VideoProcessing : std::int32_t {
    Brightness = 0,
    Contrast = 1,
    Saturation = 3,
    Sharpness = 4,
    WhiteBalance = 7
};

inline constexpr std::int32_t kControlAutomatic = 1;
inline constexpr std::int32_t kControlManual = 2;

struct ControlRange {
    std::int32_t min = 0;
    std::int32_t max = 0;
    std::int32_t step = 0;
    std::int32_t defaultValue = 0;
    std::int32_t capabilities = 0;
};

struct StreamCapability {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::uint32_t fourcc = 0;
    std::int64_t minFrameInterval = 0;  ///< In 100 ns.
    std::int64_t maxFrameInterval = 0;
    enum class Kind { VideoInfo, VideoInfo2, Other } kind = Kind::VideoInfo;

    bool operator==(const StreamCapability&) const = default;
};

/// One pin of a camera. Either list step of its own may fail, which leaves `capabilities` missing.
struct VideoPin {
    bool output = true;
    enum class Category { Capture, Preview, Still, Other } category = Category::Capture;
    std::optional<std::vector<StreamCapability>> capabilities;
};

/// An opened camera. After an unplug it lives on and each request fails, also when the camera comes back:
/// then it has to be opened anew.
class VideoInput {
public:
    static DeviceResult open(const VideoInputEntry& entry, std::shared_ptr<VideoInput>& input);
    virtual ~VideoInput() = default;

    /// Reads a property. With an empty buffer the answer is kMoreData and `returned` the property's length. A
    /// buffer that is too short gets what fits; `returned` then still tells the whole length.
    virtual DeviceResult getProperty(const PropertyAddress& address, std::span<std::byte> data,
                                     std::size_t& returned) = 0;
    virtual DeviceResult setProperty(const PropertyAddress& address, std::span<const std::byte> data) = 0;

    virtual DeviceResult range(CameraControl control, ControlRange& range) = 0;
    virtual DeviceResult get(CameraControl control, std::int32_t& value, std::int32_t& flags) = 0;
    virtual DeviceResult set(CameraControl control, std::int32_t value, std::int32_t flags) = 0;
    virtual DeviceResult range(VideoProcessing control, ControlRange& range) = 0;
    virtual DeviceResult get(VideoProcessing control, std::int32_t& value, std::int32_t& flags) = 0;
    virtual DeviceResult set(VideoProcessing control, std::int32_t value, std::int32_t flags) = 0;

    virtual DeviceResult pins(std::vector<VideoPin>& pins) = 0;
};

}  // namespace platform
