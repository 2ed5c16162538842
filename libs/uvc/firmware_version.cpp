#include "uvc/firmware_version.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <regex>
#include <vector>

namespace uvc {
namespace {

std::string replaced(std::string text, const std::string& from, const std::string& to) {
    for (std::size_t at = text.find(from); at != std::string::npos; at = text.find(from, at + to.size()))
        text.replace(at, from.size(), to);
    return text;
}

std::string withoutV(std::string text) {
    std::erase_if(text, [](char c) { return c == 'v' || c == 'V'; });
    return text;
}

/// The parts between dots; what isn't a number counts as 0.
std::vector<long> numbers(const std::string& text) {
    std::vector<long> result;
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find('.', begin), text.size());
        long number = 0;
        const auto [rest, error] = std::from_chars(text.data() + begin, text.data() + end, number);
        result.push_back(error == std::errc() && rest == text.data() + end ? number : 0);
        begin = end + 1;
    }
    return result;
}

/// The five numbers of a version as "v0.2.19.4_build1"; those that are missing are 0.
std::array<int, 5> versionNumbers(const std::string& version) {
    std::array<int, 5> numbers{};
    std::sscanf(version.c_str(), "v%9d.%9d.%9d.%9d_build%9d", &numbers[0], &numbers[1], &numbers[2],
                &numbers[3], &numbers[4]);
    return numbers;
}

}  // namespace

bool CompareFirmwareVersion(const std::string& version) {
    constexpr std::array<long, 4> reference{0, 2, 20, 5};
    const auto parts = numbers(replaced(withoutV(version), "_build", "."));
    const std::size_t count = std::min(parts.size(), reference.size());
    return !std::lexicographical_compare(parts.begin(), parts.begin() + count, reference.begin(),
                                         reference.begin() + count);
}

std::optional<bool> ParseVersion(const std::string& offered, const std::string& current) {
    static const std::regex build(R"(\d+.\d+.\d+.\d+_?build\d+$)");
    static const std::regex factoryBuild(R"(\d+.\d+.\d+.\d+_?fac_build\d+$)");
    // Cameras and services send any text, and a long row of digits would keep the expressions busy for hours.
    constexpr std::size_t kLongest = 40;
    if (offered.empty() || current.empty() || std::max(offered.size(), current.size()) > kLongest)
        return std::nullopt;
    if (current.find("build") == std::string::npos) return true;
    if (!std::regex_search(offered, build) && !std::regex_search(current, factoryBuild)) return std::nullopt;

    const auto normalised = [](std::string text) {
        for (const char* mark : {"_fac_build", "fac_build"})
            text = replaced(text, mark, ".");
        std::erase(text, 'v');
        return numbers(replaced(replaced(text, "_build", "."), "build", "."));
    };
    const auto offeredParts = normalised(offered);
    auto currentParts = normalised(current);
    currentParts.resize(offeredParts.size());  // Missing parts count as 0, and surplus ones not at all.
    return offeredParts > currentParts;
}

bool CompareVersionString(const std::string& version, const std::string& threshold) {
    static const std::regex lastDigit(R"(\d_build)");
    const std::string a = std::regex_replace(withoutV(version), lastDigit, "0.");
    const std::string b = std::regex_replace(withoutV(threshold), lastDigit, "0.");
    return std::ranges::count(a, '.') == std::ranges::count(b, '.') && b < a;
}

bool isAboveByNumbers(const std::string& version, const std::string& threshold) {
    return versionNumbers(version) > versionNumbers(threshold);
}

}  // namespace uvc
