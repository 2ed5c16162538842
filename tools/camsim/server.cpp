/*
 * Lets programs use one camera over sockets. The accepting thread polls the listener and all new
 * callers, answers descriptions itself, and hands a caller who asks anything else to a connection
 * thread, which repeats answer() until that returns false. Property, control and USB control
 * requests first wait in carryRequest(), and their answers leave through reply(), where a script
 * can delay or withhold them. Streams and watch() keep the connection to its end. Only the
 * accepting thread changes the list of connections, so the destructor joins it before going
 * through that list.
 */
#include "camsim/server.h"

#include <algorithm>

#include <poll.h>

#include "camsim/streams.h"
#include "platform/system/thread_name.h"

using namespace platform::simulated;

namespace {

// Limits on how much memory a question can claim; each is applied before the buffer is made.
constexpr std::size_t kLongestProperty = 4096;
constexpr std::size_t kLongestScript = 1 << 20;
constexpr std::size_t kLongestBulk = 64 << 20;

bool readProperty(Link& link, const Head& question, PropertyHead& property, Bytes& value) {
    // The size covers the head and the value. The lower bound keeps the subtraction below from
    // wrapping around.
    if (question.size < sizeof property || question.size > sizeof property + kLongestProperty) return false;
    value.resize(question.size - sizeof property);
    return link.read(std::as_writable_bytes(std::span(&property, 1))) &&
           link.read(std::as_writable_bytes(std::span(value)));
}

// Words are parted by zero bytes. A zero at the end adds no word, but two in a row give an empty
// one, so empty arguments survive.
std::vector<std::string> splitWords(const std::string& text) {
    std::vector<std::string> words;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find('\0', at), text.size());
        words.push_back(text.substr(at, end - at));
        at = end + 1;
    }
    return words;
}

}  // namespace

Server::Server(Camera& camera, Descriptor announced) : camera_(camera), listener_(std::move(announced)) {
    // Started in the body, when all the members that accept() uses exist.
    thread_ = std::thread([this] {
        platform::nameThisThread("callers");
        accept();
    });
}

Server::~Server() {
    // Set before the listener is touched: accept() polls without a time limit and looks at the
    // flag only after poll returns.
    stopping_ = true;
    hideAnnounced(listener_);
    thread_.join();
    // All links are hung up before the first join, so that the threads finish side by side and
    // none is left waiting for a question.
    for (Connection& connection : connections_)
        connection.link.hangUp();
    for (Connection& connection : connections_)
        connection.thread.join();
}

void Server::accept() {
    // Most callers only ask what there is. They are answered here; whoever wants more gets a thread.
    std::list<Link> callers;
    while (!stopping_) {
        // Entry 0 is the listener and the callers follow in list order. It is built anew each
        // turn, because callers come and go.
        std::vector<pollfd> sources{{.fd = listener_.get(), .events = POLLIN}};
        for (const Link& caller : callers)
            sources.push_back({.fd = caller.descriptor(), .events = POLLIN});
        // An interrupted or failed poll leads back to the test of stopping_.
        if (::poll(sources.data(), sources.size(), -1) <= 0) continue;
        auto caller = callers.begin();
        for (std::size_t i = 1; i < sources.size(); ++i) {
            // Steps on before the entry may be erased, which would invalidate its iterator.
            const auto current = caller++;
            // Any event counts, a hang-up too: the receive then fails and the caller is dropped.
            if (sources[i].revents && !answerCaller(*current)) callers.erase(current);
        }
        if (!sources[0].revents) continue;
        // Added only after the loop, so that the list matches the polled entries while both are
        // walked.
        if (Descriptor end = nextCaller(listener_)) callers.emplace_back(std::move(end));
    }
}

