/*
 * Keeps the same events in memory and in a file. Adding normally just appends lines, while
 * removing writes the whole file anew from memory, as does loading when a line was damaged.
 */
#include "desktop/common/analytics/event_outbox.h"

#include <fstream>
#include <optional>

#include <nlohmann/json.hpp>

#include "foundation/files.h"

namespace Webcam {
namespace {

using event_service::Event;
using Json = nlohmann::json;

constexpr char kFileName[] = "events.jsonl";

std::string linesOf(std::span<const Event> events) {
    std::string lines;
    for (const Event& event : events) {
        const Json line{{"event", event.name}, {"params", event.params}, {"time", event.localTimeMs}};
        // Compact output escapes line breaks within texts, so an event stays on one line. Bytes
        // that aren't UTF-8 are replaced, where the default would throw.
        lines += line.dump(-1, ' ', false, Json::error_handler_t::replace) + '\n';
    }
    return lines;
}

std::optional<Event> eventOf(const std::string& line) {
    try {
        const Json json = Json::parse(line);
        return Event{.name = json.at("event"), .params = json.at("params"), .localTimeMs = json.at("time")};
    } catch (const Json::exception&) {
        return std::nullopt;
    }
}

}  // namespace

EventOutbox::EventOutbox(const std::filesystem::path& folder) : file_(folder / kFileName) {
    bool damaged = false;
    std::ifstream file(file_, std::ios::binary);
    for (std::string line; std::getline(file, line);) {
        std::optional<Event> event = eventOf(line);
        // eof() after a successful read means that the line had no line break. Such an event is
        // kept if it parses, but the file is still rewritten.
        damaged = damaged || !event || file.eof();
        if (event) events_.push_back(std::move(*event));
    }
    file.close();
    // A last line without its end would spoil the next one that is appended.
    if (damaged) files::replace(file_, linesOf(events_));
}

void EventOutbox::discard(const std::filesystem::path& folder) {
    std::error_code ignored;
    std::filesystem::remove(folder / kFileName, ignored);
}

// With 1000 events stored, one more makes 1001: 101 go, 900 stay, and the next 100 are plain
// appends. removeOldest() writes the new events as well, so that path skips the append.
void EventOutbox::append(std::span<const Event> events) {
    if (events.empty()) return;
    events_.insert(events_.end(), events.begin(), events.end());
    // More than the excess goes, so that the file isn't written anew for each event.
    if (events_.size() > kCapacity) return removeOldest(events_.size() - kCapacity * 9 / 10);
    std::ofstream(file_, std::ios::binary | std::ios::app) << linesOf(events);
}

// count must not exceed the number of events. Spans taken from events() before are invalid
// afterwards.
void EventOutbox::removeOldest(std::size_t count) {
    events_.erase(events_.begin(), events_.begin() + static_cast<std::ptrdiff_t>(count));
    files::replace(file_, linesOf(events_));
}

}  // namespace Webcam
