/*
 * Queues work for a camera and runs it on one thread in the order it came. Callers with the same
 * camera name share a thread through of. Both run and post add a job; run also waits on changed_,
 * which serves for new work and finished work alike.
 */
#include "platform/linux/devices/v4l2/request_thread.h"

#include <map>

#include "platform/system/thread_name.h"

namespace platform::v4l2 {

std::shared_ptr<RequestThread> RequestThread::of(const std::string& camera) {
    static std::mutex mutex;
    static std::map<std::string, std::shared_ptr<RequestThread>> threads;
    const std::lock_guard lock(mutex);
    auto& thread = threads[camera];
    if (!thread) thread = std::make_shared<RequestThread>();
    return thread;
}

RequestThread::RequestThread() : thread_([this](const std::stop_token& stop) { serve(stop); }) {}

bool RequestThread::run(std::function<void()> work, std::chrono::milliseconds time) {
    const auto job = std::make_shared<Job>(Job{.work = std::move(work)});
    std::unique_lock lock(mutex_);
    waiting_.push_back(job);
    changed_.notify_all();
    if (changed_.wait_for(lock, time, [&] { return job->done; })) return true;
    // Does nothing if the job has already begun, so the work must not refer to locals of a caller
    // that may have left.
    std::erase(waiting_, job);
    return false;
}

void RequestThread::post(std::function<void()> work) {
    const std::lock_guard lock(mutex_);
    waiting_.push_back(std::make_shared<Job>(Job{.work = std::move(work)}));
    changed_.notify_all();
}

void RequestThread::serve(const std::stop_token& stop) {
    nameThisThread("camera requests");
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, stop, [this] { return !waiting_.empty(); })) {
        const std::shared_ptr<Job> job = std::move(waiting_.front());
        waiting_.pop_front();
        lock.unlock();
        job->work();
        // Frees what the work captured before run returns true, and outside the lock.
        job->work = nullptr;
        lock.lock();
        job->done = true;
        changed_.notify_all();
    }
}

}  // namespace platform::v4l2
