/*
 * Follows a target with three networks: one describes the target, one the region to search, and a
 * head compares both. `ReadParam` picks the family's tensor names and colour scaling, checks the
 * model files and hands a `LightTrackerImpl` to the base class. `start` runs the first network
 * once and leaves its result in the head's first input. Each `follow` fills the second input from
 * a crop around the last box, runs the head and turns its choice into a box in the image. The
 * target's features aren't updated between frames.
 */
#include "tracking/single/light/light_tracker.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

#include "tracking/engines/picture_network.h"
#include "tracking/single/distance_head.h"
#include "tracking/single/siamese_network.h"
#include "tracking/single/tracker_param.h"
#include "vision/common/log.h"

namespace vot {

namespace status = vexa::status;

/// What differs between the two ways in which such networks are trained.
struct LightFamily {
    std::string_view name;
    struct Network {
        const char* input;
        const char* output;
    } forTemplate, forSearch;
    struct Head {
        const char* templateFeature;
        const char* searchFeature;
        const char* scores;
        const char* distances;
    } head;
    std::array<float, 3> mean;  ///< Of red, green and blue, like `normal`.
    std::array<float, 3> normal;
    float cellOffset;
};

namespace {

constexpr int kTemplateSize = 127;
constexpr int kSearchSize = 255;
constexpr float kContextAmount = 0.465f;
// In pixels of the image. It bounds the box's sides from below, and keeps its corner this far from
// the image's right and lower edges.
constexpr double kSmallestSide = 10;

constexpr LightFamily kFamilies[] = {{.name = "official",
                                      .forTemplate = {"input", "output"},
                                      .forSearch = {"input", "output"},
                                      .head = {"input1", "input2", "cls", "reg"},
                                      .mean = {123.675f, 116.28f, 103.53f},
                                      .normal = {0.017124753f, 0.017507004f, 0.017429194f},
                                      .cellOffset = 0},
                                     {.name = "mmtracking",
                                      .forTemplate = {"template", "kernel"},
                                      .forSearch = {"search", "feat"},
                                      .head = {"kernel", "feat", "cls", "bbox"},
                                      .mean = {0, 0, 0},
                                      .normal = {1, 1, 1},
                                      .cellOffset = 0.5f}};

/// The nearest integer, and of two the even one, also when rounding errors hide that it is a tie.
int nearestEven(double value) {
    // `cvRound` takes exact ties to the even integer, but 2.500001 would become 3. Here it lies
    // within 1e-5 of 2.5, is replaced by it and gives 2, while 2.7 still gives 3.
    const double half = std::floor(value) + 0.5;
    return cvRound(std::abs(value - half) < 1e-5 ? half : value);
}

cv::Rect squareAround(const cv::Rect2d& box, int side) {
    // The corner lies (side + 1) / 2 before the box's middle. A box from 10 to 30 with a side of
    // 21 gives (40 - 22) / 2 = 9; with a side of 20 it gives 9.5, a tie that becomes 10. The
    // square may reach beyond the image.
    const cv::Point2d corner = (box.tl() + box.br() - cv::Point2d(side + 1, side + 1)) / 2;
    return {nearestEven(corner.x), nearestEven(corner.y), side, side};
}

/// 0 if no score is positive.
float meanOfPositives(std::span<const float> scores) {
    float sum = 0;
    // Starting a little above 0 avoids 0 / 0 when nothing is positive, and hardly changes other
    // results: 6 and 8 give 14 / 2.00001.
    double count = 1e-5;
    for (const float score : scores) {
        if (score <= 0) continue;
        sum += score;
        ++count;
    }
    return static_cast<float>(sum / count);
}

class LightTrackerImpl final : public SiameseEngine {
public:
    LightTrackerImpl(const vexa::TrackerParam::Light& param, const LightFamily& family);

    int status() const override { return status_; }
    bool hasTarget() const override { return hasTarget_; }
    int start(const cv::Mat& image, const cv::Rect2d& box) override;
    int follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) override;

private:
    int checkNetworks() const;

