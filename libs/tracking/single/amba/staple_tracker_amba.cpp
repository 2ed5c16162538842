#include "tracking/single/amba/staple_tracker_amba.h"

#include <opencv2/core.hpp>

#include "tracking/engines/pictures.h"
#include "tracking/single/kernels/colours.h"
#include "tracking/single/kernels/gradient_histograms.h"
#include "tracking/single/kernels/resampling.h"
#include "vision/common/log.h"

namespace vot_amba {
namespace {

using Params = StapleTrackerAmbaParams;

constexpr int kFirstHistogramMode = 11;
constexpr int kHistogramCell = 4;

/// Allocates only when patches or samples come in another size.
class Features : public vexa::StapleFeatures {
public:
    explicit Features(const Params& params)
        : patchMode_(params.translationFeatures),
          patchCell_(params.translation.cellSize),
          sampleMode_(params.scaleFeatures),
          sampleCell_(params.scaleCellSize) {}

    std::span<const cv::Mat> ofPatch(const cv::Mat& patch) override {
        const bool hasEdges = patchMode_ >= kFirstHistogramMode;
        if (patch.size() != patchSize_) {
            patchSize_ = patch.size();
            if (hasEdges) patchEdges_.Configure(patchSize_, patchMode_);
            planes_.clear();
            for (int i = 0; i < (hasEdges ? patchEdges_.ChannelCount() : 1); ++i)
                planes_.emplace_back(patchSize_ / patchCell_, CV_32F);
        }
        if (hasEdges)
            patchEdges_.ExtractPlanes(patch, planes_);
        else
            writeGreyCells(patch, planes_[0]);
        return planes_;
    }

    cv::Size sampleSize(cv::Size model) const override {
        return sampleMode_ >= kFirstHistogramMode ? model : model / sampleCell_;
    }

    std::span<const float> ofSample(const cv::Mat& sample) override {
        if (sampleMode_ < kFirstHistogramMode) {
            vexa::centreBytes(sample.reshape(1, 1), sampleFeatures_);
        } else {
            if (sample.size() != sampleSize_) {
                sampleSize_ = sample.size();
                sampleEdges_.Configure(sampleSize_, sampleMode_);
                const int cells = (sampleSize_ / kHistogramCell).area();
                sampleFeatures_.create(1, cells * sampleEdges_.ChannelCount(), CV_32F);
            }
            sampleEdges_.ExtractBlock(sample, sampleFeatures_);
        }
        return {sampleFeatures_.ptr<float>(), sampleFeatures_.total()};
    }

private:
    void writeGreyCells(const cv::Mat& patch, cv::Mat& plane) {
        cells_.create(plane.size(), CV_8UC3);
        vexa::CropResize(patch, {{}, patch.size()}, cells_);
        vexa::BgrToGreyFloat(cells_, plane);
        vexa::centreBytes(plane, plane);
    }

    int patchMode_;
    int patchCell_;
    int sampleMode_;
    int sampleCell_;
    cv::Size patchSize_;
    cv::Size sampleSize_;
    vexa::HogFeatureExtractor patchEdges_;
    vexa::HogFeatureExtractor sampleEdges_;
    cv::Mat cells_;
    std::vector<cv::Mat> planes_;
    cv::Mat sampleFeatures_;
};

Params withFeatures(int ofPatch, int ofSample) {
    Params params;
    params.translationFeatures = ofPatch;
    params.scaleFeatures = ofSample;
    return params;
}

}  // namespace

StapleTrackerAmba::StapleTrackerAmba()
    : StapleTrackerAmba(withFeatures(Params::kSectors, Params::kSectors)) {}

StapleTrackerAmba::StapleTrackerAmba(const StapleTrackerAmbaParams& params)
    : StapleBase(params, std::make_unique<Features>(params)) {}

PersonTrackerLite::PersonTrackerLite()
    : StapleTrackerAmba(withFeatures(Params::kGreyCells, Params::kSectors)) {}

int StapleTrackerAmba::CheckInput(const cv::Mat& image, const cv::Rect2d& box) const {
    if (image.empty()) {
        VEXA_LOG_E("invalid input box, img width %d, img height %d", image.cols, image.rows);
        return vexa::status::kInvalidTrack;
    }
    if (vexa::util::checkColourImage(image) != vexa::status::kOk || !vexa::isTrackable(image, box)) {
        VEXA_LOG_E("img cols is %d, rows is %d, invalid input box. box x %f, y %f, width %f, height %f",
                   image.cols, image.rows, box.x, box.y, box.width, box.height);
        return vexa::status::kInvalidTrack;
    }
    return vexa::status::kOk;
}

int StapleTrackerAmba::Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result,
                              float& confidence) {
    vexa::ResponsePeak peak;
    if (const int code = track(image, box, result, peak)) return code;
    learn(image);
    confidence = peak.apce;
    return vexa::status::kOk;
}

}  // namespace vot_amba
