#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include <opencv2/core/types.hpp>

#include "tracking/configurations/config.h"
#include "tracking/detection/heads/cell.h"
#include "tracking/geometry/priors.h"

namespace vexa::mmdet {

/// The grids that a model lays over its input, one for each stride.
class FeatureLevels {
public:
    /// What a head expects of the outputs of one role.
    struct Expected {
        const char* role;
        const FeatureMaps& maps;
        int channels;
        int surplus = 0;            ///< How many more channels may follow, which are not read.
        bool columnsFirst = false;  ///< The dimensions are columns, channels, rows.
    };

    FeatureLevels(const MMDetectionConfig& config, std::span<const float> strides);

    [[nodiscard]] cv::Size input() const { return input_; }
    [[nodiscard]] const std::vector<cv::Size>& grids() const { return grids_; }
    /// The point of each cell, at `Place::index`.
    [[nodiscard]] std::vector<PriorPoint> points(float offset) const;

    /// Whether all roles have equally many maps, each of its level's size. The first misfit is logged.
    [[nodiscard]] bool fit(std::initializer_list<Expected> roles) const;

    /// Visits the places of maps that fit: level by level, row by row, anchor by anchor.
    void forEachPlace(const FeatureMaps& maps, int anchorsPerCell, const auto& visit) const {
        int index = 0;
        for (int level = 0; level < std::ssize(maps); ++level) {
            const int cells = grids_[level].area();
            for (int cell = 0; cell < cells; ++cell) {
                for (int anchor = 0; anchor < anchorsPerCell; ++anchor)
                    visit(Place{level, cell, cells, anchor, index++});
            }
        }
    }

private:
    cv::Size input_;
    std::vector<float> strides_;
    std::vector<cv::Size> grids_;
};

}  // namespace vexa::mmdet
