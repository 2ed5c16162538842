#pragma once

#include <QString>

#include "desktop/camera/camera_part.h"

namespace Webcam {

/// The camera as a device on the bus: its name, its clock, its upgrades and its disk.
class CameraDevice : public CameraPart {
public:
    explicit CameraDevice(const CameraLink& link) : CameraPart(link) {}

    /// Gives the camera the time of this PC.
    void setClock();
    /// The camera counts how often it was opened as a disk; the count starts anew with each connection.
    void forgetOpenedDisks();
    /// A camera with a single format lets several programs have its picture.
    [[nodiscard]] bool hasSingleFormat() const;
    /// False also when the camera doesn't answer.
    [[nodiscard]] bool IsUpgrading() const;
    /// Makes the camera a read-only disk with its log files.
    void enterReadOnlyStorageMode();

    [[nodiscard]] QString displayName() const;
    /// Takes the name that the user gave to this place in the list of cameras; without one it has its own.
    void setDisplayName(int slot);

private:
    QString givenName_;
};

}  // namespace Webcam
