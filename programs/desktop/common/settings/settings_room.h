#pragma once

#include <QObject>

namespace Webcam {

/// Whether a settings file can be written whole now. Where the disk is full, Qt puts an empty or half file in
/// its place, and all settings are lost; so whoever has Qt write one asks first.
[[nodiscard]] bool hasRoomForSettings(const QString& file);

/// Filters the application's events. Settings, also those of views, are written by an event of their own,
/// which waits here until there is room.
class SettingsRoom : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* object, QEvent* event) override;
};

}  // namespace Webcam
