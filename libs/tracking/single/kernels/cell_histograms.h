#pragma once

#include <vector>

#include "tracking/single/kernels/row_gradients.h"

namespace vexa {

/// How strong an image's edges are in each direction, for each square cell of its pixels. Pixels that fill no
/// cell are left out.
class CellHistograms {
public:
    enum class Directions { Nearest, Sectors };

    struct Settings {
        int cellSize = 4;
        int bins = 0;  ///< They divide the full circle; `Sectors` needs 8.
        Directions directions = Directions::Nearest;
        bool interpolated = true;  ///< A pixel counts for the four cells around it, not only for its own.
    };

    /// An image with several channels gives the strongest edge among them.
    void compute(const cv::Mat& image, const Settings& settings);

    [[nodiscard]] cv::Size cells() const { return cells_; }
    /// A row for each bin, with an element for each cell.
    [[nodiscard]] const cv::Mat1f& rows() const { return rows_; }

private:
    /// How a pixel's column or row divides its strength between a cell and the next one.
    struct Share {
        int cell;  ///< Counted from 1: cell 0 and the one after the last lie outside the image.
        float here;
        float next;
    };

    void fillShares(std::vector<Share>& shares, int cells) const;
    void findEdges(int row);
    void count(const Share& down);
    void collect();

    Settings settings_;
    cv::Size cells_;
    cv::Mat pixels_;
    RowGradients gradients_;
    std::vector<float> strengths_;
    std::vector<float> angles_;
    std::vector<int> bins_;
    std::vector<Share> acrossShares_;
    std::vector<Share> downShares_;
    std::vector<float> counts_;  ///< The bins of each cell, and of those around the image.
    cv::Mat1f rows_;
};

}  // namespace vexa
