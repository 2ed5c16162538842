/*
 * Reads and writes numbers and texts at given places in a byte buffer, passing over what lies
 * outside it instead of failing.
 */
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

/// Values as they travel: little-endian numbers and zero-padded texts at fixed places.
using Bytes = std::vector<std::uint8_t>;

template <class T>
T load(const Bytes& bytes, std::size_t at) {
    T value{};
    // A number that doesn't fit whole reads as zero: four bytes at 6 need a buffer of 10.
    if (at + sizeof value <= bytes.size()) std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

// The type of value sets the width written: a plain 2 is an int and takes four bytes.
template <class T>
void store(Bytes& bytes, std::size_t at, T value) {
    if (at + sizeof value <= bytes.size()) std::memcpy(bytes.data() + at, &value, sizeof value);
}

// Adds no closing zero, so a text that fills its room has none; loadText stops at room for that
// reason.
inline void storeText(Bytes& bytes, std::size_t at, std::size_t room, const std::string& text) {
    for (std::size_t i = 0; i < room && i < text.size() && at + i < bytes.size(); ++i) {
        bytes[at + i] = static_cast<std::uint8_t>(text[i]);
    }
}

/// The text up to its first zero, or all there is.
inline std::string loadText(const Bytes& bytes, std::size_t at, std::size_t room) {
    std::string text;
    for (std::size_t i = at; i < at + room && i < bytes.size() && bytes[i] != 0; ++i)
        text += static_cast<char>(bytes[i]);
    return text;
}

inline std::string toHex(const Bytes& bytes) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const std::uint8_t byte : bytes) {
        text += kDigits[byte >> 4];
        text += kDigits[byte & 15];
    }
    return text;
}
