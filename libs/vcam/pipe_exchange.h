#pragma once

#include <chrono>
#include <stop_token>
#include <string>

class CameraMessageRequest;
class CameraMessageResponse;

namespace korva::vcam {

inline constexpr const char* kControlPipe = "\\\\.\\pipe\\korva_virtual_cam_named_pipe";
inline constexpr const char* kStatusPipe = "\\\\.\\pipe\\camerastatuspipe";  ///< Answers QUERY_CAMERA only.

struct [[nodiscard]] ExchangeResult {
    enum class End {
        Answered,
        NoService,  ///< There is no such pipe.
        Busy,       ///< No end of the pipe became free within two seconds.
        NotWritten,
        NotRead,
        Cancelled,
    } end = End::Answered;
    int error = 0;  ///< The system's error number.

    explicit operator bool() const { return end == End::Answered; }
    /// There is no service, or it has ended before its answer.
    [[nodiscard]] bool serviceIsGone() const;
    /// For the log; empty when the exchange succeeded.
    std::string text() const;
};

/// The slowest answer, to a change of resolution, takes 8 s and may wait for another one like it.
inline constexpr std::chrono::seconds kLongestReply{20};

/// The service ends a PAUSE_APPLY_EFFECT by itself unless it is sent again within this time.
inline constexpr std::chrono::seconds kLongestEffectPause{3};

/// Sends one request to the service over a connection of its own and waits for the reply. A reply that
/// doesn't parse, such as the empty one to a request that the service doesn't know, becomes one of type
/// ERROR_REPLY. A request to stop ends every wait.
ExchangeResult Exchange(const char* pipe, const CameraMessageRequest& request, CameraMessageResponse& reply,
                        std::stop_token stop = {}, std::chrono::milliseconds replyWait = kLongestReply);

}  // namespace korva::vcam
