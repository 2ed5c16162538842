#include "desktop/common/file_writer.h"

#include <QSemaphore>

#include "platform/system/thread_name.h"

namespace Webcam {

void FileWriter::post(const QString& file, std::function<void()> write) {
    const std::lock_guard lock(mutex_);
    if (!waiting_.insert_or_assign(file, std::move(write)).second) return;
    worker_.start([this, file] {
        platform::nameThisThread("file writer");
        std::unique_lock lock(mutex_);
        const auto newest = waiting_.extract(file);
        lock.unlock();
        newest.mapped()();
    });
}

void FileWriter::flush() {
    QSemaphore written;
    worker_.start([&written] { written.release(); });
    written.acquire();
}

}  // namespace Webcam
