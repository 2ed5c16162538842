#include "vision/common/log.h"

#include <cstdarg>
#include <cstdio>

#include "vision/common/status.h"

namespace vexa::log_util {

std::shared_ptr<char[]> FormatMessage(const char* format, ...) {
    constexpr std::size_t kSize = 1000;
    auto text = std::make_shared<char[]>(kSize);
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text.get(), kSize, format, arguments);
    va_end(arguments);
    return text;
}

LogGuard::~LogGuard() {
    if (!status_ || *status_ == status::kOk) return;
    VEXA_LOG_E("%s, err_str:%s, err_code: %d", tag_.c_str(), ErrorCodeName(*status_), *status_);
}

}  // namespace vexa::log_util
