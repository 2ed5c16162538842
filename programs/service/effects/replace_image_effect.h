#pragma once

#include <optional>

#include "service/effects/background_replacer.h"

namespace korva::vcam {

/// Puts a picture in the room's place. Without one the room is blurred. A file that can't be loaded is tried
/// again with each frame.
class ReplaceImageEffect final : public IEffect {
public:
    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    void OnInterruption() override { replacer_.forgetWaitingFrame(); }
    ControlType GetControlType() const override;
    ControlType AppliedType() const override;

private:
    bool LoadImageBackground(const BackgroundFile& file);
    void refitBackground(cv::Size size);

    BackgroundReplacer replacer_;
    cv::Mat background_;  ///< I420, fitted to the frames. It stays when the next file is missing.
    std::optional<BackgroundFile> loaded_;
};

}  // namespace korva::vcam
