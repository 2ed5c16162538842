/*
 * Serves the files of a web page from the folder "cloudsim_page" beside the program, read anew for
 * each request; an empty name stands for index.html.
 */
#include "cloudsim/services/services.h"
#include "foundation/files.h"
#include "platform/system/process.h"

namespace {

/// The page's files lie beside the program.
Reply pageFile(const Request& request) {
    static const std::map<std::string, std::string> kTypes{
        {".html", "text/html"}, {".css", "text/css"}, {".js", "text/javascript"}, {".proto", "text/plain"}};
    const std::filesystem::path name = request.matched.at(0).empty() ? "index.html" : request.matched.at(0);
    const auto content = files::read(platform::ownProgramFile().parent_path() / "cloudsim_page" / name);
    if (!content) return {.status = 404, .type = "text/plain", .body = "Not Found"};
    // at() throws for an ending that kTypes lacks, so the route's pattern must allow only endings
    // that are listed there.
    return {.type = kTypes.at(name.extension().string()) + "; charset=UTF-8", .body = *content};
}

}  // namespace

Routes remotePageRoutes() {
    return {{"page", "GET", R"(/v3/ostrel/((?:\w+\.(?:html|css|js|proto))?))", pageFile}};
}
