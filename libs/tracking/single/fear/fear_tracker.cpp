#include "tracking/single/fear/fear_tracker.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

#include "tracking/engines/picture_network.h"
#include "tracking/single/distance_head.h"
#include "tracking/single/siamese_network.h"
#include "tracking/single/tracker_param.h"

namespace vot {
namespace {

namespace status = vexa::status;

constexpr int kTemplateSize = 128;
constexpr int kSearchSize = 256;
/// How much is seen on each side of the target, in its own size.
constexpr double kTemplateContext = 0.2;
constexpr double kSearchContext = 2;

/// The values belong to red, green and blue, but the networks are used to getting blue first.
constexpr std::array kMean{0.485f, 0.456f, 0.406f};
constexpr std::array kNormal{1 / 0.229f, 1 / 0.224f, 1 / 0.225f};
constexpr vexa::util::InputForm kInputForm{.scale = 1 / 255.f, .mean = kMean, .normal = kNormal};

/// A region of an image with the proportions of the target's box.
struct Region {
    Region(const cv::Rect2d& box, double context)
        : size(box.size() * (1 + 2 * context)),
          pixels(cvFloor(box.x - box.width * context), cvFloor(box.y - box.height * context),
                 static_cast<int>(size.width), static_cast<int>(size.height)) {}

    cv::Size2f size;
    cv::Rect pixels;
};

class FearTrackerImpl final : public SiameseEngine {
public:
    explicit FearTrackerImpl(const vexa::TrackerParam::Fear& param)
        : template_(param.template_model, {{"template", {1, 3, kTemplateSize, kTemplateSize}}},
                    {{"kernel", {1, 256, 8, 8}}}),
          search_(param.track_model,
                  {{"kernel", {1, 256, 8, 8}}, {"search", {1, 3, kSearchSize, kSearchSize}}},
                  {{"bbox_pred", {1, 4, 16, 16}}, {"cls_score", {1, 1, 16, 16}}}),
          preferences_{param.penalty_k, param.window_influence},
          learningRate_(param.lr) {}

    int status() const override { return FirstFailure({&template_, &search_}); }
    bool hasTarget() const override { return hasTarget_; }
    int start(const cv::Mat& image, const cv::Rect2d& box) override;
    int follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) override;

private:
    SiameseNetwork template_;
    SiameseNetwork search_;  ///< Its first input keeps what the other network has made of the target.
    DistanceHead head_{0};
    Preferences preferences_;
    float learningRate_;
    cv::Scalar meanColour_;  ///< Of the target's first image. It stands for what lies outside an image.
    bool hasTarget_ = false;
};

int FearTrackerImpl::start(const cv::Mat& image, const cv::Rect2d& box) {
    hasTarget_ = false;
    meanColour_ = cv::mean(image);
    const cv::Mat crop =
        CropRegion(image, Region(box, kTemplateContext).pixels, {kTemplateSize, kTemplateSize}, meanColour_);
    if (const int failure = template_.run(crop, 0, kInputForm)) return failure;
    std::ranges::copy(template_.output(0), search_.input(0).begin());
    hasTarget_ = true;
    return status::kOk;
}

int FearTrackerImpl::follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) {
    if (!hasTarget_) return vexa::refuse(status::kEmptyImage, "there is no target yet");
    const Region region(box, kSearchContext);
    const cv::Mat crop = CropRegion(image, region.pixels, {kSearchSize, kSearchSize}, meanColour_);
    if (const int failure = search_.run(crop, 1, kInputForm)) return failure;

    const auto found = head_.choose({.scores = search_.output(1), .distances = search_.output(0)},
                                    region.size / float{kSearchSize}, box.size(), preferences_);
    if (!found) return vexa::refuse(status::kSessionFailed, "the network found no box");
    const double rate = found->likeness * learningRate_;
    finding = {.box = {region.pixels.x + found->box.x - found->box.width / 2,
                       region.pixels.y + found->box.y - found->box.height / 2,
                       std::lerp(box.width, found->box.width + 1, rate),
                       std::lerp(box.height, found->box.height + 1, rate)},
               .confidence = found->score};
    return status::kOk;
}

}  // namespace

int FearTracker::ReadParam(const vexa::TrackerParam& param) {
    const vexa::TrackerParam::Fear& own = param.fear;
    if (const int failure = CheckModels(
            {{own.template_model, own.template_model_id}, {own.track_model, own.track_model_id}}, own.engine))
        return useNone(failure);
    if (own.engine != vexa::EngineType::MNN)
        return useNone(
            vexa::refuse(status::kInvalidTrack, "FearTrackerImpl::FearTrackerImpl create tracker failed"));
    return use(std::make_unique<FearTrackerImpl>(own));
}

}  // namespace vot
