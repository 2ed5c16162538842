#include "camsim/server.h"

#include <algorithm>

#include <poll.h>

#include "camsim/streams.h"

using namespace platform::simulated;

namespace {

constexpr std::size_t kLongestProperty = 4096;
constexpr std::size_t kLongestScript = 1 << 20;
constexpr std::size_t kLongestBulk = 64 << 20;

bool readProperty(Link& link, const Head& question, PropertyHead& property, Bytes& value) {
    if (question.size < sizeof property || question.size > sizeof property + kLongestProperty) return false;
    value.resize(question.size - sizeof property);
    return link.read(std::as_writable_bytes(std::span(&property, 1))) &&
           link.read(std::as_writable_bytes(std::span(value)));
}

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
    thread_ = std::thread([this] { accept(); });
}

Server::~Server() {
    stopping_ = true;
    hideAnnounced(listener_);
    thread_.join();
    for (Connection& connection : connections_)
        connection.link.hangUp();
    for (Connection& connection : connections_)
        connection.thread.join();
}

void Server::accept() {
    for (;;) {
        Descriptor end = nextCaller(listener_);
        if (stopping_) return;
        std::erase_if(connections_, [](Connection& connection) {
            if (connection.ended) connection.thread.join();
            return connection.ended.load();
        });
        if (!end) continue;
        Connection& connection = connections_.emplace_back();
        connection.link = Link(std::move(end));
        connection.thread = std::thread([this, &connection] {
            serve(connection.link);
            connection.link.hangUp();
            connection.ended = true;
        });
    }
}

void Server::serve(Link& link) {
    Head head;
    while (link.receive(head)) {
        const auto [set, control, value, flags] =
            std::array{head.numbers[0], head.numbers[1], head.numbers[2], head.numbers[3]};
        Head answer{.call = head.call};
        Bytes data;
        std::string controlName;
        switch (head.call) {
            case Call::Describe: {
                const std::string text = toText(camera_.description());
                data.assign(text.begin(), text.end());
                break;
            }
            case Call::Script:
                answerScript(link, head);
                continue;
            case Call::GetProperty:
            case Call::SetProperty: {
                PropertyHead property;
                if (!readProperty(link, head, property, data)) return;
                controlName = Camera::nameOf(property);
                if (head.call == Call::SetProperty) {
                    answer.result = camera_.setProperty(head.plugging, property, std::move(data));
                    data.clear();
                    break;
                }
                Camera::Answer got = camera_.getProperty(head.plugging, property, head.numbers[0] == 0);
                answer.result = got.result;
                answer.numbers[0] = static_cast<std::int32_t>(got.length);
                data = std::move(got.value);
                data.resize(std::min<std::size_t>(data.size(),
                                                  static_cast<std::size_t>(std::max(head.numbers[0], 0))));
                break;
            }
            case Call::GetRange: {
                controlName = Camera::nameOf(set, control);
                platform::ControlRange range;
                answer.result = camera_.controlRange(head.plugging, set, control, range);
                answer.numbers = {range.min, range.max, range.step, range.defaultValue, range.capabilities};
                break;
            }
            case Call::GetControl:
                controlName = Camera::nameOf(set, control);
                answer.result =
                    camera_.getControl(head.plugging, set, control, answer.numbers[0], answer.numbers[1]);
                break;
            case Call::SetControl:
                controlName = Camera::nameOf(set, control);
                answer.result = camera_.setControl(head.plugging, set, control, value, flags);
                break;
            case Call::Pins: {
                std::vector<WirePinEntry> pins;
                answer.result = camera_.pins(head.plugging, pins);
                const auto* begin = reinterpret_cast<const std::uint8_t*>(pins.data());
                data.assign(begin, begin + pins.size() * sizeof(WirePinEntry));
                break;
            }
            case Call::Stream:
                streamPictures(camera_, link, head);
                return;
            case Call::Microphone:
                streamSound(camera_, link, head);
                return;
            case Call::Watch:
                watch(link);
                return;
            case Call::UsbOpen:
                answer.result = camera_.usbPresent() ? 0 : -1;
                answer.plugging = camera_.plugging();
                break;
            case Call::UsbControl:
                if (head.size > kLongestProperty) return;
                data.resize(head.size);
                if (!link.read(std::as_writable_bytes(std::span(data)))) return;
                controlName = "usb" + std::to_string(head.numbers[2]);
                if (head.size == 0)
                    data.resize(static_cast<std::size_t>(std::clamp(head.numbers[4], 0, 4096)));
                answer.result = camera_.usbRequest(head.plugging, head.numbers[0], head.numbers[2], data);
                if (head.size != 0 || answer.result < 0) data.clear();
                break;
            case Call::UsbBulk:
                usbBulk(link, head);
                continue;
            case Call::DiskEject:
                answer.result = camera_.ejectDisk() ? 0 : -1;
                break;
            default:
                return;
        }
        const Camera::Obstacle obstacle =
            controlName.empty() ? Camera::Obstacle{} : camera_.obstacle(controlName);
        if (obstacle.delay.count() > 0) std::this_thread::sleep_for(obstacle.delay);
        if (obstacle.silent) continue;
        if (!link.send(answer, std::as_bytes(std::span(data)))) return;
    }
}

