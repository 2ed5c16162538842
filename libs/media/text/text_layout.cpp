/*
 * Turns UTF-8 text into placed glyphs, underlines and the bounds around them. Each line is
 * decoded, cut into runs in reading order, and the runs are then put in visual order and shaped
 * one after another along a single pen. Runs refer to the line by index, so the line itself is
 * never reordered. The main face alone sets the line spacing, and ink is measured once all glyphs
 * are placed, to widen the bounds where glyphs leave their line's box. All faces need their size
 * set beforehand.
 */
#include "media/text/text_layout.h"

#include <algorithm>
#include <cmath>

#include FT_OUTLINE_H
#include <fribidi.h>

namespace media {
namespace {

/// A run with what decides where it ends and where it stands in its line.
struct LineRun {
    TextRun text;
    FontFace* face = nullptr;
    FriBidiLevel level = 0;  ///< Odd levels run from right to left.
};

std::vector<std::u32string> splitIntoLines(std::string_view text) {
    // The shaping buffer serves only as a decoder here: nothing is shaped, and each `codepoint` is
    // still a character rather than a glyph.
    hb_buffer_t* const decoded = hb_buffer_create();
    const int length = static_cast<int>(text.size());
    hb_buffer_add_utf8(decoded, text.data(), length, 0, length);
    unsigned count = 0;
    const hb_glyph_info_t* const characters = hb_buffer_get_glyph_infos(decoded, &count);
    // Starting with one line gives an empty text a line's height too. A final line break likewise
    // leaves an empty last line, and "a\r\nb" makes two lines, as the carriage return is dropped.
    std::vector<std::u32string> lines(1);
    for (unsigned i = 0; i < count; ++i) {
        const char32_t character = characters[i].codepoint;
        if (character == U'\n') {
            lines.emplace_back();
        } else if (character != U'\r') {
            lines.back() += character == U'\t' ? U' ' : character;
        }
    }
    hb_buffer_destroy(decoded);
    return lines;
}

std::vector<FriBidiLevel> directionLevels(const std::u32string& line) {
    std::vector<FriBidiLevel> levels(line.size());
    FriBidiParType direction = FRIBIDI_PAR_ON;  // That of the first letter.
    // Only the levels are asked for, not the reordered string. The result is the highest level
    // plus one, which is why 0 can only mean failure; the line then runs from left to right.
    const FriBidiLevel highest = fribidi_log2vis(reinterpret_cast<const FriBidiChar*>(line.data()),
                                                 static_cast<FriBidiStrIndex>(line.size()), &direction,
                                                 nullptr, nullptr, nullptr, levels.data());
    if (highest == 0) std::ranges::fill(levels, 0);  // The analysis failed.
    return levels;
}

/// An emoji may be several characters. These ask for colour, and join the characters beside them.
constexpr char32_t kInColor = 0xFE0F;
constexpr char32_t kJoiner = 0x200D;
constexpr char32_t kKeycap = 0x20E3;

/// The face for a character that `next` follows.
FontFace& faceFor(char32_t character, char32_t next, FontFace& main,
                  std::span<const std::unique_ptr<FontFace>> fallbacks) {
    const auto isInColor = [=](auto& face) { return face->isColored() && face->has(character); };
    // The request for colour wins over the main face: U+2764 followed by U+FE0F comes from the
    // emoji font even if the main one has a plain heart. Without it the main face goes first, then
    // the fallbacks in their order. A character that nobody has stays with the main face, which
    // shows its glyph for missing characters.
    const auto colored = next == kInColor ? std::ranges::find_if(fallbacks, isInColor) : fallbacks.end();
    if (colored != fallbacks.end()) return **colored;
    if (main.has(character)) return main;
    const auto found = std::ranges::find_if(fallbacks, [=](auto& face) { return face->has(character); });
    return found == fallbacks.end() ? main : **found;
}

/// Cuts a line where its direction, script or font changes. Digits, spaces and signs join any script.
std::vector<LineRun> splitIntoRuns(const std::u32string& line, FontFace& main,
                                   std::span<const std::unique_ptr<FontFace>> fallbacks) {
    const std::vector<FriBidiLevel> levels = directionLevels(line);
    const auto joinsAny = [](hb_script_t script) {
        return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;
    };
    std::vector<LineRun> runs;
    for (std::size_t i = 0; i < line.size(); ++i) {
        // These stay with the face of the character before them. Looked up on their own, they
        // could land in another font and cut one emoji into several runs.
        const bool joinsLast = line[i] == kInColor || line[i] == kJoiner || line[i] == kKeycap;
        FontFace* const face =
            joinsLast && !runs.empty()
                ? runs.back().face
                : &faceFor(line[i], i + 1 < line.size() ? line[i + 1] : 0, main, fallbacks);
        const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), line[i]);
        // A run that has only digits, spaces or signs so far takes the script of the first letter
        // that joins it: "12 abc" is one Latin run, and a Cyrillic letter after it starts the
        // next.
        const bool continues =
            !runs.empty() && runs.back().face == face && runs.back().level == levels[i] &&
            (joinsAny(script) || joinsAny(runs.back().text.script) || runs.back().text.script == script);
        if (!continues) {
            runs.push_back(
                {.text = {.begin = i, .rightToLeft = levels[i] % 2 != 0}, .face = face, .level = levels[i]});
        }
        ++runs.back().text.length;
        if (!joinsAny(script)) runs.back().text.script = script;
    }
    return runs;
}

