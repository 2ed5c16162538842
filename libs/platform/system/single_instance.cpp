#include "platform/system/single_instance.h"

#include <array>
#include <cerrno>

#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

void receiveMessages(PipeServerEnd& pipe, const std::function<void(std::string)>& onMessage,
                     std::stop_token stop) {
    const std::stop_callback cancel(stop, [&pipe] { pipe.cancel(); });
    std::array<std::byte, kPipeMessageLimit> buffer;
    while (!stop.stop_requested()) {
        if (!pipe.accept()) {
            clock::sleep(std::chrono::milliseconds(100), stop);  // A full disk, say, isn't full for ever.
            continue;
        }
        while (const PipeResult message = pipe.read(buffer))
            onMessage(std::string(reinterpret_cast<const char*>(buffer.data()), message.size));
        pipe.disconnect();
    }
}

}  // namespace

SingleInstance::SingleInstance(const std::string& name)
    : name_(name), place_(NamedMutex::create(name + ".primary")) {
    if (!place_) failure_ = {errno != 0 ? errno : EIO, std::generic_category()};
    takeOver(std::chrono::milliseconds(0));
}

SingleInstance::~SingleInstance() {
    receiver_ = {};
    if (place_ && primary_) place_->unlock();
}

bool SingleInstance::takeOver(std::chrono::milliseconds time) {
    if (primary_ || !place_) return primary_;
    const MutexLock lock = place_->lock(time);
    primary_ = lock == MutexLock::Acquired || lock == MutexLock::AcquiredAbandoned;
    if (primary_) pipe_ = PipeServerEnd::create(name_);  // Keeps what comes before receive().
    return primary_;
}

bool SingleInstance::send(const std::string& message, std::chrono::milliseconds time) {
    PipeClient::Opened pipe = PipeClient::open(name_);
    if (pipe.status == PipeStatus::Busy && PipeClient::waitFree(name_, time) == PipeStatus::Ok)
        pipe = PipeClient::open(name_);
    return pipe.client && pipe.client->write(std::as_bytes(std::span(message)));
}

bool SingleInstance::receive(std::function<void(std::string)> onMessage) {
    if (!pipe_) return false;
    receiver_ = std::jthread([pipe = pipe_.get(), onMessage = std::move(onMessage)](std::stop_token stop) {
        nameThisThread("later starts");
        receiveMessages(*pipe, onMessage, std::move(stop));
    });
    return true;
}

}  // namespace platform
