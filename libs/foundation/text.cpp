/*
 * Converts text between UTF-8, UTF-16 and paths, and prepares text for display. UTF-16 goes
 * through a strict decoder that takes one character at a time and gives up at the first bad one.
 * The path functions only change the character type and check nothing. The other functions work on
 * bytes and leave those above ASCII as they are.
 */
#include "foundation/text.h"

#include <algorithm>
#include <cctype>
#include <cstdint>

#include "platform/system/folders.h"

namespace text {
namespace {

/// Takes one character off the front of the text; nothing when it isn't valid there.
std::optional<char32_t> takeCharacter(std::string_view& utf8) {
    // Reads the first byte unchecked, so the text must not be empty; the loop in utf8ToUtf16()
    // sees to that.
    const auto byte = [&](std::size_t index) { return static_cast<std::uint8_t>(utf8[index]); };
    // The first byte gives the length. 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could
    // only begin needlessly long forms, and from 0xF5 on the value would pass 0x10FFFF.
    const std::size_t size = byte(0) < 0x80   ? 1
                             : byte(0) < 0xC2 ? 0
                             : byte(0) < 0xE0 ? 2
                             : byte(0) < 0xF0 ? 3
                             : byte(0) < 0xF5 ? 4
                                              : 0;
    if (size == 0 || utf8.size() < size) return std::nullopt;
    // The mask keeps the value bits of the first byte. E2 82 AC has size 3 and mask 0x0F: 0x2,
    // then 0x82, then 0x20AC.
    char32_t character = size == 1 ? byte(0) : byte(0) & (0x7F >> size);
    for (std::size_t i = 1; i < size; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return std::nullopt;
        character = character << 6 | (byte(i) & 0x3F);
    }
    const bool tooLong = (size == 3 && character < 0x800) || (size == 4 && character < 0x10000);
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    if (tooLong || surrogate || character > 0x10FFFF) return std::nullopt;
    utf8.remove_prefix(size);
    return character;
}

}  // namespace

std::optional<std::u16string> utf8ToUtf16(std::string_view utf8) {
    std::u16string result;
    // UTF-16 never needs more units than UTF-8 has bytes, so one allocation is enough.
    result.reserve(utf8.size());
    while (!utf8.empty()) {
        const auto character = takeCharacter(utf8);
        if (!character) return std::nullopt;
        if (*character < 0x10000) {
            result += static_cast<char16_t>(*character);
        } else {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10. For 0x1F600 the halves are 0xD7C0 + 0x7D =
            // 0xD83D and 0xDC00 + 0x200 = 0xDE00.
            result += static_cast<char16_t>(0xD7C0 + (*character >> 10));
            result += static_cast<char16_t>(0xDC00 + (*character & 0x3FF));
        }
    }
    return result;
}

std::filesystem::path pathFromUtf8(std::string_view utf8) {
    return std::u8string_view(reinterpret_cast<const char8_t*>(utf8.data()), utf8.size());
}

std::string toUtf8(const std::filesystem::path& path) {
    const std::u8string text = path.u8string();
    return {text.begin(), text.end()};
}

std::string lowerCase(std::string_view text) {
    std::string result(text);
    std::ranges::transform(result, result.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; });
    return result;
}

std::string withoutHome(std::string_view text) {
    const std::string home = toUtf8(platform::folders::home());
    // An empty home would match everywhere, and "/" would turn each slash into "~".
    if (home.size() <= 1) return std::string(text);
    const auto goesOn = [](unsigned char next) { return std::isalnum(next) || next == '_' || next == '-'; };
    std::string shown;
    std::size_t done = 0;
    for (std::size_t at = text.find(home); at != text.npos; at = text.find(home, at + 1)) {
        const std::size_t end = at + home.size();
        // The home must end where a name ends: "/home/me" is not replaced in "/home/me2/x".
        if (end < text.size() && goesOn(text[end])) continue;
        shown += text.substr(done, at - done);
        shown += '~';
        done = end;
    }
    shown += text.substr(done);
    return shown;
}

std::string oneLine(std::string_view text, std::size_t mostBytes) {
    std::string line(text.substr(0, mostBytes));
    // The unsigned parameter matters: as negative signed values, the bytes of characters beyond
    // ASCII would count as less than a space.
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' '; }, '?');
    return line;
}

}  // namespace text
