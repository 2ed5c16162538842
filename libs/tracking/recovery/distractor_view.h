#pragma once

#include <span>

#include <opencv2/core/mat.hpp>

#include "tracking/recovery/distractor_track.h"

namespace vexa {

/// Marks the people that a `DistractorTracker` knows, for a debug picture: those seen in the last update with
/// thick lines. `update` is the update's number.
void DrawDistractorTracks(cv::Mat& image, std::span<const DistractorTrack> tracks, int update,
                          bool isCrowded);

}  // namespace vexa
