#include "platform/devices/video_stream.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>

#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/filter_input.h"
#include "platform/simulated/devices/frame_memory.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

using namespace simulated;

constexpr std::string_view kMonikerPrefix = "@device:pnp:";

/// A device's path is its display name without what names the kind of moniker.
std::string pathOf(const std::string& displayName) {
    return displayName.starts_with(kMonikerPrefix) ? displayName.substr(kMonikerPrefix.size()) : displayName;
}

std::vector<VideoInputEntry> listFamily() {
    std::vector<VideoInputEntry> inputs;
    listVideoInputs(inputs);
    std::erase_if(inputs, [](const VideoInputEntry& input) {
        return !input.displayName || !input.friendlyName ||
               !::strcasestr(input.friendlyName->c_str(), kFamilyName);
    });
    return inputs;
}

std::optional<VideoInputEntry> findInput(const std::string& name, const std::string& path) {
    if (name.empty() || path.empty()) return std::nullopt;
    for (VideoInputEntry& input : listFamily()) {
        if (input.friendlyName == name && pathOf(*input.displayName) == path) return std::move(input);
    }
    return std::nullopt;
}

/// The capability nearest to the wanted size, the first of equals.
std::optional<StreamCapability> nearest(const std::vector<VideoPin>& pins, const VideoStreamConfig& wanted) {
    std::optional<StreamCapability> best;
    const auto distance = [&](const StreamCapability& capability) {
        return std::abs(capability.width - wanted.width) + std::abs(capability.height - wanted.height);
    };
    for (const VideoPin& pin : pins) {
        if (pin.category != VideoPin::Category::Capture || !pin.capabilities) continue;
        for (const StreamCapability& capability : *pin.capabilities) {
            if (!best || distance(capability) < distance(*best)) best = capability;
        }
    }
    return best;
}

class SimulatedStream final : public VideoStream {
public:
    explicit SimulatedStream(VideoInputEntry input) : input_(std::move(input)) {}
    ~SimulatedStream() override { stop(); }

    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        std::shared_ptr<VideoInput> camera;
        std::vector<VideoPin> pins;
        if (VideoInput::open(input_, camera) != device_result::kOk || camera->pins(pins) < 0) return false;
        const auto mode = nearest(pins, config);
        if (!mode) return false;
        config.width = mode->width;
        config.height = mode->height;
        config.frameInterval =
            std::clamp(config.frameInterval, mode->minFrameInterval, mode->maxFrameInterval);
        config.format = VideoFormat::MJPEG;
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
        reader_ = std::thread([this, memory = std::move(*memory)] { receive(memory); });
        return VideoStreamStart::Success;
    }

    void stop() override {
        if (!reader_.joinable()) return;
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
                if (link_.timedOut() && !stopping_) continue;
                break;
            }
            const auto slot = static_cast<std::size_t>(head.numbers[0]);
            const auto size = static_cast<std::size_t>(head.numbers[1]);
            if (slot >= FrameMemory::kSlots || size > memory.slot(slot).size()) break;
            if (!stopping_) onSample_(memory.slot(slot).first(size), head.times[0], head.times[1]);
            memory.taken(slot) = 0;
        }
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

/// The configuration names the device, and the device's kind decides who streams.
class AnyStream final : public VideoStream {
public:
    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        stream_.reset();
        const auto input = findInput(config.name, config.path);
        if (!input) return false;
        stream_ = createFilterStream(*input);
        if (!stream_) stream_ = std::make_unique<SimulatedStream>(*input);
        return stream_->configure(config, std::move(onSample), std::move(onLost));
    }
    bool connect() override { return stream_ && stream_->connect(); }
    VideoStreamStart start() override { return stream_ ? stream_->start() : VideoStreamStart::Error; }
    void stop() override {
        if (stream_) stream_->stop();
    }

private:
    std::unique_ptr<VideoStream> stream_;
};

}  // namespace

std::vector<VideoStreamDevice> listVideoStreamDevices() {
    std::vector<VideoStreamDevice> devices;
    for (const VideoInputEntry& input : listFamily())
        devices.push_back({.name = *input.friendlyName, .path = pathOf(*input.displayName)});
    return devices;
}

std::unique_ptr<VideoStream> VideoStream::create() {
    return std::make_unique<AnyStream>();
}

}  // namespace platform
