#pragma once

#include <list>
#include <memory>
#include <string>

#include "media/text/font.h"

namespace media {

/// Keeps the three font files that were used last open, each with the fallback fonts of its folder. One
/// thread at a time.
class FontCache {
public:
    /// The font of this file (a path in UTF-8), set to this size and valid until the next call. Null for an
    /// empty path or a size below 1, and after a failure, which is logged: for a file that can't be opened
    /// only once while the cache remembers it.
    [[nodiscard]] Font* Get(const std::string& path, int size);

private:
    struct Entry {
        std::string path;
        std::unique_ptr<Font> font;  ///< Null when the file couldn't be opened.
    };
    std::list<Entry> entries_;  ///< The one used last comes first.
};

}  // namespace media