// Runs on the accepting thread. A caller that asked for the description stays in the list and may
// ask again.
bool Server::answerCaller(Link& caller) {
    Head question;
    if (!caller.receive(question)) return false;
    if (question.call == Call::Describe) {
        const std::string text = toText(camera_.description());
        return caller.send({.call = question.call}, std::as_bytes(std::span(text)));
    }
    // Ended connections are cleared away only when a new one begins. Each is joined first, since
    // destroying a thread that is still joinable ends the program.
    std::erase_if(connections_, [](Connection& connection) {
        if (connection.ended) connection.thread.join();
        return connection.ended.load();
    });
    // A list never moves its elements, so the thread can hold a reference while others are added
    // and removed.
    Connection& connection = connections_.emplace_back();
    // Must be in place before the thread starts, as the thread uses it at once.
    connection.link = std::move(caller);
    connection.thread = std::thread([this, &connection, question] {
        platform::nameThisThread("connection");
        // The first question has already been read from the link, so it is handed over and
        // answered before another is received.
        Head head = question;
        while (answer(connection.link, head) && connection.link.receive(head)) {
        }
        connection.link.hangUp();
        // Set last, so that whoever sees it waits only briefly in join().
        connection.ended = true;
    });
    // The link has been moved away, so the caller's empty entry must leave the list.
    return false;
}

bool Server::answer(Link& link, const Head& question) {
    Head answer{.call = question.call};
    switch (question.call) {
        case Call::GetProperty:
        case Call::SetProperty:
            return answerProperty(link, question);
        case Call::GetRange:
        case Call::GetControl:
        case Call::SetControl:
            return answerControl(link, question);
        case Call::Pins: {
            std::vector<WirePinEntry> pins;
            answer.result = camera_.pins(question.plugging, pins);
            return link.send(answer, std::as_bytes(std::span(pins)));
        }
        case Call::Script:
            return answerScript(link, question);
        case Call::UsbControl:
            return answerUsbRequest(link, question);
        case Call::UsbBulk:
            return answerUsbBulk(link, question);
        case Call::DiskEject:
            answer.result = camera_.ejectDisk() ? 0 : -1;
            return link.send(answer);
        case Call::Stream:
            // Takes over the connection for good, so no further question is read from it.
            streamPictures(camera_, link, question);
            return false;
        case Call::Microphone:
            streamSound(camera_, link, question);
            return false;
        case Call::Watch:
            watch(link);
            return false;
        default:
            return false;
    }
}

/// Sends an answer, unless a script has put something between the camera and the program.
bool Server::reply(Link& link, const std::string& control, const Head& answer,
                   std::span<const std::uint8_t> data) {
    const Camera::Obstacle obstacle = camera_.obstacle(control);
    if (obstacle.delay.count() > 0) std::this_thread::sleep_for(obstacle.delay);
    // Silence counts as success: the program gets no answer, but the connection stays open for its
    // next question.
    return obstacle.silent || link.send(answer, std::as_bytes(data));
}

void Server::carryRequest() {
    const std::chrono::milliseconds time = camera_.beginRequest();
    if (time.count() == 0) return;
    // Holding the lock while sleeping makes requests of all connections take turns: three of 10 ms
    // that arrive together end after about 10, 20 and 30 ms.
    const std::lock_guard turn(cable_);
    std::this_thread::sleep_for(time);
}

bool Server::answerProperty(Link& link, const Head& question) {
    PropertyHead property;
    Bytes value;
    // The whole question is read before the cable time is spent; one that can't be read ends the
    // connection.
    if (!readProperty(link, question, property, value)) return false;
    carryRequest();
    Head answer{.call = question.call};
    if (question.call == Call::SetProperty) {
        answer.result = camera_.setProperty(question.plugging, property, std::move(value));
        return reply(link, Camera::nameOf(property), answer);
    }
    // The room the program has for the value. Zero, or a negative number, asks for the length
    // alone.
    const auto room = static_cast<std::size_t>(std::max(question.numbers[0], 0));
    const Camera::Answer got = camera_.getProperty(question.plugging, property, room == 0);
    answer.result = got.result;
    // The full length, even when the data below is cut to fit the room.
    answer.numbers[0] = static_cast<std::int32_t>(got.length);
    return reply(link, Camera::nameOf(property), answer,
                 std::span(got.value).first(std::min(got.value.size(), room)));
}

bool Server::answerControl(Link& link, const Head& question) {
    carryRequest();
    const auto [set, control, value, flags] =
        std::array{question.numbers[0], question.numbers[1], question.numbers[2], question.numbers[3]};
    Head answer{.call = question.call};
    if (question.call == Call::SetControl) {
        answer.result = camera_.setControl(question.plugging, set, control, value, flags);
    } else if (question.call == Call::GetControl) {
        answer.result =
            camera_.getControl(question.plugging, set, control, answer.numbers[0], answer.numbers[1]);
    } else {
        platform::ControlRange range;
        answer.result = camera_.controlRange(question.plugging, set, control, range);
        // The order is part of the protocol: minimum, maximum, step, default, capabilities.
        answer.numbers = {range.min, range.max, range.step, range.defaultValue, range.capabilities};
    }
    return reply(link, Camera::nameOf(set, control), answer);
}

