#pragma once

#include <memory>

#include <opencv2/core/types.hpp>

#include "service/stages/capabilities.h"

namespace vexa {
class DepthEstimator;
struct ModelChoice;
class Segmentor;
}  // namespace vexa

namespace korva::vcam {

/// Makes the models of the effects, each on the engine that suits this PC. Null, after a line in the log,
/// when a model can't be loaded. For the effect stage's thread.
class EffectModels {
public:
    /// The capabilities are first read when a model is asked for.
    explicit EffectModels(const Capabilities& capabilities);

    /// The light matting model for pictures of this size. The first call finds out whether the graphics card
    /// can be trusted with it.
    [[nodiscard]] std::shared_ptr<vexa::Segmentor> CreateCPUSegmentorModel(cv::Size picture);
    /// The finer one, for PCs with a strong graphics card.
    [[nodiscard]] std::shared_ptr<vexa::Segmentor> CreateGpuSegmentModel(cv::Size picture) const;
    [[nodiscard]] std::shared_ptr<vexa::Segmentor> CreateDepthSegmentorModel() const;
    [[nodiscard]] std::shared_ptr<vexa::DepthEstimator> CreateDepthEstimator() const;

private:
    void checkCpuModel();
    [[nodiscard]] vexa::ModelChoice depthModeChoice(const char* version) const;

    const Capabilities& can_;
    bool cpuModelChecked_ = false;
    bool useCpu_ = false;
    int gpuMode_;
};

}  // namespace korva::vcam
