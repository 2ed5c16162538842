#pragma once

#include <memory>
#include <optional>

#include <opencv2/core/mat.hpp>

#include "service/stages/effects.h"

namespace zurn::bokeh_blur {
class BokehWrapper;
}

namespace korva::vcam {

/// Blurs the room behind the person.
class BokehEffect final : public IEffect {
public:
    /// Person blurs all but the person alike; Depth blurs more what is farther away.
    enum class Mode { Person = kStandardBlur, Depth = kProBlur };

    BokehEffect();
    ~BokehEffect() override;

    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    void OnInterruption() override;
    ControlType GetControlType() const override;

private:
    bool prepare(SharedFxContext& context, Mode mode, cv::Size size);
    bool InitBokehConfig(SharedFxContext& context, Mode mode, cv::Size size);
    bool initBlur(cv::Size size);
    /// Empty when there is no blurred picture yet, or the blur has failed.
    cv::Mat blur(int strength);
    void releaseModels();

    std::unique_ptr<zurn::bokeh_blur::BokehWrapper> wrapper_;
    std::optional<int> wantedMode_;  ///< Nothing until the first picture after this effect was chosen.
    Mode mode_ = Mode::Person;
    cv::Size modelSize_;
    cv::Size blurSize_;
    cv::Mat work_;
    cv::Mat waiting_;  ///< The pixels of the picture that the wrapper still holds.
};

}  // namespace korva::vcam
