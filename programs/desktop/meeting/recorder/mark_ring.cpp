/*
 * Keeps the newest samples of one meeting and copies them out in order of time. append() first
 * lets the vector grow to its limit, then overwrites from oldest_ on. Each method takes the mutex.
 */
#include "desktop/meeting/recorder/mark_ring.h"

#include <algorithm>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {
namespace {

constexpr std::size_t kRingSamples = mixedSamplesIn(std::chrono::seconds(30));

}  // namespace

void MarkRing::start(const QString& meetingId) {
    // Must come before the lock: clear() takes the same mutex, which isn't recursive.
    clear();
    const std::lock_guard lock(mutex_);
    meetingId_ = meetingId;
}

void MarkRing::append(std::span<const float> samples) {
    const std::lock_guard lock(mutex_);
    samples_.reserve(kRingSamples);
    const auto fitting = samples.first(std::min(samples.size(), kRingSamples - samples_.size()));
    samples_.insert(samples_.end(), fitting.begin(), fitting.end());
    for (samples = samples.subspan(fitting.size()); !samples.empty();) {
        // Stops at the buffer's end and wraps: with oldest_ at 1,439,900, of 480 samples 100 go to
        // the end and 380 to the front.
        const std::size_t count = std::min(samples.size(), kRingSamples - oldest_);
        std::copy_n(samples.data(), count, samples_.data() + oldest_);
        oldest_ = (oldest_ + count) % kRingSamples;
        samples = samples.subspan(count);
    }
}

void MarkRing::clear() {
    const std::lock_guard lock(mutex_);
    samples_ = std::vector<float>();
    oldest_ = 0;
}

std::vector<float> MarkRing::CopyMarkAudioRingPcm(const QString& meetingId) const {
    std::unique_lock lock(mutex_);
    if (meetingId.isEmpty() || meetingId != meetingId_) {
        lock.unlock();
        LOG_W() << "CopyMarkAudioRingPcm: meeting_id mismatch or empty";
        return {};
    }
    std::vector<float> copy(samples_.size());
    // Until the ring is full oldest_ is 0, and this is a plain copy.
    std::ranges::rotate_copy(samples_, samples_.begin() + static_cast<std::ptrdiff_t>(oldest_), copy.begin());
    return copy;
}

}  // namespace Webcam
