#include "desktop/remote/server/remote_control_server.h"

#include <QRegularExpression>
#include <QTcpSocket>
#include <QTimer>
#include <QWebSocket>
#include <QWebSocketServer>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/remote/server/entrance.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/remote/server/page_proxy.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kHeartbeatTimeout = 180s;
/// Gives the program time to make a token, and a page to hear that its own has ended.
constexpr auto kShortestStay = 60s;
/// While the gimbal turns, the page must answer a ping within this time. Browsers do that by themselves.
constexpr auto kTurnCheck = 750ms;
/// For the last words to a page that is sent away.
constexpr auto kFarewell = 2s;

constexpr qint64 kLongestRequest = 1024 * 1024;
/// The controlling page is given up when it leaves more than this unread.
constexpr qint64 kMostUnread = 128 * 1024 * 1024;

/// Text format, cut short, without any token and the names that the user types.
QString forLog(Request request) {
    constexpr qsizetype kLongest = 2048;
    if (request.has_controlrequest()) request.mutable_controlrequest()->clear_token();
    if (request.has_presetupdaterequest()) request.mutable_presetupdaterequest()->clear_name();
    if (request.valuechangenotify().paramtype() == PARAM_CHANGE_DEVICE_NAME)
        request.mutable_valuechangenotify()->clear_newvalue();
    request.DiscardUnknownFields();
    return withoutTokens(QString::fromStdString(request.DebugString())).left(kLongest);
}

/// Without a reason it grants control.
Response controlResponse(std::optional<ControlResponse::FailureReason> refusal) {
    Response response;
    response.set_hascontrolresponse(true);
    response.mutable_controlresponse()->set_success(!refusal);
    if (refusal) response.mutable_controlresponse()->set_reason(*refusal);
    return response;
}

}  // namespace

RemoteControlServer::RemoteControlServer()
    : webSocketServer(new QWebSocketServer("Remote Control Server", QWebSocketServer::NonSecureMode, this)),
      entrance_(
          new Entrance({.admit = [this](QTcpSocket& client) { webSocketServer->handleConnection(&client); },
                        .isTrusted = std::bind_front(&RemoteControlServer::isControllers, this)},
                       this)),
      proxy_(new PageProxy(this)),
      heartbeatTimer(new QTimer(this)),
      turnTimer_(new QTimer(this)),
      tokensTimer_(new QTimer(this)) {
    connect(webSocketServer, &QWebSocketServer::newConnection, this, &RemoteControlServer::onNewConnection);
    connect(entrance_, &QTcpServer::acceptError, this,
            [this](int code) { logError(code, entrance_->errorString()); });
    connect(webSocketServer, &QWebSocketServer::serverError, this,
            [this](int code) { logError(code, webSocketServer->errorString()); });
    heartbeatTimer->setTimerType(Qt::PreciseTimer);
    heartbeatTimer->callOnTimeout(this, &RemoteControlServer::onHeartbeatTimeout);
    turnTimer_->callOnTimeout(this, &RemoteControlServer::checkTurning);
    tokensTimer_->callOnTimeout(this, &RemoteControlServer::closeWithoutTokens);
}

RemoteControlServer::~RemoteControlServer() {
    for (QWebSocket* const client : clients)
        client->disconnect(this);
}

Listening RemoteControlServer::listening() const {
    const std::lock_guard lock(mutex_);
    return listening_;
}

// While a token is valid

void RemoteControlServer::runServer() {
    stayOpen(kShortestStay);
    if (entrance_->isListening()) return;
    if (!entrance_->open(port_)) {
        LOG_W() << "listen port " << port_ << " failed!";
        return;
    }
    LOG_I() << "RemoteControlServer listening on port " << entrance_->serverPort();
    {
        const std::lock_guard lock(mutex_);
        listening_ = {.webSocketPort = entrance_->serverPort(), .httpPort = proxy_->listen()};
    }
    network_ = platform::NetworkWatch::create(
        [this] { QMetaObject::invokeMethod(this, &RemoteControlServer::followNetwork); });
    followNetwork();
}

void RemoteControlServer::followNetwork() {
    AddressList addresses = GetIPList();
    if (addresses.empty()) LOG_W() << "assert failed!";
    {
        const std::lock_guard lock(mutex_);
        if (addresses == listening_.addressList) return;
        listening_.addressList = std::move(addresses);
    }
    emit serverReady();
}

