#pragma once

#include <optional>
#include <string>
#include <vector>

#include "service/overlay/layers/overlay_layer.h"

namespace korva::vcam {

/// A still image, or a GIF that loops for ever. A file that can't be read isn't tried again.
class ImageLayer final : public IOverlayLayer {
public:
    bool UploadIfNeeded(const OverlayLayerSettings& settings) override;
    Texture* GetTexture(std::chrono::milliseconds time) override;

private:
    struct Frame {
        cv::Mat picture;
        std::chrono::milliseconds end{};  ///< From the animation's start.
    };

    void LoadStatic();
    void LoadAnimated();
    void Clear();

    std::string path_;  ///< Of the file that was tried last.
    int id_ = 0;        ///< For the log, which must not tell the names of the user's files.
    std::vector<Frame> frames_;
    std::optional<std::chrono::milliseconds> start_;
    Texture texture_;
};

}  // namespace korva::vcam
