#include "support/watched_call.h"

#include <fstream>
#include <utility>
#include <vector>

#include "camsim/frame_code.h"
#include "support/named_pipe.h"
#include "vcam/picture_file.h"

namespace {

constexpr int kWidth = 1280;
constexpr int kHeight = 720;

using Yuy2 = std::span<const std::uint8_t>;

/// An upright picture stands between two black bars.
int leftEdge(Yuy2 picture) {
    constexpr int kFirstCell = 2 * kWidth * 2;  // The camera's frame code begins with a white one.
    int x = 0;
    while (x < kWidth / 2 && picture[kFirstCell + 2 * x] < 128)
        ++x;
    return x < kWidth / 2 ? x : 0;
}

/// No effect has touched it, or only one that leaves what isn't green.
bool isSharp(Yuy2 picture) {
    const int left = leftEdge(picture);
    return frame_code::read(picture.data() + 2 * left, 2 * kWidth, kWidth - 2 * left, kHeight, 2).has_value();
}

/// Neither the whiteboard nor the desk, which everybody may see, has the lamp's yellow or the screen's green.
bool showsRoomOrScreen(Yuy2 picture) {
    constexpr std::size_t kStep = 4 * 31;
    int yellow = 0;
    int green = 0;
    int all = 0;
    for (std::size_t at = 0; at + 3 < picture.size(); at += kStep, ++all) {
        const int blue = picture[at + 1];
        const int red = picture[at + 3];
        yellow += blue < 75 && red < 170;
        green += red < 80;
    }
    return yellow > all / 125 || green > all / 10;
}

}  // namespace

WatchedCall::WatchedCall(const ScratchPc& pc) : pipe_(pc.folder() / "call.yuy2") {
    makeNamedPipe(pipe_);
    application_.emplace(
        "vcamhost", std::vector<std::string>{"open", "1280x720@30", "--seconds", "100000", "--raw", pipe_});
    watching_ = std::thread([this] { watch(); });
}

WatchedCall::~WatchedCall() {
    application_->end(SIGKILL);
    // Also if the application has never opened its end.
    std::fstream(pipe_, std::ios::binary | std::ios::in | std::ios::out).close();
    watching_.join();
}

WatchedCall::Pictures WatchedCall::take() {
    const std::lock_guard lock(lock_);
    return std::exchange(pictures_, {});
}

WatchedCall::Pictures WatchedCall::soFar() const {
    const std::lock_guard lock(lock_);
    return pictures_;
}

void WatchedCall::name(const std::string& deed) {
    const std::lock_guard lock(lock_);
    deed_ = deed;
    kept_ = 0;
}

void WatchedCall::watch() {
    std::vector<std::uint8_t> picture(std::size_t{2} * kWidth * kHeight);
    std::vector<std::uint8_t> before;
    std::ifstream pictures(pipe_, std::ios::binary);
    while (pictures.read(reinterpret_cast<char*>(picture.data()), std::ssize(picture))) {
        const bool bare = isSharp(picture) && showsRoomOrScreen(picture);
        const std::lock_guard lock(lock_);
        ++pictures_.all;
        pictures_.fresh += picture != before;
        before = picture;
        if (!bare) continue;
        ++pictures_.bare;
        keep(picture);
    }
}

void WatchedCall::keep(std::span<const std::uint8_t> picture) {
    constexpr int kMost = 3;
    const char* const folder = std::getenv("SCREENSHOTS");
    if (!folder || deed_.empty() || kept_ == kMost) return;
    const std::string file = deed_ + " " + std::to_string(++kept_) + ".png";
    EXPECT_TRUE(korva::vcam::saveYuy2AsPng(std::as_bytes(picture), kWidth, kHeight,
                                           std::filesystem::path(folder) / file));
}
