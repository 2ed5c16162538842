#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "vcam/next_camera.h"

namespace korva::vcam {

/// What a video call keeps when its camera changes, so that others see no more of the user than he has
/// chosen. Choosing a camera or a background changes it; a camera that only stands in changes nothing.
struct Call {
    CameraId camera;        ///< With which it began, or that the user has chosen since.
    std::int32_t blur = 0;  ///< Hides the room by a camera that doesn't hide it itself; 0: it may be seen.
    /// Others see black until this one shows a picture: it hid the user when they saw it last, or he has
    /// chosen it since then.
    std::optional<CameraId> awaited;
    std::int32_t heard = 0;  ///< All of the user's choices up to this one (see VirtualCamParam).

    bool operator==(const Call&) const = default;

    /// The one that it keeps, whoever stands in.
    [[nodiscard]] const CameraId& due() const { return awaited ? *awaited : camera; }

    void chooseBackground(const Background& background) { blur = hidingStrength(background); }
    /// Follows what the user has chosen since then, as the parameter file tells. Only a camera by which he
    /// `shows` himself ends a black picture, and not one that he records with.
    void hear(StoredCameras stored, bool shows);
};

/// The call in a file, by which it outlives a service that is killed. Only the service writes it.
class CallFile {
public:
    /// Others were there in the last half a minute.
    [[nodiscard]] static bool isRecent();
    /// Nothing when they weren't. The call has heard what the user has chosen since.
    [[nodiscard]] static std::optional<Call> read(StoredCameras stored);

    /// Others are there, and the call is this one.
    void keep(const Call& call);

private:
    std::optional<Call> kept_;
    std::filesystem::file_time_type keptAt_;
};

}  // namespace korva::vcam
