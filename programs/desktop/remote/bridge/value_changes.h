#pragma once

#include <QObject>
#include <QTimer>
#include <string>

#include "desktop/remote/bridge/remote_subjects.h"

class ValueChangeNotification;

namespace Webcam {

class CameraKorva;
struct SettingRow;

/// Applies what the user sets on the remote page to the active camera and its effects. Nothing is answered:
/// the page learns the outcome as it learns every change.
class ValueChanges : public QObject {
    Q_OBJECT

public:
    explicit ValueChanges(const RemoteSubjects& subjects);

    /// Nothing happens without a camera.
    void HandleValueChangeNotify(const ValueChangeNotification& message);

signals:
    void deviceNameChanged(const QString& new_name, const QString& serial_num);
    void openPrivacyModeWithH5();

private:
    void changeSetting(CameraKorva& camera, const SettingRow& row, const std::string& text);

    const RemoteSubjects subjects_;
    QTimer reportTimer;  ///< One usage event stands for all changes of the picture within some seconds.
};

}  // namespace Webcam
