/*
 * Tunes a chroma key for one frame by trial. Optimize() and OptimizeWithMask() choose a strategy
 * by the key's tendency and by `manual`; the strategy calls prepare(), searches the similarity
 * with smoothness 0, and then the smoothness with that similarity. For a value that a search asks
 * about, trial() keys the frame and judge() measures loss and keep in the alpha. SetImage() and
 * SetFilter() must come first, or the tuning fails. The filter holds the key colour between calls,
 * so a trial uses the key that prepare() set last.
 */
#include "effects/chroma_key/tuning/auto_tune.h"

#include <iostream>

#include <opencv2/imgproc.hpp>

#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "effects/chroma_key/key_color.h"
#include "foundation/log.h"

namespace zurn::bokeh_blur {
namespace {

using qorm::bokeh_blur::kPureBlue;
using qorm::bokeh_blur::kPureGreen;

constexpr int kFailed = -1;
// This and the next value go into every trial, and GetResult() tells them, because the tuned
// similarity and smoothness were found with this pair.
constexpr float kSpill = 30;
constexpr float kEdgeEnhancement = 20;
constexpr float kSmoothnessCeiling = 70;
constexpr float kKeepCeiling = 0.3F;

// DetectColorTendency() writes these very words and the strategies compare strings, so both places
// must change together.
constexpr const char* kGreen = "green";
constexpr const char* kBlue = "blue";
constexpr const char* kSmoothnessTrialFailed = "Error: ApplyFilter failed during OptimizeSmoothnessWithMask";
constexpr const char* kBackgroundKeepRefused = "Error: Invalid input to CalBackgroundAreaKeepWithMask";

std::string tendencyOf(const cv::Scalar& key) {
    std::string tendency;
    AutoTune::DetectColorTendency(key, tendency);
    return tendency;
}

cv::Mat inOneChannel(cv::Mat mask) {
    // Two channels pass unchanged and are refused later by the measures. `mask` is a header of its
    // own, so the caller's keeps its channels.
    if (!mask.empty() && mask.channels() >= 3) cv::cvtColor(mask, mask, cv::COLOR_BGR2GRAY);
    return mask;
}

}  // namespace

/// What a search logs when a step of a trial fails.
struct AutoTune::Complaints {
    const char* trial;
    const char* loss;
    const char* keep;
};

// Key, similarity and smoothness belong together: where a default is chosen, it replaces all
// three.
const AutoTune::Tuning AutoTune::kDefaultGreen{.key = kPureGreen, .similarity = 77, .smoothness = 9};
const AutoTune::Tuning AutoTune::kDefaultBlue{.key = kPureBlue, .similarity = 33, .smoothness = 8};

int AutoTune::SetFilter(std::shared_ptr<ChromaKeyFilterWrapper> filter) {
    if (!filter) return kFailed;
    filter_ = std::move(filter);
    return 0;
}

int AutoTune::SetImage(const cv::Mat& image) {
    if (image.empty() || (image.type() != CV_8UC3 && image.type() != CV_8UC4)) return kFailed;
    // Copies only the header. Each trial keys these pixels again, so they must not change while a
    // tuning runs.
    image_ = image;
    return 0;
}

int AutoTune::GetResult(float& spill, float& edge_enhancement) const {
    spill = kSpill;
    edge_enhancement = kEdgeEnhancement;
    return 0;
}

// The choice of a strategy

int AutoTune::Optimize(const cv::Scalar& key, float& similarity, float& smoothness, cv::Scalar& tuned_key,
                       bool manual) {
    return tell(manual ? OptimizeWithoutMask_manual(key) : OptimizeWithoutMask_without_manual(key),
                similarity, smoothness, tuned_key);
}

int AutoTune::OptimizeWithMask(const cv::Scalar& key, const cv::Mat& mask, float& similarity,
                               float& smoothness, cv::Scalar& tuned_key, bool manual) {
    const std::string tendency = tendencyOf(key);
    const auto result = [&](const Outcome& outcome) {
        return tell(outcome, similarity, smoothness, tuned_key);
    };
    // The mask is not looked at for a blue key, so one of the wrong size isn't refused here.
    if (tendency == kBlue)
        return result(manual ? OptimizeWithoutMask_manual(key)
                             : OptimizeWithoutMask_for_person_blue_without_manual(key));
    if (manual) return result(OptimizeWithMask_manual(key, inOneChannel(mask)));
    // The first call of result() writes the outputs that the second reads, so their order matters.
    // A green key tuned to a smoothness of 72 comes out as kDefaultGreen, while the returned code
    // stays that of the tuning.
    const int code = result(OptimizeWithMask_without_manual(key, inOneChannel(mask)));
    result(orDefault({tuned_key, similarity, smoothness}, tendency));  // Also after a failure.
    return code;
}

int AutoTune::tell(const Outcome& outcome, float& similarity, float& smoothness, cv::Scalar& key) {
    if (!outcome) return kFailed;
    similarity = outcome->similarity;
    smoothness = outcome->smoothness;
    key = outcome->key;
    return 0;
}

// The strategies

AutoTune::Outcome AutoTune::OptimizeWithMask_manual(const cv::Scalar& key, const cv::Mat& mask) {
    // The size is compared first, so a mask that doesn't fit leaves the filter's key as it was. An
    // empty mask fails here, or in prepare() if the frame is empty too.
    if (mask.size() != image_.size() || !prepare(key)) return std::nullopt;
    const Guide guide = tendencyOf(key) == kGreen ? Guide::MaskBeforeGreen : Guide::Mask;
    // The similarity must be final before the smoothness is sought, because every smoothness trial
    // uses it.
    const float similarity = OptimizeSimilarityWithMask(mask, guide);
    return Tuning{key, similarity, OptimizeSmoothnessWithMask(mask, similarity, guide)};
}

AutoTune::Outcome AutoTune::OptimizeWithMask_without_manual(const cv::Scalar& key, const cv::Mat& mask) {
    const Outcome first = OptimizeWithMask_manual(key, mask);
    if (!first || tendencyOf(key) != kGreen) return first;
    // Must be measured before the second run: removalBy() keys with the colour that the filter
    // holds, and the second run sets pure green.
    const auto firstRemoval = removalBy(*first, key);
    if (!firstRemoval) return std::nullopt;
    std::cout << "first time auto tune result: similarity=" << first->similarity
              << ", smoothness=" << first->smoothness << ", removal ratio=" << *firstRemoval
              << ", background keep=" << 1 - *firstRemoval << std::endl;
    // A removal of 0.72 leaves 0.28 and ends the tuning; 0.65 leaves 0.35 and starts a second run.
    if (1 - *firstRemoval <= kKeepCeiling) {
        std::cout << "background keep < 30%, use first time auto tune result" << std::endl;
        return first;
    }

    std::cout << "background keep is too high > 30%, need second time auto tune\n"
              << "second auto tune will use default green color (0, 255, 0)" << std::endl;
    // From here on the filter holds pure green, even if the first result wins. Whoever goes on
    // keying with that filter has to set the returned key.
    const Outcome second = OptimizeWithMask_manual(kPureGreen, mask);
    // Over the area of the first key, so that both are judged by the same pixels.
    const auto secondRemoval = second ? removalBy(*second, key) : std::nullopt;
    // If the second run or its measuring trial fails, the whole tuning fails, though the first run
    // gave a result.
    if (!secondRemoval) return std::nullopt;
    std::cout << "second time auto tune result: similarity=" << second->similarity
              << ", smoothness=" << second->smoothness << ", removal ratio=" << *secondRemoval
              << "\nauto tune removal:  " << *firstRemoval << "\ndefault green removal:  " << *secondRemoval
              << std::endl;
    // A tie goes to the first, which has the caller's key. Ratios that couldn't be measured are
    // both 0 and so tie as well.
    return *firstRemoval >= *secondRemoval ? first : second;
}

AutoTune::Outcome AutoTune::OptimizeWithoutMask_manual(const cv::Scalar& key) {
    if (!prepare(key)) return std::nullopt;
    cv::Mat rgb;
    cv::cvtColor(image_, rgb, image_.channels() == 4 ? cv::COLOR_BGRA2RGB : cv::COLOR_BGR2RGB);
    // The distances depend on the frame and the key alone, so one map serves all trials of both
    // searches.
    const cv::Mat distances = ComputeChromaDistance(rgb, key);
    const float similarity = OptimizeSimilarityWithoutMask(distances);
    return Tuning{key, similarity, OptimizeSmoothnessWithoutMask(distances, similarity)};
}

AutoTune::Outcome AutoTune::OptimizeWithoutMask_for_person_blue_without_manual(const cv::Scalar& key) {
    const Outcome tuned = OptimizeWithoutMask_manual(key);
    return tuned ? orDefault(*tuned, kBlue) : tuned;
}

AutoTune::Outcome AutoTune::OptimizeWithoutMask_without_manual(const cv::Scalar& key) {
    const Outcome tuned = OptimizeWithoutMask_manual(key);
    if (!tuned) return std::nullopt;
    const std::string tendency = tendencyOf(key);
    // Only a blue key goes on to be keyed once more, to see how much of the screen stays.
    if (tendency != kBlue) return orDefault(*tuned, tendency);

    // Relies on the filter still holding `key` from the tuning above.
    const cv::Mat alpha = verify(*tuned);
    if (alpha.empty()) return std::nullopt;
    float keep = 0;  // It stays so for a frame that can't be measured.
    // The measure refuses a frame without four channels. The keep of 0 then passes the test below,
    // and only a high smoothness can still bring in the default.
    static_cast<void>(CalculateTargetAreaKeepWithoutMask(image_, alpha, key, keep));
    LOG_I() << "keep ratio: " << keep << ", similarity: " << tuned->similarity
            << ", smoothness: " << tuned->smoothness;
    if (keep <= kKeepCeiling) return orDefault(*tuned, tendency);
    LOG_I() << "keep ratio is too high > 30%, use default blue color (0, 0, 255) 33 similarity, 8 smoothness";
    return kDefaultBlue;
}

AutoTune::Tuning AutoTune::orDefault(const Tuning& tuning, const std::string& tendency) {
    // Exactly 70 still passes. A key of another tendency has no default and keeps whatever was
    // found.
    if (tuning.smoothness <= kSmoothnessCeiling || (tendency != kGreen && tendency != kBlue)) return tuning;
    LOG_W() << "\nColor Tendency: " << tendency
            << ", Auto Tune smoothness is too high > 70, set to default blue or green";
    return tendency == kGreen ? kDefaultGreen : kDefaultBlue;
}

std::optional<float> AutoTune::removalBy(const Tuning& tuning, const cv::Scalar& key) {
    // `key` only marks the area to measure. The filter must already hold `tuning.key`, which isn't
    // read here.
    const cv::Mat alpha = verify(tuning);
    if (alpha.empty()) return std::nullopt;
    float removal = 0;  // It stays so for a frame that can't be measured.
    static_cast<void>(CalculateBackgroundRemovalRatioWithMask(image_, alpha, key, removal));
    return removal;
}

// The searches

float AutoTune::OptimizeSimilarityWithMask(const cv::Mat& mask, Guide guide) {
    static constexpr Complaints kComplaints{
        "Error: ApplyFilter failed during OptimizeSimilarityWithMask",
        "Error: CalPersonAreaLossWithMask failed during OptimizeSimilarityWithMask", kBackgroundKeepRefused};
    // With smoothness 0 the similarity is judged alone. A failed trial reaches the search as an
    // empty value in place of a quality.
    return searchSimilarity(
        [&](float similarity) { return judge(trial(similarity, 0), mask, guide, kComplaints); }, guide);
}

float AutoTune::OptimizeSmoothnessWithMask(const cv::Mat& mask, float similarity, Guide guide) {
    static constexpr Complaints kComplaints{
        kSmoothnessTrialFailed, "Error: CalPersonAreaLossWithMask failed during OptimizeSmoothnessWithMask",
        kBackgroundKeepRefused};
    return searchSmoothness(
        [&](float smoothness) { return judge(trial(similarity, smoothness), mask, guide, kComplaints); },
        guide);
}

float AutoTune::OptimizeSimilarityWithoutMask(const cv::Mat& distances) {
    static constexpr Complaints kComplaints{
        "Error: ApplyFilter failed in OptimizeSimilarityWithoutMask",
        "Error: CalProtectedAreaLossWithoutMask failed in OptimizeSimilarityWithoutMask",
        "Error: CalTargetAreaKeepWithoutMask failed in OptimizeSimilarityWithoutMask"};
    constexpr Guide kGuide = Guide::Distances;
    return searchSimilarity(
        [&](float similarity) { return judge(trial(similarity, 0), distances, kGuide, kComplaints); },
        kGuide);
}

float AutoTune::OptimizeSmoothnessWithoutMask(const cv::Mat& distances, float similarity) {
    static constexpr Complaints kComplaints{"Error: ApplyFilter failed in OptimizeSmoothnessWithoutMask",
                                            "Error: CalProtectedAreaLossWithoutMask failed",
                                            "Error: CalTargetAreaKeepWithoutMask failed"};
    constexpr Guide kGuide = Guide::Distances;
    return searchSmoothness(
        [&](float smoothness) {
            // Only the alpha is new in each trial; the map and the similarity stay the same.
            return judge(trial(similarity, smoothness), distances, kGuide, kComplaints);
        },
        kGuide);
}

// The trials

bool AutoTune::prepare(const cv::Scalar& key) {
    // Tested before the filter is touched, since both are needed by every trial.
    if (image_.empty() || !filter_) return false;
    // A keyer that can't do these fails in the trials too, or needs no background.
    static_cast<void>(filter_->SetKeyColor(key));
    // Four zero bytes for each pixel, alpha included, so the background brings no opacity of its
    // own into the alpha that trial() reads.
    static_cast<void>(filter_->SetBackGroundImg(cv::Mat::zeros(100, 100, CV_8UC4)));
    return true;
}

cv::Mat AutoTune::trial(float similarity, float smoothness) {
    cv::Mat keyed, alpha;
    const qorm::Status status =
        filter_->ApplyFilter(image_, {similarity, smoothness, kSpill, kEdgeEnhancement}, keyed);
    // Success without a picture counts as a failed trial too; callers see both as an empty alpha.
    if (!status.ok() || keyed.empty()) return {};
    // Channel 3 is the alpha, so the filter's result must have four channels.
    cv::extractChannel(keyed, alpha, 3);
    // The measures accept an alpha of floats only, with 255 turned into 1.
    alpha.convertTo(alpha, CV_32F, 1.0 / 255);
    return alpha;
}

cv::Mat AutoTune::verify(const Tuning& tuning) {
    cv::Mat alpha = trial(tuning.similarity, tuning.smoothness);
    if (alpha.empty()) LOG_E() << kSmoothnessTrialFailed;
    return alpha;
}

std::optional<KeyQuality> AutoTune::judge(const cv::Mat& alpha, const cv::Mat& map, Guide guide,
                                          const Complaints& complaints) const {
    // Logs and gives an empty result in one step, so that each check below can simply return it.
    const auto complain = [](const char* words) {
        LOG_E() << words;
        return std::nullopt;
    };
    if (alpha.empty()) return complain(complaints.trial);
    // Both guides that use a mask take `map` as bytes; Distances takes it as floats.
    const bool masked = guide != Guide::Distances;
    KeyQuality quality;
    // A measure returns 0 when it worked, so a true condition means that it refused its input.
    if (masked ? CalPersonAreaLossWithMask(alpha, map, quality.loss)
               : CalProtectedAreaLossWithoutMask(alpha, map, quality.loss))
        return complain(complaints.loss);
    if (masked ? CalBackgroundAreaKeepWithMask(alpha, map, quality.keep)
               : CalTargetAreaKeepWithoutMask(alpha, map, quality.keep))
        return complain(complaints.keep);
    return quality;
}

}  // namespace zurn::bokeh_blur
