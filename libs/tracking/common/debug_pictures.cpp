#include "tracking/common/debug_pictures.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>

#include <opencv2/imgcodecs.hpp>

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
    if (picture.empty() || !cv::haveImageWriter(path) || !cv::imwrite(path, picture))
        VEXA_LOG_W("the debug picture %s can't be written\n", path.c_str());
}

}  // namespace vexa::debug
