#include "platform/linux/devices/pulse_audio.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include <pulse/pulseaudio.h>

#include "platform/linux/devices/pulse_server.h"
#include "platform/linux/devices/v4l2/usb_cameras.h"

namespace platform::pulse {
namespace {

struct Source {
    std::string name;
    std::string description;
    std::string soundCard;  ///< The kernel's number of it; empty for a source without one.
    std::uint32_t index = 0;
    bool isLoudspeaker = false;
    bool pluggedIn = true;
    pa_sample_spec samples{};
    pa_channel_map channels{};
    pa_cvolume volume{};
};

void appendSource(pa_context*, const pa_source_info* info, int, void* list) {
    if (!info) return;
    const char* card = pa_proplist_gets(info->proplist, "alsa.card");
    static_cast<std::vector<Source>*>(list)->push_back(
        {.name = info->name,
         .description = info->description ? info->description : "",
         .soundCard = card ? card : "",
         .index = info->index,
         .isLoudspeaker = info->monitor_of_sink != PA_INVALID_INDEX,
         .pluggedIn = !info->active_port || info->active_port->available != PA_PORT_AVAILABLE_NO,
         .samples = info->sample_spec,
         .channels = info->channel_map,
         .volume = info->volume});
}

std::optional<Source> findSource(Server& server, const std::string& name) {
    std::vector<Source> found;
    server.finish(pa_context_get_source_info_by_name(server.context(), name.c_str(), appendSource, &found));
    return found.empty() ? std::nullopt : std::optional(found.front());
}

std::string defaultSource(Server& server, AudioSource source) {
    std::pair<AudioSource, std::string> answer{source, ""};
    const auto receive = [](pa_context*, const pa_server_info* info, void* data) {
        if (!info) return;  // The server refused to answer.
        auto& [kind, name] = *static_cast<std::pair<AudioSource, std::string>*>(data);
        const char* chosen =
            kind == AudioSource::Microphone ? info->default_source_name : info->default_sink_name;
        if (chosen) name = chosen;
    };
    server.finish(pa_context_get_server_info(server.context(), receive, &answer));
    const bool monitor = source == AudioSource::Loudspeaker && !answer.second.empty();
    return monitor ? answer.second + ".monitor" : answer.second;
}

/// The source's own samples; kinds that only PulseAudio knows are converted by it.
pa_sample_spec offeredSamples(const Source& source) {
    pa_sample_spec samples = source.samples;
    if (samples.format != PA_SAMPLE_S16NE && samples.format != PA_SAMPLE_S32NE)
        samples.format = PA_SAMPLE_FLOAT32NE;
    return samples;
}

AudioFormat formatOf(const pa_sample_spec& samples) {
    return {.samples = samples.format == PA_SAMPLE_FLOAT32NE ? AudioFormat::Samples::Float
                                                             : AudioFormat::Samples::Integer,
            .bits = static_cast<int>(pa_sample_size(&samples)) * 8,
            .channels = samples.channels,
            .rate = static_cast<int>(samples.rate)};
}

/// A camera's microphone is named after the camera, whatever the sound server calls it: callers know it by
/// that. The second camera of a model gets a number.
void nameAfterCamera(AudioEndpoint& endpoint, const std::string& soundCard) {
    const std::vector<v4l2::UsbCamera> cameras = v4l2::listUsbCameras();
    const auto camera =
        std::ranges::find(cameras, v4l2::usbDeviceOfSoundCard(soundCard), &v4l2::UsbCamera::usb);
    if (camera == cameras.end()) return;
    const auto number = std::ranges::count(cameras.begin(), camera + 1, camera->name, &v4l2::UsbCamera::name);
    endpoint.friendlyName =
        "Microphone (" + (number > 1 ? std::to_string(number) + "- " : "") + camera->name + ")";
    endpoint.camera = camera->displayName;
}

class Capture final : public AudioCapture {
public:
    static std::unique_ptr<Capture> open(std::unique_ptr<Server> server, const Source& source,
                                         AudioFailure& failure) {
        const pa_sample_spec samples = offeredSamples(source);
        pa_stream* stream = pa_stream_new(server->context(), "microphone", &samples, &source.channels);
        if (!stream) {
            failure = {.step = "Activate IAudioClient", .result = -pa_context_errno(server->context())};
            return nullptr;
        }
        std::unique_ptr<Capture> capture(new Capture(std::move(server), stream, formatOf(samples)));
        pa_buffer_attr buffer;
        buffer.maxlength = static_cast<std::uint32_t>(pa_usec_to_bytes(PA_USEC_PER_SEC, &samples));
        buffer.fragsize = static_cast<std::uint32_t>(pa_usec_to_bytes(10 * PA_USEC_PER_MSEC, &samples));
        buffer.tlength = buffer.prebuf = buffer.minreq = static_cast<std::uint32_t>(-1);
        // Without DONT_MOVE an unplugged microphone would quietly turn into another one.
        const auto flags = static_cast<pa_stream_flags_t>(PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE);
        const auto state = [&] { return pa_stream_get_state(stream); };
        if (pa_stream_connect_record(stream, source.name.c_str(), &buffer, flags) < 0 ||
            !capture->server_->wait(
                kAnswerTime, [&] { return state() == PA_STREAM_READY || !PA_STREAM_IS_GOOD(state()); }) ||
            state() != PA_STREAM_READY) {
            failure = {.step = "Start", .result = -pa_context_errno(capture->server_->context())};
            return nullptr;
        }
        return capture;
    }
    ~Capture() override {
        pa_stream_disconnect(stream_);
        pa_stream_unref(stream_);
    }

