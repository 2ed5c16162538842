#pragma once

#include <cstdint>
#include <memory>
#include <vector>

/// Makes one sound track of a meeting's two: the loudspeaker is delayed until it meets its echo in the
/// microphone, the two are mixed, and the mix is levelled.
namespace vexa::asp {

struct AspAligner;
struct aspIAC3State;

/// The range that a user's delay setting is clamped to, in frames of 192 samples (4 ms at 48 kHz). `Init`
/// refuses a limit above it.
inline constexpr std::int32_t kLowestDelayLimit = 10;
inline constexpr std::int32_t kHighestDelayLimit = 250;

/// What `Init` and `Process` answer.
inline constexpr std::int32_t kAlignOk = 0;
inline constexpr std::int32_t kAlignMissingInput = 200;
inline constexpr std::int32_t kAlignInputsDoNotMatch = 430;
inline constexpr std::int32_t kAlignNoAligner = 1101;
inline constexpr std::int32_t kAlignNoProcessor = 1102;

struct AspAlignConfig {
    std::int32_t samplerate = 0;
    /// Samples per channel in one call of `Process`.
    std::int32_t cache = 0;
    /// By how many frames the reference may lead the microphone.
    std::int32_t max_ahead_delay = 0;
    /// By how many frames it may lag. The output is late by about as much.
    std::int32_t max_behind_delay = 0;
};

struct AspAudioBuffer {
    /// Interleaved samples from -1 to 1.
    const float* data = nullptr;
    /// Of all channels together.
    std::int32_t byteSize = 0;
    std::int32_t channels = 1;
    /// The one channel that is used.
    std::int32_t channelIndex = 0;
    std::int32_t sampleRate = 0;
};

/// One thread at a time.
class AspAlignHandler {
public:
    explicit AspAlignHandler(const AspAlignConfig& config);
    ~AspAlignHandler();
    AspAlignHandler(const AspAlignHandler&) = delete;
    AspAlignHandler& operator=(const AspAlignHandler&) = delete;

    /// Allocates all that `Process` needs, and forgets what was heard before.
    [[nodiscard]] std::int32_t Init();
    /// Takes a block of the microphone and one of the loudspeaker, in this order, and gives as many mono
    /// samples. They belong to the handler and last until its next call. A block of a new length runs `Init`
    /// again; otherwise nothing is allocated.
    [[nodiscard]] std::int32_t Process(const AspAudioBuffer& nearEnd, const AspAudioBuffer& reference,
                                       AspAudioBuffer& output);
    /// Releases everything.
    void Reset();

private:
    [[nodiscard]] std::int32_t alignMixAndLevel();

    AspAlignConfig config_;
    std::unique_ptr<AspAligner> aligner_;
    std::unique_ptr<aspIAC3State> processor_;
    std::vector<float> output_;
    std::vector<std::int32_t> near_;
    std::vector<std::int32_t> reference_;
};

/// What a recorder holds. Its copies share one handler.
class AspAlignHandlerImpl {
public:
    explicit AspAlignHandlerImpl(const AspAlignConfig& config)
        : handler_(std::make_shared<AspAlignHandler>(config)) {}

    [[nodiscard]] std::int32_t Init() { return handler_->Init(); }
    [[nodiscard]] std::int32_t Process(const AspAudioBuffer& nearEnd, const AspAudioBuffer& reference,
                                       AspAudioBuffer& output) {
        return handler_->Process(nearEnd, reference, output);
    }

private:
    std::shared_ptr<AspAlignHandler> handler_;
};

}  // namespace vexa::asp
