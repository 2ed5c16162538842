#include "panorama/geometry/used_columns.h"

#include <opencv2/core.hpp>

namespace qorm::elasticflow {

std::vector<cv::Range> usedColumns(const cv::Mat& mask) {
    cv::Mat1b used;
    cv::reduce(mask, used, 0, cv::REDUCE_MAX);
    cv::Range gap(0, 0);
    for (int x = 0, previous = -1; x < used.cols; ++x) {
        if (used(x) == 0) continue;
        if (previous >= 0 && x - previous - 1 > gap.size()) gap = {previous + 1, x};
        previous = x;
    }
    if (gap.size() <= mask.cols / 2) return {cv::Range(0, mask.cols)};
    // A 16th of a turn is more than a warp moves a pixel, or the blend's filters reach.
    const int margin = mask.cols / 16;
    return {cv::Range(0, gap.start + margin), cv::Range(gap.end - margin, mask.cols)};
}

}  // namespace qorm::elasticflow
