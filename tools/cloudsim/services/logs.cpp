/*
 * Plays a log upload in three steps: a client asks for a credential and an address, puts the
 * object there with a signature made from that credential, and confirms the upload by its key.
 * Storage and confirmation meet in one Bucket, which keeps the keys but not the contents. As
 * requests run on several threads, the bucket has a lock and the counters are atomic.
 */
#include <atomic>
#include <mutex>
#include <set>

#include <nlohmann/json.hpp>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "cloudsim/services/envelope.h"
#include "cloudsim/services/services.h"

namespace {

using Json = nlohmann::json;

constexpr char kKeyId[] = "simulated-key-id";
constexpr char kSecret[] = "simulated-key-secret";
constexpr char kToken[] = "simulated-security-token";
constexpr char kBucket[] = "logs";

/// The keys of the objects that were put since the server started.
class Bucket {
public:
    void add(const std::string& key) {
        const std::lock_guard lock(mutex_);
        keys_.insert(key);
    }
    bool holds(const std::string& key) {
        const std::lock_guard lock(mutex_);
        return keys_.contains(key);
    }

private:
    std::mutex mutex_;
    std::set<std::string> keys_;
};

/// Empty unless the body is an object with such a text.
std::string textIn(const Request& request, const char* member) {
    const Json body = Json::parse(request.body, nullptr, false);
    return body.contains(member) && body[member].is_string() ? body[member].get<std::string>() : "";
}

// `name` must be in small letters, as the headers are stored; a missing header gives an empty
// text.
std::string headerOf(const Request& request, const std::string& name) {
    return request.headers.contains(name) ? request.headers.at(name) : "";
}

Reply handOutCredential(const Request& request) {
    static std::atomic<int> count = 0;
    const std::string type = textIn(request, "type");
    if (type.empty() || textIn(request, "fileType") != "zip") return {.status = 400};
    // If the first request has the type "app", its key is "app/archive 1.zip". The blank has to be
    // escaped in the address that the client calls.
    const std::string key = type + "/archive " + std::to_string(++count) + ".zip";
    return envelope({{"accessKeyId", kKeyId},
                     {"accessKeySecret", kSecret},
                     {"securityToken", kToken},
                     {"bucket", kBucket},
                     {"endpoint", request.origin},
                     {"key", key},
                     {"region", "loopback"},
                     {"url", request.origin + '/' + kBucket + '/' + key}});
}

// Rebuilds the text that the client must have signed. The line after the method is empty, where
// the storage protocol puts the Content-MD5, so a signature that covers one is refused.
bool isSigned(const Request& request) {
    const std::string covered = request.method + "\n\n" + headerOf(request, "content-type") + '\n' +
                                headerOf(request, "date") + "\nx-oss-security-token:" + kToken + '\n' +
                                request.path;
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    HMAC(EVP_sha1(), kSecret, sizeof kSecret - 1, reinterpret_cast<const unsigned char*>(covered.data()),
         covered.size(), digest, &size);
    // The 20 bytes of an SHA-1 digest become 28 characters and a closing zero, which the
    // comparison below needs.
    char signature[2 * EVP_MAX_MD_SIZE];
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(signature), digest, static_cast<int>(size));
    return headerOf(request, "x-oss-security-token") == kToken &&
           headerOf(request, "authorization") == std::string("OSS ") + kKeyId + ':' + signature;
}

Reply putObject(Bucket& bucket, const Request& request) {
    if (!isSigned(request)) {
        return {
            .status = 403,
            .type = "application/xml",
            .body = "<Error><Code>SignatureDoesNotMatch</Code><Message>Wrong signature.</Message></Error>"};
    }
    // The path after "/logs/", which is the form of the key that was handed out.
    bucket.add(request.matched[0]);
    return {};
}

Reply confirmUpload(Bucket& bucket, const Request& request) {
    static std::atomic<int> lastId = 100000;
    // Also refuses a body without a key: the storage pattern asks for at least one character, so
    // an empty key is never held.
    if (!bucket.holds(textIn(request, "key"))) return {.status = 404};
    return envelope({{"logId", "LOG-" + std::to_string(++lastId)}});
}

}  // namespace

Routes logRoutes() {
    // Static, because the routes hold only references to it.
    static Bucket bucket;
    return {{"credentials", "POST", "/app/service/common/info", handOutCredential},
            {"storage", "PUT", std::string("/") + kBucket + "/(.+)",
             std::bind_front(putObject, std::ref(bucket))},
            {"callback", "POST", "/app/service/common/callback",
             std::bind_front(confirmUpload, std::ref(bucket))}};
}
