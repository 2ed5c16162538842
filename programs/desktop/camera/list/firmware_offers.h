#pragma once

#include <QHash>
#include <QString>

#include "desktop/camera/list/camera_device_info.h"

namespace Webcam {

/// The result of a check for a newer version of the program or of a camera's firmware.
struct VersionInfo {
    bool success = false;
    bool important = false;
    bool forced = false;
    QString version;
    QString download_url;
    QString device_serial;
    QString note;  ///< What is new, one thing a line.
    quint16 product_id = 0x4C01;
    /// Simulated services offer it. Its image is made up, and would ruin a real camera.
    bool simulated = false;

    /// The version under which its image is stored, so that a made-up image never passes for a real one.
    [[nodiscard]] QString storedVersion() const { return simulated ? "simulated-" + version : version; }
    [[nodiscard]] bool suits(const std::string& cameraDisplayName) const;
};

/// Remembers the newest firmware that is on offer for each model, and marks the cameras that need it in their
/// rows. Both calls answer whether the camera needs it.
class FirmwareOffers {
public:
    explicit FirmwareOffers(CameraDeviceInfo& rows) : rows_(rows) {}

    /// A check for this camera has ended.
    [[nodiscard]] bool take(const CameraKorva& camera, const VersionInfo& result);
    /// Marks the camera's row by the last result for its model.
    [[nodiscard]] bool markRow(const CameraKorva& camera);

private:
    [[nodiscard]] bool mark(const CameraKorva& camera, const VersionInfo& offer, bool newer);

    CameraDeviceInfo& rows_;
    QHash<quint16, VersionInfo> offers_;  ///< By product id.
};

}  // namespace Webcam
