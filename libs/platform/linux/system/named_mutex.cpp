#include "platform/system/named_mutex.h"

#include <atomic>
#include <cerrno>
#include <ctime>
#include <new>

#include <pthread.h>

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

#include "platform/linux/system/named_file.h"
#include "platform/system/process.h"

namespace platform {
namespace {

/// A "robust" mutex: when its owner dies, the system hands it to the next one.
void makeMutex(NamedFile& file) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
    pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_ERRORCHECK);
    pthread_mutex_init(new (file.bytes().data()) pthread_mutex_t, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

timespec monotonicTimeIn(std::chrono::milliseconds time) {
    timespec now{};
    clock_gettime(CLOCK_MONOTONIC, &now);
    const std::chrono::nanoseconds end = std::chrono::nanoseconds(now.tv_nsec) + time;
    const auto seconds = std::chrono::floor<std::chrono::seconds>(end);
    return {now.tv_sec + seconds.count(), (end - seconds).count()};
}

}  // namespace

struct NamedMutex::State {
    explicit State(NamedFile opened) : file(std::move(opened)) {}
    /// Memory that holds a locked mutex must not vanish: the system still looks at it when the owner ends.
    ~State() {
        if (owner == ownThreadId()) pthread_mutex_unlock(mutex());
    }

    pthread_mutex_t* mutex() const { return reinterpret_cast<pthread_mutex_t*>(file.bytes().data()); }

    NamedFile file;
    std::atomic<std::uint32_t> owner = 0;  ///< The thread that locked it through this object.
};

std::optional<NamedMutex> NamedMutex::create(const std::string& name, const AccessRule& /*access*/) {
    auto file = NamedFile::createOrOpen(name, sizeof(pthread_mutex_t), makeMutex);
    if (!file) return std::nullopt;
    return NamedMutex(std::make_unique<State>(std::move(*file)));
}

std::optional<NamedMutex> NamedMutex::createLocked(const std::string& name, const AccessRule& /*access*/) {
    auto file = NamedFile::createOrOpen(name, sizeof(pthread_mutex_t), [](NamedFile& created) {
        makeMutex(created);
        pthread_mutex_lock(reinterpret_cast<pthread_mutex_t*>(created.bytes().data()));
    });
    if (!file) return std::nullopt;
    NamedMutex result(std::make_unique<State>(std::move(*file)));
    if (!result.existedAlready()) result.state_->owner = ownThreadId();
    return result;
}

std::optional<NamedMutex> NamedMutex::open(const std::string& name) {
    auto file = NamedFile::open(name, sizeof(pthread_mutex_t));
    if (!file) return std::nullopt;
    return NamedMutex(std::make_unique<State>(std::move(*file)));
}

NamedMutex::NamedMutex(std::unique_ptr<State> state) : state_(std::move(state)) {}
NamedMutex::NamedMutex(NamedMutex&&) noexcept = default;
NamedMutex& NamedMutex::operator=(NamedMutex&&) noexcept = default;
NamedMutex::~NamedMutex() = default;

bool NamedMutex::existedAlready() const {
    return !state_->file.isNew();
}

MutexLock NamedMutex::lock(std::chrono::milliseconds time) {
    int error = 0;
    if (time < std::chrono::milliseconds::zero()) {
        error = pthread_mutex_lock(state_->mutex());
    } else {
        const timespec end = monotonicTimeIn(time);
        error = pthread_mutex_clocklock(state_->mutex(), CLOCK_MONOTONIC, &end);
#ifdef __SANITIZE_THREAD__  // It doesn't see this call by itself.
        if (error == 0) {
            __tsan_mutex_pre_lock(state_->mutex(), __tsan_mutex_try_lock);
            __tsan_mutex_post_lock(state_->mutex(), __tsan_mutex_try_lock, 0);
        }
#endif
    }
    if (error == EOWNERDEAD) pthread_mutex_consistent(state_->mutex());
    if (error == 0 || error == EOWNERDEAD) {
        state_->owner = ownThreadId();
        return error == 0 ? MutexLock::Acquired : MutexLock::AcquiredAbandoned;
    }
    errno = error;
    return error == ETIMEDOUT ? MutexLock::TimedOut : MutexLock::Failed;
}

void NamedMutex::unlock() {
    state_->owner = 0;
    pthread_mutex_unlock(state_->mutex());
}

}  // namespace platform
