#pragma once

#include <QObject>
#include <QString>
#include <cstdint>

namespace Webcam {

/// What a camera's model, firmware and colour decide. The user interface shows or hides features by these
/// flags; they are known before anybody sees the camera, and stay.
class CameraDeviceSupporter : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool supportPTZDrag READ supportPTZDrag CONSTANT)
    Q_PROPERTY(bool supportAutoFraming READ supportAutoFraming CONSTANT)
    Q_PROPERTY(bool supportTrackSpeed READ supportTrackSpeed CONSTANT)
    Q_PROPERTY(bool supportImageTemplate READ supportImageTemplate CONSTANT)
    Q_PROPERTY(bool supportPrivacyMode READ supportPrivacyMode CONSTANT)
    Q_PROPERTY(bool supportAreaTrack READ supportAreaTrack CONSTANT)
    Q_PROPERTY(bool supportRollAdjustment READ supportRollAdjustment CONSTANT)
    Q_PROPERTY(bool supportAiDenoise READ supportAiDenoise CONSTANT)
    Q_PROPERTY(bool supportSpeakTracking READ supportSpeakTracking CONSTANT)
    Q_PROPERTY(bool supportSoundWall READ supportSoundWall CONSTANT)
    Q_PROPERTY(bool supportAutoTrack READ supportAutoTrack CONSTANT)
    Q_PROPERTY(bool supportHighlighting READ supportHighlighting CONSTANT)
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

    void UpdateSupportInfo(std::uint16_t product_id, const QString& version, const QString& serial);

    Q_INVOKABLE
    int GetCameraType() const { return type_; }

    bool supportPTZDrag() const { return !host_; }
    bool supportTrackSpeed() const { return !host_; }
    bool supportAutoTrack() const { return !host_; }
    bool supportAutoFraming() const { return !first_model_; }
    bool supportHighlighting() const { return !first_model_; }
    bool supportMirrorvertically() const { return !first_model_; }
    bool supportImageTemplate() const { return !first_model_; }
    bool supportPrivacyMode() const { return !first_model_; }
    bool supportAiDenoise() const { return !first_model_; }
    bool supportRollAdjustment() const { return first_model_; }
    bool supportAreaTrack() const { return gimbal_; }
    bool supportSpeakTracking() const { return gimbal_; }
    bool supportSoundWall() const { return vzt3_; }
    bool supportAudioCaptureMode() const { return !first_model_ && !vzt3_; }
    bool supportSmartAdjustment() const { return smart_adjustment_; }
    bool supportHorizontalCorrection() const { return horizontal_correction_; }
    bool supportAllowHostAdjustVolume() const { return host_may_adjust_volume_; }

private:
    bool first_model_ = false;
    bool host_ = false;
    bool gimbal_ = false;
    bool vzt3_ = false;
    bool smart_adjustment_ = false;
    bool horizontal_correction_ = false;
    bool host_may_adjust_volume_ = false;
    CameraType type_ = OSTREL;
};

/// Cameras with a C or an E as fifth character of their serial number are white.
bool IsWhiteCamera(const QString& serial);

}  // namespace Webcam
