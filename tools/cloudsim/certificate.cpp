#include "cloudsim/certificate.h"

#include <memory>
#include <string>

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include "cloudsim/store.h"

namespace {

// The freeing function is part of the type, so OpenSSL objects are released on failure too.
template <class T, auto Free>
using Owned = std::unique_ptr<T, std::integral_constant<decltype(Free), Free>>;

constexpr long kDaySeconds = 24 * 60 * 60;
constexpr long kValidDays = 3650;

bool addExtension(X509* certificate, int kind, const char* value) {
    const Owned<X509_EXTENSION, X509_EXTENSION_free> extension(
        X509V3_EXT_conf_nid(nullptr, nullptr, kind, value));
    // X509_add_ext() adds a copy, so `extension` still frees its own; -1 appends.
    return extension && X509_add_ext(certificate, extension.get(), -1);
}

bool fillAndSign(X509* certificate, EVP_PKEY* key, const std::string& owner) {
    X509_NAME* const name = X509_get_subject_name(certificate);
    // Validity starts a day ago, which tolerates a clock that is a little behind. Signing comes
    // last because the signature covers all the other fields.
    return X509_set_version(certificate, X509_VERSION_3) &&
           ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1) &&
           X509_gmtime_adj(X509_getm_notBefore(certificate), -kDaySeconds) &&
           X509_gmtime_adj(X509_getm_notAfter(certificate), kValidDays * kDaySeconds) &&
           X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8,
                                      reinterpret_cast<const unsigned char*>(owner.c_str()), -1, -1, 0) &&
           X509_set_issuer_name(certificate, name) && X509_set_pubkey(certificate, key) &&
           addExtension(certificate, NID_subject_alt_name, "IP:127.0.0.1,DNS:localhost") &&
           X509_sign(certificate, key, EVP_sha256());
}

bool save(BIO* memory, const std::filesystem::path& file) {
    char* bytes = nullptr;
    const long size = BIO_get_mem_data(memory, &bytes);
    return store::replaceForUserOnly(file, {bytes, static_cast<std::size_t>(size)});
}

}  // namespace

bool Certificate::make() const {
    // If only one file is there, both are made anew, since a certificate fits only its own key.
    if (std::filesystem::exists(file) && std::filesystem::exists(keyFile)) return true;
    const Owned<EVP_PKEY, EVP_PKEY_free> key(EVP_EC_gen("P-256"));
    const Owned<X509, X509_free> certificate(X509_new());
    const Owned<BIO, BIO_free> certificateText(BIO_new(BIO_s_mem()));
    const Owned<BIO, BIO_free> keyText(BIO_new(BIO_s_mem()));
    return key && certificate && certificateText && keyText &&
           fillAndSign(certificate.get(), key.get(), "cloudsim " + file.stem().string()) &&
           PEM_write_bio_X509(certificateText.get(), certificate.get()) &&
           PEM_write_bio_PrivateKey(keyText.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr) &&
           save(keyText.get(), keyFile) && save(certificateText.get(), file);
}