void Server::answerScript(Link& link, const Head& question) {
    std::string text(std::min<std::size_t>(question.size, kLongestScript), '\0');
    if (text.size() != question.size || !link.read(std::as_writable_bytes(std::span(text)))) return;
    const std::vector<std::string> words = splitWords(text);
    const std::string verb = words.empty() ? "" : words[0];
    std::string output;
    Head answer{.call = question.call};
    if (verb == "unplug") {
        camera_.unplug();
    } else if (verb == "plug") {
        camera_.plug();
    } else if (verb == "busy" || verb == "free") {
        camera_.setBusy(verb == "busy");
    } else if (verb == "state") {
        output = camera_.state();
    } else if (verb == "commands") {
        output = camera_.commands();
    } else if (verb == "set") {
        for (std::size_t i = 1; i < words.size() && answer.result == 0; ++i) {
            const std::size_t equals = words[i].find('=');
            if (equals != std::string::npos &&
                camera_.set(words[i].substr(0, equals), words[i].substr(equals + 1)))
                continue;
            output = "camsim: can't set " + words[i] + '\n';
            answer.result = -1;
        }
    } else {
        answer.result = -1;
    }
    link.send(answer, std::as_bytes(std::span(output)));
}

void Server::watch(Link& link) {
    constexpr int kLookAgain = 20;  // Milliseconds.
    int devices = camera_.devices();
    if (!link.send({.call = Call::Watch, .numbers = {devices}})) return;
    pollfd end{.fd = link.descriptor(), .events = POLLIN};
    while (::poll(&end, 1, kLookAgain) == 0) {
        const int current = camera_.devices();
        if (current != devices && !link.send({.call = Call::Watch, .numbers = {current}})) return;
        devices = current;
    }
}

void Server::usbBulk(Link& link, const Head& question) {
    constexpr int kDirectionIn = 0x80;
    constexpr int kLookAgain = 5;  // Milliseconds.
    const auto length = static_cast<std::size_t>(std::max(question.numbers[1], 0));
    if (!(question.numbers[0] & kDirectionIn)) {
        std::vector<std::byte> data(std::min(length, kLongestBulk));
        if (question.size != data.size() || !link.read(data)) return link.hangUp();
        link.send({.call = question.call, .result = camera_.usbWrite(question.plugging, data)});
        return;
    }
    // A device with nothing to send lets the other end wait, until that gives up.
    pollfd end{.fd = link.descriptor(), .events = POLLIN};
    do {
        const Camera::Outgoing outgoing = camera_.usbRead(question.plugging, length);
        if (outgoing.result == 0 && outgoing.data.empty()) continue;
        const int result = outgoing.result < 0 ? outgoing.result : static_cast<int>(outgoing.data.size());
        link.send({.call = question.call, .result = result}, std::as_bytes(outgoing.data));
        return;
    } while (::poll(&end, 1, kLookAgain) == 0);
}
