#pragma once

#include <QElapsedTimer>
#include <QString>
#include <QVariantMap>
#include <chrono>

namespace Webcam {

class CameraZeruzezera;

/// The usage events of one firmware's download and upgrade, and the times that they tell.
class FirmwareEvents {
public:
    struct Versions {
        QString old;
        QString offered;
    };

    explicit FirmwareEvents(const CameraZeruzezera& cameras) : cameras_(cameras) {}

    void ReportStartDownloadFirmware(const Versions& versions);
    /// An empty reason tells of a success.
    void ReportFinishDownloadFirmware(std::chrono::milliseconds duration, const QString& reason) const;

    void ReportStartUpdateFirmware(const Versions& versions);
    void uploadBegan();
    void uploadEnded();
    /// An empty reason tells of a success; the camera with this serial number is then asked for its version.
    void ReportFinishUpdateFirmware(const QString& serial, const QString& reason) const;

private:
    void report(const QString& event, const QString& newVersion, QVariantMap properties = {}) const;

    const CameraZeruzezera& cameras_;
    Versions versions_;
    QElapsedTimer sinceUpdate_;
    QElapsedTimer sinceUpload_;
    std::chrono::milliseconds uploadTime_{};
};

}  // namespace Webcam
