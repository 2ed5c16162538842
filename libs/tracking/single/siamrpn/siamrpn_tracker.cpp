/*
 * Follows a target by comparing what the networks see in a search region with kernels made from
 * the target's first image. `start` makes the kernels with two networks that it drops again, and
 * `follow` then needs only the search network and the head. Between those two, each search output
 * is correlated with its kernel. The head's offsets and votes become boxes and logits, from which
 * `ChooseBox` takes one. The kernels stay the same from frame to frame, while the target's size is
 * adapted in each successful `follow`.
 */
#include "tracking/single/siamrpn/siamrpn_tracker.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core/utility.hpp>

#include "tracking/engines/picture_network.h"
#include "tracking/geometry/boxes.h"
#include "tracking/single/kernels/depthwise_correlation.h"
#include "tracking/single/siamese_network.h"
#include "tracking/single/siamese_utilities.h"
#include "tracking/single/tracker_param.h"
#include "vision/inference/pipeline.h"

namespace vot {
namespace {

namespace status = vexa::status;

constexpr int kExemplarSize = 127;
constexpr int kSearchSize = 255;
constexpr int kTemplateCells = 15;
constexpr int kNeckCells = 7;
// A candidate's score is thus 0.65 times its likeness plus 0.35 times the window, which favours
// places near the middle of the search region.
constexpr Preferences kPreferences{.penaltyK = 0.14f, .windowInfluence = 0.35f};
// An upper bound, since `follow` multiplies it by the score.
constexpr double kLearningRate = 0.55;
constexpr double kSmallestSide = 10;

constexpr int kNoKernels = 251;
constexpr int kUnsupportedOperation = 5;

/// The networks get the bytes as they are, blue first.
constexpr std::array kNoMean{0.f, 0.f, 0.f};
constexpr std::array kNoFactor{1.f, 1.f, 1.f};
constexpr vexa::util::InputForm kRawBytes{.mean = kNoMean, .normal = kNoFactor};

// The shape of a feature map: one picture, then channels, rows and columns.
constexpr std::array<int, 4> cells(int side) {
    return {1, kFeatureChannels, side, side};
}

constexpr std::size_t kBranches = 4;
/// The search output and the kernel that make each input of the head.
constexpr std::array<std::size_t, kBranches> kBranchOfInput{0, 2, 1, 3};

using Kernel = std::array<float, kFeatureChannels * kKernelCells * kKernelCells>;
using Kernels = std::vector<Kernel>;

/// Copies the middle of each plane.
void copyCentre(std::span<const float> feature, std::span<float> centre) {
    // (15 - 7) / 2 = 4 cells are left out on each side.
    constexpr int kMargin = (kTemplateCells - kNeckCells) / 2;
    float* out = centre.data();
    for (int channel = 0; channel < kFeatureChannels; ++channel) {
        for (int row = 0; row < kNeckCells; ++row) {
            // The planes lie one after the other, each row by row. Channel 0 and row 0 start at (0
            // + 0 + 4) * 15 + 4 = 64, and the next row 15 further on.
            const int first = (channel * kTemplateCells + row + kMargin) * kTemplateCells + kMargin;
            out = std::copy_n(&feature[first], kNeckCells, out);
        }
    }
}

/// The two networks that make the kernels from a target's first image. They are big and seldom needed, so
/// they live only as long as that takes.
class SiamRPNTemplateDetect {
public:
    explicit SiamRPNTemplateDetect(const vexa::TrackerParam::SiamRpn& param)
        : template_(param.siamrpn_template,
                    {{vexa::util::kDefaultTensor, {1, 3, kExemplarSize, kExemplarSize}}},
                    {{"output_0", cells(kTemplateCells)}, {"output_1", cells(kTemplateCells)}}),
          neck_(param.siamrpn_template_neck, {{"input_0", cells(kNeckCells)}, {"input_1", cells(kNeckCells)}},
                {{"output_0", cells(kKernelCells)},
                 {"output_1", cells(kKernelCells)},
                 {"output_2", cells(kKernelCells)},
                 {"output_3", cells(kKernelCells)}}) {}

    int status() const { return FirstFailure({&template_, &neck_}); }

