/*
 * Turns a secret into printable text and back with authenticated encryption. Both directions share
 * one buffer layout: the nonce at byte 0, the tag at 12 and the cipher from 28 on. protectSecret
 * makes the key file if there is none, while unprotectSecret only reads it, so a text can't be
 * opened once its key is gone. Failures of the key file or the cipher come back as an empty
 * optional.
 */
#include "platform/system/user_secret.h"

#include <array>
#include <memory>
#include <vector>

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/linux/system/descriptor.h"
#include "platform/system/folders.h"

// AES-256-GCM with a key that lies in a file of the user's own. The text is the prefix, then nonce, tag and
// cipher in hexadecimal digits.
namespace platform {
namespace {

constexpr char kPrefix[] = "protected:1:";
constexpr int kNonceBytes = 12;
constexpr int kTagBytes = 16;
using Key = std::array<unsigned char, 32>;
using Bytes = std::vector<unsigned char>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

std::filesystem::path keyFile() {
    return folders::localAppData() / "Korvel/user_secret.key";
}

std::optional<Key> readKey() {
    const Descriptor file(open(keyFile().c_str(), O_RDONLY | O_CLOEXEC));
    Key key;
    // A file shorter than 32 bytes counts as no key.
    const bool whole = file && read(file.get(), key.data(), key.size()) == ssize_t(key.size());
    return whole ? std::optional(key) : std::nullopt;
}

/// Two processes may make the key at once: the file that gets its name first holds.
void makeKey() {
    Key key;
    if (RAND_bytes(key.data(), key.size()) != 1) return;
    std::error_code ignored;
    std::filesystem::create_directories(keyFile().parent_path(), ignored);
    std::string own = keyFile().string() + ".XXXXXX";
    const Descriptor file(mkstemp(own.data()));  // Mode 0600.
    if (!file) return;
    const bool whole =
        write(file.get(), key.data(), key.size()) == ssize_t(key.size()) && fsync(file.get()) == 0;
    // The name appears only after the whole key is written and synced, so no reader finds half of
    // one. link fails if the name exists and thus never replaces a key already in use.
    if (whole) (void)!link(own.c_str(), keyFile().c_str());
    unlink(own.c_str());
}

std::optional<Key> readOrMakeKey() {
    if (const std::optional<Key> key = readKey()) return key;
    makeKey();
    // Reads the file instead of returning the key just made, because another process's key may
    // have got the name.
    return readKey();
}

std::string toHex(const Bytes& bytes) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (const unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

std::optional<Bytes> fromHex(const std::string& text) {
    // Checked first because std::stoi would throw on other letters; capital digits are refused
    // too.
    if (text.size() % 2 != 0 || text.find_first_not_of("0123456789abcdef") != std::string::npos)
        return std::nullopt;
    Bytes bytes;
    for (std::size_t i = 0; i < text.size(); i += 2)
        bytes.push_back(static_cast<unsigned char>(std::stoi(text.substr(i, 2), nullptr, 16)));
    return bytes;
}

}  // namespace

bool isProtectedSecret(const std::string& text) {
    return text.starts_with(kPrefix);
}

std::optional<std::string> protectSecret(const std::string& secret) {
    const std::optional<Key> key = readOrMakeKey();
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // A secret of 5 bytes makes 33 bytes here, thus 66 digits after the prefix of 12 letters.
    Bytes sealed(kNonceBytes + kTagBytes + secret.size());
    unsigned char* const nonce = sealed.data();
    unsigned char* const tag = nonce + kNonceBytes;
    int size = 0;
    // Each call needs a fresh nonce, as GCM breaks down when one repeats under the same key. The
    // tag exists only after the final step, so it is fetched last.
    const bool done =
        key && cipher && RAND_bytes(nonce, kNonceBytes) == 1 &&
        EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key->data(), nonce) == 1 &&
        EVP_EncryptUpdate(cipher.get(), tag + kTagBytes, &size,
                          reinterpret_cast<const unsigned char*>(secret.data()), int(secret.size())) == 1 &&
        EVP_EncryptFinal_ex(cipher.get(), tag + kTagBytes + size, &size) == 1 &&
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kTagBytes, tag) == 1;
    return done ? std::optional(kPrefix + toHex(sealed)) : std::nullopt;
}

std::optional<std::string> unprotectSecret(const std::string& text) {
    if (!isProtectedSecret(text)) return std::nullopt;
    std::optional<Bytes> sealed = fromHex(text.substr(sizeof(kPrefix) - 1));
    const std::optional<Key> key = readKey();
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // The size must be tested before the subtraction below, which would wrap around. Exactly 28
    // bytes are an empty secret.
    if (!sealed || sealed->size() < kNonceBytes + kTagBytes || !key || !cipher) return std::nullopt;

    unsigned char* const tag = sealed->data() + kNonceBytes;
    std::string secret(sealed->size() - kNonceBytes - kTagBytes, '\0');
    auto* const plain = reinterpret_cast<unsigned char*>(secret.data());
    int size = 0;
    // The plain text is unproven until the final step has compared the tag, so none of it is
    // returned when a changed text or a different key makes that step fail.
    const bool genuine =
        EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key->data(), sealed->data()) == 1 &&
        EVP_DecryptUpdate(cipher.get(), plain, &size, tag + kTagBytes, int(secret.size())) == 1 &&
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kTagBytes, tag) == 1 &&
        EVP_DecryptFinal_ex(cipher.get(), plain + size, &size) == 1;
    return genuine ? std::optional(secret) : std::nullopt;
}

}  // namespace platform
