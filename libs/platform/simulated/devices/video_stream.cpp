/*
 * Brings a simulated camera's pictures to the program through shared memory. The calls go in
 * order: configure() settles the mode and callbacks, connect() finds the camera, and start() asks
 * for the stream, maps the memory that comes with the answer and starts a thread. That thread
 * waits for messages naming a filled slot, passes the picture on and gives the slot back, until
 * stop() or the loss of the camera ends it.
 */
#include <atomic>
#include <thread>

#include "platform/devices/nearest_mode.h"
#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/frame_memory.h"
#include "platform/simulated/devices/simulated_video.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

using namespace simulated;

class SimulatedStream final : public VideoStream {
public:
    explicit SimulatedStream(VideoInputEntry input) : input_(std::move(input)) {}
    ~SimulatedStream() override { stop(); }

    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        if (!chooseNearestMode(input_, config)) return false;
        // Copied after the choice, so start() asks for the mode that was chosen and not for the
        // one first wished.
        config_ = config;
        socket_ = input_.reference;
        onSample_ = std::move(onSample);
        onLost_ = std::move(onLost);
        return true;
    }

    bool connect() override {
        const auto camera = socket_.empty() ? std::nullopt : describeCamera(socket_);
        connected_ = camera && camera->camera;
        plugging_ = connected_ ? camera->plugging : 0;
        return connected_;
    }

    VideoStreamStart start() override {
        // A thread that ended by itself is still joinable, so after a loss stop() must come before
        // the next start().
        if (!connected_ || reader_.joinable()) return VideoStreamStart::Error;
        link_ = Link::connect(socket_, kStartTime);
        Head head{.call = Call::Stream, .plugging = plugging_};
        head.numbers = {config_.width, config_.height, static_cast<std::int32_t>(config_.frameInterval)};
        if (!link_ || !link_.ask(head)) return VideoStreamStart::Error;
        if (head.result != 0) {
            return head.result == static_cast<int>(VideoStreamStart::InUse) ? VideoStreamStart::InUse
                                                                            : VideoStreamStart::Error;
        }
        auto memory = FrameMemory::map(link_.takeAttached());
        if (!memory) return VideoStreamStart::Error;
        stopping_ = false;
        // The mapping moves into the thread's function, so it lasts as long as pictures are read
        // from it.
        reader_ = std::thread([this, memory = std::move(*memory)] { receive(memory); });
        return VideoStreamStart::Success;
    }

    void stop() override {
        if (!reader_.joinable()) return;
        // Set before hanging up, or the reader would take the end for a loss and call onLost_. The
        // link is replaced only after the join because the reader still uses it.
        stopping_ = true;
        link_.finish();  // The camera answers by hanging up, when it is free for the next program.
        reader_.join();
        link_ = {};
    }

private:
    static constexpr std::chrono::milliseconds kStartTime{2000};

    void receive(const FrameMemory& memory) {
        nameThisThread("camera stream");
        for (;;) {
            Head head;
            if (!link_.receive(head)) {
                // A quiet camera isn't a lost one, so a timeout just waits again.
                if (link_.timedOut() && !stopping_) continue;
                break;
            }
            const auto slot = static_cast<std::size_t>(head.numbers[0]);
            const auto size = static_cast<std::size_t>(head.numbers[1]);
            // Negative numbers have become huge ones by the casts, so this one check stops them as
            // well.
            if (slot >= FrameMemory::kSlots || size > memory.slot(slot).size()) break;
            if (!stopping_) onSample_(memory.slot(slot).first(size), head.times[0], head.times[1]);
            // The camera may fill the slot again from here on, so onSample_ must be done with the
            // picture when it returns.
            memory.taken(slot) = 0;
        }
        // Runs on the reader's own thread, so onLost_ must not call stop(), which would have the
        // thread join itself.
        if (!stopping_ && onLost_) onLost_();
    }

    const VideoInputEntry input_;
    VideoStreamConfig config_;
    std::filesystem::path socket_;
    std::uint64_t plugging_ = 0;
    bool connected_ = false;
    OnSample onSample_;
    OnLost onLost_;
    Link link_;
    std::thread reader_;
    std::atomic<bool> stopping_ = false;
};

}  // namespace

std::unique_ptr<VideoStream> simulated::createCameraStream(const VideoInputEntry& input) {
    return std::make_unique<SimulatedStream>(input);
}

}  // namespace platform
