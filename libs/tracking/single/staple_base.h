#pragma once

#include <memory>
#include <optional>
#include <span>

#include "tracking/single/kernels/colour_model.h"
#include "tracking/single/kernels/response_peak.h"
#include "tracking/single/kernels/scale_filter.h"
#include "tracking/single/kernels/translation_filter.h"
#include "tracking/single/tracker_algorithm.h"

namespace vexa {

/// What a tracker learns of its target besides the colours. Results live until the next call.
class StapleFeatures {
public:
    virtual ~StapleFeatures() = default;

    /// The planes for the translation filter.
    [[nodiscard]] virtual std::span<const cv::Mat> ofPatch(const cv::Mat& patch) = 0;
    /// The size to which samples are cut for a scale model of this size.
    [[nodiscard]] virtual cv::Size sampleSize(cv::Size model) const { return model; }
    /// For the scale filter, always as many. There may be none; then the target keeps its size.
    [[nodiscard]] virtual std::span<const float> ofSample(const cv::Mat& sample) = 0;
};

/// The steps that all Staple trackers share. Each has its own features and decides when it learns. Only the
/// first calls for a target allocate, as far as the features don't.
class StapleBase : public TrackerAlgorithm {
public:
    struct Settings {
        int patchArea = 22500;      ///< In pixels. The target with its surroundings is resized to it.
        double mergeFactor = 0.3;   ///< The colours' share in the decision.
        double innerPadding = 0.2;  ///< The share of the target's border that isn't learned as its colours.
        int colourBits = 5;
        double colourLearningRate = 0.04;
        TranslationFilter::Settings translation;
        /// Without these the target keeps its size.
        std::optional<ScaleFilter::Settings> scale = ScaleFilter::Settings();
        bool showsResponses = false;  ///< As debug pictures.
    };

    /// If it refuses the box, it goes on with the target before.
    int Init(const cv::Mat& image, const cv::Rect2d& box) override;
    int ReInit(const cv::Mat& image, const cv::Rect2d& box) override;
    int ReadParam(const TrackerParam&) override { return status::kOk; }

protected:
    StapleBase(const Settings& settings, std::unique_ptr<StapleFeatures> features);

    /// Whether the image is in colour and the box can be followed in it. Logs why not.
    [[nodiscard]] virtual int CheckInput(const cv::Mat& image, const cv::Rect2d& box) const = 0;
    /// Whether a target of this shape can be learned. Logs why not.
    [[nodiscard]] virtual int checkShape(const cv::Rect2d& /*box*/) const { return status::kOk; }

    /// The two halves of `Update`.
    [[nodiscard]] int track(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                            ResponsePeak& peak);
    void learn(const cv::Mat& image, bool first = false);

    /// The middle of a target of this size, from which its colours are learned. Empty if the target is thin.
    [[nodiscard]] cv::Size foregroundOf(cv::Size target) const;

    /// The patch that was learned last, with the target in its middle. Empty before the first `Init`.
    [[nodiscard]] const cv::Mat& learnedPatch() const { return learnedPatch_; }
    [[nodiscard]] cv::Size targetInPatch() const { return areas_.target; }

private:
    /// Prepares the models for the box and keeps what they have learned.
    void seat(const cv::Mat& image, const cv::Rect2d& box);
    void measureSurroundings();
    [[nodiscard]] const cv::Mat& respond(const cv::Mat& image, cv::Point2f centre);
    void showResponses(const cv::Mat& byFeatures, const cv::Mat& byColours) const;
    void adaptSize(const cv::Mat& image);
    [[nodiscard]] const cv::Mat& samplesOf(const cv::Mat& image);
    [[nodiscard]] ColourModel::Areas colourAreas() const;
    [[nodiscard]] cv::Rect inLearnedPatch(cv::Size area) const;

    Settings settings_;
    std::unique_ptr<StapleFeatures> features_;
    TranslationFilter translation_;
    ColourModel colours_;
    std::optional<ScaleFilter> scale_;

    bool isReady_ = false;
    cv::Point2f centre_;  ///< This and the next two are in the image's pixels.
    cv::Size target_;
    cv::Size surroundings_;  ///< With the target in their middle.
    double zoom_ = 1;        ///< Pixels of a patch for one of the image.
    PatchAreas areas_;

    cv::Mat patch_, colourPatch_, learnedPatch_;
    cv::Mat response_;
    cv::Mat sample_, samples_;
};

}  // namespace vexa
