#pragma once

#include <QColor>
#include <QObject>

#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

/// The green screen: the chosen background takes the place of whatever has the key colour. Pure green and
/// pure blue each remember their own four parameters. Without a camera nothing changes.
class ChromaKey : public QObject {
    Q_OBJECT

public:
    enum class Parameter { Similarity, Smoothness, Spill, EdgeEnhancement };
    Q_ENUM(Parameter)

    explicit ChromaKey(BoundCamera& camera) : camera_(camera) {}

    /// Needs the file of a background, also to be switched off; without one the switch stays as it is.
    void setChromaKeyEnabledImp(bool enable, Marking marking);
    /// Sends the background with the colour and all parameters, which switches the service to the green
    /// screen.
    void updateBackgroundImage(const QString& path);
    void setBackgroundImageImp(const QString& path, Marking marking);

    /// "green", "blue" or "custom".
    [[nodiscard]] static QString colorNameInEvents(const QColor& color);
    /// What usage events tell of the green screen of the camera with this record.
    [[nodiscard]] static QVariantMap usageProperties(const VirtualCamParam& record);

    [[nodiscard]] QColor keyColor() const;
    void setKeyColorImp(const QColor& color, Marking marking);

    void setParameterImp(Parameter parameter, int value, Marking marking);
    /// The user's change, which counts for the usage statistics.
    void setParameter(Parameter parameter, int value) { adjust(parameter, value, Adjustment::ByHand); }
    /// What the parameter has from the factory with the present key colour.
    [[nodiscard]] int factoryValue(Parameter parameter) const;
    /// Takes the parameters that the key colour remembers, if it is green or blue.
    void applyCurrentColorParams();
    void resetParamsToCurrentColorDefault();
    /// Green as the key, and the factory's parameters for both colours.
    void resetAllChromaKeyParamsToDefault();

signals:
    void enabledChanged();
    void backgroundImageChanged();
    void keyColorChanged();
    void parameterChanged(Webcam::ChromaKey::Parameter parameter);

private:
    enum class Adjustment { ByHand, Reset };

    void adjust(Parameter parameter, int value, Adjustment adjustment);
    void sendPlainBackground(const QString& file);

    BoundCamera& camera_;
};

}  // namespace Webcam
