#include "platform/linux/system/pipe/free_end.h"

#include <atomic>
#include <cstdio>
#include <vector>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

namespace platform::pipe {
namespace {

/// The address of a file in an open folder. It stays short however long the folder's path is.
sockaddr_un addressIn(const Descriptor& folder, const std::string& name) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%s", folder.get(),
                  name.c_str());
    return address;
}

Descriptor newSocket() {
    return Descriptor(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

std::filesystem::path folderOfEnds(const std::string& pipe) {
    return namedObjectPath(pipe).concat(".ends");
}

std::vector<std::string> freeEnds(const std::string& pipe) {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folderOfEnds(pipe), error), last; !error && entry != last;
         entry.increment(error)) {
        std::string name = entry->path().filename();
        if (!name.starts_with('.')) names.push_back(std::move(name));
    }
    return names;
}

}  // namespace

std::optional<Pipe> Pipe::create(const std::string& name) {
    const std::filesystem::path folder = folderOfEnds(name);
    auto file = NamedFile::createOrOpen(name, 1, [&](NamedFile&) {
        std::error_code ignored;
        std::filesystem::remove_all(folder, ignored);  // Ends of a server that died.
        std::filesystem::create_directory(folder, ignored);
    });
    if (!file) return std::nullopt;
    Descriptor opened(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    if (!opened) return std::nullopt;
    return Pipe{std::move(*file), std::move(opened)};
}

FreeEnd::FreeEnd(int folder, std::string name)
    : folder_(folder), name_(std::move(name)), socket_(newSocket()) {}

FreeEnd::~FreeEnd() {
    if (socket_) unlinkat(folder_, name_.c_str(), 0);
}

std::optional<FreeEnd> FreeEnd::offer(const Pipe& pipe) {
    static std::atomic<int> count = 0;
    const std::string name = std::to_string(getpid()) + "-" + std::to_string(count++);
    const std::string hidden = "." + name;  // Clients see it when they can connect.
    const sockaddr_un address = addressIn(pipe.folder, hidden);
    FreeEnd end(pipe.folder.get(), name);
    const bool offered =
        end.socket_ &&
        bind(end.socket_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        listen(end.socket_.get(), 0) == 0 &&  // 0: one client may wait.
        renameat(pipe.folder.get(), hidden.c_str(), pipe.folder.get(), name.c_str()) == 0;
    if (!offered) return std::nullopt;
    return end;
}

Descriptor FreeEnd::accept() const {
    shutdown(socket_.get(), SHUT_RDWR);
    return Descriptor(accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC));
}

bool exists(const std::string& pipe) {
    return NamedFile::open(pipe, 1).has_value();
}

bool hasFreeEnd(const std::string& pipe) {
    return !freeEnds(pipe).empty();
}

std::optional<Descriptor> takeFreeEnd(const std::string& pipe) {
    const Descriptor folder(::open(folderOfEnds(pipe).c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    for (const std::string& end : freeEnds(pipe)) {
        Descriptor socket = newSocket();
        if (!socket) return socket;
        const sockaddr_un address = addressIn(folder, end);
        if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0) continue;
        unlinkat(folder.get(), end.c_str(), 0);
        return socket;
    }
    return std::nullopt;
}

}  // namespace platform::pipe
