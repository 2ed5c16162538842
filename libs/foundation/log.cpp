#include "foundation/log.h"

#include <atomic>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <mutex>

#include "foundation/log_mute.h"
#include "foundation/log_repeats.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/log_file.h"
#include "platform/system/process.h"

namespace qelog {
namespace {

constexpr std::size_t kLongestPath = 1023;  // In UTF-16 units.

thread_local bool threadMuted = false;

/// Where the lines of this process go.
class LogSink {
public:
    /// Lives until the process is gone, so that destructors of other objects can still log.
    static LogSink& instance() {
        static LogSink& sink = *new LogSink;
        return sink;
    }

    void setLowest(Level level) { lowest_ = level; }

    void open(const std::string& path, bool append) {
        const auto wide = text::utf8ToUtf16(path);
        if (!wide || wide->size() > kLongestPath) {
            std::fputs("qelog: failed to convert path to wchar_t array ........\n", stderr);
            return;
        }
        std::FILE* file = platform::openLogFile(text::pathFromUtf8(path), append);
        if (!file) {
            std::fputs(" open log file err........\n", stderr);
            return;
        }
        std::setvbuf(file, nullptr, _IONBF, 0);  // A line is one write, whole also beside other processes.
        const std::lock_guard lock(mutex_);
        if (file_) std::fclose(file_);
        file_ = file;
    }

    void write(Level level, std::string_view line) {
        if (level < lowest_) return;
        const std::lock_guard lock(mutex_);
        if (level >= Level::Warning) {
            std::fwrite(line.data(), 1, line.size(), stderr);
        } else {
            std::fwrite(line.data(), 1, line.size(), stdout);
            std::fflush(stdout);
        }
        if (file_) std::fwrite(line.data(), 1, line.size(), file_);
    }

private:
    std::atomic<Level> lowest_ = Level::Verbose;
    std::mutex mutex_;
    std::FILE* file_ = nullptr;
};

/// "12-17 01:07:24", made anew only when the second has changed.
const char* secondText(std::chrono::sys_seconds second) {
    thread_local std::chrono::sys_seconds shown{std::chrono::seconds(-1)};
    thread_local std::array<char, 32> text;
    if (second != shown) {
        const std::tm local = platform::clock::localTime(second);
        std::strftime(text.data(), text.size(), "%m-%d %T", &local);
        shown = second;
    }
    return text.data();
}

}  // namespace

LineBuffer::int_type LineBuffer::overflow(int_type character) {
    const std::size_t used = text().size();
    if (long_.empty()) long_.assign(text());
    long_.resize(used * 2);
    setp(long_.data(), long_.data() + long_.size());
    pbump(static_cast<int>(used));
    if (!traits_type::eq_int_type(character, traits_type::eof())) sputc(traits_type::to_char_type(character));
    return traits_type::not_eof(character);
}

LogMessage::LogMessage(const char* file, int line, Level level) : level_(level) {
    using namespace std::chrono;
    const auto now = floor<milliseconds>(system_clock::now());
    const auto second = floor<seconds>(now);
    std::array<char, 128> header;
    const int size = std::snprintf(header.data(), header.size(), "[%s.%03d]  %u %u %c ", secondText(second),
                                   static_cast<int>((now - second).count()), platform::ownProcessId(),
                                   platform::ownThreadId(), "VIWE"[static_cast<int>(level)]);
    buffer_.sputn(header.data(), size);
    const std::string_view name = BaseName(file);
    buffer_.sputn(name.data(), static_cast<std::streamsize>(name.size()));
    const int location = std::snprintf(header.data(), header.size(), ":%04d:  ", line);
    buffer_.sputn(header.data(), location);
}

LogMessage::LogMessage(const char* file, int line, FailedCheck check) : LogMessage(file, line, Level::Error) {
    failedCheck_ = true;
    stream_ << "[Check failed (" << check.condition << ") " << BaseName(file) << ':' << line << ']';
}

LogMessage::~LogMessage() {
    buffer_.sputc('\n');
    if (failedCheck_ || (!threadMuted && RepeatFilter::admits(buffer_.text())))
        LogSink::instance().write(level_, text::withoutHome(buffer_.text()));
    if (failedCheck_) std::abort();
}

LogMessage& LogMessage::operator<<(std::ios_base& (*manipulator)(std::ios_base&)) {
    if (!manipulator) return *this << "null";
    stream_ << manipulator;
    return *this;
}

LogMessage& LogMessage::operator<<(std::ostream& (*manipulator)(std::ostream&)) {
    if (!manipulator) return *this << "null";
    stream_ << manipulator;
    return *this;
}

void SetLowestLevel(Level level) {
    LogSink::instance().setLowest(level);
}

void MuteThread(bool muted) {
    threadMuted = muted;
}

void OpenLogFile(const std::string& path, bool append) {
    LogSink::instance().open(path, append);
}

std::string StringPrintf(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    std::va_list again;
    va_copy(again, arguments);
    std::array<char, 1024> buffer;
    const int size = std::vsnprintf(buffer.data(), buffer.size(), format, arguments);
    std::string text;
    if (size >= 0 && static_cast<std::size_t>(size) < buffer.size()) {
        text.assign(buffer.data(), static_cast<std::size_t>(size));
    } else if (size >= 0) {
        text.resize(static_cast<std::size_t>(size));
        std::vsnprintf(text.data(), text.size() + 1, format, again);
    }
    va_end(again);
    va_end(arguments);
    return text;
}

std::string_view BaseName(std::string_view path) {
    return path.substr(path.rfind('\\') + 1);
}

}  // namespace qelog
