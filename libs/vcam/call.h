#pragma once

#include <cstdint>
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

    /// What others see of a camera with this background.
    [[nodiscard]] Background seen(const Background& own) const;
    /// The one that it keeps, whoever stands in.
    [[nodiscard]] const CameraId& due() const { return awaited ? *awaited : camera; }

    void chooseBackground(const Background& background) { blur = hidingStrength(background); }
    /// Follows what the user has chosen since then, as the parameter file tells. The use of a camera that
    /// only stood in ends no black picture, unless he `shows` himself by it.
    void hear(StoredCameras stored, bool shows);
};

/// The number of the user's last choice.
[[nodiscard]] std::int32_t lastChoice(StoredCameras stored);

/// The call in a file, by which it outlives a service that is killed. Only the service writes it.
class CallFile {
public:
    /// Nothing when nobody else has been there for half a minute.
    [[nodiscard]] static std::optional<Call> read();

    /// Others are there, and the call is this one.
    void keep(const Call& call);
    [[nodiscard]] const std::optional<Call>& kept() const { return kept_; }

private:
    std::optional<Call> kept_;
};

}  // namespace korva::vcam