    /// Leaves `kernels` alone if it fails.
    int generate(const cv::Mat& image, const cv::Rect2d& box, Kernels& kernels) {
        // A box of 100 by 50 gets a square of 147 image pixels, which is resized to 127. `follow`
        // derives its scale from the same `ContextSide`, so that the target looks as large in the
        // search picture as in this one.
        const int side = static_cast<int>(ContextSide(box.size()));
        const cv::Mat crop = GetSubwindow(image, vexa::centreOf(box), side, kExemplarSize);
        if (const int failure = template_.run(crop, 0, kRawBytes)) return failure;
        for (std::size_t i : {0, 1})
            copyCentre(template_.output(i), neck_.input(i));
        if (const int failure = neck_.run()) return failure;
        // Nothing after this can return a failure, so a target that is already there is either
        // replaced as a whole or kept.
        kernels.resize(kBranches);
        for (std::size_t i = 0; i < kBranches; ++i)
            std::ranges::copy(neck_.output(i), kernels[i].begin());
        return status::kOk;
    }

private:
    SiameseNetwork template_;
    SiameseNetwork neck_;
};

// Keeps the target as `kernels_` and `targetSize_`, which belong together: `start` sets both or,
// if it fails, neither. `follow` changes only the size.
class SiamRPNTrackerDetectv2 final : public SiameseEngine {
public:
    explicit SiamRPNTrackerDetectv2(const vexa::TrackerParam::SiamRpn& param)
        : param_(param),
          search_(param.siamrpn_detect, {{vexa::util::kDefaultTensor, {1, 3, kSearchSize, kSearchSize}}},
                  {{"output_0", cells(kSearchCells)},
                   {"output_1", cells(kSearchCells)},
                   {"output_2", cells(kSearchCells)},
                   {"output_3", cells(kSearchCells)}}),
          head_(param.siamrpn_head,
                {{"input_0", cells(kScoreCells)},
                 {"input_1", cells(kScoreCells)},
                 {"input_2", cells(kScoreCells)},
                 {"input_3", cells(kScoreCells)}},
                {{"output_0", {1, 20, kScoreCells, kScoreCells}},
                 {"output_1", {1, 10, kScoreCells, kScoreCells}}}) {}

    int status() const override { return FirstFailure({&search_, &head_}); }
    bool hasTarget() const override { return !kernels_.empty(); }
    int start(const cv::Mat& image, const cv::Rect2d& box) override;
    int follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) override;

private:
    int runNetworks(const cv::Mat& crop);
    std::vector<CentredBox> boxes() const;
    std::vector<float> logits() const;

    vexa::TrackerParam::SiamRpn param_;
    SiameseNetwork search_;
    SiameseNetwork head_;
    // Anchors and window cover the same grid in the same order, so the window's value for box i is
    // at i modulo the number of cells.
    std::vector<CentredBox> anchors_ = GenerateAnchors(kScoreCells);
    cv::Mat1f window_ = CreateHannWindow({kScoreCells, kScoreCells});
    Kernels kernels_;  ///< Empty as long as there is no target.
    // In image pixels. `follow` takes the scale of the search from it, and not from the size of
    // the box it is given.
    cv::Size2d targetSize_;
};

int SiamRPNTrackerDetectv2::start(const cv::Mat& image, const cv::Rect2d& box) {
    // Local, so the two networks are released on every way out, also after a failure.
    SiamRPNTemplateDetect templates(param_);
    if (templates.status() != status::kOk)
        return vexa::refuse(templates.status(), "SiamRPN template open failed.");
    if (const int failure = templates.generate(image, box, kernels_))
        return vexa::refuse(failure, "SiamRPN Tracker generate kernels failed.");
    targetSize_ = box.size();
    return status::kOk;
}

int SiamRPNTrackerDetectv2::runNetworks(const cv::Mat& crop) {
    if (const int failure = search_.run(crop, 0, kRawBytes)) return failure;
    // The inputs can be filled in parallel because each index writes only its own one. A search
    // output is paired with the kernel of the same number, but outputs 1 and 2 change places on
    // their way into the head: input 1 gets branch 2.
    cv::parallel_for_({0, kBranches}, [&](const cv::Range& inputs) {
        for (int i = inputs.start; i < inputs.end; ++i)
            DepthwiseCorrelation(search_.output(kBranchOfInput[i]), kernels_[kBranchOfInput[i]],
                                 head_.input(i));
    });
    return head_.run();
}

/// What the last run offers, around the middle of the search region and in pixels of the network's input.
std::vector<CentredBox> SiamRPNTrackerDetectv2::boxes() const {
    std::vector<CentredBox> boxes(anchors_.size());
    const auto offset = [&, offsets = head_.output(0)](std::size_t plane, std::size_t i) {
        // The 20 planes are four groups of five shapes: x, y, width, height. A group has as many
        // values as there are anchors and is in their order, so `plane` counts groups here.
        return offsets[plane * boxes.size() + i];
    };
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        const CentredBox& anchor = anchors_[i];
        // Shifts are in units of the anchor's size, and sizes are logarithms. With an anchor 104
        // wide, an offset of 0.1 moves the box by 10.4, and a width offset of 0.2 makes it 104 *
        // 1.22 = 127 wide. The exponential can't be negative, but a huge offset can make it
        // infinite; `ChooseBox` passes over such boxes.
        boxes[i] = {anchor.x + offset(0, i) * anchor.width, anchor.y + offset(1, i) * anchor.height,
                    anchor.width * std::exp(offset(2, i)), anchor.height * std::exp(offset(3, i))};
    }
    return boxes;
}

