#pragma once

#include <QString>
#include <cstdint>
#include <span>
#include <stop_token>

namespace Webcam {

struct OpusFileResult {
    enum class Outcome { Written, StartFailed, WriteFailed, Stopped } outcome = Outcome::Written;
    std::uint64_t bytes = 0;
};

/// Writes a piece of a meeting's sound as an Opus file. It is written beside its place, with "unfinished_"
/// before its name, and renamed when it is whole: whatever happens, no broken file has the name asked for.
[[nodiscard]] OpusFileResult writeOpusFile(const QString& path, std::span<const float> samples,
                                           const std::stop_token& stop = {});

/// The same for the clip of a mark; the log tells why it failed.
[[nodiscard]] bool EncodePcm48kMonoToOpusAtPath(const QString& path, std::span<const float> pcm);

}  // namespace Webcam
