/*
 * Streams MJPEG pictures from a camera through buffers shared with its driver. The calls build on
 * each other: configure stores the mode and the callbacks, connect finds and opens the node, and
 * start sets the format, maps and queues the buffers and begins reading on a thread of its own.
 * That thread hands each whole picture to onSample_ and gives the buffer back to the driver. stop
 * undoes connect and start but keeps the configuration, so another start needs a new connect
 * first.
 */
#include <thread>

#include <linux/videodev2.h>
#include <sys/mman.h>

#include "platform/devices/nearest_mode.h"
#include "platform/linux/devices/v4l2/video.h"
#include "platform/linux/devices/v4l2/video_node.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/thread_name.h"

namespace platform::v4l2 {
namespace {

constexpr std::uint32_t kBuffers = 4;
// One tick is 100 nanoseconds. A frame interval of 333333 is thus 333333/10000000 of a second, or
// about 30 pictures a second.
constexpr std::int64_t kTicksPerSecond = 10'000'000;

/// One of the driver's buffers, in which a picture is read where it arrived.
class MappedBuffer {
public:
    MappedBuffer(const VideoNode& node, const v4l2_buffer& buffer)
        : begin_(::mmap(nullptr, buffer.length, PROT_READ, MAP_SHARED, node.descriptor(), buffer.m.offset)),
          size_(buffer.length) {}
    // A growing vector moves its elements. The source is marked as unmapped, or its destructor
    // would unmap memory that the new object still uses.
    MappedBuffer(MappedBuffer&& other) noexcept
        : begin_(std::exchange(other.begin_, MAP_FAILED)), size_(other.size_) {}
    ~MappedBuffer() {
        if (*this) ::munmap(begin_, size_);
    }

    explicit operator bool() const { return begin_ != MAP_FAILED; }
    [[nodiscard]] std::span<const std::byte> first(std::size_t size) const {
        // The size that the driver reports is cut to what is mapped, so the span can't reach past
        // the buffer.
        return {static_cast<const std::byte*>(begin_), std::min(size, size_)};
    }

private:
    void* begin_;
    std::size_t size_;
};

v4l2_buffer captureBuffer(std::uint32_t index = 0) {
    return {.index = index, .type = V4L2_BUF_TYPE_VIDEO_CAPTURE, .memory = V4L2_MEMORY_MMAP};
}

/// Choosing a format takes the camera from other programs, so that waits until the start.
class Stream final : public VideoStream {
public:
    explicit Stream(VideoInputEntry input) : input_(std::move(input)) {}
    ~Stream() override { stop(); }

    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        if (!chooseNearestMode(input_, config)) return false;
        config_ = config;
        onSample_ = std::move(onSample);
        onLost_ = std::move(onLost);
        return true;
    }

    bool connect() override {
        const auto camera = findUsbCamera(input_.reference);
        // Without an earlier successful configure there is no onSample_, and the camera isn't even
        // opened.
        node_ = camera && onSample_ ? VideoNode(camera->node) : VideoNode();
        return static_cast<bool>(node_);
    }

    VideoStreamStart start() override {
        // A joinable reader means that the stream already runs. A second start leaves it running
        // and reports an error.
        if (!node_ || reader_.joinable()) return VideoStreamStart::Error;
        int type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        if (!chooseMode() || !mapBuffers() || !node_.ask(VIDIOC_STREAMON, type)) {
            // Taken before stop, since unmapping and closing may change errno. EBUSY is the
            // driver's answer while another program holds the camera.
            const bool inUse = errno == EBUSY;
            stop();
            return inUse ? VideoStreamStart::InUse : VideoStreamStart::Error;
        }
        reader_ = std::jthread([this](const std::stop_token& stop) { receive(stop); });
        return VideoStreamStart::Success;
    }

