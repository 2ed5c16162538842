/*
 * Draws each track's box with its id, a list of the ids with their scores at the lower left, and
 * the update's number and a crowding mark at the top, straight into the given image.
 */
#include "tracking/recovery/distractor_view.h"

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "tracking/common/drawing.h"

namespace vexa {

void DrawDistractorTracks(cv::Mat& image, std::span<const DistractorTrack> tracks, int update,
                          bool isCrowded) {
    const auto write = [&](const std::string& text, cv::Point place, double size, const cv::Scalar& colour,
                           int thickness) {
        cv::putText(image, text, place, cv::FONT_HERSHEY_SIMPLEX, size, colour, thickness);
    };
    const cv::Scalar cyan(255, 255, 0);
    write(std::to_string(update), {5, 25}, 0.8, cyan, 2);
    if (isCrowded) write("crowded", {image.cols - 125, 25}, 0.8, cyan, 2);

    // The list ends one line above the bottom: with 4 tracks in 480 rows the first text stands at
    // 380 and the last at 455.
    int line = image.rows - 25 * static_cast<int>(tracks.size());
    for (const DistractorTrack& track : tracks) {
        const cv::Scalar colour = GetPaletteColor(track.id());
        const int thickness = track.missedUpdates() == 0 ? 2 : 1;
        const cv::Rect box = track.box();
        cv::rectangle(image, box, colour, thickness);
        write(std::to_string(track.id()), box.tl() - cv::Point(0, 8), 0.5, colour, thickness);
        write(cv::format("%d=%.2f", track.id(), track.score()), {5, line}, 0.6, colour, 1);
        line += 25;
    }
}

}  // namespace vexa