void RemoteControlServer::stayOpen(std::chrono::seconds time) {
    tokensTimer_->start(std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(time)));
}

void RemoteControlServer::onCodeHidden() {
    AppSettings::instance()->EndUnusedTokens();
    stayOpen(kShortestStay);
}

void RemoteControlServer::closeWithoutTokens() {
    const std::chrono::seconds rest = AppSettings::instance()->tokensLast();
    rest > 0s || controller_ ? stayOpen(std::max<std::chrono::seconds>(rest, kShortestStay)) : close();
}

void RemoteControlServer::close() {
    tokensTimer_->stop();
    network_.reset();
    entrance_->close();
    proxy_->close();
    for (QWebSocket* const client : QList(clients))
        dismiss(*client, ControlEnd::PageLeft);
    const std::lock_guard lock(mutex_);
    listening_ = {};
}

void RemoteControlServer::debugTest(const QString& info) {
    static const QRegularExpression kPort("port=([^&]*)");
    const quint16 port = kPort.match(info).captured(1).toUShort();
    if (port == 0) return;
    port_ = port;
    close();
    runServer();
}

// Pages come and go

bool RemoteControlServer::isControllers(const QTcpSocket& connection) const {
    return controller_ && controller_->peerAddress() == connection.peerAddress() &&
           controller_->peerPort() == connection.peerPort();
}

void RemoteControlServer::logError(int code, const QString& description) {
    if (log_.takeLine()) LOG_E() << "error code: " << code << ", description: " << withoutTokens(description);
}

void RemoteControlServer::onNewConnection() {
    while (QWebSocket* const client = webSocketServer->nextPendingConnection()) {
        if (log_.takeLine()) LOG_I() << "new connection arrived";
        clients += client;
        client->setParent(this);
        client->setMaxAllowedIncomingFrameSize(kLongestRequest);
        client->setMaxAllowedIncomingMessageSize(kLongestRequest);
        connect(client, &QWebSocket::binaryMessageReceived, this,
                [this, client](const QByteArray& message) { processBinaryMessage(*client, message); });
        connect(client, &QWebSocket::pong, this,
                [this, client] { heardController_ |= client == controller_; });
        connect(client, &QWebSocket::disconnected, this, [this, client] { socketDisconnected(*client); });
        SendConnectionNotification(*client);
    }
}

void RemoteControlServer::socketDisconnected(QWebSocket& client) {
    if (log_.takeLine()) LOG_I() << "socket Disconnected:" << &client;
    dismiss(client, ControlEnd::PageLeft);
}

/// Hears no more of the page, and closes its connection. The reason counts if it holds control.
void RemoteControlServer::dismiss(QWebSocket& client, ControlEnd reason) {
    client.disconnect(this);
    clients.removeOne(&client);
    if (&client == controller_) {
        controller_ = nullptr;
        heartbeatTimer->stop();
        abandonTurning();
        emit controlEnded(reason);
    }
    if (client.state() != QAbstractSocket::ConnectedState) return client.deleteLater();
    connect(&client, &QWebSocket::disconnected, &client, &QObject::deleteLater);
    QTimer::singleShot(kFarewell, &client, &QObject::deleteLater);
    client.close(QWebSocketProtocol::CloseCodeNormal);
}

void RemoteControlServer::onActiveDisconnectClient() {
    AppSettings::instance()->EndTokens();
    if (QWebSocket* const client = controller_) {
        SendMsg(controlResponse(ControlResponse::ACTIVE_DISCONNECT), *client);
        dismiss(*client, ControlEnd::DroppedByUser);
    }
    stayOpen(kShortestStay);
    emit serverReady();
}

// What pages say

void RemoteControlServer::processBinaryMessage(QWebSocket& client, const QByteArray& message) {
    const auto request = std::make_shared<Request>();
    if (!request->ParsePartialFromArray(message.data(), static_cast<int>(message.size())) ||
        !request->IsInitialized()) {
        if (log_.takeLine()) LOG_W() << "assert failed!";
        return;
    }
    if (&client == controller_ || log_.takeLine()) LOG_I() << "server rcv msg: \n" << forLog(*request);

    if (request->hascontrolrequest()) {
        if (HandleControlRequest(*request, client)) giveControlTo(client);
    } else if (request->hasheartbeatrequest() && !request->hasswitchdevicerequest()) {
        answerHeartbeat(client);
    } else if (&client == controller_) {
        emit requested(request);
        watchTurning(*request);  // Afterwards, since it may find the page gone and stop the turn.
    }
}

