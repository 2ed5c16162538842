#include "platform/system/single_instance.h"

#include <array>

namespace platform {
namespace {

/// Ends when the pipe is cancelled.
void receiveMessages(PipeServerEnd& pipe, const std::function<void(std::string)>& onMessage) {
    std::array<std::byte, kPipeMessageLimit> buffer;
    while (pipe.accept()) {
        while (const PipeResult message = pipe.read(buffer))
            onMessage(std::string(reinterpret_cast<const char*>(buffer.data()), message.size));
        pipe.disconnect();
    }
}

}  // namespace

SingleInstance::SingleInstance(const std::string& name)
    : name_(name), place_(NamedMutex::create(name + ".primary", false)) {
    takeOver(std::chrono::milliseconds(0));
}

SingleInstance::~SingleInstance() {
    if (receiver_.joinable()) {
        pipe_->cancel();
        receiver_.join();
    }
    if (place_ && primary_) place_->unlock();
}

bool SingleInstance::takeOver(std::chrono::milliseconds time) {
    if (primary_ || !place_) return primary_;
    const MutexLock lock = place_->lock(time);
    primary_ = lock == MutexLock::Acquired || lock == MutexLock::AcquiredAbandoned;
    return primary_;
}

bool SingleInstance::send(const std::string& message, std::chrono::milliseconds time) {
    PipeClient::Opened pipe = PipeClient::open(name_);
    if (pipe.status == PipeStatus::Busy && PipeClient::waitFree(name_, time) == PipeStatus::Ok)
        pipe = PipeClient::open(name_);
    return pipe.client && pipe.client->write(std::as_bytes(std::span(message)));
}

bool SingleInstance::receive(std::function<void(std::string)> onMessage) {
    pipe_ = PipeServerEnd::create(name_);
    if (!pipe_) return false;
    receiver_ = std::thread(
        [pipe = pipe_.get(), onMessage = std::move(onMessage)] { receiveMessages(*pipe, onMessage); });
    return true;
}

}  // namespace platform
