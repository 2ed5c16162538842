#pragma once

#include <QRect>
#include <functional>
#include <optional>
#include <stop_token>
#include <vector>

#include "desktop/areas/sweep/panorama.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "panorama/elastic_blender.h"

/// What the editor asks of the stitcher. Failures are logged.
namespace Webcam {

/// Joins the BGR pictures of all stops of a sweep, which looked `pitch` degrees above its row. `progress`
/// hears values from 0 to 1. Nothing on failure, and soon after a stop is requested.
[[nodiscard]] std::optional<Panorama> stitchRow(const std::vector<cv::Mat>& tiles, float pitch,
                                                const std::stop_token& stop,
                                                const std::function<void(double)>& progress);

/// Finds what a camera sees in a panorama that was stitched earlier. For one thread at a time.
class PanoramaMap {
public:
    explicit PanoramaMap(AngleMaps maps);

    /// Of the pictures from which the panorama was made.
    [[nodiscard]] QSize frameSize() const { return {maps_.frameSize.width, maps_.frameSize.height}; }
    /// Where a rectangle of such a picture, taken in this direction, lies on the unmirrored strip.
    [[nodiscard]] std::optional<QRect> placeOnStrip(QRect inFrame, SweepPath::Direction direction);

private:
    AngleMaps maps_;
    qorm::elasticflow::ElasticBlender blender_;
};

}  // namespace Webcam
