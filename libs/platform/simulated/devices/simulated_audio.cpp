/*
 * Offers the microphones of simulated cameras as endpoints whose ids are the camera's own behind a
 * prefix. Opening one takes its 16-bit samples from a CameraMicrophone and turns them, packet by
 * packet, into the format that the fact "microphone" asks for. Volumes live apart from the
 * captures, in one table by id: a MicrophoneVolume writes there and tells the listeners, and a
 * capture looks its volume up when it converts. So the two objects need not know each other.
 */
#include "platform/simulated/devices/simulated_audio.h"

#include <algorithm>
#include <cstring>
#include <list>
#include <map>
#include <mutex>

#include "platform/simulated/devices/camera_microphone.h"
#include "platform/simulated/system/facts.h"

namespace platform::simulated {
namespace {

constexpr const char* kPrefix = "camera/";  // Before the camera's own id, to tell it from a real endpoint's.

struct Special {
    int channels = 2;
    int bits = 16;
    bool isFloat = false;
    bool silent = false;
};

// A fact that is missing or no object gives plain 16-bit stereo, and so does each key that is left
// out.
Special special() {
    const Json fact = simulatedFact("microphone");
    if (!fact.is_object()) return {};
    return {.channels = fact.value("channels", 2),
            .bits = fact.value("bits", 16),
            .isFloat = fact.value("float", false),
            .silent = fact.value("silent", false)};
}

AudioFormat formatOf(const Special& sound) {
    return {.samples = sound.isFloat ? AudioFormat::Samples::Float : AudioFormat::Samples::Integer,
            .bits = sound.bits,
            .channels = sound.channels,
            .rate = CameraMicrophone::kRate};
}

/// The program's volumes, which all its objects share.
class Volumes {
public:
    // Made at the first use and shared from then on, so a volume outlives the object that set it
    // and holds for the next one with the same id.
    static Volumes& instance() {
        static Volumes volumes;
        return volumes;
    }
    float get(const std::string& id) {
        std::lock_guard lock(mutex_);
        const auto found = volumes_.find(id);
        // An id whose volume was never set plays at full volume.
        return found == volumes_.end() ? 1.0f : found->second;
    }
    void set(const std::string& id, float volume) {
        std::lock_guard lock(mutex_);
        volumes_[id] = volume;
        // Listeners are called on the setting thread with the lock held, so leave() on another
        // thread waits until they are done. The object that sets the volume hears of it too if it
        // listens for that id.
        for (const Listener& listener : listeners_) {
            if (listener.id == id) listener.onChange();
        }
    }
    void listen(const std::string& id, const void* owner, std::function<void()> onChange) {
        std::lock_guard lock(mutex_);
        listeners_.push_back({id, owner, std::move(onChange)});
    }
    // The owner's address is the key, since several listeners may share an id.
    void leave(const void* owner) {
        std::lock_guard lock(mutex_);
        std::erase_if(listeners_, [&](const Listener& listener) { return listener.owner == owner; });
    }

private:
    struct Listener {
        std::string id;
        const void* owner;
        std::function<void()> onChange;
    };
    std::recursive_mutex mutex_;  // Who hears of a change may ask for the volume.
    std::map<std::string, float> volumes_;
    std::list<Listener> listeners_;
};

class MicrophoneVolume final : public AudioVolume {
public:
    MicrophoneVolume(std::string id, std::function<void()> onChange) : id_(std::move(id)) {
        // The address of this object goes into the shared table, so the destructor has to take it
        // out again before the callback's owner is gone.
        Volumes::instance().listen(id_, this, std::move(onChange));
    }
    ~MicrophoneVolume() override { Volumes::instance().leave(this); }

    std::optional<float> get() override { return Volumes::instance().get(id_); }
    bool set(float volume) override {
        // Anything outside 0 to 1 is moved to the nearer end, so 1.7 is stored as 1, and setting
        // doesn't fail.
        Volumes::instance().set(id_, std::clamp(volume, 0.0f, 1.0f));
        return true;
    }

private:
    const std::string id_;
};

class MicrophoneCapture final : public AudioCapture {
public:
    MicrophoneCapture(std::string id, std::unique_ptr<CameraMicrophone> microphone, const Special& sound)
        : id_(std::move(id)),
          microphone_(std::move(microphone)),
          silent_(sound.silent),
          format_(formatOf(sound)) {}

