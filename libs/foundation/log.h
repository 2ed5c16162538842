#pragma once

#include <array>
#include <ostream>
#include <string>
#include <string_view>
#include <type_traits>

/// LOG_I() << "camera " << name << " opened";
/// Writes one line when the statement ends, at once and whole: errors and warnings to standard error, all
/// else to standard output, and everything to the program's log file when one is open.
#define LOG_V() qelog::LogMessage(__FILE_NAME__, __LINE__, qelog::Level::Verbose)
#define LOG_I() qelog::LogMessage(__FILE_NAME__, __LINE__, qelog::Level::Information)
#define LOG_W() qelog::LogMessage(__FILE_NAME__, __LINE__, qelog::Level::Warning)
#define LOG_E() qelog::LogMessage(__FILE_NAME__, __LINE__, qelog::Level::Error)

/// LOG_CHECK(frame != nullptr) << "alloc frame nullptr";
/// Ends the process, with an error line, when the condition doesn't hold.
#define LOG_CHECK(condition) \
    while (!(condition))     \
    qelog::LogMessage(__FILE_NAME__, __LINE__, qelog::FailedCheck{#condition})

namespace qelog {

enum class Level { Verbose, Information, Warning, Error };

struct FailedCheck {
    const char* condition;
};

/// Text that grows as a stream writes it. Most lines fit into the object and need no memory of their own.
class LineBuffer : public std::streambuf {
public:
    LineBuffer() { setp(short_.data(), short_.data() + short_.size()); }
    std::string_view text() const { return {pbase(), static_cast<std::size_t>(pptr() - pbase())}; }

protected:
    int_type overflow(int_type character) override;

private:
    std::array<char, 480> short_;
    std::string long_;
};

/// One line under construction, written by its destructor.
class LogMessage {
public:
    LogMessage(const char* file, int line, Level level);
    LogMessage(const char* file, int line, FailedCheck check);
    ~LogMessage();
    LogMessage(const LogMessage&) = delete;
    LogMessage& operator=(const LogMessage&) = delete;

    /// Takes what any output stream takes. A null pointer to text shows as "null".
    template <class T>
    LogMessage& operator<<(const T& value) {
        if constexpr (std::is_same_v<T, const char*> || std::is_same_v<T, char*>) {
            stream_ << (value ? value : "null");
        } else {
            stream_ << value;
        }
        return *this;
    }
    LogMessage& operator<<(std::ios_base& (*manipulator)(std::ios_base&));
    LogMessage& operator<<(std::ostream& (*manipulator)(std::ostream&));

private:
    LineBuffer buffer_;
    std::ostream stream_{&buffer_};
    Level level_;
    bool failedCheck_ = false;
};

/// Drops all lines below this level, for a tool whose standard output is its own.
void SetLowestLevel(Level level);

/// Opens the log file of this process; lines before it went to the console only. `path` is UTF-8. A failure
/// is told on standard error, and logging goes on as it was.
void OpenLogFile(const std::string& path, bool append);

/// Text formatted like printf does.
[[gnu::format(printf, 1, 2)]] std::string StringPrintf(const char* format, ...);

/// The part of a path after its last backslash.
std::string_view BaseName(std::string_view path);

}  // namespace qelog
