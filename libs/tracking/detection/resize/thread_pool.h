#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <thread>
#include <vector>

namespace vexa {

/// Threads that run tasks in the order of their arrival. Its end waits for all that are queued.
class ThreadPool {
public:
    explicit ThreadPool(int threads);

    /// Runs task(0) to task(count - 1) and waits for all of them. Only then the first exception, if there was
    /// one, is thrown again. The caller works along, so that it never waits for a thread to wake up. Several
    /// may call at once.
    void run(int count, const std::function<void(int)>& task);

private:
    std::future<void> enqueue(std::packaged_task<void()> task);
    bool runNext();  ///< False if there is none.
    bool waitForTask(const std::stop_token& stop);
    void work(const std::stop_token& stop);

    std::mutex mutex_;
    std::condition_variable_any queued_;
    std::deque<std::packaged_task<void()>> queue_;
    std::vector<std::jthread> workers_;  ///< Last, so that they end before the rest.
};

}  // namespace vexa
