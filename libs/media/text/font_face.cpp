/*
 * Reads one mapped font file through two libraries: HarfBuzz shapes the text, while FreeType gives
 * metrics, outlines and pictures. `setSize` gives both the size and has to succeed before the rest
 * is used, since metrics, advances and added weight depend on it. Outlines and pictures are loaded
 * into the face's single glyph slot, so each load overwrites the one before. Shaping and outlines
 * take the weight of a made-up bold from the same method, which keeps advances and ink in step.
 */
#include "media/text/font_face.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include FT_OUTLINE_H

#include "foundation/log.h"
#include "foundation/text.h"

namespace media {
namespace {

/// The share of the size by which a bold style thickens, and the slant of 12 degrees. Qt's editors use both.
constexpr FT_Pos kSizePerAddedWeight = 24;
// In 16.16 fixed point 0x10000 is 1 and 0x366A is about 0.2126, the tangent of 12 degrees. A point
// 640 units above the baseline moves 136 units to the right; the baseline itself stays put.
constexpr FT_Matrix kSlant{.xx = 0x10000, .xy = 0x366A, .yx = 0, .yy = 0x10000};

}  // namespace

std::unique_ptr<FontFace> FontFace::open(const std::string& path, std::string& error) {
    std::unique_ptr<FontFace> font(new FontFace(text::pathFromUtf8(path)));
    const std::span<const std::byte> file = font->file_.content();
    if (file.empty()) {
        error = "the file can't be read";
        return nullptr;
    }
    FT_Error code = FT_Init_FreeType(&font->library_);
    if (code == FT_Err_Ok) {
        code = FT_New_Memory_Face(font->library_, reinterpret_cast<const FT_Byte*>(file.data()),
                                  static_cast<FT_Long>(file.size()), 0, &font->face_);
    }
    // The order matters: the face is null unless the code is Ok. A file that opens but has only
    // plain bitmaps is refused here too, with code 0 in the message.
    if (code != FT_Err_Ok || (font->isColored() && !FT_HAS_COLOR(font->face_))) {
        error = qelog::StringPrintf("no scalable font (FreeType's code %d)", code);
        return nullptr;
    }
    // The blob only points at the mapped bytes, so the mapping must outlive the shaper. It does:
    // the destructor's body releases the shaper and FreeType before `file_` is destroyed.
    hb_blob_t* const blob =
        hb_blob_create(reinterpret_cast<const char*>(file.data()), static_cast<unsigned>(file.size()),
                       HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* const tables = hb_face_create(blob, 0);
    font->shaper_ = hb_font_create(tables);
    // The font holds a reference to the face, and the face one to the blob, so after these two
    // calls `shaper_` alone keeps them alive.
    hb_face_destroy(tables);
    hb_blob_destroy(blob);
    return font;
}

FontFace::~FontFace() {
    hb_font_destroy(shaper_);
    FT_Done_FreeType(library_);  // It closes its face too.
}

bool FontFace::setSize(int pixels) {
    // Pictures come in fixed sizes, so a coloured face takes its first one whatever was asked for.
    // The shaper's scale below still follows `pixels`: at 32 pixels an em is 2048 units, and the
    // advances fit the text around.
    const FT_Error code = isColored() ? FT_Select_Size(face_, 0) : FT_Set_Pixel_Sizes(face_, 0, pixels);
    if (code != FT_Err_Ok) return false;
    const int scale = static_cast<int>(pixels * kUnitsPerPixel);
    hb_font_set_scale(shaper_, scale, scale);
    return true;
}

FontFace::LineMetrics FontFace::lineMetrics() const {
    const auto pixels = [this](int fontUnits) {
        return static_cast<double>(fontUnits) * face_->size->metrics.y_ppem / face_->units_per_EM;
    };
    const auto ceiling = [&](int fontUnits) { return static_cast<int>(std::ceil(pixels(fontUnits))); };
    const auto atLeastOne = [&](int fontUnits) {
        return std::max(1, static_cast<int>(std::lround(pixels(fontUnits))));
    };
    // FreeType's descender and underline position are negative below the baseline, hence the
    // signs. The position is the middle of the line, so half the thickness leads to its top: with
    // -100 and 50 in an em of 1000, at 20 pixels, that is 75 font units or 1.5 pixels, rounded to
    // 2.
    return {.ascent = ceiling(face_->ascender),
            .descent = ceiling(-face_->descender),
            .spacing = ceiling(face_->height),
            .underlineTop = atLeastOne(-face_->underline_position - face_->underline_thickness / 2),
            .underlineThickness = atLeastOne(face_->underline_thickness)};
}

std::vector<ShapedGlyph> FontFace::shape(const std::u32string& line, const TextRun& run,
                                         TextStyle style) const {
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(),
                                                                            hb_buffer_destroy);
    // HarfBuzz gets the whole line and shapes only the run, so letters at the run's ends can take
    // their joined forms from the neighbours outside it.
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(line.data()),
                        static_cast<int>(line.size()), static_cast<unsigned>(run.begin),
                        static_cast<int>(run.length));
    hb_buffer_set_script(buffer.get(), run.script);
    hb_buffer_set_direction(buffer.get(), run.rightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_shape(shaper_, buffer.get(), nullptr, 0);

    unsigned count = 0;
    const hb_glyph_info_t* const infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    std::vector<ShapedGlyph> glyphs;
    for (unsigned i = 0; i < count; ++i) {
        const FT_Pos advance = places[i].x_advance;
        // Marks that don't advance get no added weight, or they would push the following letters
        // away from their base.
        glyphs.push_back({.index = infos[i].codepoint,
                          .offset = {places[i].x_offset, places[i].y_offset},
                          .advance = advance > 0 ? advance + addedWeight(style) : advance});
    }
    return glyphs;
}

FT_Outline* FontFace::outline(FT_UInt glyph, TextStyle style) {
    if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != FT_Err_Ok) return nullptr;
    FT_Outline* const outline = &face_->glyph->outline;
    if (face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE || outline->n_points == 0) return nullptr;
    if (const FT_Pos weight = addedWeight(style); weight > 0) FT_Outline_Embolden(outline, weight);
    if (style.italic && !(face_->style_flags & FT_STYLE_FLAG_ITALIC)) FT_Outline_Transform(outline, &kSlant);
    return outline;
}

