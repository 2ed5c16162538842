/*
 * Lets vcamhost write raw YUY2 pictures into a named pipe and judges each one on a thread of its
 * own. watch() reads a picture, asks the functions below what it shows, and adds the answers to
 * the counts. The test's thread fetches counts and pictures meanwhile, so both sides go through
 * lock_. The judgements look at samples, not at all pixels, and rest on the colours of the
 * simulated camera's room.
 */
#include "support/watched_call.h"

#include <array>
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

/// The luma of the picture as the camera has taken it: it may mirror and flip what it sends.
class Luma {
public:
    Luma(Yuy2 picture, bool mirrored, bool flipped)
        : picture_(picture), mirrored_(mirrored), flipped_(flipped) {}
    std::uint8_t at(int x, int y) const {
        const int column = mirrored_ ? kWidth - 1 - x : x;
        const int row = flipped_ ? kHeight - 1 - y : y;
        // YUY2 has two bytes for each pixel, and the first of them is luma.
        return picture_[2 * (static_cast<std::size_t>(row) * kWidth + column)];
    }

private:
    const Yuy2 picture_;
    const bool mirrored_;
    const bool flipped_;
};

/// An upright picture stands between two black bars.
int leftEdge(const Luma& luma) {
    constexpr int kFirstCell = 2;  // The camera's frame code begins with a white one.
    int x = 0;
    while (x < kWidth / 2 && luma.at(x, kFirstCell) < 128)
        ++x;
    // Without a bright pixel in the left half there is no bar to skip, and the code is looked for
    // at the very edge.
    return x < kWidth / 2 ? x : 0;
}

bool hasFrameCode(const Luma& luma) {
    constexpr int kCodeWidth = 200;
    constexpr int kCodeHeight = 24;
    const int left = leftEdge(luma);
    std::array<std::uint8_t, std::size_t{kCodeWidth} * kCodeHeight> corner;
    for (int y = 0; y < kCodeHeight; ++y)
        for (int x = 0; x < kCodeWidth; ++x)
            corner[y * kCodeWidth + x] = luma.at(left + x, y);
    // Both bars are taken to be equally wide: with left = 437 the picture between them is 1280 -
    // 874 = 406 wide.
    return frame_code::read(corner.data(), kCodeWidth, kWidth - 2 * left, kHeight).has_value();
}

/// No effect has touched it, or only one that leaves what isn't green.
bool isSharp(Yuy2 picture) {
    return hasFrameCode({picture, false, false}) || hasFrameCode({picture, true, false}) ||
           hasFrameCode({picture, false, true}) || hasFrameCode({picture, true, true});
}

/// Neither the whiteboard nor the desk, which everybody may see, has the lamp's yellow or the screen's green.
bool showsRoomOrScreen(Yuy2 picture) {
    // A multiple of 4 always lands on the first byte of a pixel pair, so at + 1 is blue chroma and
    // at + 3 red chroma. As 124 doesn't divide a row's 2560 bytes, the sampled columns shift from
    // row to row.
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
    // A full picture gives 14865 samples, so more than 118 yellow or more than 1486 green ones are
    // needed.
    return yellow > all / 125 || green > all / 10;
}

/// More of the room's teal wall than a whiteboard has round it, blurred or not.
bool showsWall(Yuy2 picture) {
    constexpr std::size_t kStep = 4 * 31;
    int teal = 0;
    int all = 0;
    for (std::size_t at = 0; at + 3 < picture.size(); at += kStep, ++all) {
        const int luma = picture[at];
        const int blue = picture[at + 1];
        teal += luma > 25 && luma < 130 && blue > 118 && blue < 150 && picture[at + 3] < 112;
    }
    return teal > all / 25;
}

bool isBlack(Yuy2 picture) {
    constexpr std::size_t kStep = 4 * 31;
    for (std::size_t at = 0; at < picture.size(); at += kStep)
        if (picture[at] >= 20) return false;
    return true;
}

/// All that is magenta lies round the picture's middle.
bool lacksOverlay(Yuy2 picture) {
    constexpr int kStep = 4;
    constexpr int kLargestShift = 15;
    int left = kWidth;
    int right = 0;
    int top = kHeight;
    int bottom = 0;
    for (int y = 0; y < kHeight; y += kStep) {
        for (int x = 0; x < kWidth; x += kStep) {
            const std::size_t at = 2 * (static_cast<std::size_t>(y) * kWidth + x);
            // Magenta is high in both chroma values. x is a multiple of 4, so at begins a pixel
            // pair here too.
            if (picture[at + 1] < 170 || picture[at + 3] < 170) continue;
            left = std::min(left, x);
            right = std::max(right, x);
            top = std::min(top, y);
            bottom = y;
        }
    }
    // Edges at 600 and 676 add up to 1276, which is 4 off 1280 and passes; the middle may be off
    // by almost 15 pixels. Without any magenta right stays 0, and the overlay counts as lacking.
    const bool inMiddle = right > 0 && std::abs(left + right - kWidth) < 2 * kLargestShift &&
                          std::abs(top + bottom - kHeight) < 2 * kLargestShift;
    return !inMiddle;
}

}  // namespace

