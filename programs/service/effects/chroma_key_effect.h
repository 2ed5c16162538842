#pragma once

#include <optional>
#include <string_view>

#include "service/effects/background_replacer.h"

namespace zurn::bokeh_blur {
class ChromaKeyFilterWrapper;
}

namespace korva::vcam {

/// Red, green and blue of "#RRGGBB"; green for any other text.
[[nodiscard]] cv::Scalar ParseKeyColor(std::string_view text);

/// Puts a picture or a video in the place of a green or blue screen. A graphics card keys one frame while the
/// next one comes, which delays the picture by a frame; the processor doesn't. A background that can't be
/// loaded is tried again with each frame, and the one before stays. Where there is no such screen, the person
/// is cut out instead, until it is there or the user chooses another key or background.
class ChromaKeyEffect final : public IEffect {
public:
    ChromaKeyEffect();
    ~ChromaKeyEffect() override;

    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    void OnInterruption() override { primed_ = false; }
    ControlType GetControlType() const override;
    ControlType AppliedType() const override;

private:
    bool EnsureFilterCreated(const Capabilities& can);
    bool PrepareFilter(SharedFxContext& context, const PipelineFrame& frame);
    bool LoadImageBackground(const BackgroundFile& file);
    bool LoadVideoBackground(SharedFxContext& context, const BackgroundFile& file);
    void followVideo(SharedFxContext& context, const PipelineFrame& frame);
    void setBackground(const cv::Mat& rgba);
    bool key(const ChromaKeyConfig& key);
    bool keyOnGpu(const ChromaKeyConfig& key);
    bool keyOnProcessor(const ChromaKeyConfig& key);
    void giveUpGpu();
    bool misses(const Background& background);
    bool screenIsBack(SharedFxContext& context, const PipelineFrame& frame);

    std::unique_ptr<zurn::bokeh_blur::ChromaKeyFilterWrapper> filter_;
    bool onGpu_ = false;
    bool gpuFailed_ = false;  ///< The processor keys until another effect is chosen.
    cv::Mat background_;      ///< RGBA, as the filter has it.
    std::optional<BackgroundFile> loaded_;
    bool videoMode_ = false;
    cv::Mat work_, keyed_;  ///< I420.
    cv::Mat keyedFrom_;     ///< The picture of which keyed_ was made.
    cv::Mat uploaded_;      ///< The one that the graphics card has now.
    cv::Size size_;         ///< Of the last frame.
    int slot_ = 0;          ///< Takes the next frame: 0 or 1.
    bool primed_ = false;   ///< The other slot holds the frame before.
    int unkeyed_ = 0;       ///< Frames in a row in which hardly anything had the key's colour.
    std::optional<Background> withoutScreen_;  ///< The choice for which there is no screen.
    std::unique_ptr<IEffect> cutter_;
    int cutOut_ = 0;     ///< Frames since then.
    int sightings_ = 0;  ///< How often in a row the screen was seen again.
};

}  // namespace korva::vcam
