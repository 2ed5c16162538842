#include "vision/models/file_loader.h"

#include <algorithm>
#include <filesystem>

#include "foundation/text.h"

namespace vexa {
namespace {

constexpr std::size_t kLongestPath = 1023;

bool isTooLong(const std::string& path) {
    const auto units = text::utf8ToUtf16(path);
    return (units ? units->size() : path.size()) > kLongestPath;
}

}  // namespace

FileLoader::FileLoader(const std::string& path) {
    const std::filesystem::path file = text::pathFromUtf8(path);
    std::error_code error;
    if (isTooLong(path) || !std::filesystem::is_regular_file(file, error)) return;
    stream_.open(file, std::ios::binary | std::ios::ate);
    size_ = std::max<std::int64_t>(stream_.tellg(), 0);
}

std::optional<std::vector<std::uint8_t>> FileLoader::read() {
    std::vector<std::uint8_t> bytes(size_);
    if (!isOpen() || !stream_.seekg(0).read(reinterpret_cast<char*>(bytes.data()), size_))
        return std::nullopt;
    return bytes;
}

}  // namespace vexa
