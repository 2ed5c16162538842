#include "platform/devices/loopback_camera.h"

#include <algorithm>

#include <linux/videodev2.h>
#include <sys/utsname.h>

#include "platform/linux/devices/v4l2/node_readers.h"
#include "platform/linux/devices/v4l2/usb_cameras.h"
#include "platform/linux/devices/v4l2/video_node.h"
#include "platform/linux/system/attribute.h"
#include "platform/linux/system/open_files.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/simulated/system/facts.h"
#include "platform/system/clock.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/user_presence.h"

namespace platform {
namespace {

using namespace v4l2;
namespace fs = std::filesystem;

std::vector<fs::path> loopbackFolders() {
    std::vector<fs::path> folders = videoDeviceFolders();
    std::erase_if(folders,
                  [](const fs::path& folder) { return readAttribute(folder / "max_openers").empty(); });
    return folders;
}

/// Empty when v4l2loopback has no device of this name. One of another name belongs to another program.
fs::path findNode(const std::string& name) {
    for (const fs::path& folder : loopbackFolders()) {
        const fs::path node = "/dev" / folder.filename();
        if (readAttribute(folder / "name") == name && isReady(node)) return node;
    }
    return {};
}

/// The driver tells only how many have its devices open, and the files of other users' programs can't be
/// seen.
bool isOpenElsewhere() {
    const int openings = std::atoi(readAttribute("/sys/module/v4l2loopback/refcnt").c_str());
    std::vector<fs::path> nodes = loopbackFolders();
    std::ranges::transform(nodes, nodes.begin(),
                           [](const fs::path& folder) { return "/dev" / folder.filename(); });
    return openings > countDescriptors([&](const fs::path& file) {
               return std::ranges::find(nodes, file) != nodes.end();
           });
}

/// Debian builds the driver on this PC, and signs it with a key of the PC's own.
bool isRefused() {
    utsname kernel{};
    ::uname(&kernel);
    const bool onlySigned = readAttribute("/sys/module/module/parameters/sig_enforce") == "Y" ||
                            readAttribute("/sys/kernel/security/lockdown").starts_with("none");
    return onlySigned &&
           fs::exists(fs::path("/lib/modules") / kernel.release / "updates/dkms/v4l2loopback.ko");
}

/// Without this, version 0.12 of the driver stays unusable once the writer has gone. One that refuses it to a
/// writer without buffers starts with the first picture instead.
bool announceCamera(const VideoNode& node) {
    int type = V4L2_BUF_TYPE_VIDEO_OUTPUT;
    return node.ask(VIDIOC_STREAMON, type) || errno == EINVAL;
}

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
    return node.ask(VIDIOC_S_FMT, format) && node.ask(VIDIOC_S_PARM, rate) && announceCamera(node);
}

/// The driver tells nothing of its readers, so they are counted from outside. Nor does version 0.12 refuse a
/// second writer, but it lets the first read what was written.
class Loopback final : public LoopbackCamera {
public:
    explicit Loopback(const fs::path& file) : node_(file), readers_(file) {}

    [[nodiscard]] bool begin(const Mode& mode) const { return node_ && readers_ && beginOutput(node_, mode); }

    bool write(std::span<const std::byte> picture) override {
        const bool written = ::write(node_.descriptor(), picture.data(), picture.size()) >= 0;
        std::ignore = passPicture();  // Its own.
        return written;
    }
    bool hasOtherWriter() override {
        bool has = false;
        while (passPicture())
            has = true;
        if (has) othersWroteAt_ = Clock::now();
        return has;
    }
    bool waitWhileOthersWrite(const std::stop_token& stop) override {
        constexpr std::chrono::seconds kLongestPause{2};
        const StoppableWait pause(stop);
        for (bool waited = false;; waited = true) {
            std::ignore = hasOtherWriter();
            const auto left =
                std::chrono::ceil<std::chrono::milliseconds>(othersWroteAt_ + kLongestPause - Clock::now());
            if (left <= left.zero() || stop.stop_requested()) return waited;
            std::ignore = pause.untilReadable(-1, left);
        }
    }
    bool waitForReader(const std::stop_token& stop) override { return readers_.waitForOne(stop); }
    void waitUntilUnread(const std::stop_token& stop) override {
        readers_.waitForNone([] { return !otherUser().empty(); }, stop);
    }
    bool isReadByUser() override { return readers_.includeUsersOwn(); }

private:
    using Clock = std::chrono::steady_clock;

    /// False when no picture has come since the last one.
    [[nodiscard]] bool passPicture() const { return ::read(node_.descriptor(), nullptr, 0) == 0; }

    const VideoNode node_;  ///< Opened first, so that it isn't counted as a reader.
    NodeReaders readers_;
    Clock::time_point othersWroteAt_;
};

LoopbackCamera::State simulatedState() {
    const auto fact = simulatedFact<std::string>("loopbackCamera");
    if (fact == "missing") return LoopbackCamera::State::Missing;
    if (fact == "refused") return LoopbackCamera::State::Refused;
    return fact == "taken" ? LoopbackCamera::State::Taken : LoopbackCamera::State::NotNeeded;
}

}  // namespace

LoopbackCamera::State LoopbackCamera::state(const std::string& name) {
    if (simulatedPcIsNamed()) return simulatedState();
    if (!findNode(name).empty()) return State::Present;
    if (fs::exists("/sys/module/v4l2loopback")) return State::Taken;
    return isRefused() ? State::Refused : State::Missing;
}

std::string LoopbackCamera::otherUser() {
    if (simulatedPcIsNamed()) return simulatedFact<std::string>("loopbackUser");
    std::string names;
    for (const std::string& name : otherUsers())
        names += (names.empty() ? "" : ", ") + name;
    return names.empty() || !isOpenElsewhere() ? "" : names;
}

std::unique_ptr<LoopbackCamera> LoopbackCamera::open(const std::string& name, const Mode& mode) {
    if (!otherUser().empty()) {
        errno = EBUSY;
        return nullptr;
    }
    auto loopback = std::make_unique<Loopback>(findNode(name));
    return loopback->begin(mode) ? std::move(loopback) : nullptr;
}

}  // namespace platform
