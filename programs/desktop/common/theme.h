#pragma once

#include <QObject>

namespace Webcam {

/// Whether the views are drawn in light or in dark colours. QML knows it as "Theme".
class Theme : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool isLightMode READ isLightMode NOTIFY isLightModeChanged)

public:
    [[nodiscard]] bool isLightMode() const { return light_; }
    void setIsLightMode(bool light);

    /// What the user has chosen for all applications in the system's settings; light when they don't say.
    [[nodiscard]] static bool IsWinDefaultLightMod();

signals:
    void isLightModeChanged();

private:
    bool light_ = false;
};

}  // namespace Webcam
