#include "platform/devices/loopback_camera.h"

#include <algorithm>

#include <linux/videodev2.h>

#include "platform/linux/devices/v4l2/usb_cameras.h"
#include "platform/linux/devices/v4l2/video_node.h"
#include "platform/linux/system/file_events.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/simulated_pc.h"

namespace platform {
namespace {

using namespace v4l2;
namespace fs = std::filesystem;

/// Applications open every camera for a moment, just to list it.
constexpr std::chrono::milliseconds kLongestLook{300};

/// Empty when v4l2loopback has no device of this name. One of another name belongs to another program.
fs::path findNode(const std::string& name) {
    for (const fs::path& folder : videoDeviceFolders()) {
        if (!readAttribute(folder / "max_openers").empty() && readAttribute(folder / "name") == name)
            return "/dev" / folder.filename();
    }
    return {};
}

/// The driver tells nothing of its readers, so they are counted as they open and close its node.
class Loopback final : public LoopbackCamera {
public:
    Loopback(VideoNode node, const fs::path& file) : node_(std::move(node)) {
        // Equal events in a row become one. Those of the folder keep them apart.
        events_.watch(file.parent_path(), IN_OPEN | IN_CLOSE);
        ownWatch_ = events_.watch(file, IN_OPEN | IN_CLOSE);
    }

    bool write(std::span<const std::byte> picture) override {
        return ::write(node_.descriptor(), picture.data(), picture.size()) >= 0;
    }

    bool waitForReader(const std::stop_token& stop) override {
        const StoppableWait wait(stop);
        while (!stop.stop_requested()) {
            const bool wasOpen = readers_ > 0;
            if (wait.untilReadable(events_.descriptor(), wasOpen ? kLongestLook : StoppableWait::kForEver)) {
                countReaders();
            } else if (wasOpen) {
                break;
            }
        }
        return !stop.stop_requested();
    }

    void waitUntilUnread(const std::stop_token& stop) override {
        const StoppableWait wait(stop);
        while (readers_ > 0 && wait.untilReadable(events_.descriptor()))
            countReaders();
    }

private:
    void countReaders() {
        for (const FileEvents::Event& event : events_.take()) {
            if (event.watch != ownWatch_) continue;
            if (event.kind & IN_OPEN) ++readers_;
            if (event.kind & IN_CLOSE) readers_ = std::max(readers_ - 1, 0);
        }
    }

    const VideoNode node_;
    FileEvents events_;
    int ownWatch_ = -1;
    int readers_ = 0;
};

bool beginOutput(const VideoNode& node, const LoopbackCamera::Mode& mode) {
    const auto width = static_cast<std::uint32_t>(mode.width);
    const auto height = static_cast<std::uint32_t>(mode.height);
    v4l2_format format{.type = V4L2_BUF_TYPE_VIDEO_OUTPUT};
    format.fmt.pix = {.width = width,
                      .height = height,
                      .pixelformat = V4L2_PIX_FMT_YUYV,
                      .field = V4L2_FIELD_NONE,
                      .bytesperline = width * 2,
                      .sizeimage = width * height * 2,
                      .colorspace = V4L2_COLORSPACE_SMPTE170M};
    v4l2_streamparm rate{.type = V4L2_BUF_TYPE_VIDEO_OUTPUT};
    rate.parm.output.timeperframe = {.numerator = 1, .denominator = static_cast<std::uint32_t>(mode.rate)};
    int type = V4L2_BUF_TYPE_VIDEO_OUTPUT;
    // Without the last request the device would stay unusable once this writer has gone.
    return node.ask(VIDIOC_S_FMT, format) && node.ask(VIDIOC_S_PARM, rate) && node.ask(VIDIOC_STREAMON, type);
}

}  // namespace

LoopbackCamera::State LoopbackCamera::state(const std::string& name) {
    if (simulatedPcIsNamed()) return State::NotNeeded;
    return findNode(name).empty() ? State::Missing : State::Present;
}

std::unique_ptr<LoopbackCamera> LoopbackCamera::open(const std::string& name, const Mode& mode) {
    const fs::path file = findNode(name);
    VideoNode node(file);
    return node && beginOutput(node, mode) ? std::make_unique<Loopback>(std::move(node), file) : nullptr;
}

}  // namespace platform