    /// The driver ends the stream with the last of its buffers and descriptors.
    void stop() override {
        // Assigning an empty jthread asks the reader to stop and joins it, so this comes before
        // its buffers and node are released. For the same reason stop can't be called from one of
        // the callbacks, as a thread can't join itself.
        reader_ = {};
        buffers_.clear();
        node_ = {};
    }

private:
    bool chooseMode() {
        v4l2_format format{.type = V4L2_BUF_TYPE_VIDEO_CAPTURE};
        format.fmt.pix = {.width = static_cast<std::uint32_t>(config_.width),
                          .height = static_cast<std::uint32_t>(config_.height),
                          .pixelformat = V4L2_PIX_FMT_MJPEG};
        v4l2_streamparm rate{.type = V4L2_BUF_TYPE_VIDEO_CAPTURE};
        rate.parm.capture.timeperframe = {.numerator = static_cast<std::uint32_t>(config_.frameInterval),
                                          .denominator = kTicksPerSecond};
        return node_.ask(VIDIOC_S_FMT, format) && node_.ask(VIDIOC_S_PARM, rate);
    }

    bool mapBuffers() {
        v4l2_requestbuffers request{
            .count = kBuffers, .type = V4L2_BUF_TYPE_VIDEO_CAPTURE, .memory = V4L2_MEMORY_MMAP};
        if (!node_.ask(VIDIOC_REQBUFS, request)) return false;
        // The driver may grant another number of buffers than was asked for and writes it to
        // count, so the loop goes by that.
        for (std::uint32_t index = 0; index < request.count; ++index) {
            v4l2_buffer buffer = captureBuffer(index);
            // QUERYBUF fills in the length and offset that the mapping needs, and QBUF then hands
            // the empty buffer to the driver. Each mapping's place in buffers_ equals the driver's
            // index, by which passOnPicture finds it.
            if (!node_.ask(VIDIOC_QUERYBUF, buffer) || !buffers_.emplace_back(node_, buffer) ||
                !node_.ask(VIDIOC_QBUF, buffer)) {
                return false;
            }
        }
        return true;
    }

    void receive(const std::stop_token& stop) {
        nameThisThread("camera stream");
        const StoppableWait wait(stop);
        while (wait.untilReadable(node_.descriptor()) && passOnPicture()) {
        }
        // A stop that was asked for isn't a loss. Otherwise the wait or a request has failed, and
        // onLost_ is told on this thread.
        if (!stop.stop_requested() && onLost_) onLost_();
    }

    /// False when the camera is gone. A picture of which a part was lost on the way is left out.
    bool passOnPicture() {
        v4l2_buffer buffer = captureBuffer();
        // The node doesn't block, so EAGAIN just means that no picture is ready yet and the loop
        // goes on waiting.
        if (!node_.ask(VIDIOC_DQBUF, buffer)) return errno == EAGAIN;
        if (buffer.bytesused > 0 && !(buffer.flags & V4L2_BUF_FLAG_ERROR)) {
            // Seconds and microseconds become ticks: 2 s and 500000 us give 20000000 + 5000000 =
            // 25000000.
            const std::int64_t start =
                buffer.timestamp.tv_sec * kTicksPerSecond + buffer.timestamp.tv_usec * 10;
            onSample_(buffers_.at(buffer.index).first(buffer.bytesused), start,
                      start + config_.frameInterval);
        }
        // Damaged and empty buffers go back too, or the driver would run out of them. From here on
        // it may overwrite the picture, so onSample_ can use its span only during the call.
        return node_.ask(VIDIOC_QBUF, buffer);
    }

    const VideoInputEntry input_;
    VideoStreamConfig config_;
    OnSample onSample_;
    OnLost onLost_;
    VideoNode node_;
    std::vector<MappedBuffer> buffers_;
    std::jthread reader_;
};

}  // namespace

std::unique_ptr<VideoStream> createStream(const VideoInputEntry& input) {
    return std::make_unique<Stream>(input);
}

}  // namespace platform::v4l2
