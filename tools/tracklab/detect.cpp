/*
 * Finds people and things in one picture, prints a row for each, and draws the same boxes into the
 * picture, which is written as a PNG if a path was given.
 */
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include <opencv2/imgcodecs.hpp>

#include "tracklab/commands.h"
#include "tracklab/person_detector.h"
#include "tracklab/video.h"

namespace tracklab {
namespace {

void writePng(const std::string& path, const cv::Mat& picture) {
    std::vector<unsigned char> bytes;
    cv::imencode(".png", picture, bytes);
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    // A failed open or write leaves the stream in a failed state, and flushing brings out errors
    // of bytes still buffered. So this one check covers all three steps.
    if (!file.flush()) throw std::runtime_error(path + " can't be written");
}

}  // namespace

void detect(const std::string& picturePath, const std::optional<std::string>& pngPath) {
    cv::Mat picture = cv::imread(picturePath);
    if (picture.empty()) throw std::runtime_error(picturePath + " can't be read as a picture");

    std::vector<vexa::ObjectDetection> results;
    if (const int status = loadPersonDetector()->Detect(picture, results, /*do_nms=*/true))
        throw std::runtime_error("the detector failed with status " + std::to_string(status));

    for (const vexa::ObjectDetection& found : results) {
        std::printf("%s %.4f %.3f %.3f %.3f %.3f\n", found.label.c_str(), found.score, found.box.x,
                    found.box.y, found.box.width, found.box.height);
        // Drawing changes `picture` itself, which is harmless only because `Detect` has already
        // run on it.
        draw({found.box, cv::format("%s %.2f", found.label.c_str(), found.score), {0, 255, 0}}, picture);
    }
    if (pngPath) writePng(*pngPath, picture);
}

}  // namespace tracklab
