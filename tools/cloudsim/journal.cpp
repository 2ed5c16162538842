/*
 * Records each request as one line of JSON and keeps its contents in files beside the list.
 * Journal::add() holds the lock from counting to appending, so numbers and lines have the same
 * order.
 */
#include "cloudsim/journal.h"

#include <fstream>

#include <nlohmann/json.hpp>

#include "cloudsim/store.h"
#include "foundation/files.h"
#include "foundation/text.h"

namespace {

using Json = nlohmann::json;

constexpr std::size_t kLongestListedText = 256 << 10;

/// Keeps the content in a file; a text also stands in the list itself.
void describeContent(Json& entry, const std::string& content, const std::string& fileName) {
    entry["size"] = content.size();
    if (content.empty()) return;
    const std::filesystem::path file = store::requestsFile().replace_filename(fileName);
    std::ofstream(file, std::ios::binary) << content;
    entry["file"] = file.string();
    // Only text of at most 256 KiB, without zero bytes and convertible from UTF-8, is repeated in
    // the list; the file has the content in any case.
    const bool isText = content.size() <= kLongestListedText && content.find('\0') == std::string::npos &&
                        text::utf8ToUtf16(content);
    if (isText) entry["body"] = content;
}

}  // namespace

Journal::Journal() {
    std::error_code ignored;
    std::filesystem::remove_all(store::requestsFile().parent_path(), ignored);
    files::replace(store::requestsFile(), "");
}

void Journal::add(const Request& request, const std::string& service, bool toTestServer, int status) {
    const std::lock_guard lock(mutex_);
    // Also names the files: the body of request 7 is "7", its form parts "7.1", "7.2" and so on.
    const std::string number = std::to_string(++count_);
    Json entry{{"service", service},   {"test", toTestServer},   {"method", request.method},
               {"path", request.path}, {"query", request.query}, {"headers", request.headers},
               {"status", status}};
    describeContent(entry, request.body, number);
    int parts = 0;
    for (const Request::FormPart& part : request.form) {
        Json& described = entry["form"][part.name];
        if (!part.fileName.empty()) described["name"] = part.fileName;
        describeContent(described, part.content, number + "." + std::to_string(++parts));
    }
    // Without the replace handler, dump() would throw on invalid UTF-8, as a header or query may
    // contain.
    std::ofstream(store::requestsFile(), std::ios::app)
        << entry.dump(-1, ' ', false, Json::error_handler_t::replace) + '\n';
}
