/*
 * Looks up each pixel's colour in a table of ten values for each colour and averages these over
 * square cells. The table is read once, and an incomplete one makes the function append nothing.
 */
#include "tracking/single/staple/colour_names.h"

#include <fstream>
#include <iterator>
#include <locale>

#include <opencv2/core.hpp>

namespace vot {
namespace {

constexpr int kNames = 10;
constexpr int kColours = 32 * 32 * 32;

/// Empty if it isn't complete.
std::vector<float> readTable(const std::string& path) {
    std::ifstream file(path);
    // The numbers are read with a decimal point whatever locale the process has set.
    file.imbue(std::locale::classic());
    std::vector<float> table(std::istream_iterator<float>(file), {});
    // Reading stops at the first thing that isn't a number, so a damaged or absent file also ends
    // up here.
    if (table.size() < kNames * kColours) table.clear();
    return table;
}

// Each channel is reduced to 32 levels, with red counting fastest. Blue 0, green 16 and red 255
// give 31 + 32 * 2 + 0 = 95.
int colourOf(const cv::Vec3b& pixel) {
    return pixel[2] / 8 + 32 * (pixel[1] / 8) + 32 * 32 * (pixel[0] / 8);
}

}  // namespace

void ColourNamesFeature(std::vector<cv::Mat>& planes, const cv::Mat& patch, int cellSize,
                        const std::string& tablePath) {
    static const std::vector<float> table = readTable(tablePath);
    if (table.empty()) return;

    // Whole cells only: with cells of 4, a width of 130 gives 32, and the last two columns are
    // ignored.
    const cv::Size cells = patch.size() / cellSize;
    const float share = 1 / static_cast<float>(cellSize * cellSize);
    cv::Mat means = cv::Mat::zeros(cells, CV_32FC(kNames));
    for (int y = 0; y < cells.height * cellSize; ++y) {
        const auto* pixels = patch.ptr<cv::Vec3b>(y);
        for (int x = 0; x < cells.width * cellSize; ++x) {
            const float* names = table.data() + kNames * colourOf(pixels[x]);
            auto* mean = means.ptr<float>(y / cellSize, x / cellSize);
            for (int name = 0; name < kNames; ++name)
                mean[name] += names[name] * share;
        }
    }
    std::vector<cv::Mat> split;
    cv::split(means, split);
    planes.insert(planes.end(), split.begin(), split.end());
}

}  // namespace vot
