#include <algorithm>
#include <cstdlib>
#include <map>

#include "platform/devices/audio_sessions.h"
#include "platform/linux/devices/pulse_server.h"

/// A session is made of PulseAudio's streams: the inputs of a sink and the outputs of a source.
namespace platform::pulse {
namespace {

struct Device {
    std::string name;
    std::optional<std::string> description;
    AudioSource kind;
};

struct Stream {
    std::uint32_t device;
    std::uint32_t processId;
    bool active;
};

/// The sinks or the sources by their index, and their streams.
struct Side {
    std::map<std::uint32_t, Device> devices;
    std::vector<Stream> streams;
};

AudioSource kindOf(const pa_sink_info&) {
    return AudioSource::Loudspeaker;
}

/// Who listens to a loudspeaker doesn't use a microphone.
AudioSource kindOf(const pa_source_info& source) {
    return source.monitor_of_sink == PA_INVALID_INDEX ? AudioSource::Microphone : AudioSource::Loudspeaker;
}

template <class Info>
void addDevice(pa_context*, const Info* info, int, void* side) {
    if (!info) return;
    Device device{.name = info->name, .kind = kindOf(*info)};
    if (info->description) device.description = info->description;
    static_cast<Side*>(side)->devices.emplace(info->index, std::move(device));
}

template <class Info, std::uint32_t Info::*device>
void addStream(pa_context*, const Info* info, int, void* side) {
    if (!info) return;
    const char* const process = pa_proplist_gets(info->proplist, PA_PROP_APPLICATION_PROCESS_ID);
    static_cast<Side*>(side)->streams.push_back(
        {.device = info->*device,
         .processId = process ? static_cast<std::uint32_t>(std::strtoul(process, nullptr, 10)) : 0,
         .active = !info->corked});
}

void appendSessions(const Side& side, std::vector<AudioSession>& sessions) {
    std::map<std::pair<std::uint32_t, std::uint32_t>, bool> activeByDeviceAndProcess;
    for (const Stream& stream : side.streams)
        activeByDeviceAndProcess[{stream.device, stream.processId}] |= stream.active;
    for (const auto& [key, active] : activeByDeviceAndProcess) {
        const auto found = side.devices.find(key.first);
        if (found == side.devices.end()) continue;
        const Device& device = found->second;
        sessions.push_back({.identifier = device.name + "|",
                            .processId = key.second,
                            .endpoint = device.kind,
                            .deviceName = device.description,
                            .active = active});
    }
}

/// It connects when it is asked, since the server may start later than this program, or start anew.
class Sessions final : public AudioSessions {
public:
    explicit Sessions(std::function<void()> onChange) : onChange_(std::move(onChange)) {}

    std::vector<AudioSession> list() override {
        Side sinks;
        Side sources;
        if (!server_) connect();
        if (!server_ || !read(sinks, sources)) {
            server_.reset();
            return {};
        }
        std::vector<AudioSession> sessions;
        appendSessions(sinks, sessions);
        appendSessions(sources, sessions);
        return sessions;
    }

private:
    void connect() {
        subscription_.reset();
        auto events = Server::connect();
        if (!events) return;
        constexpr auto kStreams = static_cast<pa_subscription_mask_t>(PA_SUBSCRIPTION_MASK_SINK_INPUT |
                                                                      PA_SUBSCRIPTION_MASK_SOURCE_OUTPUT);
        subscription_.emplace(std::move(events), kStreams,
                              [this](Server&, auto, std::uint32_t) { onChange_(); });
        server_ = Server::connect();
    }

    bool read(Side& sinks, Side& sources) {
        using Played = pa_sink_input_info;
        using Recorded = pa_source_output_info;
        pa_context* const context = server_->context();
        return server_->finish(
                   pa_context_get_sink_input_info_list(context, addStream<Played, &Played::sink>, &sinks)) &&
               server_->finish(pa_context_get_source_output_info_list(
                   context, addStream<Recorded, &Recorded::source>, &sources)) &&
               server_->finish(pa_context_get_sink_info_list(context, addDevice<pa_sink_info>, &sinks)) &&
               server_->finish(pa_context_get_source_info_list(context, addDevice<pa_source_info>, &sources));
    }

    const std::function<void()> onChange_;
    std::unique_ptr<Server> server_;
    std::optional<Subscription> subscription_;
};

}  // namespace
}  // namespace platform::pulse

std::unique_ptr<platform::AudioSessions> platform::AudioSessions::open(std::function<void()> onChange,
                                                                       DeviceResult&) {
    return std::make_unique<pulse::Sessions>(std::move(onChange));
}
