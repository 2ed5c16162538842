#pragma once

#include <QObject>
#include <memory>

#include "desktop/remote/bridge/remote_subjects.h"

class Request;
class ValueChangeNotification;

namespace Webcam {

class HotkeyManager;

/// Lets a phone or a browser on the same network control the active camera. The server opens for the first
/// code that is shown, and closes when no token is valid any more. QML knows this object as "RemoteControl".
///
/// The server runs in a thread of its own; this object and the bridge to the other features stay on the GUI
/// thread. They talk only through queued signals, which keep their order.
class RemoteControl : public QObject {
    Q_OBJECT
    /// The page's address for a QR code; empty until the server is open, and without a network. Each read
    /// makes a token, so a view reads it once for each code that it shows, binds nothing to it, and calls
    /// codeHidden afterwards.
    Q_PROPERTY(QString serverInfo READ serverInfo NOTIFY serverInfoChanged)
    /// This computer has an address at which phones could reach it.
    Q_PROPERTY(bool inNetwork READ inNetwork NOTIFY serverInfoChanged)
    /// A page holds control.
    Q_PROPERTY(bool webControl READ webControl NOTIFY webControlChanged)
    /// The firewall keeps phones away until the user lets them in.
    Q_PROPERTY(bool firewallClosed READ firewallClosed NOTIFY firewallChanged)
    /// What only an administrator can type to let phones in; empty where it isn't needed.
    Q_PROPERTY(QString firewallCommand READ firewallCommand NOTIFY firewallChanged)

public:
    RemoteControl(const RemoteSubjects& subjects, HotkeyManager& hotkeys);
    ~RemoteControl() override;

    [[nodiscard]] QString serverInfo() const;
    [[nodiscard]] static bool inNetwork();
    [[nodiscard]] bool webControl() const { return webControl_; }

    [[nodiscard]] bool firewallClosed() const;
    [[nodiscard]] QString firewallCommand() const;

    /// Whether a code may be shown, or the user be asked about the firewall first. That is asked anew each
    /// time, so firewallClosed may change soon afterwards.
    Q_INVOKABLE bool showRemoteQRCode();
    Q_INVOKABLE void letPhonesIn();
    /// The view that has read serverInfo shows its code no more, so it ends in some minutes if nobody uses
    /// it.
    Q_INVOKABLE void codeHidden();
    /// A phone that was in control, or was about to be, needs no new code until disconnectOstrel().
    Q_INVOKABLE static bool phoneMayReturn();
    /// Drops the controlling page. All codes that were shown before are of no use afterwards.
    Q_INVOKABLE void disconnectOstrel();
    Q_INVOKABLE void reportRemoteCtrlClickEvent() const;

    // No view calls this; its name is kept.
    /// For a page under development: moves the server to the "port=" of this address, and returns the address
    /// with a token.
    Q_INVOKABLE QString changeServerInfo(const QString& server_info);

signals:
    void serverInfoChanged();
    /// Also when one page takes over from another.
    void webControlChanged();
    void firewallChanged();
    /// A page wants to end the camera's privacy mode, which only the user at the PC may do.
    void openPrivacyModeWithH5();
    /// A page wants the camera at this place of the list, which would show what the user has hidden.
    void uncoveringCameraRequested(int place);

    // For the server's thread.
    void activeDisconnectClient();
    void serverInfoChangeTest(const QString& info);

private:
    struct Parts;

    void connectServer();
    void handle(const std::shared_ptr<const Request>& request);
    void HandleSwitchDeviceRequest(const QString& serial);
    void HandleValueChangeNotify(const ValueChangeNotification& change);
    void webChangeDeviceName(const QString& new_name, const QString& serial_num);
    /// -1 when no camera has this serial number.
    [[nodiscard]] int placeOf(const QString& serial) const;
    void onControlGranted();
    void onControlEnded(bool manual, const char* method);

    const RemoteSubjects subjects_;
    HotkeyManager& hotkeys_;
    bool webControl_ = false;
    qint64 web_control_start_secs_ = 0;
    const std::unique_ptr<Parts> parts_;
};

}  // namespace Webcam
