#include "media/alignment/asp_align_handler.h"

#include <utility>

#include "foundation/log.h"
#include "media/alignment/delay/aligner.h"
#include "media/alignment/processor/processor.h"

namespace vexa::asp {
namespace {

/// A tenth of full scale, which the gain control's maximum gain of 10 makes up for.
constexpr float kInputScale = 214748304.0f;
/// The processor's own failures are added to this.
constexpr std::int32_t kCoreFailure = 1100;

aspIAC3Param levelControl(const AspAlignConfig& config) {
    return {.inputChannels = 1,
            .sampleRate = config.samplerate,
            .frameLength = config.cache,
            .outputChannels = 1,
            .outputSlots = 1,
            .agcTargetPeak = 1050000000.0f,
            .agcMaxGain = 10,
            .agcKneeOffsetDb = 2,
            .agcReleaseMs = 50,
            .subBlocks = 1,
            .inputGain = 1,
            .agcCeilingRefDb = 150,
            .agcCeilingSlope = 1.5f,
            .agcCeilingFloor = 5,
            .enableAgc = true,
            .enableAgcCeiling = true,
            .deviceType = 8};
}

/// 0 for a buffer that doesn't have the channel it names.
std::int32_t bytesPerChannel(const AspAudioBuffer& buffer) {
    return buffer.channelIndex >= 0 && buffer.channelIndex < buffer.channels
               ? buffer.byteSize / buffer.channels
               : 0;
}

std::int32_t checkInputs(const AspAudioBuffer& nearEnd, const AspAudioBuffer& reference) {
    if (!nearEnd.data || !reference.data) {
        LOG_E() << "AspAlignHandler Process: nullptr input";
        return kAlignMissingInput;
    }
    if (nearEnd.sampleRate != reference.sampleRate) {
        LOG_E() << "AspAlignHandler Init: samplerate not the same, not support now";
        return kAlignInputsDoNotMatch;
    }
    const std::int32_t bytes = bytesPerChannel(nearEnd);
    if (bytes != bytesPerChannel(reference) || std::cmp_less(bytes, sizeof(float))) {
        LOG_E() << qelog::StringPrintf("AspAlignHandler Process: size not match [(%d, %d), (%d, %d)]",
                                       nearEnd.byteSize, nearEnd.channels, reference.byteSize,
                                       reference.channels);
        return kAlignInputsDoNotMatch;
    }
    return kAlignOk;
}

void readChannel(const AspAudioBuffer& buffer, std::span<std::int32_t> scaled) {
    const float* const source = buffer.data + buffer.channelIndex;
    const std::size_t channels = buffer.channels;
    std::size_t i = 0;
    for (std::int32_t& sample : scaled)
        sample = toInteger(source[i++ * channels] * kInputScale);
}

}  // namespace

AspAlignHandler::AspAlignHandler(const AspAlignConfig& config) : config_(config) {
    LOG_I() << qelog::StringPrintf(
        "AspAlignHandler config [samplerate:%d, cache:%d, max_ahead_delay:%d, max_behind_delay:%d]",
        config.samplerate, config.cache, config.max_ahead_delay, config.max_behind_delay);
}

AspAlignHandler::~AspAlignHandler() {
    Reset();
}

std::int32_t AspAlignHandler::Init() {
    Reset();
    LOG_I() << "AspAlignHandler Init. cache:" << config_.cache;
    aligner_ = align_init(config_.cache,
                          {.maxAhead = config_.max_ahead_delay, .maxBehind = config_.max_behind_delay});
    if (!aligner_) {
        LOG_E() << "AspAlignHandler Init: align_init failed";
        return kAlignNoAligner;
    }
    align_reset(*aligner_);
    processor_ = aspIAC3InitApi(levelControl(config_));
    if (!processor_) {
        LOG_E() << "AspAlignHandler Init: aspIAC3InitApi failed";
        return kAlignNoProcessor;
    }
    output_.resize(config_.cache);
    near_.resize(config_.cache);
    reference_.resize(config_.cache);
    aspIAC3ResetApi(*processor_);
    return kAlignOk;
}

std::int32_t AspAlignHandler::Process(const AspAudioBuffer& nearEnd, const AspAudioBuffer& reference,
                                      AspAudioBuffer& output) {
    if (const std::int32_t refusal = checkInputs(nearEnd, reference)) return refusal;
    output.data = nullptr;
    output.byteSize = 0;
    output.sampleRate = config_.samplerate;

    const auto length = static_cast<std::int32_t>(bytesPerChannel(nearEnd) / sizeof(float));
    if (length != config_.cache) {
        config_.cache = length;
        if (const std::int32_t failure = Init()) return failure;
    }
    if (!processor_) return aligner_ ? kAlignNoProcessor : kAlignNoAligner;

    readChannel(nearEnd, near_);
    readChannel(reference, reference_);
    if (const std::int32_t failure = alignMixAndLevel()) return failure;
    output.data = output_.data();
    output.byteSize = static_cast<std::int32_t>(length * sizeof(float));
    return kAlignOk;
}

void AspAlignHandler::Reset() {
    LOG_I() << "AspAlignHandler Reset";
    aligner_.reset();
    processor_.reset();
    output_ = std::vector<float>();
    near_ = std::vector<std::int32_t>();
    reference_ = std::vector<std::int32_t>();
}

std::int32_t AspAlignHandler::alignMixAndLevel() {
    align_process(*aligner_, near_, reference_);
    std::vector<std::int32_t>& mix = reference_;
    const std::int32_t* microphone = near_.data();
    for (std::int32_t& sample : mix)
        sample = sample / 2 + *microphone++ / 2;
    if (const int status = aspIAC3ProcessApi(*processor_, mix, mix)) return kCoreFailure + status;
    std::ranges::transform(mix, output_.begin(),
                           [](std::int32_t sample) { return static_cast<float>(sample) / kFullScale; });
    return kAlignOk;
}

}  // namespace vexa::asp
