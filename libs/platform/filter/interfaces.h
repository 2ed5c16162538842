#pragma once

#include <optional>
#include <span>

#include "platform/filter/com.h"
#include "platform/filter/media_type.h"

/// What a video application and a source filter see of each other.
namespace platform::filter {

/// One picture on its way to the application.
struct MediaSample {
    struct Times {
        std::int64_t start = 0;
        std::int64_t end = 0;
    };
    std::span<std::byte> buffer;  ///< Still holds the sample before.
    std::optional<Times> times;
    bool syncPoint = false;
};

class IPin;

/// The application's side of a connection. It outlives the connection.
class IFilterGraph {
public:
    /// On the pin's thread. The buffer is the pin's again afterwards. Anything but kOk ends the stream.
    virtual HResult Receive(const MediaSample& sample) = 0;
    /// On the pin's thread: no more samples come, because of this failure.
    virtual void EndOfStream(HResult reason) = 0;
    /// Agrees anew on the type of a stopped pin.
    virtual HResult Reconnect(IPin& pin) = 0;

protected:
    ~IFilterGraph() = default;
};

/// An output of a filter.
class IPin : public IUnknown {
public:
    static constexpr Guid kId = guid("{56A86891-0AD4-11CE-B03A-0020AF0BA770}");

    virtual const char* Name() const = 0;
    /// The types that the pin offers, the preferred one at position 0.
    virtual HResult GetMediaType(int position, MediaType* type) = 0;
    virtual HResult CheckMediaType(const MediaType* type) = 0;
    /// Connects with this type, or without one with the first that the pin offers. While the filter is
    /// stopped.
    virtual HResult Connect(IFilterGraph& graph, const MediaType* type) = 0;
    virtual HResult Disconnect() = 0;
};

enum class FilterState { Stopped, Paused, Running };

class IBaseFilter : public IUnknown {
public:
    static constexpr Guid kId = guid("{56A86895-0AD4-11CE-B03A-0020AF0BA770}");

    /// Gives the IPin at this place; kNoMoreItems behind the last.
    virtual HResult GetPin(int index, void** pin) = 0;
    /// Samples flow from the pause on.
    virtual HResult Pause() = 0;
    virtual HResult Run() = 0;
    /// Returns when the last sample has been received. Not from a pin's thread.
    virtual HResult Stop() = 0;
    virtual FilterState GetState() = 0;
};

/// A camera's formats and the choice of one.
class IAMStreamConfig : public IUnknown {
public:
    static constexpr Guid kId = guid("{C6E13340-30AC-11D0-A18C-00A0C9118956}");

    virtual HResult SetFormat(const MediaType* type) = 0;
    virtual HResult GetFormat(MediaType* type) = 0;
    /// `size` gets the bytes of one VideoStreamConfigCaps.
    virtual HResult GetNumberOfCapabilities(int* count, int* size) = 0;
    virtual HResult GetStreamCaps(int index, MediaType* type, VideoStreamConfigCaps* capabilities) = 0;
};

/// The property of a pin by which an application knows it for a camera's.
inline constexpr Guid kPinProperties = guid("{9B00F101-1567-11D1-B3F1-00AA003761C5}");
inline constexpr std::uint32_t kPinCategoryProperty = 0;
inline constexpr Guid kPinCategoryCapture = guid("{FB6C4281-0353-11D1-905F-0000C0CC16BA}");
inline constexpr std::uint32_t kSupportsGet = 1;

class IKsPropertySet : public IUnknown {
public:
    static constexpr Guid kId = guid("{31EFAC30-515C-11D0-A9AA-00AA0061BE93}");

    virtual HResult Set(const Guid& set, std::uint32_t id, std::span<const std::byte> data) = 0;
    /// Without a buffer it only tells the size.
    virtual HResult Get(const Guid& set, std::uint32_t id, std::span<std::byte> data,
                        std::uint32_t* returned) = 0;
    virtual HResult QuerySupported(const Guid& set, std::uint32_t id, std::uint32_t* support) = 0;
};

class IClassFactory : public IUnknown {
public:
    static constexpr Guid kId = guid("{00000001-0000-0000-C000-000000000046}");

    /// Makes an object and gives its interface of this id.
    virtual HResult CreateInstance(const Guid& id, void** result) = 0;
};

}  // namespace platform::filter
