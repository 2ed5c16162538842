#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

/// Deciphers a region of a model file: salt that fills a short key up to 32 bytes, one byte that counts the
/// padding, and blocks of AES-256 in ECB mode.
class Aes256Decryptor {
public:
    static constexpr std::size_t kKeySize = 32;
    static constexpr std::size_t kBlockSize = 16;

    explicit Aes256Decryptor(std::string_view key) : givenKey_(key.substr(0, kKeySize)) {}

    /// Begins a region of this many bytes.
    void start(std::int64_t length);
    /// Appends to `plain` what the bytes complete. False when the system has no AES.
    [[nodiscard]] bool feed(std::span<const std::uint8_t> bytes, std::vector<std::uint8_t>& plain);

    /// The same for a whole region at once.
    [[nodiscard]] static bool decrypt(std::string_view key, std::span<const std::uint8_t> region,
                                      std::vector<std::uint8_t>& plain);

private:
    std::string givenKey_;
    std::string key_;
    bool paddingKnown_ = false;
    std::int64_t remaining_ = 0;       ///< Plain bytes that are still to come.
    std::vector<std::uint8_t> block_;  ///< Bytes that don't fill a block yet.
};

}  // namespace vexa
