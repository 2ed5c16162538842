#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "media/text/font_face.h"

namespace media {

struct PlacedGlyph {
    FontFace* face = nullptr;
    FT_UInt index = 0;
    FT_Pos x = 0;      ///< Of its origin, in the engine's units.
    FT_Pos rise = 0;   ///< Of its origin above the baseline, in the same.
    int baseline = 0;  ///< In pixels.
    cv::Rect ink;      ///< The pixels that it touches.
};

/// Where the ink of a text lies. Pixels count from the top left corner of the first line's box.
struct TextLayout {
    std::vector<PlacedGlyph> glyphs;
    std::vector<cv::Rect> underlines;
    cv::Rect bounds;  ///< Around the lines' boxes and all ink.
};

/// A character comes from the first face that has it. Bytes that aren't UTF-8 show as the replacement
/// character.
[[nodiscard]] TextLayout layOutText(std::string_view text, TextStyle style, FontFace& face,
                                    std::span<const std::unique_ptr<FontFace>> fallbacks);

}  // namespace media
