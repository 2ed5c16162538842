/*
 * Blends tiles into one panorama by a weighted mean at each pixel. TemplateBlender picks the tile
 * reader and the sample type, and blend works through the region's rows in parallel. For a row,
 * mixRow adds the weighted colours of the tiles that cross it, then writeRow divides by the
 * weights and fills the coverage mask. RgbTiles and Nv12Tiles offer the same row function, so the
 * mixing does not depend on the format. The masks must already have the tiles' sizes.
 */
#include <algorithm>
#include <limits>

#include <opencv2/core.hpp>
#include <opencv2/core/hal/intrin.hpp>
#include <tbb/parallel_for.h>

#include "image/cv/kernel_tools.h"
#include "panorama/blend/blend_tools.h"
#include "panorama/blend/gain_maps.h"

namespace qorm::elasticflow::BlendTools {
namespace {

/// What a pixel without a tile holds, also in a panorama of 16 bits.
constexpr int kUncovered = 255;

/// Three colours and a 1. In a weighted sum of them, the last lane is the sum of the weights.
using Colour = cv::v_float32x4;

/// Tiles whose colours are corrected already.
template <class Sample>
class RgbTiles {
public:
    // Keeps a reference to the list, so the tiles must outlive this object.
    explicit RgbTiles(const WarpedTiles& tiles) : images_(tiles.warped_imgs_) {}

    /// A function from a column of the tile's row to its colour.
    [[nodiscard]] auto row(int tile, int y) const {
        return [samples = images_[tile].template ptr<Sample>(y), step = images_[tile].channels()](int x) {
            const Sample* pixel = samples + std::ptrdiff_t{x} * step;
            return cv::v_cvt_f32(cv::v_int32x4(pixel[0], pixel[1], pixel[2], 1));
        };
    }

private:
    const std::vector<cv::Mat>& images_;
};

/// NV12 tiles, of which only the pixels that a mask selects are converted and corrected.
class Nv12Tiles {
public:
    Nv12Tiles(const WarpedTiles& tiles, const FrameFormat& format)
        : coefficients_(kCoefficients.select(format.nv12_cvt_opt_b_ != 0, format.nv12_cvt_opt_a_ != 0)) {
        // The gains take their size from the luma plane, so the planes come first. There must be a
        // gain map for each tile, which TemplateBlender checks beforehand.
        for (int i = 0; i < tiles.count(); ++i) {
            planes_.emplace_back(tiles.warped_imgs_[i]);
            gains_.emplace_back(tiles.gainMaps[i], planes_.back().luma.size(), 3);
        }
    }

    [[nodiscard]] auto row(int tile, int y) const {
        cv::Mat gains;
        gains_[tile].row(y, gains);
        // The captured matrix header keeps the row of gains alive. Four luma pixels share a chroma
        // pair: column 5 of row 7 reads pair 2 of row 3.
        return [this, gains, luma = planes_[tile].luma.ptr<uchar>(y),
                chroma = planes_[tile].chroma.ptr<cv::Vec2b>(y / 2)](int x) {
            // The offset is taken off again after the gain, so a gain of 1 changes nothing. The
            // result may leave the range of a byte; writeRow clips it after the mean.
            const auto offset = cv::Vec3f::all(BlenderUtils::gainOffset(CV_8U));
            const cv::Vec3f bgr =
                (toBgr(luma[x], chroma[x / 2]) + offset).mul(gains.ptr<cv::Vec3f>()[x]) - offset;
            return Colour(bgr[0], bgr[1], bgr[2], 1);
        };
    }

private:
    static constexpr ByStandard<YUVtoRGBCoeffs> kCoefficients{kFromBt601Full, kFromBt601Limited,
                                                              kFromBt709Full, kFromBt709Limited};

    [[nodiscard]] cv::Vec3f toBgr(int luma, cv::Vec2b chroma) const {
        const YUVtoRGBCoeffs& k = coefficients_;
        const int y = (luma - k.y_offset) * k.ky;
        const int u = chroma[0] - kNeutralChroma;
        const int v = chroma[1] - kNeutralChroma;
        // The channels become whole bytes before the gain is applied. With neutral chroma u and v
        // are 0, so all three are equal and the pixel is grey.
        return cv::Vec3b(saturated(rounded(y + k.bu * u)), saturated(rounded(y + k.gu * u + k.gv * v)),
                         saturated(rounded(y + k.rv * v)));
    }

