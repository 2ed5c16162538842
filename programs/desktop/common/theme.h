#pragma once

#include <QObject>
#include <memory>
#include <optional>

#include "platform/system/appearance.h"

namespace Webcam {

/// Whether the views are drawn in light or in dark colours. QML knows it as "Theme".
class Theme : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool isLightMode READ isLightMode NOTIFY isLightModeChanged)

public:
    Theme();

    [[nodiscard]] bool isLightMode() const {
        return chosen_.value_or(system_) == platform::Appearance::Light;
    }
    /// Nothing follows what the user has chosen for all programs.
    void choose(std::optional<platform::Appearance> appearance);

signals:
    void isLightModeChanged();

private:
    template <class Value>
    void change(Value& value, Value changed);

    std::optional<platform::Appearance> chosen_ = platform::Appearance::Dark;
    platform::Appearance system_ = platform::Appearance::Light;
    std::unique_ptr<platform::AppearanceWatch> watch_;
};

}  // namespace Webcam
