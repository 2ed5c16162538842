/*
 * Carries messages between programs and simulated cameras over local stream sockets, and looks
 * after the folder where the cameras' sockets appear. A message is a Head whose size tells how
 * many bytes follow; send() writes both parts, and receive() and read() take them back through a
 * buffer that fill() refills. A camera calls announce(), then nextCaller() for each connection,
 * and at its end hideAnnounced() and withdraw(). Programs find the sockets with announcedCameras()
 * and learn about the cameras behind them by a Describe request.
 */
#include "platform/simulated/devices/camera_link.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include <fcntl.h>
#include <nlohmann/json.hpp>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/system/simulated_pc.h"

namespace platform::simulated {
namespace {

/// The address of a socket in a folder of any depth: a socket's own path may only have 107 letters, so the
/// folder is named by its descriptor.
struct Address {
    explicit Address(const std::filesystem::path& socket)
        : folder(::open(socket.parent_path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
        name.sun_family = AF_UNIX;
        const std::string text =
            "/proc/self/fd/" + std::to_string(folder.get()) + "/" + socket.filename().string();
        // The comparison leaves room for the closing zero. With descriptor 5 a socket named A1
        // becomes /proc/self/fd/5/A1, 18 letters however deep the folder is.
        valid = folder && text.size() < sizeof name.sun_path;
        if (valid) std::memcpy(name.sun_path, text.c_str(), text.size() + 1);
    }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&name); }

    // Must stay open until bind or connect is done, since the path leads through it.
    Descriptor folder;
    sockaddr_un name{};
    bool valid = false;
};

}  // namespace

Link Link::connect(const std::filesystem::path& socket, std::chrono::milliseconds patience) {
    const Address address(socket);
    Descriptor end(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!address.valid || !end) return {};
    Link link(std::move(end));
    // Comes before connecting because on Linux the send timeout also limits a connect that waits
    // for room in the listener's queue.
    link.setPatience(patience);
    return ::connect(link.descriptor(), address.get(), sizeof address.name) == 0 ? std::move(link) : Link();
}

