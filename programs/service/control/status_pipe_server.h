#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <thread>
#include <vector>

#include "platform/system/message_pipe.h"

namespace korva::vcam {

class CameraSession;

/// The status pipe: one question and its answer a connection.
class StatusPipeServer {
public:
    explicit StatusPipeServer(const CameraSession& session);
    ~StatusPipeServer();

private:
    std::vector<std::byte> Answer(std::span<const std::byte> message) const;

    const CameraSession& session_;
    std::unique_ptr<platform::PipeAnswerer> pipe_;  ///< Null when it couldn't be created.
    std::jthread thread_;
};

}  // namespace korva::vcam