    const AudioFormat& format() const override { return format_; }

    Read read(AudioPacket& packet, std::chrono::milliseconds wait) override {
        if (holdsData_) pa_stream_drop(stream_);
        holdsData_ = false;
        const auto gone = [this] { return !PA_STREAM_IS_GOOD(pa_stream_get_state(stream_)); };
        server_->wait(wait, [&] { return gone() || pa_stream_readable_size(stream_) > 0; });
        if (gone()) return Read::Failed;
        const void* data = nullptr;
        std::size_t size = 0;
        if (pa_stream_peek(stream_, &data, &size) < 0) return Read::Failed;
        if (size == 0) return Read::Nothing;
        holdsData_ = true;
        // Without data it is a hole in the sound.
        packet = {.data = {static_cast<const std::byte*>(data), data ? size : 0},
                  .frames = static_cast<int>(size) / format_.frameBytes(),
                  .silent = !data};
        return Read::Samples;
    }

private:
    Capture(std::unique_ptr<Server> server, pa_stream* stream, const AudioFormat& format)
        : server_(std::move(server)), stream_(stream), format_(format) {}

    const std::unique_ptr<Server> server_;
    pa_stream* const stream_;
    const AudioFormat format_;
    bool holdsData_ = false;
};

/// The microphone's own volume, which all programs share: one for each program exists only while that
/// records.
class Volume final : public AudioVolume {
public:
    Volume(std::unique_ptr<Server> server, const Source& source, std::unique_ptr<Server> events,
           std::function<void()> onChange)
        : server_(std::move(server)),
          name_(source.name),
          subscription_(
              std::move(events), PA_SUBSCRIPTION_MASK_SOURCE,
              [own = source.index, onChange = std::move(onChange)](Server&, auto event, std::uint32_t index) {
                  const bool changed =
                      (event & PA_SUBSCRIPTION_EVENT_TYPE_MASK) == PA_SUBSCRIPTION_EVENT_CHANGE;
                  if (changed && index == own) onChange();
              }) {}