WatchedCall::WatchedCall(const ScratchPc& pc) : pipe_(pc.folder() / "call.yuy2") {
    // The pipe must be there before either side opens it, and the thread starts last because it
    // uses the other members.
    makeNamedPipe(pipe_);
    application_.emplace(
        "vcamhost", std::vector<std::string>{"open", "1280x720@30", "--seconds", "100000", "--raw", pipe_});
    watching_ = std::thread([this] { watch(); });
}

WatchedCall::~WatchedCall() {
    // The writer goes first, so that the reader comes to the end of the pipe. Opening the pipe for
    // both directions then frees a reader that still waits in its open, and join() can return.
    application_->end(SIGKILL);
    // Also if the application has never opened its end.
    std::fstream(pipe_, std::ios::binary | std::ios::in | std::ios::out).close();
    watching_.join();
    std::filesystem::remove(pipe_);
}

WatchedCall::Pictures WatchedCall::take() {
    const std::lock_guard lock(lock_);
    // The length of the current still run lives in watch() and goes on, so the next longestStill
    // may include pictures from before this call.
    return std::exchange(pictures_, {});
}

WatchedCall::Pictures WatchedCall::soFar() const {
    const std::lock_guard lock(lock_);
    return pictures_;
}

QImage WatchedCall::picture() const {
    std::unique_lock lock(lock_);
    // Only the copy is made under the lock; writing the PNG would hold up the watching thread.
    const std::vector<std::uint8_t> newest = newest_;
    lock.unlock();
    const std::string file = pipe_ + ".png";
    const bool saved = korva::vcam::saveYuy2AsPng(std::as_bytes(std::span(newest)), kWidth, kHeight, file);
    return saved ? QImage(QString::fromStdString(file)) : QImage();
}

void WatchedCall::name(const std::string& deed) {
    const std::lock_guard lock(lock_);
    deed_ = deed;
    kept_.clear();
}

void WatchedCall::watch() {
    constexpr int kSecond = 30;
    std::vector<std::uint8_t> picture(std::size_t{2} * kWidth * kHeight);
    std::ifstream pictures(pipe_, std::ios::binary);
    int still = 0;
    // A picture that is cut short at the end of the pipe fails the read and isn't counted.
    while (pictures.read(reinterpret_cast<char*>(picture.data()), std::ssize(picture))) {
        // A sharp picture alone isn't bare, since the whiteboard and the desk may be seen sharp.
        const bool bare = isSharp(picture) && showsRoomOrScreen(picture);
        const bool wall = showsWall(picture);
        const bool fresh = picture != newest_;  // Only this thread changes it.
        const bool lit = !isBlack(picture);
        const bool overlayLacks = lit && lacksOverlay(picture);
        still = fresh ? 0 : still + 1;

        // The slow judgements are done by now, so the test's thread waits only for the sums and
        // for pictures that are kept.
        const std::lock_guard lock(lock_);
        newest_ = picture;
        ++pictures_.all;
        pictures_.fresh += fresh;
        pictures_.lit += lit;
        pictures_.bare += bare;
        pictures_.withWall += wall;
        pictures_.withoutOverlay += overlayLacks;
        pictures_.longestStill = std::max(pictures_.longestStill, still);
        if (bare) keep(picture, "bare");
        if (wall) keep(picture, "wall");
        if (overlayLacks) keep(picture, "without overlay");
        // Equality keeps a long standstill once, at its 30th repetition, and not again with each
        // further picture.
        if (still == kSecond) keep(picture, "still");
    }
}

// The caller must hold lock_, which guards deed_ and kept_.
void WatchedCall::keep(std::span<const std::uint8_t> picture, const std::string& why) {
    constexpr int kMost = 3;
    const char* const folder = std::getenv("SCREENSHOTS");
    if (!folder || deed_.empty() || kept_[why] == kMost) return;
    // The number goes up with each file, from 1 to 3 for each reason, until name() clears the
    // counts.
    const std::string file = deed_ + ", " + why + " " + std::to_string(++kept_[why]) + ".png";
    EXPECT_TRUE(korva::vcam::saveYuy2AsPng(std::as_bytes(picture), kWidth, kHeight,
                                           std::filesystem::path(folder) / file));
}
