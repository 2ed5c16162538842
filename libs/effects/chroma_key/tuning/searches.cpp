/*
 * Looks for the similarity and the smoothness of a key by judging trials, each of which reports
 * how much of the person was lost and how much of the screen was kept. Similarity is bisected
 * until both shares are acceptable or the range is narrow; smoothness climbs in steps of one until
 * the loss is too high, and the scores decide. The guide chooses the safety margins and the
 * wording of the log. Nothing is remembered between calls, and a failed trial ends a search with
 * the value reached so far.
 */
#include "effects/chroma_key/tuning/searches.h"

#include <algorithm>
#include <limits>
#include <string>
#include <vector>

#include "foundation/log.h"

namespace zurn::bokeh_blur {
namespace {

using qelog::StringPrintf;

constexpr int kHighest = 100;
constexpr float kAcceptableLoss = 0.03F;
// A smoothness whose loss lies between the acceptable and the unbearable limit is still scored,
// but doesn't enter the accepted list.
constexpr float kUnbearableLoss = 0.04F;
constexpr float kAcceptableKeep = 0.6F;

/// Removing the screen weighs twice as much as sparing the person; a softer edge earns a little.
struct Score {
    // Smoothness 20 with a loss of 0.02 and a keep of 0.1 scores 0.54 for removal, 0.294 for
    // protection and 0.02 for softness, 0.854 in all.
    Score(int smoothness, KeyQuality quality)
        : removal(0.6F * (1 - quality.keep)),
          protection(0.3F * (1 - quality.loss)),
          total(protection + removal + 0.1F * static_cast<float>(smoothness) / kHighest) {}

    // The order matters: members are initialised as declared, and the total reads the two before
    // it.
    float removal;
    float protection;
    float total;
};

struct SmoothnessCandidate {
    int smoothness;
    float score;
};

void logQuality(KeyQuality quality, Guide guide) {
    LOG_I() << (guide == Guide::Distances
                    ? StringPrintf("Protected area loss: %.3f, Target area keep: %.3f", quality.loss,
                                   quality.keep)
                    : StringPrintf("Person loss: %.3f, back keep: %.3f", quality.loss, quality.keep));
}

void logScore(const Score& score, Guide guide) {
    LOG_I() << (guide == Guide::Distances
                    ? StringPrintf("Total score: %.4f (Target removal: %.4f + Protection: %.4f)", score.total,
                                   score.removal, score.protection)
                    : StringPrintf(
                          "Total score: %.3f, background removal score: %.3f, person protection score: %.3f",
                          score.total, score.removal, score.protection));
}

void logAccepted(const std::vector<SmoothnessCandidate>& accepted) {
    std::string list;
    for (const SmoothnessCandidate& candidate : accepted)
        list += (list.empty() ? "" : ", ") + std::to_string(candidate.smoothness);
    LOG_I() << "Accepted Smoothness: [" << list << "]";
}

// The margin jumps at its limits. Before green, 19 loses 5 and becomes 14, while 20 loses 12 and
// becomes 8. With a mask, 8 and less stay as they are.
int marginBelow(int similarity, Guide guide) {
    if (guide == Guide::Distances) return 7;
    if (guide == Guide::MaskBeforeGreen && similarity > 19) return 12;
    return similarity > 8 ? 5 : 0;
}

/// Nothing when the scan should stop here.
std::optional<KeyQuality> trySmoothness(const Trial& trial, int smoothness, Guide guide) {
    const bool masked = guide != Guide::Distances;
    LOG_I() << (masked ? "Test smoothness: " : "Test smothness: ") << smoothness;
    const auto quality = trial(static_cast<float>(smoothness));
    if (quality && !masked) logQuality(*quality, guide);
    // A failed trial and an unbearable loss both come out as nothing; only the second is logged
    // here.
    if (!quality || quality->loss <= kUnbearableLoss) return quality;
    LOG_I() << (masked ? "Person" : "Protected") << " loss too high " << quality->loss
            << ", stop testing further smoothness.";
    return std::nullopt;
}

}  // namespace

float searchSimilarity(const Trial& trial, Guide guide) {
    constexpr int kMostTrials = 8;
    constexpr int kCloseEnough = 3;
    int low = 0, mid = kHighest / 2, high = kHighest;
    for (int trials = 0; trials < kMostTrials && high - low > kCloseEnough; ++trials) {
        // When only the screen's keep is too high, the trials go 50, 75, 87, 93, 96, 98 and leave
        // mid at 99, which itself is never tried.
        const auto quality = trial(static_cast<float>(mid));
        // The value that failed is still the result, less its margin: a failure at once gives 45
        // with a mask.
        if (!quality) break;
        logQuality(*quality, guide);
        if (quality->loss <= kAcceptableLoss && quality->keep <= kAcceptableKeep) {
            LOG_I() << "Optimal similarity found: " << mid;
            break;
        }
        (quality->loss > kAcceptableLoss ? high : low) = mid;
        // Too much loss lowers the upper end even if the screen is still there, so the person
        // comes first.
        mid = (low + high) / 2;
    }
    return static_cast<float>(std::max(mid - marginBelow(mid, guide), 1));
}

float searchSmoothness(const Trial& trial, Guide guide) {
    // Any score beats minus infinity, so the first successful trial sets the best.
    SmoothnessCandidate best{.smoothness = 0, .score = -std::numeric_limits<float>::infinity()};
    std::vector<SmoothnessCandidate> accepted;
    for (int smoothness = 0; smoothness <= kHighest; ++smoothness) {
        const auto quality = trySmoothness(trial, smoothness, guide);
        if (!quality) break;
        const Score score(smoothness, *quality);
        if (quality->loss <= kAcceptableLoss) accepted.push_back({smoothness, score.total});
        logScore(score, guide);
        // Equal scores keep the lower smoothness here; the accepted list below prefers the higher
        // one.
        if (score.total <= best.score) continue;
        LOG_I() << "Update best smoothness to " << smoothness << " with score " << score.total;
        best = {smoothness, score.total};
    }
    logAccepted(accepted);
    // From the back, so that of equal scores the softest wins.
    const auto softest =
        std::ranges::max_element(accepted.rbegin(), accepted.rend(), {}, &SmoothnessCandidate::score);
    // The higher of the two wins, even if its loss was above the acceptable limit: 12 with a loss
    // of 0.035 beats an accepted 9. Without a successful trial it is 0, which the next line still
    // raises to 2 before green.
    const int found = std::max(best.smoothness, accepted.empty() ? 0 : softest->smoothness);
    return static_cast<float>(guide == Guide::MaskBeforeGreen ? found + 2 : found);
}

}  // namespace zurn::bokeh_blur
