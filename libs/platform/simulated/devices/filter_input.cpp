/*
 * Offers registered source filters as video inputs. Each is listed under a display name made of a
 * common prefix and its class id, and createFilterStream() takes that name apart to find the
 * filter again. The stream needs its calls in order: configure() builds the graph and chooses the
 * format, connect() connects it and start() runs the filter. Samples then arrive through the
 * callback that configure() was given.
 */
#include "platform/simulated/devices/filter_input.h"

#include <chrono>
#include <cstdlib>
#include <utility>

#include "platform/filter/capture_graph.h"
#include "platform/filter/registration.h"

namespace platform::simulated {
namespace {

using namespace filter;

/// The filter's YUY2 format that is nearest to the wanted size, and of those to the wanted rate.
std::optional<MediaType> nearestFormat(IAMStreamConfig& formats, const VideoStreamConfig& wanted) {
    // Pairs are compared by their first part, so the rate decides only between equal sizes. With
    // 1280x720 wanted, a format of that size has the distance 0 and wins over 640x480 with 640 +
    // 240 = 880, whatever the rates.
    const auto distance = [&](const MediaType& type) {
        const VideoInfoHeader format = *type.videoInfo();
        return std::pair(
            std::abs(format.bitmap.biWidth - wanted.width) + std::abs(format.bitmap.biHeight - wanted.height),
            std::abs(format.AvgTimePerFrame - wanted.frameInterval));
    };
    int count = 0;
    int size = 0;
    formats.GetNumberOfCapabilities(&count, &size);
    std::optional<MediaType> best;
    for (int index = 0; index < count; ++index) {
        MediaType type;
        VideoStreamConfigCaps capabilities;
        // Other success codes don't count either, since S_FALSE is the answer to an index beyond
        // the last format.
        if (formats.GetStreamCaps(index, &type, &capabilities) != hresult::kOk) continue;
        // distance() uses videoInfo() unchecked, so types without it must be dropped before.
        if (type.subtype != kSubtypeYuy2 || !type.videoInfo()) continue;
        // Of equally near formats the first one stays, as a later one must be strictly nearer.
        if (!best || distance(type) < distance(*best)) best = std::move(type);
    }
    return best;
}

/// A filter hands over each sample when it is due, and some without times; so the moment of arrival serves.
std::int64_t arrivalTime() {
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, kTicksPerSecond>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// The filter lives from configure() to the stream's end.
class FilterStream final : public VideoStream {
public:
    explicit FilterStream(const Guid& classId) : classId_(classId) {}

    bool configure(VideoStreamConfig& config, OnSample onSample, OnLost onLost) override {
        // The interval is read at each sample, so the value set near the end of configure()
        // applies although this is made earlier. With 333333, a sample that arrives at 5000000
        // ends at 5333333. The callback holds this, so the graph must not outlive the stream.
        const auto pass = [this, onSample = std::move(onSample)](const MediaSample& sample) {
            const std::int64_t start = arrivalTime();
            onSample(sample.buffer, start, start + frameInterval_);
        };
        const auto end = [onLost = std::move(onLost)](HResult) {
            if (onLost) onLost();
        };
        graph_ = CaptureGraph::create(classId_, {.onSample = pass, .onEnd = end});
        // A missing graph, a pin that can't be configured and a filter without a usable YUY2
        // format all leave type empty and end in false. config is unchanged then.
        const auto formats = graph_ ? graph_->pin().as<IAMStreamConfig>() : ComPtr<IAMStreamConfig>();
        const auto type = formats ? nearestFormat(*formats.get(), config) : std::nullopt;
        if (!type || formats->SetFormat(&*type) < 0) return false;
        const VideoInfoHeader format = *type->videoInfo();
        // The caller learns the chosen format here, which may differ from the wanted one.
        config.width = format.bitmap.biWidth;
        config.height = format.bitmap.biHeight;
        config.frameInterval = frameInterval_ = format.AvgTimePerFrame;
        config.format = VideoFormat::YUY2;
        return true;
    }

    bool connect() override {
        // Before configure() there is no graph, so this gives false and start() answers with
        // Error.
        connected_ = graph_ && graph_->connect() == hresult::kOk;
        return connected_;
    }

    VideoStreamStart start() override {
        // In COM codes above zero are successes too, so only negative ones count as an error.
        return connected_ && graph_->filter()->Run() >= 0 ? VideoStreamStart::Success
                                                          : VideoStreamStart::Error;
    }

    void stop() override {
        if (graph_) graph_->filter()->Stop();
    }

private:
    const Guid classId_;
    std::int64_t frameInterval_ = 0;
    bool connected_ = false;
    // Declared last and so destroyed first, while the interval that its callback reads still
    // exists.
    std::unique_ptr<CaptureGraph> graph_;
};

std::string displayNamePrefix() {
    return "@device:sw:" + guidText(kVideoInputCategory) + "\\";
}

}  // namespace

void listFilterInputs(std::vector<VideoInputEntry>& inputs) {
    for (const RegisteredInput& input : registeredVideoInputs())
        inputs.push_back({.friendlyName = input.name, .displayName = displayNamePrefix() + input.classId});
}

std::unique_ptr<VideoStream> createFilterStream(const VideoInputEntry& input) {
    const std::string prefix = displayNamePrefix();
    // Entries of other kinds of cameras lack this prefix and get null, as does one whose rest is
    // no class id.
    if (!input.displayName || !input.displayName->starts_with(prefix)) return nullptr;
    const auto classId = parseGuid(input.displayName->substr(prefix.size()));
    return classId ? std::make_unique<FilterStream>(*classId) : nullptr;
}

}  // namespace platform::simulated