std::vector<float> SiamRPNTrackerDetectv2::logits() const {
    const std::span<const float> votes = head_.output(1);
    std::vector<float> logits(votes.size() / 2);
    // The first five planes vote against the target and the last five for it. The sigmoid of the
    // difference equals the softmax of the pair, which is why `ChooseBox` needs just one value for
    // each box: votes of 1 and 3 give 2, a probability of 0.88.
    std::ranges::transform(votes.last(logits.size()), votes.first(logits.size()), logits.begin(),
                           std::minus());
    return logits;
}

int SiamRPNTrackerDetectv2::follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) {
    if (!hasTarget()) return vexa::refuse(kNoKernels, "Invalid kernels vector, size is 0");
    // Image pixels for each pixel of the network's input. A target of 100 by 50 gives 148 / 127 =
    // 1.16, and a search square of 296 image pixels.
    const float pixel = ContextSide(targetSize_) / kExemplarSize;
    const cv::Point2d middle = vexa::centreOf(box);
    if (const int failure =
            runNetworks(GetSubwindow(image, middle, static_cast<int>(kSearchSize * pixel), kSearchSize)))
        return failure;
    // The boxes are in pixels of the network's input, so the target's size is converted to them
    // before the two are compared.
    const auto found = ChooseBox(boxes(), logits(), window_, cv::Size2f(targetSize_) / pixel, kPreferences);
    if (!found) return vexa::refuse(status::kSessionFailed, "the network found no box");

    // The surer the finding, the further the size moves. From 100 towards a measured 120 with a
    // score of 0.8, the step is 0.55 * 0.8 = 0.44 of the way, to 108.8. The limit by the image is
    // applied last and wins over the smallest side.
    const auto side = [&](double before, float measured, int limit) {
        const double size = std::lerp(before, measured * pixel, kLearningRate * found->score);
        return std::min(std::max(size, kSmallestSide), limit - 1.0);
    };
    // The shift is counted from the middle of the given box. As `side` leaves at least one pixel
    // of the image free, `limit - size` is positive and the box ends up inside the image.
    const auto start = [&](double middle, float shift, double size, int limit) {
        return std::min(std::max(middle + shift * pixel - size / 2, 0.0), limit - size);
    };
    // Must come before the finding, whose corner and size are both computed from the new size.
    targetSize_ = {side(targetSize_.width, found->box.width, image.cols),
                   side(targetSize_.height, found->box.height, image.rows)};
    finding = {.box = {{start(middle.x, found->box.x, targetSize_.width, image.cols),
                        start(middle.y, found->box.y, targetSize_.height, image.rows)},
                       targetSize_},
               .confidence = found->score};
    return status::kOk;
}

}  // namespace

int SiamRPNTrackerv2::ReadParam(const vexa::TrackerParam& param) {
    const vexa::TrackerParam::SiamRpn& own = param.siamrpn;
    // Every engine name except "coreml" is checked against the MNN files, "tensorrt" included.
    const auto filesFor = own.engine_name == "coreml" ? vexa::EngineType::CoreML : vexa::EngineType::MNN;
    // Comes before anything is replaced, so after a failure here the engine in use goes on.
    if (const int failure = CheckModels({{own.siamrpn_template, own.template_model_id},
                                         {own.siamrpn_template_neck, own.template_neck_model_id},
                                         {own.siamrpn_detect, own.detect_model_id},
                                         {own.siamrpn_head, own.head_model_id}},
                                        filesFor))
        return failure;
    // Unlike a failed check, this gives up the engine that was there before.
    if (own.engine_name == "tensorrt")
        return useNone(vexa::refuse(kUnsupportedOperation, "Can not use TensorRT engine."));
    return use(std::make_unique<SiamRPNTrackerDetectv2>(own));
}

}  // namespace vot
