#pragma once

#include <QObject>
#include <memory>
#include <mutex>

#include "desktop/remote/server/page_address.h"
#include "foundation/log_allowance.h"
#include "platform/system/network_adapters.h"

class QTcpSocket;
class QTimer;
class QWebSocket;
class QWebSocketServer;
class Request;
class Response;

namespace Webcam {

class Entrance;
class Outgoing;
class PageProxy;

/// Why a page has control no longer.
enum class ControlEnd { PageLeft, DroppedByUser, NoHeartbeat };

/// The network's side of the remote control: the pages that are connected, the one among them that holds
/// control, and the proxy that serves them. It lives in a thread of its own and knows no camera: what the
/// controlling page asks for goes out as a signal. It never waits for another thread.
class RemoteControlServer : public QObject {
    Q_OBJECT

public:
    RemoteControlServer();
    ~RemoteControlServer() override;

    /// Any thread may ask.
    [[nodiscard]] Listening listening() const;

public slots:
    /// Opens both servers. They stay open while a token is valid or a page holds control, and at least for a
    /// minute from now.
    void runServer();
    /// The tokens that nobody has used keep them open only for some minutes more.
    void onCodeHidden();
    /// Opens them again, the WebSocket server on the "port=" of this query.
    void debugTest(const QString& info);
    /// Sends to the controlling page, if there is one.
    void sendToController(const std::shared_ptr<Webcam::Outgoing>& message);
    /// Drops the controlling page, if there is one. It and all others need a new code afterwards.
    void onActiveDisconnectClient();

signals:
    /// Also when the network has changed, and when the codes that are shown have ended.
    void serverReady();
    /// Also when one page takes over from another.
    void controlGranted();
    void controlEnded(Webcam::ControlEnd reason);
    /// The controlling page wants another camera, a preset's edit or a value's change.
    void requested(const std::shared_ptr<const Request>& request);
    /// The page that set the gimbal turning can't stop it any longer.
    void turnAbandoned();

private:
    void followNetwork();
    void stayOpen(std::chrono::seconds time);
    void closeWithoutTokens();
    void close();
    [[nodiscard]] bool isControllers(const QTcpSocket& connection) const;
    void logError(int code, const QString& description);
    void onNewConnection();
    void processBinaryMessage(QWebSocket& client, const QByteArray& message);
    [[nodiscard]] bool HandleControlRequest(const Request& request, QWebSocket& client);
    void giveControlTo(QWebSocket& client);
    void answerHeartbeat(QWebSocket& client);
    void RestartHeartbeat();
    void onHeartbeatTimeout();
    void watchTurning(const Request& request);
    void checkTurning();
    void abandonTurning();
    void SendConnectionNotification(QWebSocket& client);
    void SendMsg(const Response& response, QWebSocket& client);
    void socketDisconnected(QWebSocket& client);
    void dismiss(QWebSocket& client, ControlEnd reason);

    QWebSocketServer* const webSocketServer;
    Entrance* const entrance_;  ///< Listens for that server.
    PageProxy* const proxy_;
    QTimer* const heartbeatTimer;
    QTimer* const turnTimer_;       ///< Runs while the controlling page keeps the gimbal turning.
    bool heardController_ = false;  ///< Since that timer's last round.
    QList<QWebSocket*> clients;
    QWebSocket* controller_ = nullptr;
    quint16 port_ = kWebSocketPort;
    QTimer* const tokensTimer_;
    std::unique_ptr<platform::NetworkWatch> network_;  ///< While both servers are open.
    qelog::LogAllowance log_;                          ///< For all but the requests of the controlling page.

    mutable std::mutex mutex_;  ///< Guards what follows.
    Listening listening_;
};

}  // namespace Webcam