    YUVtoRGBCoeffs coefficients_;
    std::vector<Nv12Planes> planes_;
    std::vector<BlenderUtils::EnlargedGain> gains_;
};

/// Adds what the tiles give to `line`, a row of the blend region.
template <class Source>
void mixRow(const WarpedTiles& tiles, const Source& source, cv::Rect line, Colour* sums) {
    for (int i = 0; i < tiles.count(); ++i) {
        const cv::Rect part = tiles.rect(i) & line;
        if (part.empty()) continue;
        const cv::Point inTile = part.tl() - tiles.corners_[i];
        const auto* weights = tiles.warped_masks_[i].ptr<uchar>(inTile.y);
        const auto colourAt = source.row(i, inTile.y);
        Colour* sum = sums + (part.x - line.x);
        for (int x = inTile.x; x < inTile.x + part.width; ++x, ++sum) {
            // The 1 in the last lane gathers the weights: 100 at weight 255 and 200 at weight 85
            // sum to 42500 over 340, a mean of 125. Skipping a weight of 0 also saves the colour
            // conversion.
            if (weights[x] != 0) *sum += colourAt(x) * cv::v_setall_f32(weights[x]);
        }
    }
}

template <class Sample>
void writeRow(const std::vector<Colour>& sums, int channels, Sample* pixel, uchar* covered) {
    // This fills a fourth channel too. Only three values are copied below, so it stays 255 in
    // covered pixels as well.
    std::fill_n(pixel, sums.size() * channels, kUncovered);
    const cv::v_float32x4 brightest = cv::v_setall_f32(std::numeric_limits<Sample>::max());
    for (const Colour& sum : sums) {
        const cv::v_float32x4 weight = cv::v_broadcast_element<3>(sum);
        const bool isCovered = weight.get0() > 0;
        // Without any weight the mean would be 0 / 0, so such a pixel keeps the fill.
        if (isCovered) {
            int mean[4];
            cv::v_store(mean,
                        cv::v_round(cv::v_min(cv::v_max(sum / weight, cv::v_setzero_f32()), brightest)));
            std::copy_n(mean, 3, pixel);
        }
        *covered++ = isCovered ? 255 : 0;
        pixel += channels;
    }
}

template <class Sample, class Source>
void blend(const WarpedTiles& tiles, const Source& source, int channels, cv::Mat& pano, cv::Mat& mask) {
    const cv::Rect region = tiles.blendRegion();
    pano = cv::Mat(region.size(), CV_MAKETYPE(cv::DataType<Sample>::depth, channels));
    mask = cv::Mat(region.size(), CV_8UC1);
    tbb::parallel_for(tbb::blocked_range(0, region.height), [&](const tbb::blocked_range<int>& rows) {
        std::vector<Colour> sums;
        for (int y = rows.begin(); y < rows.end(); ++y) {
            // mixRow only adds, so the sums must start from zero for each row. The buffer is
            // reused within a block of rows and not shared between blocks.
            sums.assign(region.width, cv::v_setzero_f32());
            mixRow(tiles, source, {region.x, region.y + y, region.width, 1}, sums.data());
            writeRow(sums, channels, pano.ptr<Sample>(y), mask.ptr<uchar>(y));
        }
    });
}

}  // namespace

Status TemplateBlender(const WarpedTiles& tiles, const FrameFormat& format, cv::Mat& pano, cv::Mat& mask) {
    if (const Status supported = format.checkSupported(); !supported.ok()) return supported;
    // The first tile's type stands for all of them; an empty list has no front() to ask.
    const int type = tiles.count() > 0 ? tiles.warped_imgs_.front().type() : CV_8UC3;
    // NV12 input without a gain map for each tile falls through: tiles that are colour pictures by
    // now are blended by type, and single-channel ones fail.
    if (format.isNv12() && std::ssize(tiles.gainMaps) == tiles.count()) {
        blend<uchar>(tiles, Nv12Tiles(tiles, format), 3, pano, mask);
    } else if (type == CV_16UC3) {
        blend<ushort>(tiles, RgbTiles<ushort>(tiles), 3, pano, mask);
    } else if (type == CV_8UC3 || type == CV_8UC4) {
        blend<uchar>(tiles, RgbTiles<uchar>(tiles), CV_MAT_CN(type), pano, mask);
    } else {
        return Status(Status::kInvalidParam, "tiles have neither colours nor gain maps");
    }
    return success();
}

// Gives one entry per tile in feed order, (-1, -1) where the tile's rectangle misses the point;
// the masks are not asked. The point is in the coordinates of the corners: for a tile at (100,
// 50), (130, 60) becomes (30, 10).
std::vector<cv::Point> PanoPointToFramePoints(const WarpedTiles& tiles, cv::Point point) {
    std::vector<cv::Point> points;
    for (int i = 0; i < tiles.count(); ++i)
        points.push_back(tiles.rect(i).contains(point) ? point - tiles.corners_[i] : cv::Point(-1, -1));
    return points;
}

}  // namespace qorm::elasticflow::BlendTools
