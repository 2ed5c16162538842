#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace uvc {

static_assert(std::endian::native == std::endian::little, "cameras send little-endian numbers");

/// The numbers and texts of a record that goes to a camera or comes from one. It starts as zeros. A value
/// that would reach beyond its end is neither read nor written.
template <std::size_t Size>
class Record {
public:
    static constexpr std::size_t kSize = Size;

    template <class T>
    T get(std::size_t offset) const {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (offset + sizeof(T) <= Size) std::memcpy(&value, bytes_.data() + offset, sizeof(T));
        return value;
    }

    template <class T>
    Record& put(std::size_t offset, const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (offset + sizeof(T) <= Size) std::memcpy(bytes_.data() + offset, &value, sizeof(T));
        return *this;
    }

    std::uint8_t byte(std::size_t offset) const { return get<std::uint8_t>(offset); }
    Record& putByte(std::size_t offset, std::int32_t lowBits) {
        return put(offset, static_cast<std::uint8_t>(lowBits));
    }

    /// The text of a field, up to its first zero byte.
    std::string text(std::size_t offset, std::size_t length = Size) const {
        offset = std::min(offset, Size);
        const char* begin = reinterpret_cast<const char*>(bytes_.data()) + offset;
        const char* end = begin + std::min(length, Size - offset);
        return {begin, std::find(begin, end, '\0')};
    }

    /// Writes what fits into `length` bytes.
    Record& putText(std::size_t offset, std::string_view text, std::size_t length = Size) {
        offset = std::min(offset, Size);
        std::memcpy(bytes_.data() + offset, text.data(), std::min({text.size(), length, Size - offset}));
        return *this;
    }

    std::span<std::byte> bytes() { return bytes_; }
    std::span<const std::byte> bytes() const { return bytes_; }

private:
    std::array<std::byte, Size> bytes_{};
};

/// What a command carries. A control may be longer; then only these bytes of it are read, and zeros follow
/// what is written.
using Payload = Record<255>;

/// A payload that a camera sent.
struct Reply : Payload {
    std::size_t controlLength = 0;  ///< May be more than the payload holds.

    std::size_t received() const { return std::min(controlLength, kSize); }

    /// How many elements of a list really came, when the camera tells of `count`.
    std::size_t elements(std::size_t offset, std::size_t size, std::size_t count) const {
        return received() < offset ? 0 : std::min(count, (received() - offset) / size);
    }
};

}  // namespace uvc
