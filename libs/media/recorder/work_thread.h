/*
 * A queue with one consumer: post appends under the mutex and wakes the thread, which takes items
 * from the front in order. The destructor sets ending_ and joins, so it blocks until the queue has
 * run empty.
 */
#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/system/thread_name.h"

namespace media {

/// Handles items one after the other on a thread of its own.
template <class Item>
class WorkThread {
public:
    // The new thread reads the name through the pointer, so the text must outlive this call, as a
    // literal does.
    WorkThread(const char* name, std::function<void(Item&)> handle)
        : handle_(std::move(handle)), thread_([this, name] { run(name); }) {}
    /// Returns when all items are handled.
    ~WorkThread() {
        {
            std::lock_guard lock(mutex_);
            ending_ = true;
        }
        changed_.notify_one();
        thread_.join();
    }
    WorkThread(const WorkThread&) = delete;
    WorkThread& operator=(const WorkThread&) = delete;

    void post(Item item) {
        {
            std::lock_guard lock(mutex_);
            items_.push_back(std::move(item));
        }
        changed_.notify_one();
    }

    std::size_t waiting() const {
        std::lock_guard lock(mutex_);
        // Leaves out the item being handled, which has already been taken off.
        return items_.size();
    }

private:
    void run(const char* name) {
        platform::nameThisThread(name);
        std::unique_lock lock(mutex_);
        for (;;) {
            changed_.wait(lock, [this] { return ending_ || !items_.empty(); });
            // Empty here means ending_ is set; while items remain, they are handled first.
            if (items_.empty()) return;
            Item item = std::move(items_.front());
            items_.pop_front();
            // Without the lock, others can post during a slow item, and so can the handler itself.
            lock.unlock();
            handle_(item);
            lock.lock();
        }
    }

    const std::function<void(Item&)> handle_;
    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<Item> items_;
    bool ending_ = false;
    // Last, because the thread starts at once and uses the members above.
    std::thread thread_;
};

}  // namespace media
