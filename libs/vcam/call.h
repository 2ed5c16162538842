#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>

#include "vcam/next_camera.h"

namespace korva::vcam {

/// What is remembered of a video call, so that others see no more of the user than he has chosen. It changes
/// by what happens alone: he chooses a camera or a background, a picture comes, others come or have gone. A
/// camera that only stands in changes nothing. A test walks through all orders in which that can happen.
struct Call {
    enum class State {
        None,      ///< Only the user's own window may show the picture.
        Supposed,  ///< Somebody has come, who may be that window. Only what hides the user is kept.
        Running,   ///< Others are there, or were in the last half a minute.
        Over,      ///< That window still shows the same, until it changes anyway.
    };
    State state = State::None;
    CameraId camera;        ///< With which it began, or that the user has chosen since.
    std::int32_t blur = 0;  ///< Hides the room by a camera that doesn't hide it itself; 0: it may be seen.
    /// Others see black until this one shows a picture: it hid the user when they saw it last, or he has
    /// chosen it since then.
    std::optional<CameraId> awaited;
    std::optional<CameraId> seen;  ///< By which others saw a picture last, unless he has chosen one since.
    std::int32_t heard = 0;        ///< All of the user's choices up to this one (see VirtualCamParam).

    bool operator==(const Call&) const = default;

    /// Others see the picture of the camera that is `shown`, with that behind the user, or may see it. The
    /// parameter file was read up to that choice.
    void begin(const CameraId& shown, const Background& background, std::int32_t lastChoice, bool isCertain);
    /// The others have been gone for half a minute. The window still shows that camera.
    void end(const CameraId& shown);
    /// He shows himself by that camera, which has this background of its own.
    void choose(const CameraId& chosen, const Background& own);
    void choose(const Background& background);
    /// A picture has come, which is black in privacy mode.
    void see(const CameraId& shown, bool isLit, bool byOthers);
    /// These cameras are there now. False while others see black, whichever they are.
    [[nodiscard]] bool follow(std::span<const CameraId> present);

    /// Takes over what the user has chosen since then, as the parameter file tells. If he doesn't `show`
    /// himself by the camera that he has come to use, he records with it: then it only stays.
    void hear(StoredCameras stored, bool shows);

    /// The one that it keeps, whoever stands in; empty where it keeps none.
    [[nodiscard]] CameraId due() const;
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
