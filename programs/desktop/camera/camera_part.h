#pragma once

#include "desktop/camera/asker.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/property_owner.h"

namespace Webcam {

/// What the parts of a camera have in common. A part looks after one subject: it talks to the camera through
/// the link, keeps the values that the camera accepted, and tells changes with signals of its own. It knows
/// only the parts that its constructor is given, and is used by one thread at a time.
class CameraPart : public PropertyOwner {
    Q_OBJECT

signals:
    /// The picture no longer is that of the preset in use.
    void presetLeft();

protected:
    explicit CameraPart(const CameraLink& link) : link_(link) {}

    /// Emits presetLeft, unless a preset or the camera's own state is being brought back.
    void leavePreset(Asker asker);

    const CameraLink& link_;
};

}  // namespace Webcam
