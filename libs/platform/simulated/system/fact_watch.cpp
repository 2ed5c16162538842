/*
 * Reads the fact once at the start and again after events in the PC's folder, and calls back on
 * the watching thread when the value differs from the last one told.
 */
#include "platform/simulated/system/fact_watch.h"

#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

namespace platform::simulated {

FactWatch::FactWatch(const char* fact, std::function<void(const Json&)> onValue)
    : fact_(fact), onValue_(std::move(onValue)) {
    std::error_code ignored;
    std::filesystem::create_directories(simulatedPc(), ignored);
    folder_.watch(simulatedPc(), IN_CLOSE_WRITE | IN_MOVED_TO);
    thread_ = std::jthread([this](const std::stop_token& stop) { run(stop); });
}

void FactWatch::run(const std::stop_token& stop) {
    nameThisThread(fact_);
    const StoppableWait wait(stop);
    std::optional<Json> known;
    do {
        // Emptied before the fact is read, so a write during the read wakes the loop again.
        folder_.take();
        if (const Json value = simulatedFact(fact_); value != known) onValue_(*(known = value));
    } while (wait.untilReadable(folder_.descriptor()));
}

}  // namespace platform::simulated
