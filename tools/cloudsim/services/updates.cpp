/*
 * Answers whether there is new firmware, a new program or new texts, and serves the downloads that
 * these answers point to. The settings are read at each request, so a change counts from the next
 * one on. The address joins the two halves: checkFirmware() writes product and version into it,
 * and downloadFirmware() gets them back from the route's groups.
 */
#include <nlohmann/json.hpp>
#include <openssl/evp.h>

#include "cloudsim/services/envelope.h"
#include "cloudsim/services/services.h"
#include "cloudsim/store.h"
#include "foundation/files.h"

namespace {

using Json = nlohmann::json;

constexpr std::size_t kImageBytes = 4 << 20;
/// Older than any that runs.
constexpr char kNoNewVersion[] = "0.0.0.0_build0";
constexpr char kBinary[] = "application/octet-stream";

/// `kind` is "firmware" or "program".
Reply offer(const std::string& kind, const std::string& version, const std::string& address) {
    const std::string note = store::setting(kind + ".note")
                                 .value_or(
                                     "1. Tracking follows more smoothly.\n"
                                     "2. The picture is clearer in dim rooms.\n"
                                     "3. Several small faults are mended.");
    const std::string chineseNote = "1. 追踪更加平滑。\n2. 暗光画面更清晰。\n3. 修复了若干问题。";
    // Only the exact text "1" switches a flag on. A setting such as "firmware.url" takes the place
    // of the server's own address.
    return envelope(
        {{"appVersion",
          {{"version", version},
           {"simulated", true},  // So the program keeps it from real cameras.
           {"download_url", store::setting(kind + ".url").value_or(address)},
           {"important_tag", store::setting(kind + ".important") == "1"},
           {"forced", store::setting(kind + ".forced") == "1"},
           {"descriptions", {{"en_us", {{"note", note}}}, {"zh_cn", {{"note", chineseNote}}}}}}}});
}

Reply checkFirmware(const Request& request) {
    static const std::map<std::string, std::string> kProducts{{"", "4c01"},         {"vzt3", "4c02"},
                                                              {"vzt2host", "4c03"}, {"vzt2gimbal", "4c04"},
                                                              {"vzt3host", "4c05"}, {"vzt3gimbal", "4c06"}};
    // ".../ostrelvzt3_firmware" gives "vzt3" and so 4c02; ".../ostrel_firmware" gives the empty
    // name and so 4c01.
    const auto product = kProducts.find(request.matched[0]);
    if (product == kProducts.end()) return {.status = 404};
    // The most exact setting wins: for 4c02 first "firmware.4c02", then "firmware", then
    // kNoNewVersion.
    const std::string version = store::setting("firmware." + product->second)
                                    .value_or(store::setting("firmware").value_or(kNoNewVersion));
    return offer("firmware", version,
                 request.origin + "/download/firmware/" + product->second + "/" + version);
}

Reply checkProgram(const Request& request) {
    return offer("program", store::setting("program").value_or(kNoNewVersion),
                 request.origin + "/download/setup.exe");
}

Reply checkTexts(const Request& request) {
    // Without this setting both the version and the address in the answer are empty.
    const auto version = store::setting("texts");
    return envelope({{"translation",
                      {{"app", "ostrel"},
                       {"isEnabled", true},
                       {"version", version.value_or("")},
                       {"url", version ? request.origin + "/download/texts.zip" : ""}}}});
}

Reply download(const std::string& file) {
    auto content = files::read(file);
    return content ? Reply{.type = kBinary, .body = std::move(*content)} : Reply{.status = 404};
}

/// Its model and version, over and over, and at the end the MD5 digest of that.
std::string madeUpImage(const std::string& product, const std::string& version) {
    const std::string line = "firmware " + version + " for " + product + "\n";
    std::string image;
    // The size is reached in whole lines: version "1.0" for 4c01 makes lines of 22 bytes, so
    // 190651 of them give 4194322 bytes, and the digest adds 16.
    while (image.size() < kImageBytes)
        image += line;
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_Digest(image.data(), image.size(), digest, &size, EVP_md5(), nullptr);
    return image.append(digest, digest + size);
}

Reply downloadFirmware(const Request& request) {
    const auto file = store::setting("firmware.file");
    Reply reply = file ? download(*file)
                       : Reply{.type = kBinary, .body = madeUpImage(request.matched[0], request.matched[1])};
    // Flips one bit in the middle. In a made-up image the digest is there by then, so the size
    // still fits but the digest doesn't. An empty body, as after a 404, has no byte to flip.
    if (store::setting("firmware.damaged") == "1" && !reply.body.empty())
        reply.body[reply.body.size() / 2] ^= 1;
    return reply;
}

}  // namespace

// The downloads share one service name, so an order of faults for "download" applies to firmware,
// texts and setup alike.
Routes updateRoutes() {
    return {
        {"firmware", "GET", R"(/app/v1/common/upgrade/ostrel(\w*)_firmware)", checkFirmware},
        {"program", "GET", "/app/v1/common/upgrade/ostrel_zeruzezera_win", checkProgram},
        {"texts", "GET", "/app/v1/common/translation/ostrel", checkTexts},
        {"download", "GET", R"(/download/firmware/(\w+)/(.+))", downloadFirmware},
        {"download", "GET", "/download/texts.zip",
         [](const Request&) { return download(store::setting("texts.file").value_or("")); }},
        {"download", "GET", "/download/setup.exe",
         [](const Request&) {
             return Reply{.type = "text/plain", .body = "This stands in for the setup program.\n"};
         }},
    };
}
