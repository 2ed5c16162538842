/*
 * Looks a font up by its path in a list ordered by last use, and on a miss opens it together with
 * the fallbacks beside it. The size isn't part of the key: each call sets it anew on the one font
 * that all sizes share.
 */
#include "media/text/font_cache.h"

#include <algorithm>
#include <array>

#include "foundation/log.h"
#include "foundation/text.h"

namespace media {
namespace {

constexpr std::size_t kMostFonts = 3;
/// Together they have emoji, the letters of every language that the program speaks, and Hebrew ones. Emoji
/// come first, since the Chinese font has some as plain signs.
constexpr std::array kFallbackFonts{"NotoColorEmoji.ttf",          "AlibabaPuHuiTi-3-55-Regular.ttf",
                                    "NotoNaskhArabic-Regular.ttf", "NotoSansDevanagari-Regular.ttf",
                                    "NotoSansHebrew-Regular.ttf",  "NotoSansThai-Regular.ttf"};

std::unique_ptr<Font> openWithFallbacks(const std::string& path, int size) {
    auto font = std::make_unique<Font>();
    if (!font->open(path)) {
        LOG_E() << "FontCache: TTF_OpenFont failed: " << text::oneLine(path) << ", size=" << size
                << ", err=" << font->lastError();
        return nullptr;
    }
    // Without a separator `find_last_of` gives npos, and npos + 1 wraps to 0, so the folder is
    // empty and the fallbacks are opened by their bare names.
    const std::string folder = path.substr(0, path.find_last_of("/\\") + 1);
    for (const char* name : kFallbackFonts) {
        const std::string fallback = folder + name;
        if (fallback != path && !font->openFallback(fallback))
            LOG_E() << "FontCache: open fallback failed: " << text::oneLine(fallback)
                    << ", err=" << font->lastError();
    }
    return font;
}

}  // namespace

Font* FontCache::Get(const std::string& path, int size) {
    if (path.empty() || size <= 0) return nullptr;
    if (const auto known = std::ranges::find(entries_, path, &Entry::path); known != entries_.end()) {
        entries_.splice(entries_.begin(), entries_, known);
    } else {
        entries_.push_front({path, openWithFallbacks(path, size)});
        // The new entry is in front, so the one dropped is the entry unused for longest, and
        // pointers to its font die with it.
        if (entries_.size() > kMostFonts) entries_.pop_back();
    }
    Font* const font = entries_.front().font.get();
    // A null font is a remembered failure, already logged when it was opened.
    if (!font || font->setSize(size)) return font;
    LOG_E() << "FontCache: TTF_SetFontSize failed: " << text::oneLine(path) << ", size=" << size
            << ", err=" << font->lastError();
    return nullptr;
}

}  // namespace media
