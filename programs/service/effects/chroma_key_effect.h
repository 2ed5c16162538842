#pragma once

#include <optional>
#include <string_view>

#include "effects/chroma_key/screen.h"
#include "service/effects/background_replacer.h"

namespace zurn::bokeh_blur {
class ChromaKeyFilterWrapper;
}

namespace korva::vcam {

/// Red, green and blue of "#RRGGBB"; green for any other text.
[[nodiscard]] cv::Scalar ParseKeyColor(std::string_view text);

/// Puts a picture or a video in the place of a green or blue screen. A graphics card keys one frame while the
/// next one comes, which delays the picture by a frame; the processor doesn't. A background that can't be
/// loaded is tried again with each frame, and the one before stays. Where no such screen is behind the
/// person, keying would show the room: the person is cut out instead, until it is there. Where it ends in the
/// picture, only people stay beside it.
class ChromaKeyEffect final : public IEffect {
public:
    ChromaKeyEffect();
    ~ChromaKeyEffect() override;

    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    void OnInterruption() override;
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
    void followScreen(SharedFxContext& context, const Background& background);
    bool hideRoomBeside(SharedFxContext& context);

    std::unique_ptr<zurn::bokeh_blur::ChromaKeyFilterWrapper> filter_;
    bool onGpu_ = false;
    bool gpuFailed_ = false;  ///< The processor keys until another effect is chosen.
    cv::Mat background_;      ///< RGBA, as the filter has it.
    std::optional<BackgroundFile> loaded_;
    bool videoMode_ = false;
    cv::Mat work_, keyed_;             ///< I420.
    cv::Size size_;                    ///< Of the last frame.
    int slot_ = 0;                     ///< Takes the next frame: 0 or 1.
    bool primed_ = false;              ///< The other slot holds the frame before.
    qorm::bokeh_blur::Screen screen_;  ///< In the last frame, with room beside it that was there just before.
    bool somebodyBeside_ = false;      ///< There may have been in the last frame.
    BackgroundReplacer roomHider_;     ///< Works only while the screen ends in the picture.
    std::unique_ptr<IEffect> cutter_;  ///< Does the work while no screen is behind the person.
    int sightings_ = 0;                ///< In how many frames in a row the screen was seen.
};

}  // namespace korva::vcam
