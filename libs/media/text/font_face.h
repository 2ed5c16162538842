#pragma once

#include <memory>
#include <string>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include "media/text/font.h"
#include "platform/system/mapped_file.h"

namespace media {

/// Lengths inside the text engine are FreeType's: 64 to a pixel, with y growing upwards.
inline constexpr FT_Pos kUnitsPerPixel = 64;

/// A stretch of a line that has one script and one direction.
struct TextRun {
    std::size_t begin = 0;
    std::size_t length = 0;
    hb_script_t script = HB_SCRIPT_COMMON;
    bool rightToLeft = false;
};

struct ShapedGlyph {
    FT_UInt index = 0;
    FT_Vector offset{};  ///< From the pen.
    FT_Pos advance = 0;
};

/// One font file in FreeType and HarfBuzz. Nothing is hinted, so a text's width grows evenly with its size.
class FontFace {
public:
    /// Null, with the reason in `error`, for a file that holds neither a scalable font nor emoji.
    [[nodiscard]] static std::unique_ptr<FontFace> open(const std::string& path, std::string& error);
    ~FontFace();
    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

    [[nodiscard]] bool setSize(int pixels);
    [[nodiscard]] bool has(char32_t character) const { return FT_Get_Char_Index(face_, character) != 0; }
    /// An emoji font: its glyphs are pictures in colours of their own, without outlines.
    [[nodiscard]] bool isColored() const { return !FT_IS_SCALABLE(face_); }

    /// In whole pixels; the descent counts downwards.
    struct LineMetrics {
        int ascent;
        int descent;
        int spacing;       ///< From one baseline to the next.
        int underlineTop;  ///< Below the baseline.
        int underlineThickness;
    };
    [[nodiscard]] LineMetrics lineMetrics() const;

    /// The glyphs of a run of this line, from left to right.
    [[nodiscard]] std::vector<ShapedGlyph> shape(const std::u32string& line, const TextRun& run,
                                                 TextStyle style) const;
    /// The glyph's outline, thickened and slanted where the file lacks the style. It is valid until the next
    /// call; null for a glyph without ink.
    [[nodiscard]] FT_Outline* outline(FT_UInt glyph, TextStyle style);
    /// The glyph's own picture, which fills its ink box at any size: BGRA with premultiplied alpha. Empty for
    /// a glyph that has none.
    [[nodiscard]] cv::Mat picture(FT_UInt glyph);
    /// From the glyph's origin; without an area for a glyph without ink.
    [[nodiscard]] FT_BBox inkBox(FT_UInt glyph, TextStyle style);
    [[nodiscard]] FT_Library library() const { return library_; }

private:
    explicit FontFace(const std::filesystem::path& file) : file_(file) {}
    FT_Pos addedWeight(TextStyle style) const;

    /// FreeType reads from here: it can't open a path in UTF-8 on every system. The file is mapped, since
    /// every font comes with a fallback font of 16 MB.
    platform::MappedFile file_;
    FT_Library library_ = nullptr;  ///< One for each face, so that faces on different threads share nothing.
    FT_Face face_ = nullptr;
    hb_font_t* shaper_ = nullptr;
};

}  // namespace media
