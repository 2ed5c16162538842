/*
 * Turns a picture or video file into raw pictures by running ffmpeg and reading its output through
 * a pipe. The constructor first has kindOf() tell a still from a video, then asks for a single
 * picture or an endless loop, from which next() takes one picture per call.
 */
#include "camsim/picture/film.h"

#include <array>
#include <string>

namespace {

/// One word for the shell, whatever it holds.
std::string asOneWord(const std::string& text) {
    // Inside single quotes the shell leaves everything but the quote itself alone, so that one is
    // closed, escaped and opened again: it's becomes 'it'\''s'.
    std::string word = "'";
    for (const char letter : text)
        word += letter == '\'' ? std::string("'\\''") : std::string(1, letter);
    return word + "'";
}

// Scales until both sides are covered, then cuts the rest: 640x480 for 1920x1080 becomes 1920x1440
// and loses 360 lines.
std::string filling(PictureSize size) {
    const std::string both = std::to_string(size.width) + ":" + std::to_string(size.height);
    return "scale=" + both +
           ":force_original_aspect_ratio=increase:flags=bilinear:out_range=full:out_color_matrix=bt601,"
           "crop=" +
           both;
}

}  // namespace

Film::Output Film::decode(const std::string& before, const std::filesystem::path& file,
                          const std::string& after) {
    const std::string command = "exec ffmpeg -nostdin -v quiet -threads 1 -filter_threads 1 " + before +
                                " -i " + asOneWord("file:" + file.string()) + " -an " + after +
                                " -threads 1 -pix_fmt yuvj420p -f rawvideo -";
    return {popen(command.c_str(), "re"), pclose};
}

Film::Kind Film::kindOf(const std::filesystem::path& file) {
    // A luma plane of 256 bytes and two colour planes of 64 each, 384 in all.
    constexpr std::size_t kTinyPicture = 16 * 16 * 3 / 2;
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error)) return Kind::Unreadable;
    const Output output = decode("", file, "-frames:v 2 -s 16x16");
    std::array<char, 2 * kTinyPicture> bytes;
    const std::size_t pictures = output ? std::fread(bytes.data(), kTinyPicture, 2, output.get()) : 0;
    return pictures == 0 ? Kind::Unreadable : pictures == 1 ? Kind::Still : Kind::Moving;
}

Film::Film(const std::filesystem::path& file, PictureSize size, int fps)
    : output_(kindOf(file) == Kind::Moving
                  ? decode("-stream_loop -1", file, "-vf " + filling(size) + ",fps=" + std::to_string(fps))
                  : decode("", file, "-frames:v 1 -vf " + filling(size))) {}

std::shared_ptr<const Picture> Film::still(const std::filesystem::path& file, PictureSize size) {
    if (kindOf(file) != Kind::Still) return nullptr;
    auto picture = std::make_shared<Picture>(size.width, size.height);
    return Film(file, size, 0).next(*picture) ? picture : nullptr;
}

bool Film::next(Picture& picture) {
    const auto read = [&](std::vector<std::uint8_t>& plane) {
        return std::fread(plane.data(), plane.size(), 1, output_.get()) == 1;
    };
    // The planes have to be read in the order in which yuvj420p sends them. A short read closes
    // the pipe, so later calls return false too.
    if (output_ && !(read(picture.luma) && read(picture.blue) && read(picture.red))) output_.reset();
    return output_ != nullptr;
}
