#pragma once

#include <QObject>
#include <QVariantMap>

#include "desktop/camera/device/camera_link.h"

namespace Webcam {

/// A camera's type and capabilities, some of them under names of their own, by which older views show or hide
/// features. They are known before anybody sees the camera, and stay.
class CameraDeviceSupporter : public QObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap pictures READ pictures CONSTANT)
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

    [[nodiscard]] virtual const CameraLink& link() const = 0;

    Q_INVOKABLE [[nodiscard]] int GetCameraType() const;
    Q_INVOKABLE [[nodiscard]] bool can(Webcam::Capability capability) const { return link().can(capability); }
    /// Those that show the user's own camera. Its portrait is Zeruzezera.getCameraImage.
    [[nodiscard]] QVariantMap pictures() const;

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
};

}  // namespace Webcam