bool Server::answerUsbRequest(Link& link, const Head& question) {
    constexpr int kDirectionIn = 0x80;
    const auto [type, request, value, index, length] =
        std::array{question.numbers[0], question.numbers[1], question.numbers[2], question.numbers[3],
                   question.numbers[4]};
    if (length < 0 || static_cast<std::size_t>(length) > kLongestProperty) return false;
    Bytes data(static_cast<std::size_t>(length));
    // The top bit of the type gives the direction; when set, data flows from the device to the
    // program.
    const bool in = type & kDirectionIn;
    // A request for data must bring none along, and one that sends data must bring exactly the
    // announced length.
    if (question.size != (in ? 0 : data.size())) return false;
    if (!in && !link.read(std::as_writable_bytes(std::span(data)))) return false;
    carryRequest();
    // Packs three numbers into one: index 2, type 0xC0 and request 5 give 0x2C005.
    const int kind = index << 16 | type << 8 | request;
    const int result = camera_.usbRequest(question.plugging, kind, value, data);
    if (!in || result < 0) data.clear();  // Only what was asked for goes back.
    // The name under which a script can hold up this answer, such as "usb3" for value 3.
    return reply(link, "usb" + std::to_string(value), {.call = question.call, .result = result}, data);
}

bool Server::answerScript(Link& link, const Head& question) {
    // Cut to the limit first, so that a longer question shows as a mismatch below and is refused
    // before anything is read.
    std::string text(std::min<std::size_t>(question.size, kLongestScript), '\0');
    if (text.size() != question.size || !link.read(std::as_writable_bytes(std::span(text)))) return false;
    const ScriptResult result = camera_.run(splitWords(text));
    return link.send({.call = question.call, .result = result.done ? 0 : -1},
                     std::as_bytes(std::span(result.output)));
}

void Server::watch(Link& link) {
    constexpr int kLookAgain = 20;  // Milliseconds.
    int devices = camera_.devices();
    // The present state goes out at once, and after that only changes do.
    if (!link.send({.call = Call::Watch, .numbers = {devices}})) return;
    pollfd end{.fd = link.descriptor(), .events = POLLIN};
    // Zero means that the time ran out with the link quiet. Anything arriving, or a hang-up, ends
    // the watch.
    while (::poll(&end, 1, kLookAgain) == 0) {
        const int current = camera_.devices();
        if (current != devices && !link.send({.call = Call::Watch, .numbers = {current}})) return;
        devices = current;
    }
}

bool Server::answerUsbBulk(Link& link, const Head& question) {
    enum Endpoint { Out = 0x01, In = 0x82 };
    constexpr int kLookAgain = 5;  // Milliseconds.
    const auto length = static_cast<std::size_t>(std::max(question.numbers[1], 0));
    if (question.numbers[0] == Out) {
        std::vector<std::byte> data(std::min(length, kLongestBulk));
        // Refuses a size that differs from the announced length, and also any length above the
        // limit, which was cut above.
        if (question.size != data.size() || !link.read(data)) return false;
        const int result = camera_.usbWrite(question.plugging, data);
        return reply(link, "usb_out", {.call = question.call, .result = result});
    }
    if (question.numbers[0] != In) return false;
    // A device with nothing to send lets the other end wait, until that gives up.
    pollfd end{.fd = link.descriptor(), .events = POLLIN};
    do {
        const VendorUsb::Outgoing outgoing = camera_.usbRead(question.plugging, length);
        // In a do loop this jumps to the condition, so the poll waits 5 ms before the device is
        // asked again.
        if (outgoing.result == 0 && outgoing.data.empty()) continue;
        // On success the program gets the number of bytes as the result; a negative result passes
        // unchanged.
        const int result = outgoing.result < 0 ? outgoing.result : static_cast<int>(outgoing.data.size());
        return reply(link, "usb_in", {.call = question.call, .result = result}, outgoing.data);
    } while (::poll(&end, 1, kLookAgain) == 0);
    // The other end has hung up or sent something while waiting, so the connection ends without an
    // answer.
    return false;
}
