/*
 * Carries the colours of a small blended panorama over to the full tiles. For each tile, the ratio
 * of the blended picture to its own reduced one gives a gain, which is limited, freed of spikes
 * and smoothed at the small size. It is then stretched and multiplied into the tile, or only
 * stored when the tile has one channel. Tiles run in parallel, each writing just its own image or
 * map.
 */
#include "panorama/blend/gain_maps.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

#include "panorama/blend/turned_sphere.h"

namespace qorm::elasticflow::BlenderUtils {
namespace {

constexpr double kLowestGain = 0.7;
constexpr double kHighestGain = 1.3;

/// The gain of each pixel of a reduced tile, without spikes. Pixels beyond the panorama keep their colour.
cv::Mat rawGain(const ReducedTile& tile, const cv::Mat& blended, float offset) {
    // Starting from the tile's own picture makes the ratio exactly 1 wherever the panorama doesn't
    // cover it.
    cv::Mat target = tile.image.clone();
    const cv::Rect shown = tile.rect() & cv::Rect({}, blended.size());
    if (!shown.empty()) blended(shown).copyTo(target(shown - tile.corner));

    cv::Mat gain;
    // `applyGain` adds the same kind of offset before it multiplies and takes it off afterwards,
    // so both must match. With an offset of 10, say, 50 blended to 65 gives 75 / 60 = 1.25, and 60
    // * 1.25 - 10 is 65 again.
    cv::divide(target + cv::Scalar::all(offset), tile.image + cv::Scalar::all(offset), gain);
    // A one-channel view of the same pixels, so the limits on the next line are written into
    // `gain` itself.
    cv::Mat samples = gain.reshape(1);
    samples = cv::min(cv::max(samples, kLowestGain), kHighestGain);
    // OpenCV's median takes floats only for windows of 3 and 5.
    cv::medianBlur(gain, gain, 5);
    return gain;
}

void smoothGain(cv::Mat& gain, const ReducedTile& tile) {
    cv::Mat mask;
    cv::dilate(tile.mask, mask, cv::Mat());
    MaskedMeanFilter(gain, mask, 9);
}

void smoothGainOnSphere(cv::Mat& gain, const ReducedTile& tile, int panoWidth, bool inUpperRing) {
    // A tile as wide as the panorama goes all the way round, so its left and right edges are
    // neighbours and have to be smoothed together.
    const auto filter = gain.cols == panoWidth ? WrapMaskedMeanFilter : MaskedMeanFilter;
    filter(gain, tile.mask, inUpperRing ? 3 : 5);
}

void applyGain(const cv::Mat& gain, cv::Mat& tile) {
    const float offset = gainOffset(tile.depth());
    const EnlargedGain gains(gain, tile.size(), tile.channels());
    tbb::parallel_for(tbb::blocked_range(0, tile.rows), [&](const tbb::blocked_range<int>& rows) {
        cv::Mat values, factors;
        for (int y = rows.begin(); y < rows.end(); ++y) {
            // Gains are stretched to full height one row at a time, so that no float image of the
            // tile's full size is needed.
            gains.row(y, factors);
            tile.row(y).convertTo(values, CV_32F, 1, offset);
            cv::multiply(values, factors, values);
            values.convertTo(tile.row(y), tile.depth(), 1, -offset);
        }
    });
}

}  // namespace

EnlargedGain::EnlargedGain(const cv::Mat& gain, cv::Size size, int channels) : height_(size.height) {
    cv::resize(gain, wide_, {size.width, gain.rows});
    if (channels == 4) cv::cvtColor(wide_, wide_, cv::COLOR_BGR2BGRA);  // The alpha of floats is 1.
}

void EnlargedGain::row(int y, cv::Mat& gains) const {
    // Matches pixel centres. With 4 gain rows for 16 tile rows, row 6 lies at 6.5 / 4 - 0.5 =
    // 1.125: seven eighths of gain row 1 and one eighth of row 2. The clamp repeats the outer rows
    // at the edges.
    const double place = std::clamp((y + 0.5) * wide_.rows / height_ - 0.5, 0.0, wide_.rows - 1.0);
    const int above = cvFloor(place);
    const double share = place - above;
    cv::addWeighted(wide_.row(above), 1 - share, wide_.row(std::min(above + 1, wide_.rows - 1)), share, 0,
                    gains);
}

void MaskedMeanFilter(cv::Mat& image, const cv::Mat& mask, int window) {
    const int radius = (window - 1) / 2;
    for (int y = 0; y < image.rows; ++y) {
        for (int x = 0; x < image.cols; ++x) {
            const cv::Rect around =
                cv::Rect(x - radius, y - radius, window, window) & cv::Rect({}, image.size());
            cv::Point3f sum;
            int count = 0;
            for (int row = around.y; row < around.br().y; ++row) {
                const auto* pixels = image.ptr<cv::Point3f>(row);
                const auto* counts = mask.ptr<uchar>(row);
                for (int column = around.x; column < around.br().x; ++column) {
                    if (counts[column] == 0) continue;
                    sum += pixels[column];
                    ++count;
                }
            }
            // Without a counted pixel in its window a pixel keeps its value, which also avoids a
            // division by zero.
            if (count > 0) image.ptr<cv::Point3f>(y)[x] = sum / count;
        }
    }
}

void WrapMaskedMeanFilter(cv::Mat& image, const cv::Mat& mask, int window) {
    const int border = window / 2;
    cv::Mat wide, wideMask;
    // Each side gets columns from the opposite edge, 2 for a window of 5, and they are cut off
    // again after filtering.
    cv::copyMakeBorder(image, wide, 0, 0, border, border, cv::BORDER_WRAP | cv::BORDER_ISOLATED);
    cv::copyMakeBorder(mask, wideMask, 0, 0, border, border, cv::BORDER_WRAP | cv::BORDER_ISOLATED);
    MaskedMeanFilter(wide, wideMask, window);
    wide.colRange(border, border + image.cols).copyTo(image);
}

void CalcuGainedImages(const std::vector<ReducedTile>& reduced, const cv::Mat& blended, WarpedTiles& tiles,
                       const TurnedSphere* sphere) {
    const bool isNv12 = tiles.warped_imgs_.front().channels() == 1;
    // Tiles that are skipped below keep this neutral gain. The entries share one pixel, so they
    // have to be replaced, not written into.
    if (isNv12) tiles.gainMaps.assign(tiles.count(), cv::Mat(1, 1, CV_32FC3, cv::Scalar::all(1)));
    tbb::parallel_for(0, tiles.count(), [&](int i) {
        if (reduced[i].image.empty()) return;
        cv::Mat& tile = tiles.warped_imgs_[i];
        cv::Mat gain = rawGain(reduced[i], blended, gainOffset(tile.depth()));
        if (sphere) {
            // Smoothing reads the mask at the gain's own rows and columns, so it comes before the
            // gain is turned back.
            smoothGainOnSphere(gain, reduced[i], blended.cols, isInUpperRing(tiles.count(), i));
            sphere->turnBack(gain, reduced[i], i);
        } else {
            smoothGain(gain, reduced[i]);
        }
        if (isNv12) {
            tiles.gainMaps[i] = gain;
        } else {
            applyGain(gain, tile);
        }
    });
}

}  // namespace qorm::elasticflow::BlenderUtils
