/*
 * Runs batches of numbered tasks on threads that share one queue under a mutex. The caller of run
 * queues its batch and then takes tasks from the queue too, possibly those of another batch. At
 * last it waits for its own futures, which also carry the exceptions.
 */
#include "tracking/detection/resize/thread_pool.h"

#include "platform/system/thread_name.h"

namespace vexa {

ThreadPool::ThreadPool(int threads) {
    for (int i = 0; i < threads; ++i)
        workers_.emplace_back([this](const std::stop_token& stop) { work(stop); });
}

void ThreadPool::run(int count, const std::function<void(int)>& task) {
    std::vector<std::future<void>> results;
    results.reserve(count);
    for (int i = 0; i < count; ++i)
        results.push_back(enqueue(std::packaged_task<void()>([&task, i] { task(i); })));
    while (runNext()) {
    }
    // All must have finished before a get can throw, because the queued tasks refer to `task`,
    // which may be gone once run is left.
    for (const std::future<void>& result : results)
        result.wait();
    for (std::future<void>& result : results)
        result.get();
}

std::future<void> ThreadPool::enqueue(std::packaged_task<void()> task) {
    std::future<void> result = task.get_future();
    {
        const std::scoped_lock lock(mutex_);
        queue_.push_back(std::move(task));
    }
    queued_.notify_one();
    return result;
}

bool ThreadPool::runNext() {
    std::unique_lock lock(mutex_);
    if (queue_.empty()) return false;
    std::packaged_task<void()> task = std::move(queue_.front());
    queue_.pop_front();
    lock.unlock();
    task();
    return true;
}

bool ThreadPool::waitForTask(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    // After a stop request this is still true while tasks are queued, so the workers empty the
    // queue before they end.
    return queued_.wait(lock, stop, [this] { return !queue_.empty(); });
}

void ThreadPool::work(const std::stop_token& stop) {
    platform::nameThisThread("resize");
    while (waitForTask(stop))
        runNext();
}

}  // namespace vexa