void Link::setPatience(std::chrono::milliseconds patience) {
    // 1500 ms become 1 s and 500000 µs. Zero in both fields means no limit.
    const timeval time{.tv_sec = patience.count() / 1000, .tv_usec = patience.count() % 1000 * 1000};
    setsockopt(socket_.get(), SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
    setsockopt(socket_.get(), SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

bool Link::send(Head head, std::span<const std::byte> data, int attached) {
    // The head is a copy, so the caller's own keeps its size, and whatever size it held is ignored
    // here.
    head.size = static_cast<std::uint32_t>(data.size());
    std::array<iovec, 2> parts{iovec{&head, sizeof head},
                               iovec{const_cast<std::byte*>(data.data()), data.size()}};
    msghdr message{.msg_iov = parts.data(), .msg_iovlen = data.empty() ? 1u : 2u};
    alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(int))> control{};
    if (attached >= 0) {
        message.msg_control = control.data();
        message.msg_controllen = control.size();
        cmsghdr* item = CMSG_FIRSTHDR(&message);
        item->cmsg_level = SOL_SOCKET;
        item->cmsg_type = SCM_RIGHTS;
        item->cmsg_len = CMSG_LEN(sizeof(int));
        std::memcpy(CMSG_DATA(item), &attached, sizeof attached);
    }
    for (;;) {
        const ssize_t sent = ::sendmsg(socket_.get(), &message, MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR) continue;
        if (sent < 0) {
            // EAGAIN on a blocking socket means that the time set by setPatience() ran out.
            timedOut_ = errno == EAGAIN;
            return false;
        }
        // A stream socket may take only part of the message. If 90 bytes go out of a 64-byte head
        // and 100 bytes of data, the head is dropped from the list, 26 bytes are left over, and
        // the next round sends the remaining 74 from there.
        auto left = static_cast<std::size_t>(sent);
        while (message.msg_iovlen > 0 && left >= message.msg_iov->iov_len) {
            left -= message.msg_iov->iov_len;
            ++message.msg_iov;
            --message.msg_iovlen;
        }
        if (message.msg_iovlen == 0) return true;
        message.msg_iov->iov_base = static_cast<std::byte*>(message.msg_iov->iov_base) + left;
        message.msg_iov->iov_len -= left;
        // The descriptor went along with the first bytes; sending it again would give the receiver
        // a second one.
        message.msg_control = nullptr;
        message.msg_controllen = 0;
    }
}

// Makes one successful read of whatever has arrived, up to the given space. Returns 0 when the
// other end has finished and a negative number on an error or timeout.
std::ptrdiff_t Link::fill(std::span<std::byte> space) {
    iovec part{space.data(), space.size()};
    alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(int))> control;
    msghdr message{
        .msg_iov = &part, .msg_iovlen = 1, .msg_control = control.data(), .msg_controllen = control.size()};
    ssize_t got;
    do {
        got = ::recvmsg(socket_.get(), &message, MSG_CMSG_CLOEXEC);
    } while (got < 0 && errno == EINTR);
    timedOut_ = got < 0 && errno == EAGAIN;
    if (got > 0) {
        const cmsghdr* item = CMSG_FIRSTHDR(&message);
        if (item && item->cmsg_type == SCM_RIGHTS) {
            int number;
            std::memcpy(&number, CMSG_DATA(item), sizeof number);
            // Kept until takeAttached() fetches it; a descriptor that arrives later takes its
            // place.
            attached_ = Descriptor(number);
        }
    }
    return got;
}

// The head travels as raw memory, so both ends must be built with the same layout of Head.
bool Link::receive(Head& head) {
    return read(std::as_writable_bytes(std::span(&head, 1)));
}

// Uses up the buffer before it asks the socket again. With 100 bytes buffered, a read of 5000
// copies those, then receives straight into the target until fewer than 2048 are missing. The rest
// passes through the buffer, which may then also hold the start of the next message for a later
// call.
bool Link::read(std::span<std::byte> data) {
    while (!data.empty()) {
        if (begin_ == end_) {
            // What is longer than the buffer goes where it belongs at once.
            const bool direct = data.size() >= buffer_.size();
            const std::ptrdiff_t got = fill(direct ? data : std::span<std::byte>(buffer_));
            // The end of the connection counts as failure too, even if part of the data has been
            // filled in.
            if (got <= 0) return false;
            if (direct) {
                data = data.subspan(static_cast<std::size_t>(got));
                continue;
            }
            begin_ = 0;
            end_ = static_cast<std::size_t>(got);
        }
        const std::size_t size = std::min(data.size(), end_ - begin_);
        std::memcpy(data.data(), buffer_.data() + begin_, size);
        begin_ += size;
        data = data.subspan(size);
    }
    return true;
}

bool Link::skip(std::size_t size) {
    std::array<std::byte, 1024> unused;
    // 2500 bytes go in steps of 1024, 1024 and 452; the last step brings the size to exactly 0.
    for (; size > 0; size -= std::min(size, unused.size())) {
        if (!read(std::span(unused).first(std::min(size, unused.size())))) return false;
    }
    return true;
}

void Link::finish() {
    ::shutdown(socket_.get(), SHUT_WR);
}

void Link::hangUp() {
    ::shutdown(socket_.get(), SHUT_RDWR);
}

std::filesystem::path camerasFolder() {
    return simulatedPc() / "cameras";
}

std::string toText(const CameraDescription& camera) {
    // The keys must match those in readDescription(). The socket is left out, as whoever asks
    // knows it already.
    return nlohmann::json{{"serial", camera.serial},
                          {"friendlyName", camera.friendlyName},
                          {"displayName", camera.displayName},
                          {"microphone", camera.microphone},
                          {"plugging", camera.plugging},
                          {"camera", camera.camera},
                          {"usb", camera.usb},
                          {"needsDriver", camera.needsDriver},
                          {"disk", camera.disk},
                          {"diskLabel", camera.diskLabel},
                          {"port", camera.port}}
        .dump();
}

static Link askForDescription(const std::filesystem::path& socket) {
    Link link = Link::connect(socket);
    return link && link.send({.call = Call::Describe}) ? std::move(link) : Link();
}

static std::optional<CameraDescription> readDescription(Link& link, const std::filesystem::path& socket) {
    Head head;
    // An unconnected link is let through to here, so callers needn't sort out cameras that didn't
    // answer. The limit keeps a wrong head from demanding a huge text.
    if (!link || !link.receive(head) || head.size > 65536) return std::nullopt;
    std::string text(head.size, '\0');
    if (!link.read(std::as_writable_bytes(std::span(text)))) return std::nullopt;
    // With exceptions turned off, a malformed text gives a discarded value, which isn't an object
    // and is refused below.
    const auto json = nlohmann::json::parse(text, nullptr, false);
    if (!json.is_object()) return std::nullopt;
    return CameraDescription{.serial = json.value("serial", ""),
                             .friendlyName = json.value("friendlyName", ""),
                             .displayName = json.value("displayName", ""),
                             .microphone = json.value("microphone", ""),
                             .plugging = json.value("plugging", std::uint64_t{0}),
                             .camera = json.value("camera", false),
                             .usb = json.value("usb", false),
                             .needsDriver = json.value("needsDriver", false),
                             .disk = json.value("disk", ""),
                             .diskLabel = json.value("diskLabel", ""),
                             .port = json.value("port", 0),
                             .socket = socket};
}

std::optional<CameraDescription> describeCamera(const std::filesystem::path& socket) {
    Link link = askForDescription(socket);
    return readDescription(link, socket);
}

std::vector<std::filesystem::path> announcedCameras() {
    std::vector<std::filesystem::path> sockets;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(camerasFolder(), error)) {
        // Names with a leading dot belong to sockets that announce() is still setting up.
        const bool isNamed = !entry.path().filename().string().starts_with('.');
        if (isNamed && entry.is_socket(error)) sockets.push_back(entry.path());
    }
    return sockets;
}

