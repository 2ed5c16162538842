#include "crash_handler/handler_main.h"

#include <cstdlib>
#include <iostream>

#include "crash_handler/crash_report_exception_handler.h"
#include "crash_handler/handler_upload_config.h"
#include "diagnostics/client/handler_options.h"
#include "foundation/log.h"
#include "foundation/text.h"

namespace crashpad {
namespace {

/// Begins anew when the log has grown large.
void openLog(const std::filesystem::path& folder) {
    constexpr std::uintmax_t kLargest = 1 << 20;
    const std::filesystem::path file = folder / "handler_log.txt";
    std::error_code ignored;
    if (std::filesystem::file_size(file, ignored) > kLargest) std::filesystem::remove(file, ignored);
    qelog::OpenLogFile(text::toUtf8(file), true);
}

void serve(platform::crash::ExceptionServer& server, const CrashReportDatabase& database,
           const HandlerOptions& options) {
    database.CleanDatabase({});
    std::optional<CrashReportUploadThread> uploads;
    if (!options.url.empty())
        uploads.emplace(database,
                        CrashReportUploadThread::Options{.url = options.url, .rateLimit = options.rateLimit});
    const CrashReportExceptionHandler handler(database, uploads ? &*uploads : nullptr, options.annotations);
    while (auto request = server.next())
        handler.ExceptionHandlerServerException(std::move(request));
}

int fail(const std::string& why) {
    LOG_E() << why;
    return EXIT_FAILURE;
}

}  // namespace

int HandlerMain(const std::vector<std::string>& arguments) {
    const std::optional<HandlerOptions> options = HandlerOptions::fromArguments(arguments);
    if (!options) {
        std::cerr << HandlerOptions::kUsage;
        return EXIT_FAILURE;
    }
    std::optional<CrashReportDatabase> database = CrashReportDatabase::Initialize(options->database);
    if (!database) return fail("Failed to initialize crash report database.");
    if (!options->metricsDir.empty()) openLog(options->metricsDir);
    database->SetLogDirectory(text::pathFromUtf8(valueOf(options->annotations, "log_dir")));
    HandlerUploadConfig::Get().LoadFromAnnotations(options->annotations);

    const auto server = platform::crash::ExceptionServer::create(options->pipeName);
    if (!server) return fail("can't listen as " + options->pipeName);
    serve(*server, *database, *options);
    return EXIT_SUCCESS;
}

}  // namespace crashpad
