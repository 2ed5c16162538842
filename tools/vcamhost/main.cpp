// A video application on the command line: it opens the virtual camera as any other would.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <cstdio>
#include <fstream>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/number.h"
#include "foundation/text.h"
#include "platform/devices/video_stream.h"
#include "vcam/picture_file.h"
#include "vcam/virtual_camera_mode.h"

using namespace korva::vcam;

namespace {

// These values become the process's exit status; kWrongWords also makes main() print the usage
// text.
enum Exit { kDone = 0, kFailed = 1, kWrongWords = 2 };

constexpr const char* kUsage = R"(usage: vcamhost COMMAND
  list                                     the cameras that a video application sees
  open WxH@FPS --seconds N [--png FILE] [--raw FILE]
        watches the virtual camera, from its first picture on; saves the last one, or each as it comes (YUY2)
)";

// Stream times and frame intervals count in units of 100 ns, so a rate of 30 gives an interval of
// 333333.
constexpr double kTicksPerSecond = 10'000'000;

using Words = std::span<const std::string_view>;

// Returning kFailed lets a caller print the reason and leave in one return statement.
Exit fail(const std::string& reason) {
    std::fprintf(stderr, "vcamhost: %s\n", reason.c_str());
    return kFailed;
}

Exit list() {
    const auto devices = platform::listVideoStreamDevices();
    for (const platform::VideoStreamDevice& device : devices)
        std::printf("%s\t%s\n", device.name.c_str(), device.path.c_str());
    return devices.empty() ? fail("there is no camera") : kDone;
}

struct Order {
    VirtualCameraMode mode;
    std::chrono::duration<double> time{};
    std::string png;
    std::string raw;
};

// For "1280x720@30", `times` is 4 and `at` is 8, so the pieces are "1280", the three characters
// from 5, and the rest from 9.
std::optional<VirtualCameraMode> parseMode(std::string_view word) {
    const std::size_t times = word.find('x');
    const std::size_t at = word.find('@');
    // A missing 'x' is npos, which is greater than any real position of '@', so the second test
    // refuses it along with an 'x' that follows the '@'.
    if (at == std::string_view::npos || times > at) return std::nullopt;
    const auto width = text::number<int>(word.substr(0, times));
    const auto height = text::number<int>(word.substr(times + 1, at - times - 1));
    const auto rate = text::number<float>(word.substr(at + 1));
    if (!width || !height || !rate) return std::nullopt;
    return VirtualCameraMode{*width, *height, *rate};
}

std::optional<Order> parseOrder(Words words) {
    constexpr double kLongestTime = 1e6;
    // A valid order is the mode followed by pairs of option and value, hence an odd count. The
    // loop relies on this: words[1] and subspan(2) stay in range.
    const auto mode = words.size() % 2 == 1 ? parseMode(words[0]) : std::nullopt;
    if (!mode) return std::nullopt;
    Order order{.mode = *mode};
    for (words = words.subspan(1); !words.empty(); words = words.subspan(2)) {
        if (words[0] == "--seconds") {
            // An unreadable number becomes 0, which the check at the end refuses just as it does a
            // missing --seconds.
            order.time = std::chrono::duration<double>(text::number<double>(words[1]).value_or(0));
        } else if (words[0] == "--png") {
            order.png = words[1];
        } else if (words[0] == "--raw") {
            order.raw = words[1];
        } else {
            return std::nullopt;
        }
    }
    // The upper bound also keeps the tick arithmetic in Viewer::take() small: 1e6 seconds are 1e13
    // ticks, well within 64 bits.
    return order.time.count() > 0 && order.time.count() < kLongestTime ? std::optional(order) : std::nullopt;
}

/// Counts the pictures that come in the ordered time, and keeps the last.
class Viewer {
public:
    // Only a reference to the order is kept, so the order must outlive the viewer.
    explicit Viewer(const Order& order) : order_(order) {
        if (!order.raw.empty()) raw_.open(text::pathFromUtf8(order.raw), std::ios::binary);
    }
    [[nodiscard]] bool canWrite() const { return order_.raw.empty() || raw_.is_open(); }

