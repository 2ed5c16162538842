#pragma once

#include <optional>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "effects/whiteboard/board_alignment.h"
#include "service/stages/effects.h"
#include "vcam/whiteboard_file.h"

namespace korva::vcam {

/// Fills the picture with the whiteboard that the desktop program has chosen, as if seen from straight ahead.
/// While its file names no board, pictures stay as they are. While its corners don't fit the picture, viewers
/// keep the last one.
class SmartWhiteboardEffect final : public IEffect {
public:
    Result Apply(SharedFxContext& context, PipelineFrame& frame) override;
    void ReleaseResources(SharedFxContext& context) override;
    ControlType GetControlType() const override;

private:
    /// The file isn't watched: it is read again when one of these changes.
    struct Source {
        std::string path;
        int fileRevision = 0;
        cv::Size size;
        WhiteboardFile::Mirroring mirroring;
        bool operator==(const Source&) const = default;
    };

    /// Warping the planes one by one spares two conversions. Those of the colours have half the size.
    struct PlaneWarp {
        double black = 0;
        vexa::aimeeting::BoardAlignment processor;
        std::vector<cv::Point2f> corners;  ///< Of the chosen board, in pixels.
    };

    void LoadJson(const Source& source);

    std::optional<Source> source_;
    bool fits_ = true;  ///< The boards were found in a picture of this shape.
    PlaneWarp brightness_{.black = 16};
    PlaneWarp colours_{.black = 128};
    cv::Mat plain_;
};

}  // namespace korva::vcam