bool RemoteControlServer::HandleControlRequest(const Request& request, QWebSocket& client) {
    if (!request.controlrequest().has_token()) {
        if (log_.takeLine()) LOG_W() << "assert failed!";
        return false;
    }
    AppSettings& settings = *AppSettings::instance();
    const QString token = QString::fromStdString(request.controlrequest().token());
    if (!settings.ClaimToken(token, client.peerAddress().toString())) {
        SendMsg(controlResponse(ControlResponse::TOKEN_INVALID), client);
        return false;
    }
    SendMsg(controlResponse(std::nullopt), client);
    return true;
}

void RemoteControlServer::giveControlTo(QWebSocket& client) {
    if (!clients.contains(&client)) {  // Its connection broke while it was answered.
        LOG_W() << "control request from unknown client:" << &client;
        return;
    }
    QWebSocket* const before = std::exchange(controller_, &client);
    if (before && before != &client) {
        abandonTurning();
        SendConnectionNotification(*before);
    }
    emit controlGranted();
    RestartHeartbeat();
}

void RemoteControlServer::answerHeartbeat(QWebSocket& client) {
    Response response;
    response.set_hasheartbeatresponse(true);
    response.mutable_heartbeatresponse();
    SendMsg(response, client);
    if (&client == controller_) RestartHeartbeat();
}

void RemoteControlServer::RestartHeartbeat() {
    heartbeatTimer->start(
        std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(kHeartbeatTimeout)));
}

void RemoteControlServer::onHeartbeatTimeout() {
    LOG_V() << "heartbeat timer timeout!";
    dismiss(*controller_, ControlEnd::NoHeartbeat);
}

// The gimbal turns until it is told to stop, which a phone that has lost the network never does.

void RemoteControlServer::watchTurning(const Request& request) {
    const ValueChangeNotification& change = request.valuechangenotify();
    if (request.hasswitchdevicerequest() || request.haspresetupdaterequest() ||
        !request.hasvaluechangenotify() || change.paramtype() != PARAM_PTZ_MID)
        return;
    heardController_ = true;
    if (change.ptzparam().panspeed() == 0 && change.ptzparam().tiltspeed() == 0) return turnTimer_->stop();
    if (turnTimer_->isActive()) return;
    turnTimer_->start(kTurnCheck);
    checkTurning();
}

void RemoteControlServer::checkTurning() {
    std::exchange(heardController_, false) ? controller_->ping() : abandonTurning();
}

void RemoteControlServer::abandonTurning() {
    if (!turnTimer_->isActive()) return;
    turnTimer_->stop();
    emit turnAbandoned();
}

// What the program says

void RemoteControlServer::SendConnectionNotification(QWebSocket& client) {
    Response response;
    response.set_hasconnectionnotify(true);
    response.mutable_connectionnotify()->set_connectnum(static_cast<std::uint32_t>(clients.size()));
    response.mutable_connectionnotify()->set_incontrol(false);
    SendMsg(response, client);
}

void RemoteControlServer::sendToController(const std::shared_ptr<Outgoing>& message) {
    if (!controller_) return;
    if (controller_->bytesToWrite() > kMostUnread) return dismiss(*controller_, ControlEnd::NoHeartbeat);
    message->readPictures();
    SendMsg(message->response, *controller_);
}

void RemoteControlServer::SendMsg(const Response& response, QWebSocket& client) {
    const std::size_t size = response.ByteSizeLong();
    if (size > std::numeric_limits<int>::max()) {
        LOG_E() << "response too large to serialize, size: " << size;
        return;
    }
    QByteArray bytes(static_cast<qsizetype>(size), Qt::Uninitialized);
    // Partial: a camera of an unknown model stands in the list as an empty record.
    if (!response.SerializePartialToArray(bytes.data(), static_cast<int>(size))) {
        LOG_E() << "serialize response failed, size: " << size;
        return;
    }
    client.sendBinaryMessage(bytes);
}

}  // namespace Webcam

#include "moc_remote_control_server.cpp"
