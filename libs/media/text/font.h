#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <opencv2/core/mat.hpp>

/// The text engine. The desktop program measures a text with it and the service draws the text, so the two
/// agree to the pixel.
namespace media {

class FontFace;

struct TextStyle {
    /// From a value of OverlayFontStyle; any other number is the plain style.
    [[nodiscard]] static TextStyle fromOverlayFontStyle(int style);

    bool bold = false;
    bool italic = false;
    bool underline = false;
};

struct TextColor {
    /// From "#RRGGBB" or "#RRGGBBAA"; anything else is opaque white.
    [[nodiscard]] static TextColor parse(std::string_view text);

    std::uint8_t red = 255;
    std::uint8_t green = 255;
    std::uint8_t blue = 255;
    std::uint8_t alpha = 255;
};

/// A font file at one size, and others for the characters that it lacks. Texts and paths are UTF-8.
/// Lines break at line feeds only and begin at the left. One thread at a time.
class Font {
public:
    Font();
    ~Font();

    [[nodiscard]] bool open(const std::string& path);
    /// For characters that the files before it lack.
    [[nodiscard]] bool openFallback(const std::string& path);
    /// One point is one pixel.
    [[nodiscard]] bool setSize(int points);

    /// The size of the picture that `draw` gives: the lines' boxes, and whatever ink reaches beyond them. An
    /// empty text is one line without width. Nothing for a text of more than 16 KiB.
    [[nodiscard]] std::optional<cv::Size> measure(std::string_view text, TextStyle style);
    /// BGRA with straight alpha. Empty for a text without width, and for one too large for any picture.
    [[nodiscard]] cv::Mat draw(std::string_view text, TextStyle style, TextColor color);

    /// Why the last call failed.
    [[nodiscard]] const std::string& lastError() const { return lastError_; }

private:
    bool canLayOut(std::string_view text);

    std::unique_ptr<FontFace> face_;
    std::vector<std::unique_ptr<FontFace>> fallbacks_;
    int size_ = 0;
    std::string lastError_;
};

}  // namespace media
