#pragma once

#include <optional>

#include "service/effects/background_replacer.h"

namespace korva::vcam {

/// Plays a video in a loop in the room's place. While its file can't be opened the room is blurred, and each
/// frame tries again.
class ReplaceVideoEffect final : public IEffect {
public:
    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    void OnInterruption() override { replacer_.forgetWaitingFrame(); }
    ControlType GetControlType() const override;
    ControlType AppliedType() const override;

private:
    bool OpenVideoBackground(SharedFxContext& context, const BackgroundFile& file);

    BackgroundReplacer replacer_;
    /// The video's latest picture. It stays while the decoder lags behind, so that the person doesn't
    /// stutter.
    cv::Mat background_;
    std::optional<BackgroundFile> opened_;
    bool openedForGpu_ = false;
};

}  // namespace korva::vcam