    vexa::util::InputForm inputForm_;
    SiameseNetwork template_;
    SiameseNetwork search_;
    SiameseNetwork head_;  ///< Its first input keeps what the first network has made of the target.
    DistanceHead cells_;
    Preferences preferences_;
    float learningRate_;
    // Must stay declared after the networks: members are initialised in this order, and
    // `checkNetworks` reads all three.
    int status_;
    cv::Scalar meanColour_;  ///< Of the target's first image. It stands for what lies outside an image.
    bool hasTarget_ = false;
};

// The extents of the features are fixed, but their channels are left open as -1, since they depend
// on the model. `checkNetworks` then compares them between the networks.
LightTrackerImpl::LightTrackerImpl(const vexa::TrackerParam::Light& param, const LightFamily& family)
    : inputForm_{.mean = family.mean, .normal = family.normal, .swap = true},
      template_(param.template_model, {{family.forTemplate.input, {1, 3, kTemplateSize, kTemplateSize}}},
                {{family.forTemplate.output, {1, -1, 8, 8}}}),
      search_(param.search_model, {{family.forSearch.input, {1, 3, kSearchSize, kSearchSize}}},
              {{family.forSearch.output, {1, -1, 16, 16}}}),
      head_(param.head_model,
            {{family.head.templateFeature, {1, -1, 8, 8}}, {family.head.searchFeature, {1, -1, 16, 16}}},
            {{family.head.scores, {1, 1, 16, 16}}, {family.head.distances, {1, 4, 16, 16}}}),
      cells_(family.cellOffset),
      preferences_{param.penalty_k, param.window_influence},
      learningRate_(param.lr),
      status_(checkNetworks()) {}

int LightTrackerImpl::checkNetworks() const {
    // Has to come first, because a network that failed to open may have no shapes to compare.
    // Equal shapes are what lets `start` and `follow` copy features into the head without checking
    // lengths.
    if (const int failure = FirstFailure({&template_, &search_, &head_})) return failure;
    const bool fit =
        template_.outputShape(0) == head_.inputShape(0) && search_.outputShape(0) == head_.inputShape(1);
    return fit ? status::kOk : vexa::refuse(status::kNoInputTensor, "the networks don't belong together");
}

int LightTrackerImpl::start(const cv::Mat& image, const cv::Rect2d& box) {
    // Cleared before anything can fail, so that after a failed start `follow` refuses instead of
    // searching for the former target with the new mean colour.
    hasTarget_ = false;
    meanColour_ = cv::mean(image);
    // Only the side of the square is computed from whole pixels, so 40.7 x 20.9 counts as 40 x 20.
    // The square's middle still comes from the exact box, and `follow` keeps the fractions
    // throughout.
    const cv::Size2f wholePixels(std::trunc(box.width), std::trunc(box.height));
    const int side = static_cast<int>(std::lround(ContextSide(wholePixels, kContextAmount)));
    const cv::Mat crop =
        CropRegion(image, squareAround(box, side), {kTemplateSize, kTemplateSize}, meanColour_);
    if (const int failure = template_.run(crop, 0, inputForm_)) return failure;
    std::ranges::copy(template_.output(0), head_.input(0).begin());
    hasTarget_ = true;
    return status::kOk;
}

int LightTrackerImpl::follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) {
    if (!hasTarget_) return vexa::refuse(status::kInvalidTrack, "there is no target yet");
    const float templateSide = ContextSide(box.size(), kContextAmount);
    // Image pixels for one pixel of the network's input, the same for template and search, so that
    // the target appears at the size it was learned at. A template side of 254 gives 2, and the
    // search side becomes 254 + 128 * 2 = 510.
    const float pixel = templateSide / kTemplateSize;
    const int side = static_cast<int>(std::lround(templateSide + (kSearchSize - kTemplateSize) * pixel));
    const cv::Mat crop = CropRegion(image, squareAround(box, side), {kSearchSize, kSearchSize}, meanColour_);
    if (const int failure = search_.run(crop, 0, inputForm_)) return failure;
    std::ranges::copy(search_.output(0), head_.input(1).begin());
    if (const int failure = head_.run()) return failure;

    const std::span<const float> scores = head_.output(0);
    const auto found = cells_.choose({.scores = scores, .distances = head_.output(1)}, {pixel, pixel},
                                     box.size(), preferences_);
    if (!found) return vexa::refuse(status::kSessionFailed, "the network found no box");
    // The found box has its centre in `x` and `y`, measured in image pixels from the crop's
    // corner. Subtracting half the crop leaves the movement: with a pixel of 2 the middle is 255,
    // so an `x` of 265 moves the target 10 to the right.
    const float middle = kSearchSize * pixel / 2;
    const cv::Point2d centre =
        (box.tl() + box.br()) / 2 + cv::Point2d(found->box.x - middle, found->box.y - middle);
    // The size is smoothed twice at the same rate.
    const double rate = std::pow(found->likeness * learningRate_, 2);
    // Two blends at rate r move the size by r * r of the difference. A likeness of 0.8 and a
    // learning rate of 0.5 give 0.16, so a width of 100 goes to 108 when 150 was found. The centre
    // isn't smoothed.
    const double width = std::max(std::lerp(box.width, found->box.width, rate), kSmallestSide);
    const double height = std::max(std::lerp(box.height, found->box.height, rate), kSmallestSide);
    // Only the corner is limited here, so the box can still stick out on the right or below, and
    // `SiameseTracker::Update` cuts it. In an image 640 wide the corner stops at 630, which leaves
    // 10 pixels inside.
    finding = {
        .box = {std::min(std::max(centre.x - width / 2, 0.0), image.cols - kSmallestSide),
                std::min(std::max(centre.y - height / 2, 0.0), image.rows - kSmallestSide), width, height},
        .confidence = meanOfPositives(scores)};
    return status::kOk;
}

}  // namespace

int LightTracker::ReadParam(const vexa::TrackerParam& param) {
    const vexa::TrackerParam::Light& own = param.light;
    // `family_` points into the constant table, so nothing has to be freed. It is null only until
    // a known name has been read.
    const auto family = std::ranges::find(kFamilies, std::string_view(own.train_arch), &LightFamily::name);
    if (family != std::end(kFamilies))
        family_ = family;
    else
        VEXA_LOG_E("invalid model name: %s", own.train_arch.c_str());

    // Each failure from here on goes through `useNone`, which also drops the engine of an earlier
    // call.
    if (const int failure = CheckModels({{own.template_model, own.template_model_id},
                                         {own.search_model, own.search_model_id},
                                         {own.head_model, own.head_model_id}},
                                        own.tracker_engine))
        return useNone(failure);
    if (own.tracker_engine != vexa::EngineType::MNN || !family_)
        return useNone(
            vexa::refuse(status::kInvalidTrack, "LightTrackerImpl::LightTrackerImpl create tracker failed"));
    // The new engine starts without a target, so `Init` has to be called again after each
    // successful call.
    return use(std::make_unique<LightTrackerImpl>(own, *family_));
}

}  // namespace vot
