/*
 * Joins the tiles of a sweep into a panorama with an ElasticBlender and later uses the angle maps
 * to find where a rectangle of the live picture lies on it. Both uses open a blender for the size
 * of the source pictures. Stitching configures it, feeds the tiles in the order it asks for,
 * blends and fetches the maps. A stop makes it give up with an empty result.
 */
#include "desktop/areas/sweep/stitching.h"

#include "desktop/common/log.h"

namespace Webcam {
namespace {

using qorm::elasticflow::ElasticBlender;

constexpr float kMapScale = 3;
/// Of the picture's longer side without zoom, in degrees.
constexpr float kFieldOfView = 67.3F;
constexpr int kSpherical = 0;

bool open(ElasticBlender& blender, cv::Size frame) {
    const bool opened =
        blender.Open(frame.width, frame.height, ElasticBlender::kRoomSweep, kMapScale, ElasticBlender::kCpu)
            .ok();
    if (!opened) LOG_E() << "failed to open blender";
    return opened;
}

bool prepare(ElasticBlender& blender, float pitch, const std::function<void(double)>& progress) {
    const auto tell = [progress](float share) {
        LOG_I() << "=====> Progress rate: " << share * 100 << "%";
        progress(share);
    };
    blender.SetWarpMode(kSpherical);
    // The chain ends at the first setting that is refused, and Init() comes last because it works
    // with the settings before it.
    const bool ready = blender.SetPixelFormat(qorm::ePixelFormat::BGR24).ok() &&
                       blender.SetPitchOffset(pitch).ok() && blender.SetORQFov(kFieldOfView, false).ok() &&
                       blender.SetProgressCallBack(tell).ok() && blender.Init().ok();
    if (!ready) LOG_E() << "failed to init blender";
    return ready;
}

bool feed(ElasticBlender& blender, const std::vector<cv::Mat>& tiles, const std::stop_token& stop) {
    for (int step = 0; step < std::ssize(tiles); ++step) {
        // The blender chooses the order. If it answers 3 at step 0, the fourth tile goes in first.
        // The id is checked because it is used as an index.
        const int id = blender.GetBlendId(step);
        if (id < 0 || id >= std::ssize(tiles)) {
            LOG_E() << "invalid blend id: " << id;
            return false;
        }
        const qorm::Status status = blender.Feed(tiles[static_cast<std::size_t>(id)]);
        if (stop.stop_requested()) return false;
        // Wanting more input is normal until the last tile. Other failures are logged and the
        // feeding goes on; the status of Blend() then decides.
        if (!status.ok() && status.code != qorm::Status::kNeedsMoreInput) LOG_E() << "failed to feed image";
    }
    return true;
}

}  // namespace

std::optional<Panorama> stitchRow(const std::vector<cv::Mat>& tiles, float pitch, const std::stop_token& stop,
                                  const std::function<void(double)>& progress) {
    // Takes the first tile's size for all, so there must be at least one tile.
    Panorama panorama{.maps = {.frameSize = tiles.front().size()}};
    ElasticBlender blender;
    if (!open(blender, panorama.maps.frameSize) || !prepare(blender, pitch, progress)) return std::nullopt;
    // Runs Cancel() on the thread that requests the stop, which can interrupt a long call here.
    // Declared after the blender, it is destroyed first and never reaches a dead one.
    const std::stop_callback cancel(stop, [&blender] { blender.Cancel(); });
    if (!feed(blender, tiles, stop)) return std::nullopt;
    const qorm::Status status = blender.Blend(panorama.picture, /*is_preview=*/false);
    if (stop.stop_requested()) return std::nullopt;
    blender.GetPanoAngleMap(panorama.maps.yaw, panorama.maps.pitch);
    if (status.ok() && !panorama.picture.empty() && !panorama.maps.yaw.empty()) return panorama;
    LOG_E() << "failed to blend the pano image: " << status;
    return std::nullopt;
}

PanoramaMap::PanoramaMap(AngleMaps maps) : maps_(std::move(maps)) {
    open(blender_, maps_.frameSize);  // One that isn't open finds no points.
}

std::optional<QRect> PanoramaMap::placeOnStrip(QRect inFrame, SweepPath::Direction direction) {
    const cv::Point topLeft(inFrame.x(), inFrame.y());
    const cv::Point bottomRight = topLeft + cv::Point(inFrame.width(), inFrame.height());
    std::vector<cv::Point> corners = blender_.ImgPoints2PanoPoints(
        {topLeft, bottomRight}, direction.yaw, direction.pitch, 0, kFieldOfView, maps_.yaw, maps_.pitch);
    if (corners.size() != 2) return std::nullopt;
    // A corner beyond the panorama's end comes back at its other end.
    if (corners[1].x < corners[0].x) {
        // The side on which the camera looks tells which part to keep. With 1000 columns and
        // corners at 950 and 40, a negative yaw gives 0 to 40, any other 950 to 999.
        if (direction.yaw < 0) {
            corners[0].x = 0;
        } else {
            corners[1].x = maps_.yaw.cols - 1;
        }
    }
    const auto onStrip = [this](cv::Point point) {
        // Multiplies before it divides, as whole numbers would otherwise drop to 0. Column 250 of
        // 1000 lands at a quarter of the strip.
        return QPoint(point.x * kPanoramaStrip.width() / maps_.yaw.cols,
                      point.y * kPanoramaStrip.height() / maps_.yaw.rows);
    };
    return QRect(onStrip(corners[0]), onStrip(corners[1]));
}

}  // namespace Webcam
