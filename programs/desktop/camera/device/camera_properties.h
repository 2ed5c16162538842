#pragma once

#include <optional>

#include "desktop/camera/asker.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/analytics/track_event.h"

namespace Webcam {

class CameraLooks;
class CameraSettings;
class PanTiltZoom;
class PersonSelection;
class VideoModes;
enum class CameraSetting;
enum class EventBlock;

// The words by which usage events name things.
[[nodiscard]] QString VideoModeName(VideoMode mode);
[[nodiscard]] QString TriggerTypeName(Asker asker);
[[nodiscard]] QString FilterTypeName(int filter);
[[nodiscard]] QString trackingTypeName(VideoMode mode);
[[nodiscard]] std::optional<QString> audioModeName(int directionMode);

/// A camera's settings in the blocks that usage events carry. It never asks the device. For the GUI thread.
class CameraProperties {
public:
    struct Parts {
        const CameraSettings& settings;
        const CameraLooks& looks;
        const VideoModes& modes;
        const PanTiltZoom& ptz;
        const PersonSelection& people;
    };
    CameraProperties(const CameraLink& link, const Parts& parts) : link_(link), parts_(parts) {}

    /// All settings, under names that begin with "set_", and the camera's background.
    [[nodiscard]] EventProperties GetBasicProperties() const;
    /// What is told of a camera that has just come, beside the basic block.
    [[nodiscard]] EventProperties connection() const;

    // Events carry each of these as one JSON text.
    [[nodiscard]] EventProperties cameraSettings() const;
    [[nodiscard]] EventProperties quickSettings() const;
    [[nodiscard]] EventProperties imageSettings() const;

private:
    [[nodiscard]] EventProperties basicSettings() const;
    [[nodiscard]] EventProperties manualPicture() const;
    [[nodiscard]] EventProperties sharedSettings() const;
    [[nodiscard]] EventProperties thirdGeneration() const;
    [[nodiscard]] QString composition() const;
    /// A setting's value as the statistics call it.
    [[nodiscard]] QVariant word(CameraSetting setting) const;
    [[nodiscard]] EventProperties collect(EventBlock block) const;

    const CameraLink& link_;
    const Parts parts_;
};

}  // namespace Webcam
