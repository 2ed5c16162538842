/*
 * Draws pictures for debugging: the stored samples of both signs, and for each query box its
 * nearest samples with their weights and scores. Everything is put together from tiles, joined to
 * the right into rows and downwards into a view, which is then shown and, given a file name,
 * written. Joining needs equal heights within a row and equal widths between rows, so places
 * without a picture are filled with grey tiles.
 */
#include "tracking/reid/sample_views.h"

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/engines/pictures.h"

namespace vexa {
namespace {

// The colours are in BGR order.
const cv::Scalar kGrey(128, 128, 128);
const cv::Scalar kGreen(0, 180, 0);
const cv::Scalar kRed(0, 0, 180);
const cv::Scalar kBlue(150, 0, 0);
const cv::Scalar kQueryBlue(180, 0, 0);
constexpr int kGalleryRows = 3;
constexpr int kBorder = 5;
constexpr int kCaptionHeight = 30;
constexpr int kLineHeight = 30;

cv::Mat grey(cv::Size size) {
    return {size, CV_8UC3, kGrey};
}

void print(cv::Mat& image, const std::string& text, cv::Point place, double scale, const cv::Scalar& colour) {
    cv::putText(image, text, place, cv::FONT_HERSHEY_COMPLEX, scale, colour, 2, cv::LINE_8);
}

/// Grey if there is no picture.
cv::Mat resized(const cv::Mat& picture, cv::Size size) {
    cv::Mat result = grey(size);
    if (!picture.empty()) cv::resize(util::toBgr(picture), result, size);
    return result;
}

// The cell is 6 wider and 20 higher than `sampleSize`. A sample that fits keeps its size and is
// centred: with 64 x 128 the cell is 70 x 148, and a sample of 66 x 140 goes to (2, 4). A larger
// one is resized to `sampleSize`.
cv::Mat galleryCell(const cv::Mat& sample, cv::Size sampleSize) {
    cv::Mat cell = grey(sampleSize + cv::Size(6, 20));
    const bool fits = !sample.empty() && sample.cols <= cell.cols && sample.rows <= cell.rows;
    const cv::Size size = fits ? sample.size() : sampleSize;
    resized(sample, size).copyTo(cell(cv::Rect(cv::Point((cell.size() - size) / 2), size)));
    return cell;
}

cv::Mat captioned(const cv::Mat& picture, cv::Size tileSize, const std::string& caption, double scale,
                  const cv::Scalar& colour) {
    cv::Mat tile = grey(tileSize);
    // Leaves a border of 5 at the left, right and top, and 30 below for the caption.
    const cv::Rect inside(kBorder, kBorder, tile.cols - 2 * kBorder, tile.rows - kBorder - kCaptionHeight);
    resized(picture, inside.size()).copyTo(tile(inside));
    print(tile, caption, {20, tile.rows - 7}, scale, colour);
    return tile;
}

// Exactly 0.2 and 0.3 both count as the middle range and give blue.
cv::Scalar colourOfDistance(float distance) {
    if (distance < 0.2f) return kGreen;
    return distance > 0.3f ? kRed : kBlue;
}

// Lists the weight of each entry in `nearest`, which can be more than the row shows as pictures.
// Three entries stand at heights 30, 60 and 90, and the score follows at 140.
cv::Mat weightsPanel(cv::Size tile, const NearestSamples& nearest, float score, SampleSign sign) {
    cv::Mat panel = grey(tile);
    const cv::Scalar& colour = sign == SampleSign::Positive ? kGreen : kRed;
    int y = 0;
    for (const auto& [distance, index] : nearest) {
        y += kLineHeight;
        // The sign's numeric value is a factor here, so it decides the sign that is printed.
        const float weight = static_cast<float>(sign) * util::SimilarityWeight(distance);
        print(panel, cv::format("%+0.3f", weight), {10, y}, 0.7, colour);
    }
    print(panel, cv::format("%+0.2f", score), {10, y + 50}, 1, colour);
    return panel;
}

cv::Mat verdictPanel(cv::Size tile, float positive, float negative) {
    cv::Mat panel = grey(tile);
    print(panel, cv::format("%0.3f", positive - negative), {10, 50}, 1, kGreen);
    // The small addend keeps the ratio finite when the negative score is 0. Scores of 0.9 and 0.3
    // print 0.600 above and 3.000 here.
    print(panel, cv::format("%0.3f", positive / (negative + 1e-7)), {10, 100}, 1, kGreen);
    return panel;
}

void present(const std::string& title, const cv::Mat& view, const std::string& fileName) {
    debug::show(title, view);
    if (!fileName.empty()) debug::write(fileName, view);
}

}  // namespace

// Appends below whatever `output` holds, so that two galleries can share a view. The samples fill
// the rows from left to right.
void DrawSampleGallery(const SampleViewParams& params, std::span<const cv::Mat> gallery, cv::Mat& output) {
    std::size_t next = 0;
    for (int y = 0; y < kGalleryRows; ++y) {
        cv::Mat row;
        // The division drops the remainder: a capacity of 100 gives 33 columns, so 99 cells, and a
        // hundredth sample isn't drawn. The width depends on the capacity alone, not on how many
        // samples there are, which lets galleries be stacked.
        for (int x = 0; x < params.capacity / kGalleryRows; ++x, ++next)
            util::AppendRight(row,
                              galleryCell(next < gallery.size() ? gallery[next] : cv::Mat(), params.cell));
        util::AppendBelow(output, row);
    }
}

// Adds `nearestShown` tiles and a panel however few matches there are, so that the rows of all
// queries end up equally wide. The indices in `nearest` must be valid for `matches.gallery`.
void DrawNearestSamplesRow(const SampleViewParams& params, cv::Size tile, cv::Mat& row, std::size_t query,
                           const GalleryMatches& matches, SampleSign sign) {
    const NearestSamples& nearest = matches.nearest[query];
    for (int i = 0; i < params.nearestShown; ++i) {
        if (i < std::ssize(nearest)) {
            const auto [distance, index] = nearest[i];
            util::AppendRight(row, captioned(matches.gallery[index], tile, cv::format("%0.3f", distance), 0.7,
                                             colourOfDistance(distance)));
        } else {
            util::AppendRight(row, grey(tile));
        }
    }
    util::AppendRight(row, weightsPanel(tile, nearest, matches.scores[query], sign));
}

void ShowSamples(const SampleViewParams& params, std::span<const cv::Mat> positives,
                 std::span<const cv::Mat> negatives, const std::string& fileName) {
    cv::Mat view;
    DrawSampleGallery(params, positives, view);
    DrawSampleGallery(params, negatives, view);
    // A capacity below 3 gives no columns and so no view, and resizing an empty matrix would
    // throw.
    if (view.empty()) return;
    // With an empty size the factors count: a view 1000 wide becomes 600 wide.
    cv::resize(view, view, {}, 0.6, 0.6);
    present("samples", view, fileName);
}

void ShowQueries(const SampleViewParams& params, const cv::Mat& frame, std::span<const cv::Rect2d> queries,
                 const GalleryMatches& positives, const GalleryMatches& negatives,
                 const std::string& fileName) {
    // Larger than the cell by just what `captioned` takes for border and caption, so the picture
    // inside has exactly the size of `params.cell`.
    const cv::Size tile = params.cell + cv::Size(2 * kBorder, kBorder + kCaptionHeight);
    cv::Mat view;
    // The positives set the number of rows. `queries`, both lists of scores and the negatives'
    // `nearest` must be at least as long, as they are read at the same index.
    for (std::size_t query = 0; query < positives.nearest.size(); ++query) {
        // Cut to the frame, since taking a region that reaches outside would throw. A query wholly
        // outside gets a grey tile.
        const cv::Rect box = cv::Rect(queries[query]) & cv::Rect({}, frame.size());
        cv::Mat row = captioned(box.empty() ? cv::Mat() : frame(box), tile, "Query", 0.8, kQueryBlue);
        DrawNearestSamplesRow(params, tile, row, query, positives, SampleSign::Positive);
        DrawNearestSamplesRow(params, tile, row, query, negatives, SampleSign::Negative);
        util::AppendRight(row, verdictPanel(tile, positives.scores[query], negatives.scores[query]));
        util::AppendBelow(view, row);
    }
    if (!view.empty()) present("visualization of pos vs neg queries", view, fileName);
}

// The first tile is cloned, so that the target doesn't share its pixels. Later ones must have the
// target's height and type; an empty one changes nothing.
void util::AppendRight(cv::Mat& target, const cv::Mat& tile) {
    if (target.empty())
        target = tile.clone();
    else if (!tile.empty())
        cv::hconcat(target, tile, target);
}

// Here the widths must match instead.
void util::AppendBelow(cv::Mat& target, const cv::Mat& tile) {
    if (target.empty())
        target = tile.clone();
    else if (!tile.empty())
        cv::vconcat(target, tile, target);
}

}  // namespace vexa
