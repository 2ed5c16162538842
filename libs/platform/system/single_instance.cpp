#include "platform/system/single_instance.h"

#include <array>
#include <cerrno>
#include <cstring>
#include <tuple>

#include "platform/system/clock.h"
#include "platform/system/other_program.h"
#include "platform/system/process.h"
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
        while (const PipeResult message = pipe.read(buffer, kPipeSilence)) {
            onMessage(std::string(reinterpret_cast<const char*>(buffer.data()), message.size));
            std::ignore = pipe.write({});  // The sender may be gone already.
        }
        pipe.disconnect();
    }
}

std::optional<SharedMemory> rememberOwnProcess(const std::string& name) {
    auto memory = SharedMemory::createOrOpen(name, sizeof(std::uint32_t));
    const std::uint32_t id = ownProcessId();
    if (memory) std::memcpy(memory->bytes().data(), &id, sizeof id);
    return memory;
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
    if (primary_) {
        process_ = rememberOwnProcess(name_ + ".process");
        pipe_ = PipeServerEnd::create(name_);  // Keeps what comes before receive().
    }
    return primary_;
}

Delivery SingleInstance::send(const std::string& message, std::chrono::milliseconds time) const {
    PipeClient::Opened pipe = PipeClient::open(name_);
    if (pipe.status == PipeStatus::Busy && PipeClient::waitFree(name_, time) == PipeStatus::Ok)
        pipe = PipeClient::open(name_);
    if (pipe.status == PipeStatus::Busy) return Delivery::NoAnswer;
    if (!pipe.client || !pipe.client->write(std::as_bytes(std::span(message)))) return Delivery::Failed;
    std::array<std::byte, 1> answer;
    const PipeResult read = pipe.client->read(answer, time);
    return read.status == PipeStatus::TimedOut ? Delivery::NoAnswer : Delivery::Taken;
}

bool SingleInstance::endPrimary() const {
    constexpr std::chrono::seconds kLastChance{1};
    if (send({}, kLastChance) != Delivery::NoAnswer) return false;
    const auto memory = SharedMemory::open(name_ + ".process", sizeof(std::uint32_t));
    std::uint32_t id = 0;
    if (memory) std::memcpy(&id, memory->bytes().data(), sizeof id);
    if (id != 0) endProcess(id);
    return id != 0;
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
