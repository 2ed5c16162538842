#include "tracking/common/debug_pictures.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>

#include <opencv2/core.hpp>
#include <png.h>

#include "vision/common/log.h"

namespace vexa::debug {
namespace {

struct Sink {
    std::mutex mutex;
    std::filesystem::path folder = "debug_pictures";
    std::map<std::string, int> shown;
};

Sink& sink() {
    static Sink instance;
    return instance;
}

std::filesystem::path nextFile(std::string title) {
    std::ranges::replace_if(
        title, [](unsigned char letter) { return !std::isalnum(letter); }, '_');
    const std::lock_guard lock(sink().mutex);
    return sink().folder / cv::format("%s_%04d.png", title.c_str(), ++sink().shown[title]);
}

/// OpenCV's own writer would add over a hundred shared libraries to every start of the program.
bool writePng(const std::string& path, const cv::Mat& picture) {
    if (picture.empty() || (picture.channels() != 1 && picture.channels() != 3)) return false;
    cv::Mat bytes;
    picture.convertTo(bytes, CV_8U, picture.depth() == CV_32F || picture.depth() == CV_64F ? 255 : 1);
    png_image png{.version = PNG_IMAGE_VERSION,
                  .width = static_cast<png_uint_32>(bytes.cols),
                  .height = static_cast<png_uint_32>(bytes.rows),
                  .format = png_uint_32{bytes.channels() == 3 ? PNG_FORMAT_BGR : PNG_FORMAT_GRAY}};
    return png_image_write_to_file(&png, path.c_str(), 0, bytes.data, 0, nullptr) != 0;
}

}  // namespace

void setFolder(const std::filesystem::path& folder) {
    const std::lock_guard lock(sink().mutex);
    sink().folder = folder;
    sink().shown.clear();
}

void show(const std::string& title, const cv::Mat& picture) {
    const std::filesystem::path file = nextFile(title);
    std::error_code ignored;  // Without the folder the writing fails, and says so.
    std::filesystem::create_directories(file.parent_path(), ignored);
    write(file.string(), picture);
}

void write(const std::string& path, const cv::Mat& picture) {
    if (!writePng(path, picture)) VEXA_LOG_W("the debug picture %s can't be written", path.c_str());
}

}  // namespace vexa::debug
