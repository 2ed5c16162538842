#pragma once

#include <QString>
#include <mutex>
#include <span>
#include <vector>

namespace Webcam {

/// The last 30 seconds of a meeting's sound. Any thread may call.
class MarkRing {
public:
    /// Begins empty, for this meeting; for none when the id is empty.
    void start(const QString& meetingId);
    void append(std::span<const float> samples);
    /// Gives the memory back; the ring still belongs to its meeting.
    void clear();

    /// The oldest sample first. Empty when the ring is, or when it is another meeting's.
    [[nodiscard]] std::vector<float> CopyMarkAudioRingPcm(const QString& meetingId) const;

private:
    mutable std::mutex mutex_;
    QString meetingId_;
    std::vector<float> samples_;
    std::size_t oldest_ = 0;  ///< Where a full ring is overwritten next.
};

}  // namespace Webcam
