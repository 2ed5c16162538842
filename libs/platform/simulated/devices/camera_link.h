#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include <sys/uio.h>

#include "platform/devices/device_result.h"
#include "platform/devices/video_input.h"
#include "platform/linux/system/descriptor.h"

/// How programs and simulated cameras talk. A camera announces itself by a local socket in the folder
/// `cameras` of the simulated PC, named after its serial number. Each connection carries questions and
/// answers in turn; a stream, the microphone and the watch go on sending after their first answer.
namespace platform::simulated {

enum class Call : std::uint32_t {
    Describe,     ///< Answer: a JSON text, see CameraDescription.
    Script,       ///< A line of words, as `set people=`; the answer is text.
    GetProperty,  ///< PropertyHead. `numbers[0]` room for the value; in the answer the property's length.
    SetProperty,  ///< PropertyHead and the value.
    GetRange,     ///< `numbers`: ControlSet, control; answer ControlRange.
    GetControl,   ///< `numbers`: ControlSet, control; answer value, flags.
    SetControl,   ///< `numbers`: ControlSet, control, value, flags.
    Pins,         ///< Answer: WirePinEntry records.
    Stream,  ///< `numbers`: width, height, frame interval; then a Frame for each picture, see FrameMemory.
    Frame,
    Microphone,  ///< `numbers`: channels; then Samples until the connection ends.
    Samples,
    Watch,       ///< An empty message for each device that comes or goes.
    UsbControl,  ///< `numbers`: type, request, value, index, length; data both ways.
    UsbBulk,     ///< `numbers`: endpoint, length; data both ways.
    DiskEject,
};

enum ControlSet : std::int32_t { kCameraControls, kVideoProcessing };

/// Begins every message in both directions.
struct Head {
    std::uint32_t size = 0;  ///< Bytes that follow.
    Call call = Call::Describe;
    std::int32_t result = 0;
    std::array<std::int32_t, 7> numbers{};
    std::uint64_t plugging =
        0;  ///< Which plugging-in a request belongs to; a camera refuses those of an earlier one.
    std::array<std::int64_t, 2> times{};
};

struct PropertyHead {
    Guid set{};
    std::uint32_t id = 0;
    std::uint32_t node = 0;  ///< 0 without one.
};

/// A pin of the camera, or one capability of the pin before it.
struct WirePinEntry {
    bool beginsPin = false;
    bool readable = true;  ///< Whether the pin's capabilities can be listed.
    VideoPin::Category category = VideoPin::Category::Capture;
    StreamCapability capability;
};

/// Longest wait for the answer to a property request.
inline constexpr std::chrono::milliseconds kAnswerTime{400};

using platform::Descriptor;

/// One end of a connection. One thread reads, one writes.
class Link {
public:
    Link() = default;
    explicit Link(Descriptor socket) : socket_(std::move(socket)) {}

    /// Not connected when no camera listens there. Each later wait ends after `patience`; 0 waits for ever.
    static Link connect(const std::filesystem::path& socket,
                        std::chrono::milliseconds patience = kAnswerTime);

    explicit operator bool() const { return static_cast<bool>(socket_); }
    void setPatience(std::chrono::milliseconds patience);
    int descriptor() const { return socket_.get(); }

    /// Sends head and data as one message; `attached` goes along as a descriptor of the receiver's own.
    bool send(Head head, std::span<const std::byte> data = {}, int attached = -1);
    /// Waits for the next message; its data must be read before the next one.
    bool receive(Head& head);
    bool read(std::span<std::byte> data);
    bool skip(std::size_t size);
    /// Whether a message or the end can be read without waiting.
    bool pending() const { return begin_ < end_; }
    Descriptor takeAttached() { return std::move(attached_); }
    bool timedOut() const { return timedOut_; }

    /// A question and the head of its answer.
    bool ask(Head& head, std::span<const std::byte> data = {}) { return send(head, data) && receive(head); }
    /// Says that nothing more will be sent; the other end can still send.
    void finish();
    /// Ends both directions; the other end and all waits notice.
    void hangUp();

private:
    std::ptrdiff_t fill(std::span<std::byte> space);

    Descriptor socket_;
    Descriptor attached_;
    bool timedOut_ = false;
    std::size_t begin_ = 0;
    std::size_t end_ = 0;
    std::array<std::byte, 2048> buffer_{};
};

/// What the system sees of a camera.
struct CameraDescription {
    std::string serial;
    std::string friendlyName;
    std::string displayName;
    std::string microphone;  ///< Name of its sound endpoint; empty without one.
    std::uint64_t plugging = 0;
    bool camera = false;       ///< Listed as a video input.
    bool usb = false;          ///< Listed as the vendor's USB device.
    bool needsDriver = false;  ///< That device can't be opened until a driver is installed for it.
    std::string disk;          ///< Folder that it shows as a disk; empty without one.
    std::string diskLabel;
    int port = 0;  ///< Where it is plugged in, in the system's order.
    std::filesystem::path socket;
};
std::string toText(const CameraDescription& description);

/// The letter of the disk that a camera at the first port shows; the next port has the next one.
inline constexpr char kFirstDriveLetter = 'E';

std::filesystem::path camerasFolder();
/// The sockets in that folder; what a process left that ended without a word is among them.
std::vector<std::filesystem::path> announcedCameras();
/// All simulated cameras whose process answers, also unplugged ones, in the order of their ports.
std::vector<CameraDescription> describeCameras();
std::optional<CameraDescription> describeCamera(const std::filesystem::path& socket);

/// While this lives, no other process finds a port for its cameras.
Descriptor lockPorts();

/// Makes the socket by which a camera announces itself; replaces one whose process is gone. Nothing when a
/// camera of this serial number runs already, or the folder can't be written.
Descriptor announce(const std::string& serial);
/// Waits for the next program that asks for the camera; none after hideAnnounced().
Descriptor nextCaller(const Descriptor& announced);
void hideAnnounced(const Descriptor& announced);
void withdraw(const std::string& serial);

}  // namespace platform::simulated
