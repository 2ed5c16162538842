#pragma once

#include <string>

/// What the operations of the encoder library answer.
namespace hwcodec::result {

inline constexpr int kOk = 0;
inline constexpr int kEndOfStream = -1;
inline constexpr int kTryAgain = -2;  ///< The encoder needs input first; not enough samples are buffered.
inline constexpr int kNotSupported = -1001;
inline constexpr int kInvalidArgument = -1002;
inline constexpr int kWrongState = -1003;
inline constexpr int kOpenFailed = -1004;
inline constexpr int kInputOutput = -1005;
inline constexpr int kLibraryFailed = -1006;

}  // namespace hwcodec::result

namespace hwcodec {

/// FFmpeg's message for one of its error numbers.
std::string AvErrorString(int error);

}  // namespace hwcodec
