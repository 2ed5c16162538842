#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "desktop/remote/bridge/remote_subjects.h"

class ValueChangeNotification;
enum ParamType : int;

namespace Webcam {

class Outgoing;

/// Tells the controlling page of every change, whoever made it. A value is read in the turn of the event loop
/// after its signal, when the change is complete.
class ChangePushes : public QObject {
    Q_OBJECT

public:
    explicit ChangePushes(const RemoteSubjects& subjects);

    /// A page has taken control: it gets the whole state, and the changes from then on.
    void begin();
    void end() { controlled_ = false; }
    /// Drops the message while no page holds control.
    void send(const std::shared_ptr<Outgoing>& message);

signals:
    void pushed(const std::shared_ptr<Webcam::Outgoing>& message);

private:
    void followActiveCamera();
    void followLists();
    /// Those that end with the active camera, or the others.
    void followValues(bool ofCamera, const QObject& listener);

    /// Nothing without a camera; `put` isn't called then.
    void push(ParamType type, const std::function<void(ValueChangeNotification&)>& put);
    void push(ParamType type, const std::string& text);

    void onShowToast(const QString& toast);
    void onUseVirtualParamChanged();
    void sendDeviceListSoon();
    void SendBackgroundTemplatesNotification();

    const RemoteSubjects subjects_;
    bool controlled_ = false;
    bool deviceListDue_ = false;
    /// Receives the active camera's signals, and ends when another camera is active.
    std::unique_ptr<QObject> cameraListener_;
};

}  // namespace Webcam
