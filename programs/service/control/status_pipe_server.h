#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/message_pipe.h"

namespace korva::vcam {

class CameraSession;

/// The status pipe: one question and its answer a connection.
class StatusPipeServer {
public:
    /// `usedOutside` tells whether another process than the given one uses the virtual camera.
    StatusPipeServer(const CameraSession& session,
                     std::function<bool(const std::string& process)> usedOutside);
    ~StatusPipeServer();

private:
    std::vector<std::byte> Answer(std::span<const std::byte> message) const;

    const CameraSession& session_;
    const std::function<bool(const std::string&)> usedOutside_;
    std::unique_ptr<platform::PipeAnswerer> pipe_;  ///< Null when it couldn't be created.
    std::jthread thread_;
};

}  // namespace korva::vcam
