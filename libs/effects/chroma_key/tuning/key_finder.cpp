/*
 * Finds the colour of a green or blue screen in a camera's picture, and the four settings that key
 * it, by running trials on a smaller copy. A request first makes sure of the picker with its
 * network, then the keyer, then the tuner, because the tuner is handed the keyer. After that the
 * copy is made, its colour is picked unless the user brought one, and the tuner searches around
 * that colour. These objects stay for later requests until they are released; picker and network
 * are also replaced when the picture turns between upright and wide.
 */
#include "effects/chroma_key/tuning/key_finder.h"

#include <opencv2/imgproc.hpp>

#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "effects/chroma_key/key_color.h"
#include "effects/chroma_key/screen.h"
#include "effects/chroma_key/tuning/auto_color_picker.h"
#include "effects/chroma_key/tuning/auto_tune.h"
#include "effects/models/model_creation.h"
#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "platform/system/machine.h"

namespace zurn::bokeh_blur {
namespace {

// Given to the keyer as both of its maxima, and the cap on what tune hands out: searchSmoothness
// can return up to 102.
constexpr float kHighestValue = 100;

/// BGRA of even sides, and small enough for two hundred trials. Pixels are left out and not averaged, so that
/// the trials meet the camera's noise.
cv::Mat frameForTrials(const cv::Mat& picture) {
    constexpr double kLongestSide = 960;
    // The limit of 1 keeps small pictures from being enlarged. 1920x1080 gives 0.5 and so 960x540.
    const double scale = std::min(kLongestSide / std::max(picture.cols, picture.rows), 1.0);
    // Halving and doubling whole numbers drops an odd pixel, so 541 becomes 540, and no side falls
    // below 2. The conversion to I420 in isBehindPeople needs even sides.
    const auto even = [scale](int side) { return std::max(cvRound(side * scale) / 2, 1) * 2; };
    cv::Mat frame;
    cv::resize(picture, frame, {even(picture.cols), even(picture.rows)}, 0, 0, cv::INTER_NEAREST);
    cv::cvtColor(frame, frame, cv::COLOR_BGR2BGRA);
    return frame;
}

/// The network's outline lies a little outside the person. The strip of screen in it would count as a person
/// who gets lost, and the search would spare it. People whom the picture's edge cuts stay whole there.
void leaveOutStrip(cv::Mat& personMask) {
    constexpr double kShareOfSize = 0.015;
    // The root of the person's area stands for the person's size, so the strip grows with it:
    // 40000 pixels give 200, and 1.5 percent of that is a strip of 3 and a kernel of 7x7. With no
    // person the kernel is 1x1 and changes nothing.
    const int strip = cvRound(kShareOfSize * std::sqrt(cv::countNonZero(personMask > 128)));
    const cv::Size both(2 * strip + 1, 2 * strip + 1);
    cv::erode(personMask, personMask, cv::getStructuringElement(cv::MORPH_ELLIPSE, both));
}

// A fitting colour is not enough; the area found for it must also reach the least share of the
// frame.
bool isBehindPeople(const cv::Scalar& screen, const cv::Mat& frame) {
    cv::Mat i420;
    cv::cvtColor(frame, i420, cv::COLOR_BGRA2YUV_I420);
    return qorm::bokeh_blur::findScreen(i420, screen).share >= qorm::bokeh_blur::kLeastScreen;
}

std::shared_ptr<vexa::Segmentor> createSegmentor(bool portrait) {
    const vexa::ModelChoice choice{
        .version = portrait ? vexa::kGpuPortraitMatting : vexa::kGpuLandscapeMatting,
        .device = vexa::ComputeDevice::Cpu,
        .format = vexa::ImageFormat::Bgr};
    // With an error code the check doesn't throw, and a path that can't be examined counts as
    // missing.
    if (std::error_code ignored; !std::filesystem::exists(vexa::modelPath(choice), ignored)) {
        LOG_E() << "model file is not exist";
        return nullptr;
    }
    auto segmentor = vexa::CreateRvmContext(choice);
    if (!segmentor) LOG_E() << "create rvm model failed, please check your code.\n";
    return segmentor;
}

// Logs only when there was something to destroy, so that release may be called repeatedly.
template <class Part>
void destroy(Part& part, const char* words) {
    if (!part) return;
    part.reset();
    LOG_I() << words;
}

}  // namespace

KeyFinder::KeyFinder() = default;

// Defined here and not in the header, where the picker, keyer and tuner are only declared and a
// unique_ptr could not delete them.
KeyFinder::~KeyFinder() {
    release();
}

std::optional<FoundKey> KeyFinder::find(const Request& request) try {
    const Stopwatch watch;
    // A square picture counts as landscape. The first step that fails skips those after it.
    if (!ensurePicker(request.picture.cols < request.picture.rows) || !ensureFilter() || !ensureTuner())
        return std::nullopt;
    const cv::Mat frame = frameForTrials(request.picture);
    // A colour from the user goes straight to the tuner, without the checks for a screen in
    // pickColor.
    const auto color = request.color ? request.color : pickColor(frame, request.hasPerson);
    auto found = color ? tune(frame, *color, request) : std::nullopt;
    if (!found) return std::nullopt;
    LOG_I() << "OptimizeWithMask cost time: " << watch.milliseconds() << " ms";
    LOG_I() << "Auto tune completed - Similarity: " << found->similarity
            << ", Smoothness: " << found->smoothness;
    LOG_I() << "spill: " << found->spill << ", edge_enhance: " << found->edgeEnhancement;
    return found;
} catch (const std::exception& error) {
    LOG_E() << "the search for the key failed: " << error.what();
    return std::nullopt;
}

std::optional<cv::Scalar> KeyFinder::pickColor(const cv::Mat& frame, bool hasPerson) {
    const ColorPickResult picked =
        hasPerson ? picker_->PickColor(frame) : picker_->PickColorWithoutMask(frame);
    // The cheap test of the colour comes before isBehindPeople, which has to convert the whole
    // frame.
    if (picked.status != 0) {
        LOG_E() << "auto color pick failed! " << picked.message;
    } else if (!qorm::bokeh_blur::canBeScreen(picked.key_rgb)) {
        LOG_I() << "there is no screen: most of the background is neither green nor blue";
    } else if (!isBehindPeople(picked.key_rgb, frame)) {
        LOG_I() << "there is no screen: the green or blue wall has something on it or beside it";
    } else {
        return picked.key_rgb;
    }
    return std::nullopt;
}

std::optional<FoundKey> KeyFinder::tune(const cv::Mat& frame, const cv::Scalar& color,
                                        const Request& request) {
    const bool manual = request.color.has_value();
    float similarity = 0, smoothness = 0, spill = 0, edgeEnhancement = 0;
    cv::Scalar tuned;
    cv::Mat mask;
    // Each step runs only while the code is 0, so the first failure is the one that gets logged.
    // The mask is fetched and narrowed before the search that uses it.
    int code = tuner_->SetImage(frame);
    if (code == 0 && request.hasPerson) code = picker_->GetPersonMask(frame, mask);
    if (code == 0 && request.hasPerson) leaveOutStrip(mask);
    if (code == 0) {
        code = request.hasPerson
                   ? tuner_->OptimizeWithMask(color, mask, similarity, smoothness, tuned, manual)
                   : tuner_->Optimize(color, similarity, smoothness, tuned, manual);
    }
    if (code != 0) {
        LOG_I() << "OptimizeWithMask failed, error code: " << code;
        return std::nullopt;
    }
    tuner_->GetResult(spill, edgeEnhancement);
    // Decimals are cut off, not rounded, and only the upper end is limited: 102 becomes 100.
    const auto forUser = [](float value) { return static_cast<int>(std::min(value, kHighestValue)); };
    return FoundKey{tuned, forUser(similarity), forUser(smoothness), forUser(spill),
                    forUser(edgeEnhancement)};
}

bool KeyFinder::ensurePicker(bool portrait) {
    if (picker_ && portrait == segmentorPortrait_) return true;
    // The old picker goes first, and the new one is stored only once it has accepted its network.
    // After a failure picker_ is therefore null and the next request tries again, whatever
    // segmentorPortrait_ says.
    picker_.reset();
    segmentor_ = createSegmentor(portrait);
    auto picker = std::make_unique<AutoColorPicker>();
    if (picker->SetSegmentor(segmentor_) != 0) {
        LOG_E() << "failed to create segmentor!";
        return false;
    }
    picker_ = std::move(picker);
    segmentorPortrait_ = portrait;
    return true;
}

bool KeyFinder::ensureFilter() {
    if (filter_) return true;
    // The trials run on the keyer that the service will use. Only on a card whose Vulkan is unusable they
    // fall back to the simple one of ChromaKeyFilter.
    const bool onCard = platform::machine::hasGraphicsCard();
    auto filter = std::make_shared<ChromaKeyFilterWrapper>();
    qorm::Status status = onCard ? filter->InitV3() : filter->initOnProcessor();
    if (status.ok()) status = filter->SetSimilarity_Max(kHighestValue, kHighestValue);
    if (status.ok() && onCard) status = filter->SetPixelFormat(qorm::ePixelFormat::BGRA32);
    if (!status.ok()) {
        LOG_E() << "failed to init chroma key filter, err code: " << status.code << "; err desc: " << status;
        return false;
    }
    // Stored only after all the settings succeeded, so a half-prepared keyer is never reused.
    filter_ = std::move(filter);
    return true;
}

bool KeyFinder::ensureTuner() {
    if (!tuner_) tuner_ = std::make_unique<AutoTune>();
    // The keyer is handed over on every request, also to a tuner that was kept, so filter_ must be
    // ready before this.
    if (tuner_->SetFilter(filter_) == 0) return true;
    LOG_E() << "failed to open chroma key filter for auto tune!";
    return false;
}

// Users go before what they use: the tuner before its keyer, the picker before its network. A
// later find makes them all anew.
void KeyFinder::release() {
    destroy(tuner_, "Auto tune destroyed");
    destroy(filter_, "Chroma key filter destroyed");
    destroy(picker_, "Color picker destroyed");
    destroy(segmentor_, "Segmentor destroyed");
}

}  // namespace zurn::bokeh_blur
