#include "diagnostics/storage/oss_client.h"

#include <iomanip>
#include <locale>
#include <sstream>

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/http.h"

namespace oss {
namespace {

namespace http = platform::http;

constexpr char kContentType[] = "application/zip";
constexpr char kTokenHeader[] = "x-oss-security-token";
constexpr std::chrono::seconds kStallTimeout{30};

bool consistsOf(std::string_view text, std::string_view characters) {
    return !text.empty() && text.find_first_not_of(characters) == text.npos;
}

/// Nothing when the credential's texts would make it the address of something else.
std::optional<std::string> addressOf(const OssUploadParam& credential) {
    const std::string name = "abcdefghijklmnopqrstuvwxyz0123456789-";
    std::string host = text::lowerCase(credential.endpoint);
    if (const std::size_t scheme = host.find("://"); scheme != host.npos) host.erase(0, scheme + 3);
    if (host.ends_with('/')) host.pop_back();
    if (!consistsOf(host, name + ".:") || !consistsOf(credential.bucket, name) || credential.key.empty())
        return std::nullopt;
    const std::string path = '/' + http::escaped(credential.key, "/");
    const bool hasSubdomains =
        !consistsOf(host, "0123456789.:") && host.substr(0, host.find(':')) != "localhost";
    return hasSubdomains ? "https://" + credential.bucket + '.' + host + path
                         : "https://" + host + '/' + credential.bucket + path;
}

std::string httpDate() {
    const auto now = std::chrono::system_clock::now();
    const auto day = std::chrono::floor<std::chrono::days>(now);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss time(now - day);
    const std::tm parts{.tm_sec = static_cast<int>(time.seconds().count()),
                        .tm_min = static_cast<int>(time.minutes().count()),
                        .tm_hour = static_cast<int>(time.hours().count()),
                        .tm_mday = static_cast<int>(unsigned(date.day())),
                        .tm_mon = static_cast<int>(unsigned(date.month())) - 1,
                        .tm_year = int(date.year()) - 1900,
                        .tm_wday = static_cast<int>(std::chrono::weekday(day).c_encoding())};
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << std::put_time(&parts, "%a, %d %b %Y %T GMT");
    return text.str();
}

/// Proves that the sender has the secret, which itself is never sent.
std::string signatureOf(const OssUploadParam& credential, const std::string& date) {
    const std::string request = std::string("PUT\n\n") + kContentType + '\n' + date + '\n' + kTokenHeader +
                                ':' + credential.securityToken + "\n/" + credential.bucket + '/' +
                                credential.key;
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest{};
    unsigned size = 0;
    HMAC(EVP_sha1(), credential.accessKeySecret.data(), static_cast<int>(credential.accessKeySecret.size()),
         reinterpret_cast<const unsigned char*>(request.data()), request.size(), digest.data(), &size);
    std::array<unsigned char, 2 * EVP_MAX_MD_SIZE> base64{};
    const int length = EVP_EncodeBlock(base64.data(), digest.data(), static_cast<int>(size));
    return {base64.begin(), base64.begin() + length};
}

http::Request signedPut(const OssUploadParam& credential, const std::string& address) {
    const std::string date = httpDate();
    return {
        .method = http::Method::Put,
        .url = address,
        .headers = {{"Content-Type", kContentType},
                    {"Date", date},
                    {kTokenHeader, credential.securityToken},
                    {"Authorization", "OSS " + credential.accessKeyId + ':' + signatureOf(credential, date)}},
        .timeout = {},
        .stallTimeout = kStallTimeout};
}

std::string xmlElement(const std::string& xml, const std::string& name) {
    const std::size_t opened = xml.find('<' + name + '>');
    const std::size_t closed = xml.find("</" + name + '>', opened);
    if (closed == xml.npos) return {};
    const std::size_t begin = opened + name.size() + 2;
    return text::oneLine(xml.substr(begin, closed - begin));
}

OssError errorOf(const http::Reply& reply) {
    if (reply.transportError != 0) {
        const int status = kTransportFailure + reply.transportError;
        return {status, "ClientError:" + std::to_string(status), reply.transportMessage};
    }
    const std::string code = xmlElement(reply.body, "Code");
    return {reply.status, code.empty() ? "ServerError:" + std::to_string(reply.status) : code,
            xmlElement(reply.body, "Message")};
}

}  // namespace

std::optional<OssError> PutObject(const OssUploadParam& credential, std::istream& content,
                                  const ClientConfiguration& configuration, const std::stop_token& stop) {
    const std::optional<std::string> address = addressOf(credential);
    if (!address) return OssError{.code = "ValidateError", .message = "invalid endpoint, bucket or key"};
    const RetryStrategy* const strategy = configuration.retryStrategy;
    for (int retries = 0;; ++retries) {
        http::Request request = signedPut(credential, *address);
        request.extraCaFile = configuration.extraCaFile;
        const http::Reply reply = http::send(request, content, stop);
        if (reply.succeeded()) return std::nullopt;
        const OssError error = errorOf(reply);
        if (!strategy || !strategy->shouldRetry(error, retries)) return error;
        if (!platform::clock::sleep(strategy->pause(error, retries), stop)) return error;
    }
}

}  // namespace oss