std::vector<CameraDescription> describeCameras() {
    std::vector<std::pair<Link, std::filesystem::path>> asked;  // At once, so that they answer side by side.
    for (const auto& socket : announcedCameras())
        asked.emplace_back(askForDescription(socket), socket);
    std::vector<CameraDescription> cameras;
    for (auto& [link, socket] : asked) {
        if (auto camera = readDescription(link, socket)) cameras.push_back(std::move(*camera));
    }
    // The serial number decides between equal ports, so the result doesn't depend on the order of
    // the folder.
    std::ranges::sort(cameras, {},
                      [](const CameraDescription& camera) { return std::pair(camera.port, camera.serial); });
    return cameras;
}

Descriptor lockPorts() {
    std::error_code ignored;
    std::filesystem::create_directories(camerasFolder(), ignored);
    Descriptor folder(::open(camerasFolder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // Waits until any other holder lets go. The lock belongs to the open folder, so it lasts until
    // the returned descriptor is closed.
    if (folder) ::flock(folder.get(), LOCK_EX);
    return folder;
}

Descriptor announce(const std::string& serial) {
    std::error_code error;
    std::filesystem::create_directories(camerasFolder(), error);
    const std::filesystem::path path = camerasFolder() / serial;
    // It gets its name when it can be asked, so that whoever watches the folder finds a camera that answers.
    const std::filesystem::path unnamed = camerasFolder() / ("." + serial + "." + std::to_string(::getpid()));
    const Address address(unnamed);
    Descriptor end(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!address.valid || !end || ::bind(end.get(), address.get(), sizeof address.name) != 0 ||
        ::listen(end.get(), 64) != 0) {
        return {};
    }
    // The rename never replaces an existing name and leaves the listening socket untouched. If the
    // name exists, a connection attempt shows whether its owner still listens: if so, this one
    // gives up, otherwise the leftover is removed and the rename tried again. Should another
    // process take the name in between, the next round finds it there and tests it likewise.
    while (::renameat2(AT_FDCWD, unnamed.c_str(), AT_FDCWD, path.c_str(), RENAME_NOREPLACE) != 0) {
        const bool isTaken = errno != EEXIST || Link::connect(path);
        // What a process left that ended without a word is in nobody's way.
        if (isTaken || !std::filesystem::remove(path, error)) {
            std::filesystem::remove(unnamed, error);
            return {};
        }
    }
    return end;
}

Descriptor nextCaller(const Descriptor& announced) {
    // Once the socket is shut down, accept4 fails and the result is an empty descriptor, by which
    // a loop over callers can end.
    return Descriptor(::accept4(announced.get(), nullptr, nullptr, SOCK_CLOEXEC));
}

// Shutting down instead of closing wakes a thread that waits in nextCaller(), while the
// descriptor's number stays taken. The name remains in the folder until withdraw().
void hideAnnounced(const Descriptor& announced) {
    ::shutdown(announced.get(), SHUT_RDWR);
}

void withdraw(const std::string& serial) {
    std::error_code ignored;
    // Removes just the name: connections that are already open go on.
    std::filesystem::remove(camerasFolder() / serial, ignored);
}

}  // namespace platform::simulated
