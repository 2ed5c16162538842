#pragma once

#include <cstddef>
#include <vector>

class CameraMessageResponse;
class CameraStatus;

namespace korva::vcam {

class CameraSession;

/// What both pipes tell of a session.
void fillStatus(CameraStatus& status, const CameraSession& session);

/// Shortens a status that is too long for a message.
std::vector<std::byte> SerializeReply(CameraMessageResponse& response);

}  // namespace korva::vcam