    // The stream's callback calls this while watch() waits, so the shared state changes under the
    // lock. Once ended_ is set, later pictures are dropped.
    void take(std::span<const std::byte> picture, std::int64_t time) {
        const std::lock_guard lock(lock_);
        if (ended_) return;
        if (raw_.is_open())
            raw_.write(reinterpret_cast<const char*>(picture.data()), std::ssize(picture)).flush();
        // The clock starts at the first picture, not when the stream opens. With 2 seconds and a
        // first time of 5000000, end_ is 25000000: a picture at 24999999 is counted, one at
        // 25000000 ends the watch.
        if (frames_ == 0) end_ = time + std::llround(order_.time.count() * kTicksPerSecond);
        if (time < end_) {
            ++frames_;
            return;
        }
        // Only the picture that closes the time is copied, so a filled last_ also tells watch()
        // that the time ran out.
        last_.assign(picture.begin(), picture.end());
        ended_ = true;
        changed_.notify_all();
    }
    // Leaves last_ as it is: still empty if the time wasn't up, which makes watch() return false.
    void lose() {
        const std::lock_guard lock(lock_);
        ended_ = true;
        changed_.notify_all();
    }
    /// False when the stream ended before the time was up.
    bool watch() {
        std::unique_lock lock(lock_);
        // The predicate covers a stream that ended before the wait began, as well as spurious
        // wakeups.
        changed_.wait(lock, [this] { return ended_; });
        return !last_.empty();
    }

    // After watch().
    int frames() const { return frames_; }
    // Refers to the viewer's own storage; it needs no lock after watch(), since take() changes
    // nothing once ended_ is set.
    std::span<const std::byte> last() const { return last_; }

private:
    const Order& order_;
    std::ofstream raw_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::int64_t end_ = 0;
    int frames_ = 0;
    bool ended_ = false;
    std::vector<std::byte> last_;
};

/// The camera is closed again when it returns.
Exit show(const VirtualCameraMode& mode, Viewer& viewer) {
    const auto devices = platform::listVideoStreamDevices();
    const auto device = std::ranges::find(devices, kVirtualCameraName, &platform::VideoStreamDevice::name);
    if (device == devices.end())
        return fail("the virtual camera isn't installed; run InstallVcam '{install}'");
    if (FindVirtualCameraModeIndex(mode.width, mode.height, mode.framerate) < 0)
        return fail("the virtual camera doesn't offer this size and rate");

    platform::VideoStreamConfig config{.name = device->name,
                                       .path = device->path,
                                       .width = mode.width,
                                       .height = mode.height,
                                       .frameInterval = std::llround(kTicksPerSecond / mode.framerate),
                                       .format = platform::VideoFormat::YUY2};
    // The callbacks hold the caller's viewer by reference; the stream is local here, so it is
    // released before that viewer goes.
    const auto stream = platform::VideoStream::create();
    const auto take = [&](auto picture, std::int64_t start, std::int64_t) { viewer.take(picture, start); };
    // The steps run in this order, and the first that fails skips the rest.
    if (!stream->configure(config, take, [&] { viewer.lose(); }) || !stream->connect() ||
        stream->start() != platform::VideoStreamStart::Success) {
        return fail("the virtual camera doesn't open");
    }
    return viewer.watch() ? kDone : fail("the virtual camera's stream has ended");
}

Exit open(Words words) {
    const auto order = parseOrder(words);
    if (!order) return kWrongWords;
    // The raw file is opened here, so a bad path is reported before the camera is touched.
    Viewer viewer(*order);
    if (!viewer.canWrite()) return fail("can't write " + order->raw);
    if (const Exit shown = show(order->mode, viewer); shown != kDone) return shown;
    // The PNG is written only after a full watch, when last() holds the closing picture.
    if (!order->png.empty() && !saveYuy2AsPng(viewer.last(), order->mode.width, order->mode.height,
                                              text::pathFromUtf8(order->png))) {
        return fail("can't write " + order->png);
    }
    std::printf("frames %d\n", viewer.frames());
    return kDone;
}

Exit run(Words words) {
    if (words.size() == 1 && words[0] == "list") return list();
    if (!words.empty() && words[0] == "open") return open(words.subspan(1));
    return kWrongWords;
}

}  // namespace

int main(int argc, char** argv) {
    // Skips the program's name; the views point into argv, which lasts as long as the process.
    const std::vector<std::string_view> words(argv + 1, argv + argc);
    const Exit result = run(words);
    if (result == kWrongWords) std::fputs(kUsage, stderr);
    return result;
}
