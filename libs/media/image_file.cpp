#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

#include <opencv2/imgcodecs.hpp>

#include "media/frame_util.h"

// In a file of its own: the codecs load more than a hundred libraries, which most programs can do without.
namespace FrameUtil {

cv::Mat ReadImageFile(const std::string& path) {
    std::ifstream file(std::filesystem::path(std::u8string(path.begin(), path.end())), std::ios::binary);
    const std::vector<char> content{std::istreambuf_iterator<char>(file), {}};
    return content.empty() ? cv::Mat() : cv::imdecode(content, cv::IMREAD_COLOR);
}

}  // namespace FrameUtil
