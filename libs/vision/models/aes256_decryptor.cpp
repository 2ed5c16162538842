#include "vision/models/aes256_decryptor.h"

#include <algorithm>
#include <memory>

#include <openssl/evp.h>

namespace vexa {
namespace {

bool decryptInPlace(const std::string& key, std::span<std::uint8_t> blocks) {
    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> cipher(EVP_CIPHER_CTX_new(),
                                                                            EVP_CIPHER_CTX_free);
    const auto* keyBytes = reinterpret_cast<const unsigned char*>(key.data());
    int written = 0;
    return cipher && EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_ecb(), nullptr, keyBytes, nullptr) &&
           EVP_CIPHER_CTX_set_padding(cipher.get(), 0) &&
           EVP_DecryptUpdate(cipher.get(), blocks.data(), &written, blocks.data(),
                             static_cast<int>(blocks.size()));
}

}  // namespace

void Aes256Decryptor::start(std::int64_t length) {
    key_ = givenKey_;
    paddingKnown_ = false;
    remaining_ = length;
    block_.clear();
}

bool Aes256Decryptor::feed(std::span<const std::uint8_t> bytes, std::vector<std::uint8_t>& plain) {
    for (; !paddingKnown_ && !bytes.empty(); bytes = bytes.subspan(1), --remaining_) {
        paddingKnown_ = key_.size() == kKeySize;
        if (paddingKnown_) {
            remaining_ -= bytes.front();
        } else {
            key_ += static_cast<char>(bytes.front());
        }
    }
    block_.insert(block_.end(), bytes.begin(), bytes.end());
    const auto whole = static_cast<std::int64_t>(block_.size() / kBlockSize * kBlockSize);
    if (whole == 0) return true;
    if (!decryptInPlace(key_, std::span(block_).first(whole))) return false;

    const std::int64_t wanted = std::clamp<std::int64_t>(remaining_, 0, whole);
    plain.insert(plain.end(), block_.begin(), block_.begin() + wanted);
    remaining_ -= wanted;
    block_.erase(block_.begin(), block_.begin() + whole);
    return true;
}

bool Aes256Decryptor::decrypt(std::string_view key, std::span<const std::uint8_t> region,
                              std::vector<std::uint8_t>& plain) {
    Aes256Decryptor cipher(key);
    cipher.start(std::ssize(region));
    return cipher.feed(region, plain);
}

}  // namespace vexa
