#include "platform/linux/devices/v4l2/node_readers.h"

#include <algorithm>

#include "platform/linux/system/open_files.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/clock.h"

namespace platform::v4l2 {
namespace {

/// Applications open every camera for a moment, just to list it.
constexpr std::chrono::milliseconds kLongestLook{300};

}  // namespace

NodeReaders::NodeReaders(const std::filesystem::path& node) : node_(node) {
    // Equal events in a row become one. Those of the folder keep them apart.
    events_.watch(node.parent_path(), IN_OPEN | IN_CLOSE);
    ownWatch_ = events_.watch(node, IN_OPEN | IN_CLOSE);
    findEarlierOne();
}

/// The folder also tells of every other device that is opened, so on a busy PC the events never pause.
bool NodeReaders::waitForOne(const std::stop_token& stop) {
    const StoppableWait wait(stop);
    while (!stop.stop_requested()) {
        if (count()) findEarlierOne();
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(openSince_ + kLongestLook - Clock::now());
        if (readers_ > 0 && left <= left.zero()) return true;
        std::ignore = wait.untilReadable(events_.descriptor(), readers_ > 0 ? left : StoppableWait::kForEver);
    }
    return false;
}

void NodeReaders::waitForNone(const std::function<bool()>& enough, const std::stop_token& stop) {
    const StoppableWait wait(stop);
    while (readers_ > 0 && wait.untilReadable(events_.descriptor())) {
        if (!count()) continue;
        findEarlierOne();
        if (readers_ > 0 && clock::sleep(kLongestLook, stop) && enough()) return;
    }
}

bool NodeReaders::includeUsersOwn() {
    if (count()) findEarlierOne();
    return isOpenByUser();
}

/// Whoever comes or goes during the search would be counted wrongly, and keep the camera on for ever.
void NodeReaders::findEarlierOne() {
    while (readers_ == 0 && isOpenByUser())
        if (!count()) readers_ = 1;
}

bool NodeReaders::isOpenByUser() const {
    return !otherProcessesWith([this](const std::filesystem::path& file) { return file == node_; }).empty();
}

bool NodeReaders::count() {
    bool changed = false;
    for (const FileEvents::Event& event : events_.take()) {
        if (event.watch != ownWatch_) continue;
        changed = true;
        if ((event.kind & IN_OPEN) && ++readers_ == 1) openSince_ = Clock::now();
        if (event.kind & IN_CLOSE) readers_ = std::max(readers_ - 1, 0);
    }
    return changed;
}

}  // namespace platform::v4l2
