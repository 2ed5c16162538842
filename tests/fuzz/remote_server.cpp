// The frames that anybody on the network may send to the remote control's WebSocket.
#include <QCoreApplication>
#include <QTcpSocket>

#include "WebTransport.pb.h"
#include "desktop/common/app_settings.h"
#include "desktop/remote/server/remote_control_server.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "fuzz/support/qt_application.h"
#include "support/scratch_pc.h"

namespace {

// The server is given this token, and the first sample shows it when it asks for control.
constexpr const char* kToken = "token";
// Sent ahead of each input, so that the fuzzer need not find it and the input begins with the
// first frame.
constexpr const char* kHandshake =
    "GET / HTTP/1.1\r\nHost: a\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
    "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n";

struct Server {
    // The facts and the token are in place before the server starts. The only adapter has the
    // loopback address, to which tryInput connects.
    Server() {
        pc.write("pc/facts.json",
                 R"({"networkAdapters": [{"name": "ethernet_0", "addresses": ["127.0.0.1"]}]})");
        settings.SetToken(kToken, QDateTime::currentSecsSinceEpoch());
        server.runServer();
    }

    QtApplication<QCoreApplication> application;
    ScratchPc pc;
    Webcam::AppSettings settings;
    Webcam::RemoteControlServer server;
};

/// A binary frame whose mask is zero.
std::string frame(const Request& request) {
    const std::string content = request.SerializePartialAsString();
    // A longer content would need the extended length field, which is not written here.
    LOG_CHECK(content.size() < 126);
    // The first byte says last part and binary, the second has the mask bit and the length: 10
    // bytes of content give 0x8A. Four zero bytes of mask leave the content as it is.
    return std::string("\x82") + static_cast<char>(0x80 + content.size()) + std::string(4, '\0') + content;
}

}  // namespace

std::vector<std::string> samples() {
    Request control;
    control.set_hascontrolrequest(true);
    control.mutable_controlrequest()->set_token(kToken);
    Request change;
    change.set_hasvaluechangenotify(true);
    change.mutable_valuechangenotify()->set_curdeviceserialnum("");
    change.mutable_valuechangenotify()->set_paramtype(PARAM_PTZ_MID);
    change.mutable_valuechangenotify()->mutable_ptzparam()->set_panspeed(1);
    Request heartbeat;
    heartbeat.set_hasheartbeatrequest(true);
    heartbeat.mutable_heartbeatrequest();
    // The second sample is a close frame without content.
    return {frame(control) + frame(change) + frame(heartbeat), "\x88\x80" + std::string(4, '\0')};
}

void tryInput(std::string_view input) {
    static Server* const all = new Server;  // Its threads end with the process.
    QTcpSocket client;
    client.connectToHost(QHostAddress::LocalHost, all->server.listening().webSocketPort);
    LOG_CHECK(client.waitForConnected());
    client.write(kHandshake);
    // The server runs in this process, so its events have to be handled for the handshake's answer
    // to come.
    while (client.bytesAvailable() == 0)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    client.write(input.data(), static_cast<qint64>(input.size()));
    client.flush();
    // An input need not have an answer, so a few rounds take the place of waiting for one.
    for (int round = 0; round < 3; ++round)
        QCoreApplication::processEvents();
    client.abort();
    QCoreApplication::processEvents();
    // Without a running event loop, processEvents leaves deleteLater's objects alone; they would
    // pile up over the inputs.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}
