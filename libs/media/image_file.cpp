#include <fstream>
#include <iterator>
#include <vector>

#include <opencv2/imgcodecs.hpp>

extern "C" {
#include <libavformat/avformat.h>
}

#include "foundation/text.h"
#include "media/frame_util.h"

// In a file of its own: the codecs load more than a hundred libraries, which most programs can do without.
namespace FrameUtil {
namespace {

/// By the file's header. OpenCV can't tell the size before it has set memory aside for the whole picture.
bool hasBearableSize(const std::string& path) {
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, ("file:" + path).c_str(), nullptr, nullptr) < 0) return false;
    // Formats whose header can't be read alone are decoded here, which the limit must hold for as well.
    std::vector<AVDictionary*> options(file->nb_streams);
    for (AVDictionary*& option : options)
        av_dict_set_int(&option, "max_pixels", kMostPixels, 0);
    bool bearable = avformat_find_stream_info(file, options.data()) >= 0 && file->nb_streams > 0;
    if (bearable) {
        const AVCodecParameters& picture = *file->streams[0]->codecpar;
        bearable = picture.width > 0 && std::int64_t{picture.width} * picture.height <= kMostPixels;
    }
    for (AVDictionary*& option : options)
        av_dict_free(&option);
    avformat_close_input(&file);
    return bearable;
}

}  // namespace

cv::Mat ReadImageFile(const std::string& path) {
    if (!hasBearableSize(path)) return {};
    std::ifstream file(text::pathFromUtf8(path), std::ios::binary);
    const std::vector<char> content{std::istreambuf_iterator<char>(file), {}};
    return content.empty() ? cv::Mat() : cv::imdecode(content, cv::IMREAD_COLOR);
}

}  // namespace FrameUtil
