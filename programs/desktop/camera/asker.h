#pragma once

namespace Webcam {

/// Who asks for a change of a camera. It decides whether the preset in use is left, and what the usage
/// statistics hear.
enum class Asker {
    User,  ///< In one of the program's windows.
    RemoteControl,
    Hotkey,
    Preset,  ///< As a step of bringing a preset back.
    Reset,
    Camera,  ///< The camera itself: by a gesture, or with the values that it has when it is connected.
};

/// A step of a larger change, not a choice of its own.
constexpr bool isStep(Asker asker) {
    return asker == Asker::Preset || asker == Asker::Reset || asker == Asker::Camera;
}

}  // namespace Webcam
