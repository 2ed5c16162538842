#pragma once

#include <memory>
#include <string>

#include <opencv2/core/types.hpp>

#include "platform/system/shared_library.h"
#include "service/stages/effects.h"

namespace BYTED_EFFECT {
class EffectHandle;
}

namespace korva::vcam {

/// Lets the beauty engine treat an I420 picture, which leaves as BGRA. It passes untouched without a style or
/// a template, at 4K, and where the engine can't be started; that is tried again with each picture.
class BeautyEffect final : public IPictureEffect {
public:
    explicit BeautyEffect(std::string eglLibrary = platform::SharedLibrary::eglName(),
                          std::string glesLibrary = platform::SharedLibrary::glesName());
    ~BeautyEffect() override;

    void Apply(SharedFxContext& context, PipelineFrame& frame) override;

private:
    bool ensureHandle(cv::Size size);
    void chooseStyle(const std::string& style);
    void setStrengths(const PictureEffects& beauty);
    void process(SharedFxContext& context, PipelineFrame& frame);

    std::string eglLibrary_;
    std::string glesLibrary_;
    std::unique_ptr<BYTED_EFFECT::EffectHandle> handle_;
    cv::Size size_;      ///< The size for which the handle was made.
    std::string style_;  ///< Whose node the engine has.
};

}  // namespace korva::vcam