/// Unicode's rule: from the highest level down to 1, each stretch of at least that level is turned round.
void orderFromLeftToRight(std::vector<LineRun>& runs) {
    if (runs.empty()) return;
    // Runs A, B, C, D with levels 0, 1, 2, 1 end as A, D, C, B: level 2 turns only C, level 1
    // turns B to D. Whole runs change places; the glyphs inside a run already come from left to
    // right out of shaping.
    for (int level = std::ranges::max(runs, {}, &LineRun::level).level; level > 0; --level) {
        const auto isInside = [level](const LineRun& run) { return run.level >= level; };
        for (auto begin = runs.begin(); begin != runs.end();) {
            begin = std::find_if(begin, runs.end(), isInside);
            const auto end = std::find_if_not(begin, runs.end(), isInside);
            std::reverse(begin, end);
            begin = end;
        }
    }
}

// Integer division would round towards zero and lose a pixel left of the origin or below the
// baseline: -1 unit has to give -1, not 0.
int floorToPixels(FT_Pos length) {
    return static_cast<int>(std::floor(static_cast<double>(length) / kUnitsPerPixel));
}

int ceilToPixels(FT_Pos length) {
    return -floorToPixels(-length);
}

/// Adds the glyphs of a line and returns its width in pixels.
int placeLine(const std::u32string& line, const std::vector<LineRun>& runs, TextStyle style, int baseline,
              std::vector<PlacedGlyph>& glyphs) {
    // The pen keeps fractions of a pixel for the whole line and is rounded only for the width, so
    // errors don't add up from glyph to glyph.
    FT_Pos pen = 0;
    for (const LineRun& run : runs) {
        for (const ShapedGlyph& glyph : run.face->shape(line, run.text, style)) {
            glyphs.push_back({.face = run.face,
                              .index = glyph.index,
                              .x = pen + glyph.offset.x,
                              .rise = glyph.offset.y,
                              .baseline = baseline});
            pen += glyph.advance;
        }
    }
    return ceilToPixels(pen);
}

cv::Rect inkOf(const PlacedGlyph& glyph, TextStyle style) {
    const FT_BBox box = glyph.face->inkBox(glyph.index, style);
    if (box.xMin >= box.xMax || box.yMin >= box.yMax) return {};
    // The edges round outwards to cover pixels touched only in part, and y turns over, since rows
    // count downwards. With a baseline of 20, no rise, yMax 650 and yMin -70, the ink goes from
    // row 20 - 11 = 9 to row 20 + 2 = 22, the last one excluded.
    return {
        cv::Point(floorToPixels(glyph.x + box.xMin), glyph.baseline - ceilToPixels(glyph.rise + box.yMax)),
        cv::Point(ceilToPixels(glyph.x + box.xMax), glyph.baseline - floorToPixels(glyph.rise + box.yMin))};
}

}  // namespace

TextLayout layOutText(std::string_view text, TextStyle style, FontFace& face,
                      std::span<const std::unique_ptr<FontFace>> fallbacks) {
    const FontFace::LineMetrics metrics = face.lineMetrics();
    TextLayout layout;
    int baseline = metrics.ascent;
    for (const std::u32string& line : splitIntoLines(text)) {
        std::vector<LineRun> runs = splitIntoRuns(line, face, fallbacks);
        orderFromLeftToRight(runs);
        const int width = placeLine(line, runs, style, baseline, layout.glyphs);
        if (style.underline && width > 0)
            layout.underlines.emplace_back(0, baseline + metrics.underlineTop, width,
                                           metrics.underlineThickness);
        layout.bounds.width = std::max(layout.bounds.width, width);
        // Set anew by each line, not summed. Ascent 19, descent 5 and spacing 24 put two baselines
        // at 19 and 43 and give a height of 48.
        layout.bounds.height = baseline + metrics.descent;
        baseline += metrics.spacing;
    }
    for (const cv::Rect& underline : layout.underlines)
        layout.bounds |= underline;
    for (PlacedGlyph& glyph : layout.glyphs) {
        glyph.ink = inkOf(glyph, style);
        // Ink left of the first origin or above the first box makes `bounds.x` or `bounds.y`
        // negative.
        if (!glyph.ink.empty()) layout.bounds |= glyph.ink;
    }
    return layout;
}

}  // namespace media
