/*
 * Runs the simulated web services, or works on the files they share with other processes: `set`
 * changes settings and `requests` prints the journal, neither needing a running server. run()
 * makes the certificates, opens a secure and a plain server with the same routes and journal, and
 * announces their addresses in the services file. It then waits for the request to end and
 * withdraws them.
 */
#include <cerrno>
#include <cstdio>
#include <future>
#include <span>
#include <system_error>

#include "cloudsim/server.h"
#include "cloudsim/services/services.h"
#include "cloudsim/store.h"
#include "foundation/files.h"
#include "foundation/services_file.h"
#include "platform/system/end_request.h"
#include "platform/system/named_mutex.h"

namespace {

enum Exit { kDone = 0, kFailed = 1, kWrongWords = 2 };

constexpr const char* kUsage = R"(cloudsim: the maker's web services for every program on this simulated PC

cloudsim run
    Serves on the loopback address until it is ended; prints "ready" when its addresses stand in the PC's
    services.ini. It takes them out again at its end; killed, it leaves them, like a server that is down. Where
    SIMULATED_PC names no PC, programs then forget them.
cloudsim requests              what came since it started, a line of JSON each
cloudsim set KEY=VALUE...      also before it runs; an empty value takes a setting away

  Offers:
    firmware=VERSION           for all cameras, as v3.3.0.1_build1; firmware.4c06=VERSION for one model
    firmware.file=FILE         the image, in place of a made-up one; firmware.damaged=1 flips a bit of it
    program=VERSION            program.forced=1 makes it mandatory
    firmware.important=1 firmware.note=TEXT firmware.url=ADDRESS, and the same for program
    texts=VERSION texts.file=ZIP

  Faults (SERVICE: all, or as the list of requests names it, such as firmware, program, texts, download,
  credentials, storage, callback, crashes, events):
    fail.SERVICE=HOW           HOW: a status as 503, garbage, hang, or cut (breaks off in the middle);
                               503*2 fails twice and then works
    reply.SERVICE=TEXT         the body of its answers
    delay.SERVICE=MS rate.SERVICE=BYTES_A_SECOND
    certificate=wrong          shows one that nobody trusts
)";

// Login and help go to the plain server, the rest to the secure one. The trusted certificate is
// its own authority, so its file is also what clients need as the extra CA. Both regions get the
// same addresses.
services_file::Groups addressesOf(const Server& secure, const Server& plain, const Certificate& trusted) {
    const std::string testOrigin = secure.origin() + kTestServerPath;
    const std::map<std::string, std::string> regional{{"open_api", secure.origin()},
                                                      {"open_api_test", testOrigin},
                                                      {"analytics", secure.origin()},
                                                      {"login", plain.origin() + "/login"},
                                                      {"crash_report", secure.origin()}};
    return {{"all",
             {{"common_api", secure.origin()},
              {"common_api_test", testOrigin},
              {"extra_ca_file", trusted.file.string()},
              {"help", plain.origin()},
              {"support_mail", "support@korvel.example"}}},
            {"china", regional},
            {"other", regional}};
}

enum class Addresses { Announce, Withdraw };

/// Other entries of the file stay.
bool changeServicesFile(const services_file::Groups& addresses, Addresses change) {
    // A file that can't be read counts as empty, so announcing also works on a PC that has none
    // yet.
    const std::filesystem::path file = services_file::onSimulatedPc();
    services_file::Groups groups = services_file::parse(files::read(file).value_or(""));
    for (const auto& [group, entries] : addresses) {
        for (const auto& [name, value] : entries) {
            // Erasing comes first for both changes: withdrawing ends there, announcing then sets
            // the new value.
            groups[group].erase(name);
            if (change == Addresses::Announce) groups[group][name] = value;
        }
    }
    return store::replaceForUserOnly(file, services_file::format(groups));
}

int fail(const std::string& why) {
    std::fprintf(stderr, "cloudsim: %s\n", why.c_str());
    return kFailed;
}

Certificate certificateNamed(const std::string& name) {
    return {.file = store::folder() / (name + ".pem"), .keyFile = store::folder() / (name + ".key")};
}

int run() {
    // Held until run() returns, so a second server on the same PC stops here, before its Journal
    // could delete the requests of the first.
    const auto onlyOne = platform::NamedMutex::create(services_file::kSimulatedServices);
    if (!onlyOne)
        return fail("can't write into the simulated PC: " +
                    std::error_code(errno, std::generic_category()).message());
    if (onlyOne->existedAlready()) return fail("it runs already on this simulated PC");
    // Declared before the watch, whose callback refers to it, so that it is destroyed after it.
    std::promise<void> ended;
    const auto watch = platform::EndRequestWatch::create([&ended] { ended.set_value(); });

    const Server::Tls tls{.trusted = certificateNamed("trusted"), .wrong = certificateNamed("wrong")};
    if (!tls.trusted.make() || !tls.wrong.make()) return fail("can't make a certificate");
    const Routes routes = allRoutes();
    Journal journal;
    const Server secure(routes, journal, &tls);
    const Server plain(routes, journal, nullptr);
    // Checked before anything is announced, so the services file never gets addresses of a server
    // that failed to open.
    if (!secure.listens() || !plain.listens()) return fail("can't listen on the loopback address");

    const services_file::Groups addresses = addressesOf(secure, plain, tls.trusted);
    if (!changeServicesFile(addresses, Addresses::Announce)) return kFailed;
    // Printed only after the file is written: whoever waits for this word can read the addresses
    // at once.
    std::puts("ready");
    // Output to a pipe is buffered, and the process now waits; without the flush the reader would
    // not see the word until the end.
    std::fflush(stdout);
    ended.get_future().wait();
    return changeServicesFile(addresses, Addresses::Withdraw) ? kDone : kFailed;
}

int printRequests() {
    // A missing list prints nothing. The same holds for one without a line break: rfind() gives
    // npos, and npos + 1 is 0.
    const std::string list = files::read(store::requestsFile()).value_or("");
    // A line that is just being written comes next time.
    std::fputs(list.substr(0, list.rfind('\n') + 1).c_str(), stdout);
    return kDone;
}

// Words are applied in order, and those before a bad one stay set.
int set(std::span<const std::string> words) {
    for (const std::string& word : words) {
        // Only the first sign splits, so a value may contain more: "reply.texts=a=b" sets
        // reply.texts to "a=b".
        const std::size_t equals = word.find('=');
        if (equals == std::string::npos) return fail("say KEY=VALUE, not " + word);
        const std::string key = word.substr(0, equals);
        std::string value = word.substr(equals + 1);
        // The server runs in another folder.
        if (key.ends_with(".file") && !value.empty()) value = std::filesystem::absolute(value).string();
        if (!store::set(key, value)) return fail("can't set " + key);
    }
    return kDone;
}

}  // namespace

int main(int count, char* arguments[]) {
    // Leaves out the program's own name, so words[0] is the command.
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words.size() == 1 && words[0] == "run") return run();
    if (words.size() == 1 && words[0] == "requests") return printRequests();
    if (words.size() >= 2 && words[0] == "set") return set(std::span(words).subspan(1));
    std::fputs(kUsage, stderr);
    return kWrongWords;
}
