#pragma once

#include <vector>

#include "panorama/blend/gain_maps.h"

namespace qorm::elasticflow::BlenderUtils {

/// The frame in which the colours of a full sphere are evened out. It is turned by a quarter, so that the
/// tiles that meet at the zenith and at the nadir become ordinary neighbours, and its left and right edges
/// meet.
class TurnedSphere {
public:
    /// The scale, or the next larger one, at which a panorama of this width has an even width.
    [[nodiscard]] static double evenScale(int width, double scale);

    /// Moves the tiles of a reduced panorama of this width into the frame. Those that cover nothing become
    /// empty.
    TurnedSphere(std::vector<ReducedTile>& tiles, int width);

    [[nodiscard]] cv::Size size() const { return backwards_.size(); }

    /// MLPBlender across the edges, for components of the frame's size.
    Status blendAround(std::vector<cv::Mat> components, cv::Mat& blended) const;

    /// Moves a plane that lies on the turned tile back to where the tile was.
    void turnBack(cv::Mat& plane, const ReducedTile& turned, int index) const;

private:
    cv::Mat backwards_;             ///< The rotation table that undoes the turn.
    std::vector<cv::Rect> places_;  ///< Of the tiles before the turn.
};

}  // namespace qorm::elasticflow::BlenderUtils