cv::Mat FontFace::picture(FT_UInt glyph) {
    if (!isColored() || FT_Load_Glyph(face_, glyph, FT_LOAD_COLOR) != FT_Err_Ok) return {};
    const FT_Bitmap& bitmap = face_->glyph->bitmap;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_BGRA || bitmap.pitch < 0) return {};
    // The inner matrix only wraps the glyph slot's buffer, which the next load overwrites, so the
    // caller gets a copy.
    return cv::Mat(static_cast<int>(bitmap.rows), static_cast<int>(bitmap.width), CV_8UC4, bitmap.buffer,
                   bitmap.pitch)
        .clone();
}

FT_BBox FontFace::inkBox(FT_UInt glyph, TextStyle style) {
    FT_BBox box{};
    if (const FT_Outline* const shape = outline(glyph, style)) {
        FT_Outline_Get_CBox(shape, &box);
    } else if (hb_glyph_extents_t ink; isColored() && hb_font_get_glyph_extents(shaper_, glyph, &ink)) {
        // HarfBuzz measures from the top edge with y growing upwards, so `height` is negative: a
        // bearing of 1800 and a height of -2000 put the lower edge at -200.
        box = {ink.x_bearing, ink.y_bearing + ink.height, ink.x_bearing + ink.width, ink.y_bearing};
    }
    return box;
}

FT_Pos FontFace::addedWeight(TextStyle style) const {
    if (!style.bold || isColored() || (face_->style_flags & FT_STYLE_FLAG_BOLD)) return 0;
    // At 48 pixels this is 48 * 64 / 24 = 128 units, or two pixels.
    return face_->size->metrics.y_ppem * kUnitsPerPixel / kSizePerAddedWeight;
}

}  // namespace media
