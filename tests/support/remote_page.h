#pragma once

#include <QProcess>
#include <QUrlQuery>
#include <QWebSocket>
#include <deque>

#include "WebTransport.pb.h"
#include "support/running_program.h"

/// Options for a program whose remote control listens on this machine's loop-back address. The test program
/// links remote_messages and Qt6::WebSockets.
inline RunningProgram::Options withRemoteControl(std::vector<std::string> cameras = {"--camera", "4c06"}) {
    return {.cameras = std::move(cameras), .prepare = [](const ScratchPc& pc, Webcam::AppSettings& settings) {
                pc.write("pc/facts.json",
                         R"({"networkAdapters": [{"name": "ethernet_0", "addresses": ["127.0.0.1"]}]})");
                settings.setEnableReportData(true);
            }};
}

/// What a QR code would hold, once the server listens.
inline QUrl pageAddress(RunningProgram& app) {
    QUrl address;
    EXPECT_TRUE(eventually([&] {
        address = app->remote.serverInfo();
        return address.host() == "127.0.0.1" && address.port() > 0;
    }));
    return address;
}

/// What a phone reads from a picture of the window that shows the code.
inline QString scan(const RunningProgram& app) {
    const QString file = (app.pc().folder() / "code.png").c_str();
    EXPECT_TRUE(app.item("remoteCode").window()->grabWindow().save(file));
    QProcess reader;
    reader.start("zbarimg", {"--quiet", "--raw", "--nodbus", file});
    EXPECT_TRUE(reader.waitForFinished());
    return reader.readAllStandardOutput().trimmed();
}

/// The page's end of the remote control's WebSocket.
class RemotePage {
public:
    using Condition = std::function<bool(const Response&)>;

    /// Returns when it is connected.
    explicit RemotePage(const QUrl& address) : query_(address) {
        QObject::connect(&socket, &QWebSocket::binaryMessageReceived, [this](const QByteArray& bytes) {
            EXPECT_TRUE(received.emplace_back().ParsePartialFromArray(bytes.data(), bytes.size()));
        });
        socket.open(QUrl("ws://" + query_.queryItemValue("ip") + ':' + query_.queryItemValue("port")));
        connection = next(&Response::hasconnectionnotify).connectionnotify();
    }

    [[nodiscard]] QString token() const { return query_.queryItemValue("token"); }

    static Request controlRequest(const QString& token) {
        Request request;
        request.set_hascontrolrequest(true);
        request.mutable_controlrequest()->set_token(token.toStdString());
        return request;
    }
    static Request changeRequest(ParamType type, const std::string& value = {}) {
        Request request;
        request.set_hasvaluechangenotify(true);
        ValueChangeNotification& change = *request.mutable_valuechangenotify();
        change.set_curdeviceserialnum("");
        change.set_paramtype(type);
        change.set_newvalue(value);
        return request;
    }
    static QByteArray heartbeat() { return QByteArray::fromHex("28017200"); }

    void send(const Request& request) {
        socket.sendBinaryMessage(QByteArray::fromStdString(request.SerializePartialAsString()));
    }
    void change(ParamType type, const std::string& value = {}) { send(changeRequest(type, value)); }

    ControlResponse askForControl(const QString& token) {
        send(controlRequest(token));
        return next(&Response::hascontrolresponse).controlresponse();
    }
    /// Takes control with the address's token, and returns the list of cameras.
    DeviceInfoNotification takeControl() {
        EXPECT_TRUE(askForControl(token()).success());
        return next(&Response::hasdeviceinfonotify).deviceinfonotify();
    }

    /// Waits for a response of which the condition holds, and takes it out of `received`.
    Response next(const Condition& condition) {
        Response found;
        EXPECT_TRUE(eventually([&] {
            const auto place = std::ranges::find_if(received, condition);
            if (place == received.end()) return false;
            found = *place;
            received.erase(place);
            return true;
        }));
        return found;
    }
    ValueChangeNotification nextChange(ParamType type, const std::optional<std::string>& value = {}) {
        return next([&](const Response& response) {
                   const ValueChangeNotification& change = response.valuechangenotify();
                   return response.hasvaluechangenotify() && change.paramtype() == type &&
                          (!value || change.newvalue() == value);
               })
            .valuechangenotify();
    }
    /// Returns when the program has dealt with all that was sent before.
    void settle() {
        for (int trip = 0; trip < 2; ++trip) {
            socket.sendBinaryMessage(heartbeat());
            next(&Response::hasheartbeatresponse);
            QCoreApplication::processEvents();
        }
    }

    std::deque<Response> received;
    ConnectionNotification connection;  ///< The first thing that the page heard.
    QWebSocket socket;

private:
    QUrlQuery query_;
};
