#pragma once

#include <QObject>
#include <QString>
#include <cstdint>

#include "desktop/camera/device/capabilities.h"

namespace Webcam {

/// A camera's type and capabilities, some of them under names of their own, by which older views show or hide
/// features. They are known before anybody sees the camera, and stay.
class CameraDeviceSupporter : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool supportPTZDrag READ supportPTZDrag CONSTANT)
    Q_PROPERTY(bool supportTrackSpeed READ supportTrackSpeed CONSTANT)
    Q_PROPERTY(bool supportAreaTrack READ supportAreaTrack CONSTANT)
    Q_PROPERTY(bool supportRollAdjustment READ supportRollAdjustment CONSTANT)
    Q_PROPERTY(bool supportSoundWall READ supportSoundWall CONSTANT)
    Q_PROPERTY(bool supportSmartAdjustment READ supportSmartAdjustment CONSTANT)
    Q_PROPERTY(bool supportHorizontalCorrection READ supportHorizontalCorrection CONSTANT)
    Q_PROPERTY(bool supportAudioCaptureMode READ supportAudioCaptureMode CONSTANT)
    Q_PROPERTY(bool supportMirrorvertically READ supportMirrorvertically CONSTANT)
    Q_PROPERTY(bool supportAllowHostAdjustVolume READ supportAllowHostAdjustVolume CONSTANT)

public:
    /// B is black, W white; PTZ has a gimbal, HOST has none.
    enum CameraType {
        OSTREL = 0,
        VZT2PTZB = 1,
        VZT2HOSTB = 2,
        VZT2PTZW = 3,
        VZT2HOSTW = 4,
        VZT3PTZB = 5,
        VZT3HOSTB = 6,
        VZT3PTZW = 7,
        VZT3HOSTW = 8,
    };
    Q_ENUM(CameraType)

    using QObject::QObject;

    void UpdateSupportInfo(std::uint16_t productId, const QString& version, const QString& serial);

    Q_INVOKABLE
    int GetCameraType() const { return type_; }

    Q_INVOKABLE [[nodiscard]] bool can(Webcam::Capability capability) const {
        return capabilities_.has(capability);
    }

    bool supportPTZDrag() const { return can(Capability::PtzDrag); }
    bool supportTrackSpeed() const { return can(Capability::TrackSpeed); }
    bool supportMirrorvertically() const { return can(Capability::MirrorVertically); }
    bool supportRollAdjustment() const { return can(Capability::RollAdjustment); }
    bool supportAreaTrack() const { return can(Capability::AreaTrack); }
    bool supportSoundWall() const { return can(Capability::SoundWall); }
    bool supportAudioCaptureMode() const { return can(Capability::AudioCaptureMode); }
    bool supportSmartAdjustment() const { return can(Capability::SmartAdjustment); }
    bool supportHorizontalCorrection() const { return can(Capability::HorizontalCorrection); }
    bool supportAllowHostAdjustVolume() const { return can(Capability::HostAdjustsVolume); }

private:
    Capabilities capabilities_;
    CameraType type_ = OSTREL;
};

/// Cameras with a C or an E as fifth character of their serial number are white.
bool IsWhiteCamera(const QString& serial);

}  // namespace Webcam