    const AudioFormat& format() const override { return format_; }

    Read read(AudioPacket& packet, std::chrono::milliseconds wait) override {
        std::int64_t time = 0;
        switch (microphone_->read(samples_, time, static_cast<int>(wait.count()))) {
            case CameraMicrophone::Read::Nothing:
                return Read::Nothing;
            case CameraMicrophone::Read::Gone:
                return Read::Failed;
            case CameraMicrophone::Read::Samples:
                break;
        }
        convert();
        // A frame holds one sample for each channel: 960 samples in six channels are 160 frames.
        // Silence is only a mark on the packet; the samples are converted as usual.
        packet = {
            .data = data_, .frames = static_cast<int>(samples_.size()) / format_.channels, .silent = silent_};
        return Read::Samples;
    }

private:
    void convert() {
        // Asked once for each packet, so a change of volume takes effect with the next packet and
        // not in the middle of one.
        const float volume = Volumes::instance().get(id_);
        const auto width = static_cast<std::size_t>(format_.bits / 8);
        data_.resize(samples_.size() * width);
        for (std::size_t i = 0; i < samples_.size(); ++i) {
            const float sample = static_cast<float>(samples_[i]) * volume;
            if (format_.samples == AudioFormat::Samples::Float) {
                // Full scale becomes -1 to just below 1, so a sample of 16384 at full volume gives
                // 0.5.
                const float value = sample / 32768;
                std::memcpy(&data_[i * width], &value, width);
            } else {
                // The highest bytes of the sample, the lowest first.
                const std::int32_t value = static_cast<std::int32_t>(sample) * 65536;
                // The sample sits in the upper half of the 32-bit value, so its last bytes in
                // memory are the ones to keep. 1000 at volume 0.5 gives 0x01F40000: 16 bits take
                // F4 01, and 24 bits take 00 F4 01.
                std::memcpy(&data_[i * width], reinterpret_cast<const std::byte*>(&value) + 4 - width, width);
            }
        }
    }

    const std::string id_;
    const std::unique_ptr<CameraMicrophone> microphone_;
    const bool silent_;
    const AudioFormat format_;
    std::vector<std::int16_t> samples_;
    std::vector<std::byte> data_;
};

}  // namespace

bool isMicrophone(const std::string& id) {
    return id.starts_with(kPrefix);
}

std::vector<AudioEndpoint> listMicrophones() {
    std::vector<AudioEndpoint> endpoints;
    for (const CameraMicrophoneEntry& entry : listCameraMicrophones()) {
        endpoints.push_back({.id = kPrefix + entry.id,
                             .friendlyName = entry.name,
                             .format = formatOf(special()),
                             .camera = entry.camera});
    }
    return endpoints;
}

std::unique_ptr<AudioCapture> openMicrophone(const std::string& id, AudioFailure& failure) {
    // Read once and used for both the microphone and the format, so that the channels delivered
    // and the channels announced agree even if the fact changes meanwhile.
    const Special sound = special();
    // The id must begin with the prefix, which isMicrophone() checks: "camera/abc" opens "abc".
    auto microphone = CameraMicrophone::open(id.substr(std::strlen(kPrefix)), sound.channels);
    if (!microphone) {
        failure = {.step = "Get device", .result = device_result::kUnknownSelector};
        return nullptr;
    }
    return std::make_unique<MicrophoneCapture>(id, std::move(microphone), sound);
}

std::unique_ptr<AudioVolume> openVolume(const std::string& id, std::function<void()> onChange,
                                        AudioFailure& failure) {
    const auto endpoints = listMicrophones();
    // The table of volumes would take any id, so one that isn't plugged in has to be refused here.
    if (std::none_of(endpoints.begin(), endpoints.end(),
                     [&](const AudioEndpoint& each) { return each.id == id; })) {
        failure = {.step = "GetDevice", .result = device_result::kUnknownSelector};
        return nullptr;
    }
    return std::make_unique<MicrophoneVolume>(id, std::move(onChange));
}

}  // namespace platform::simulated
