#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

/// Texts between the encodings of this system. All narrow text in it is UTF-8.
namespace text {

/// Nothing for text that isn't valid UTF-8.
std::optional<std::u16string> utf8ToUtf16(std::string_view utf8);

std::filesystem::path pathFromUtf8(std::string_view utf8);
std::string toUtf8(const std::filesystem::path& path);

/// In small letters; other than A to Z stays as it is.
std::string lowerCase(std::string_view text);

/// With "~" for the user's folder, whose name tells who he is.
std::string withoutHome(std::string_view text);

/// Text from outside, fit for a line of the log: its first bytes, with "?" for each control character.
std::string oneLine(std::string_view text, std::size_t mostBytes = 1024);

}  // namespace text
