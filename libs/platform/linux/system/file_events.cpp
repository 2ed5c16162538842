/*
 * Turns the bytes of an inotify descriptor into a list of events, reading until the non-blocking
 * descriptor has no more.
 */
#include "platform/linux/system/file_events.h"

#include <array>

namespace platform {

int FileEvents::watch(const std::filesystem::path& path, std::uint32_t kinds) {
    return ::inotify_add_watch(descriptor_.get(), path.c_str(), kinds);
}

std::vector<FileEvents::Event> FileEvents::take() {
    std::vector<Event> events;
    alignas(inotify_event) std::array<char, 4096> bytes;
    for (ssize_t size = 0; (size = ::read(descriptor_.get(), bytes.data(), bytes.size())) > 0;) {
        for (const char* at = bytes.data(); at < bytes.data() + size;) {
            const auto& event = *reinterpret_cast<const inotify_event*>(at);
            at += sizeof event;
            // `at` is already past the header, where the name starts. The name is padded with
            // zeros up to `len`, so the text ends at the first one.
            events.push_back({.watch = event.wd, .kind = event.mask, .name = event.len > 0 ? at : ""});
            at += event.len;
        }
    }
    return events;
}

}  // namespace platform
