#pragma once

#include <QList>
#include <QPointF>
#include <QString>
#include <array>
#include <cstdint>

#include "desktop/camera/motion/video_mode.h"
#include "vcam/background.h"
#include "vcam/picture_effects.h"

namespace Webcam {

/// Where a camera looked, and in which mode. A new one stands for nowhere in particular.
struct PTZInfo {
    VideoMode video_mode = VideoMode::Normal;
    /// In tenths of a degree; from a first model with old firmware in its own unit.
    int yaw = 1;
    int pitch = 1;
    int roll = 0;
    double host_pitch = -450;
    /// In units of 1/65535. Files also have them as negative numbers, 65536 less.
    double host_ptzx = 0;
    double host_ptzy = 0;
    int zoom = 100;  ///< In per cent; 0 leaves it as it is.
    std::array<std::uint8_t, 36> whiteboard_extend{};
    int firmware_preset_id = -1;  ///< The slot in the camera; -1 when it isn't stored there.

    bool operator==(const PTZInfo&) const = default;
};

struct ImageInfo {
    int image_template_id = -1;
    bool enable_hdr = false;
    bool enable_auto_focus = true;
    int manual_focus_value = 0;
    QList<QPointF> exposure_curve;

    bool operator==(const ImageInfo&) const = default;
};

/// The virtual camera's settings for one camera.
struct VirtualCameraInfo {
    bool virtual_camera_opened = false;
    korva::vcam::Background background;
    int background_id = 0;  ///< In the library.
    bool enable_smart_whiteboard = false;
    QList<QPointF> points;  ///< Of the smart whiteboard.
    korva::vcam::PictureEffects effects;

    bool operator==(const VirtualCameraInfo&) const = default;
};

/// The thumbnail of a preset that has no picture of its own yet.
inline const QString kNoThumbnail = QStringLiteral("qrc:/image/images/default_thumbnail.png");

/// One preset: all that the user had set up when it was made.
struct PresetSceneInfo {
    int id = -1;
    std::int64_t create_time = -1;  ///< Milliseconds since 1970.
    QString name;
    QString thumbnail;
    QString thumbnail_id;
    bool selected = false;
    bool renamed = false;
    bool visible = false;
    bool valid = false;  ///< Others aren't saved.
    bool is_default = false;
    PTZInfo ptz_info;
    ImageInfo image_info;
    VirtualCameraInfo virtual_camera_info;
    int image_filter_mode = 0;
    int audio_direction_mode = -1;
    int audio_capture_mode = -1;
    bool enable_ai_zoom = false;
    int composition_style = 0;
    QString overlay_aspect_key;

    bool operator==(const PresetSceneInfo&) const = default;
};

}  // namespace Webcam