    std::optional<float> get() override {
        std::lock_guard lock(mutex_);
        const auto source = findSource(*server_, name_);
        if (!source) return std::nullopt;
        return std::min(1.0f, static_cast<float>(pa_cvolume_avg(&source->volume)) / PA_VOLUME_NORM);
    }
    bool set(float volume) override {
        std::lock_guard lock(mutex_);
        const auto source = findSource(*server_, name_);
        if (!source) return false;
        pa_cvolume volumes;
        pa_cvolume_set(&volumes, source->volume.channels,
                       static_cast<pa_volume_t>(std::clamp(volume, 0.0f, 1.0f) * PA_VOLUME_NORM));
        return server_->finish(pa_context_set_source_volume_by_name(server_->context(), name_.c_str(),
                                                                    &volumes, nullptr, nullptr));
    }

private:
    std::mutex mutex_;
    const std::unique_ptr<Server> server_;
    const std::string name_;
    Subscription subscription_;
};

class PluggingWatch final : public DeviceWatch {
public:
    // Each loudspeaker is a source too, so this hears of every device once.
    PluggingWatch(std::unique_ptr<Server> server, std::function<void()> onChange)
        : subscription_(std::move(server), PA_SUBSCRIPTION_MASK_SOURCE,
                        [onChange = std::move(onChange)](Server&, auto event, std::uint32_t) {
                            if ((event & PA_SUBSCRIPTION_EVENT_TYPE_MASK) != PA_SUBSCRIPTION_EVENT_CHANGE)
                                onChange();
                        }) {}

private:
    Subscription subscription_;
};

class DefaultWatch final : public DefaultAudioWatch {
public:
    DefaultWatch(std::unique_ptr<Server> server, AudioSource source, std::function<void()> onChange)
        : known_(defaultSource(*server, source)),
          subscription_(
              std::move(server), PA_SUBSCRIPTION_MASK_SERVER,
              [this, source, onChange = std::move(onChange)](Server& events, auto event, std::uint32_t) {
                  // A new server's device is another one, even under the same name.
                  if (event == Subscription::kNewServer) known_.clear();
                  const std::string now = defaultSource(events, source);
                  if (std::exchange(known_, now) != now) onChange();
              }) {}

private:
    std::string known_;
    Subscription subscription_;
};

}  // namespace

std::vector<AudioEndpoint> listEndpoints(AudioSource source) {
    std::vector<AudioEndpoint> endpoints;
    const auto server = Server::connect();
    if (!server) return endpoints;
    std::vector<Source> sources;
    server->finish(pa_context_get_source_info_list(server->context(), appendSource, &sources));
    for (const Source& each : sources) {
        if (!each.pluggedIn || each.isLoudspeaker != (source == AudioSource::Loudspeaker)) continue;
        endpoints.push_back(
            {.id = each.name, .friendlyName = each.description, .format = formatOf(offeredSamples(each))});
        if (!each.isLoudspeaker && !each.soundCard.empty()) nameAfterCamera(endpoints.back(), each.soundCard);
    }
    return endpoints;
}

std::unique_ptr<AudioCapture> openCapture(AudioSource source, const std::string& id, AudioFailure& failure) {
    auto server = Server::connect();
    if (!server) {
        failure = {.step = "Create enumerator", .result = -PA_ERR_CONNECTIONREFUSED};
        return nullptr;
    }
    const auto found = findSource(*server, id.empty() ? defaultSource(*server, source) : id);
    // On a PC without a microphone the default source is what the loudspeaker plays.
    if (!found || found->isLoudspeaker != (source == AudioSource::Loudspeaker)) {
        failure = {.step = "Get device", .result = -PA_ERR_NOENTITY};
        return nullptr;
    }
    return Capture::open(std::move(server), *found, failure);
}

std::unique_ptr<AudioVolume> openVolume(const std::string& id, std::function<void()> onChange,
                                        AudioFailure& failure) {
    auto server = Server::connect();
    auto events = Server::connect();
    if (!server || !events) {
        failure = {.step = "create MMDeviceEnumerator", .result = -PA_ERR_CONNECTIONREFUSED};
        return nullptr;
    }
    const auto source = findSource(*server, id);
    if (!source) {
        failure = {.step = "GetDevice", .result = -PA_ERR_NOENTITY};
        return nullptr;
    }
    return std::make_unique<Volume>(std::move(server), *source, std::move(events), std::move(onChange));
}

std::unique_ptr<DeviceWatch> watchDevices(std::function<void()> onChange) {
    auto server = Server::connect();
    return server ? std::make_unique<PluggingWatch>(std::move(server), std::move(onChange)) : nullptr;
}

std::unique_ptr<DefaultAudioWatch> watchDefault(AudioSource source, std::function<void()> onChange) {
    auto server = Server::connect();
    return server ? std::make_unique<DefaultWatch>(std::move(server), source, std::move(onChange)) : nullptr;
}

}  // namespace platform::pulse
