/*
 * Drives the program's remote-control server through real local sockets and checks who gets
 * control, how it ends and what noise or floods may do. Each test starts its own program and takes
 * from it a page address that carries a token; a page opened there needs that token to gain
 * control, and without control its changes have no effect. Requests, answers and camera movements
 * overlap in time, so results are awaited with eventually. Before a check that something did not
 * happen, settle gives the server time to have done it.
 */
#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>
#include <random>

#include "platform/system/clock.h"
#include "remote_fixture.h"

using namespace Webcam;
using testing::HasSubstr;
using testing::Not;

namespace {

// The request that opens a WebSocket, as plain text, so that a bare QTcpSocket can get past the
// handshake and then send or ignore whatever it likes. The empty line at its end is what completes
// an HTTP header.
constexpr char kHandshake[] =
    "GET / HTTP/1.1\r\nHost: pc\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
    "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n";

// The speed is low because the gimbal test has to catch the camera while it still moves: it must
// see the turn begin and then end before the yaw reaches 1800.
Request turnRequest() {
    Request request = RemotePage::changeRequest(PARAM_PTZ_MID);
    request.mutable_valuechangenotify()->mutable_ptzparam()->set_panspeed(0.1F);
    return request;
}

// A socket that is still closing doesn't count yet, so callers poll this with eventually.
bool isClosed(const RemotePage& page) {
    return page.socket.state() == QAbstractSocket::UnconnectedState;
}

/// Passes bytes between a page and the server until it is cut, and then says nothing, like a lost network.
class Wire {
public:
    /// To the server it seems to come from this address.
    explicit Wire(const QUrl& address, const char* source = "127.0.0.1") : address_(address) {
        // The source address has to be bound before connectToHost, since a connection can't change
        // it later. Listening without a port lets the system pick a free one, which address()
        // reads afterwards.
        EXPECT_TRUE(entrance_.listen(QHostAddress::LocalHost) && toServer_.bind(QHostAddress(source)));
        QObject::connect(&entrance_, &QTcpServer::newConnection, [this] {
            QTcpSocket* const toPage = entrance_.nextPendingConnection();
            // Connecting goes on in the background. What the page sends meanwhile isn't lost,
            // because QTcpSocket keeps written bytes until it is connected.
            toServer_.connectToHost(QHostAddress::LocalHost,
                                    QUrlQuery(address_).queryItemValue("port").toUShort());
            // Both directions of forwarding name link_ as their receiver, and that is the handle
            // by which cut() removes them.
            QObject::connect(toPage, &QTcpSocket::readyRead, &link_,
                             [=, this] { toServer_.write(toPage->readAll()); });
            QObject::connect(&toServer_, &QTcpSocket::readyRead, &link_,
                             [=, this] { toPage->write(toServer_.readAll()); });
        });
    }

    // Only the port is replaced, so the page reaches the wire but still shows the token that the
    // server gave out.
    [[nodiscard]] QUrl address() const {
        return QUrl(address_.toString().replace(QRegularExpression("port=\\d+"),
                                                "port=" + QString::number(entrance_.serverPort())));
    }
    // Stops the forwarding and leaves both sockets open, so neither end gets a close or an error.
    // A page must have connected before: its socket is found as a child of entrance_, and until
    // then there is none.
    void cut() {
        toServer_.disconnect(&link_);
        entrance_.findChild<QTcpSocket*>()->disconnect(&link_);
    }

private:
    QUrl address_;
    QTcpServer entrance_;
    QTcpSocket toServer_;
    // Declared last and so destroyed first, which ends the forwarding before the sockets it uses
    // are gone.
    QObject link_;
};

TEST(RemoteServer, GreetsThePageThatTakesControlInOrder) {
    RunningProgram app(withRemoteControl());
    // The values expected below include a preview state of 1, so the preview has to run before the
    // page takes control.
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    const QUrl address = pageAddress(app);
    EXPECT_THAT(address.toString().toStdString(),
                testing::MatchesRegex(R"(http://127\.0\.0\.1:[0-9]+/v3/ostrel/\?ip=127\.0\.0\.1&port=[0-9]+)"
                                      R"(&token=[A-Za-z0-9]{30}&language=English&version=[0-9.]+)"));
    RemotePage page(address);
    EXPECT_EQ(page.connection.ShortDebugString(), "connectNum: 1 inControl: false");

    Request both = RemotePage::changeRequest(PARAM_MIRROR_HOR, "1");
    // MergeFrom adds the control request to the fields that are already set, so this single
    // message is of two kinds at once. The server grants control and leaves the mirror alone.
    both.MergeFrom(RemotePage::controlRequest(page.token()));
    page.send(both);
    // Places 0 to 5 are read below, hence at least six; more may follow.
    ASSERT_TRUE(eventually([&] { return page.received.size() >= 6 && app->remote.webControl(); }));
    // Compares the bytes and not the text, so that a changed field number is noticed even if the
    // names stay the same.
    EXPECT_EQ(QByteArray::fromStdString(page.received[0].SerializeAsString()).toHex(), "180162020801");
    EXPECT_EQ(page.received[1].deviceinfonotify().curdeviceserialnum(), app.serial());
    EXPECT_TRUE(page.received[2].hasbackgroundtemplateupdatenotify());
    const std::pair<ParamType, const char*> values[] = {
        {PARAM_PREVIEW_STATE, "1"}, {PARAM_DEFAULT_TRACK, "0"}, {PARAM_FRAME_RATE, "30"}};
    // The control response, the device and the background templates take places 0 to 2, so the
    // three values are expected at 3, 4 and 5.
    for (std::size_t place = 3; const auto& [type, text] : values) {
        EXPECT_EQ(page.received[place].valuechangenotify().paramtype(), type);
        EXPECT_EQ(page.received[place++].valuechangenotify().newvalue(), text);
    }
    EXPECT_FALSE(app.camera().mirrorChecked()) << "only the first kind of a request counts";
}

TEST(RemoteServer, TakesATokenForOneDayAndTellsNothingWithoutOne) {
    RunningProgram app(withRemoteControl());
    RemotePage page(pageAddress(app));
    // 86,400 seconds is exactly one day, and a token of that age is already refused. The end of
    // this test shows that one second less is still accepted.
    app->settings.SetToken("old", QDateTime::currentSecsSinceEpoch() - 86400);
    // The hash of a valid token is tried too: whoever knows only the hash must not get in with it.
    const QString digest =
        QCryptographicHash::hash(page.token().toUtf8(), QCryptographicHash::Sha256).toHex();
    for (const QString& token : QStringList{"old", "wrong", "", "/", digest})
        EXPECT_EQ(page.askForControl(token).ShortDebugString(), "success: false reason: TOKEN_INVALID");
    EXPECT_TRUE(app->settings.ClaimToken(page.token(), "10.0.0.5"))
        << "a stranger can't revoke the user's tokens";

    page.socket.sendBinaryMessage(QByteArray::fromHex("2001"));  // Asks for control, without a token.
    page.change(PARAM_MIRROR_HOR, "1");
    // Gives the server some news to report, which a page without control must not hear.
    app.camera().setZoom(2);
    page.settle();
    EXPECT_TRUE(page.received.empty());
    EXPECT_FALSE(app.camera().mirrorChecked());
    EXPECT_FALSE(app->remote.webControl());

    // An attempt counts only if the clock's second didn't change during it.
    for (qint64 now = 0; now != QDateTime::currentSecsSinceEpoch();) {
        now = QDateTime::currentSecsSinceEpoch();
        // The token is 86,399 seconds old at this moment. If the second changes before the server
        // looks, it is 86,400 and rightly refused, so the loop tries again with a token named
        // after the new second. Since now starts at 0, there is at least one attempt.
        app->settings.SetToken(QString::number(now), now - 86399);
        if (page.askForControl(QString::number(now)).success()) return;
    }
    FAIL() << "a token of 86,399 seconds was refused";
}

TEST(RemoteServer, KeepsATokenForTheAddressThatFirstTookControlWithIt) {
    RunningProgram app(withRemoteControl());
    const QUrl address = pageAddress(app);
    RemotePage phone(address);
    phone.takeControl();
    const Wire elsewhere(address, "127.0.0.2");
    RemotePage stranger(elsewhere.address());
    EXPECT_EQ(stranger.askForControl(phone.token()).reason(), ControlResponse::TOKEN_INVALID);
    // Taking control doesn't use a token up, and the stranger's attempt hasn't moved it to the
    // other address.
    EXPECT_TRUE(phone.askForControl(phone.token()).success());
}

TEST(RemoteServer, GivesControlToTheNewestPageAndLetsTheUserDropIt) {
    RunningProgram app(withRemoteControl());
    const QSignalSpy events(&app->events, &EventTracker::reported);
    RemotePage first(pageAddress(app));
    first.takeControl();
    RemotePage second(pageAddress(app));
    EXPECT_NE(first.token(), second.token());
    second.takeControl();
    // Both pages are still connected, hence the count of 2; the loser is told that it has lost
    // control but keeps its connection.
    EXPECT_EQ(first.next(&Response::hasconnectionnotify).connectionnotify().ShortDebugString(),
              "connectNum: 2 inControl: false");
    first.change(PARAM_MIRROR_HOR, "1");
    first.settle();
    EXPECT_FALSE(app.camera().mirrorChecked());

    app->remote.disconnectOstrel();
    EXPECT_EQ(second.next(&Response::hascontrolresponse).controlresponse().reason(),
              ControlResponse::ACTIVE_DISCONNECT);
    EXPECT_TRUE(eventually([&] { return isClosed(second) && !app->remote.webControl(); }));
    // Both tokens are tried over the first page's socket, as the second one's is closed. The
    // user's disconnect ends the token of the earlier page as well, not just that of the page in
    // control.
    for (const RemotePage* page : {&first, &second})
        EXPECT_FALSE(first.askForControl(page->token()).success()) << "without a new code";

    RemotePage third(pageAddress(app));
    third.takeControl();
    third.socket.close();
    EXPECT_TRUE(eventually([&] { return !app->remote.webControl(); }));
    // The starts are those of the first and the third page. The second took over from the first,
    // which is neither a start nor an end, so the two ends are the user's disconnect and the third
    // page's leaving.
    EXPECT_EQ(eventsNamed(events, "remote_mode_on").size(), 2) << "a takeover is no new start";
    const QList<QVariantMap> ends = eventsNamed(events, "remote_mode_off");
    ASSERT_EQ(ends.size(), 2);
    EXPECT_EQ(ends[0]["disconnect_method"], "zeruzezera");
    EXPECT_EQ(ends[1]["disconnect_method"], "phone");
}

TEST(RemoteServer, KeepsControlOnlyForTheHeartbeatOfItsHolder) {
    RunningProgram app(withRemoteControl());
    const QSignalSpy events(&app->events, &EventTracker::reported);
    RemotePage silent(pageAddress(app));
    RemotePage onlooker(pageAddress(app));
    silent.takeControl();
    silent.settle();
    // Stays in force until the end of the test, so the wait of 600 ms below runs under it too.
    const platform::clock::Faster faster(400);
    silent.socket.sendBinaryMessage(RemotePage::heartbeat());
    // The onlooker exchanges messages with the server in each round of the wait. If traffic of
    // just any page counted, the silent one would keep control.
    EXPECT_TRUE(eventually([&] {
        onlooker.settle();
        return isClosed(silent) && !app->remote.webControl();
    }));
    EXPECT_EQ(silent.socket.closeCode(), QWebSocketProtocol::CloseCodeNormal);
    EXPECT_EQ(eventsNamed(events, "remote_mode_off").value(0)["is_manual"], false);

    onlooker.takeControl();
    onlooker.socket.close();
    ASSERT_TRUE(eventually([&] { return !app->remote.webControl(); }));
    // Made only after control has ended, so that it counts nothing but late changes.
    const QSignalSpy changes(&app->remote, &RemoteControl::webControlChanged);
    QTest::qWait(600);
    EXPECT_EQ(changes.size(), 0) << "the timer of a page that has left would close an open QR code";
}

TEST(RemoteServer, LeavesNoGimbalTurningForAPageThatIsGone) {
    RunningProgram app(withRemoteControl());
    // Lets a page start a turn, then does the mishap to it and reports whether the camera stopped
    // in time. The page lives until the result is known, so a stop isn't owed to its destructor.
    // Nothing here turns the camera back between the calls, so the limit of 1800 holds for all
    // four turns together.
    const auto stopsAfter = [&](const QUrl& address, const std::function<void(RemotePage&)>& mishap) {
        RemotePage page(address);
        page.takeControl();
        EXPECT_TRUE(eventually([&] {
            page.send(turnRequest());
            return turns(app);
        }));
        mishap(page);
        // It has stopped before the end of its way, which is at 1800.
        return eventually([&] { return !turns(app); }) && cameraState(app)["yaw"].toInt() < 1800;
    };
    // abort drops the connection at once, without the closing handshake of WebSocket.
    EXPECT_TRUE(stopsAfter(pageAddress(app), [](RemotePage& page) { page.socket.abort(); }));
    EXPECT_TRUE(
        stopsAfter(pageAddress(app), [&](RemotePage&) { RemotePage(pageAddress(app)).takeControl(); }));
    Wire wire(pageAddress(app));
    // Here the server gets no sign that the connection is lost and has to conclude it from the
    // silence.
    EXPECT_TRUE(stopsAfter(wire.address(), [&](RemotePage&) { wire.cut(); }));
    EXPECT_TRUE(app->remote.webControl()) << "a short loss of the network doesn't cost control";
    // The signal goes through the meta object because other classes can't emit it. The event loop
    // doesn't end, so the camera can still be watched.
    EXPECT_TRUE(stopsAfter(pageAddress(app), [](RemotePage&) {
        QMetaObject::invokeMethod(QCoreApplication::instance(), "aboutToQuit");
    }));
}

TEST(RemoteServer, IsOpenWhileATokenIsValidAndFollowsTheNetwork) {
    RunningProgram app({.cameras = {}, .prepare = [](const ScratchPc& pc, AppSettings&) {
                            pc.write("pc/facts.json", R"({"networkAdapters": []})");
                        }});
    const QSignalSpy news(&app->remote, &RemoteControl::serverInfoChanged);
    EXPECT_EQ(app->remote.serverInfo(), "");
    // Runs the usual preparation on a program that is already running, as if the network came up
    // later.
    withRemoteControl().prepare(app.pc(), app->settings);
    EXPECT_TRUE(eventually([&] { return news.size() == 1; })) << "an open view reads the address then";
    RemotePage page(pageAddress(app));
    page.takeControl();

    // The port is copied now, since it can't be asked of the page once its connection is closed.
    const auto reachable = [port = page.socket.peerPort()] {
        QTcpSocket knocker;
        knocker.connectToHost(QHostAddress::LocalHost, port);
        return knocker.waitForConnected();
    };
    EXPECT_TRUE(reachable());
    const platform::clock::Faster faster(400);
    app->remote.disconnectOstrel();
    EXPECT_TRUE(eventually([&] { return !reachable(); }));
    // A new address brings a new token, for which the server has to listen again.
    RemotePage(pageAddress(app)).takeControl();
}

TEST(RemoteServer, MovesToAGivenPort) {
    RunningProgram app(withRemoteControl({}));
    pageAddress(app);
    // Finds a free port: the system picks one, and the placeholder is closed just before the
    // server is told to move there.
    QTcpServer placeholder;
    ASSERT_TRUE(placeholder.listen());
    const QString query = "ip=127.0.0.1&port=" + QString::number(placeholder.serverPort());
    placeholder.close();
    const QUrl moved(app->remote.changeServerInfo("http://page.example/?" + query));
    ASSERT_TRUE(eventually([&] { return app->remote.serverInfo().contains(query); }));
    EXPECT_EQ(RemotePage(moved).takeControl().ShortDebugString(), R"(curDeviceSerialNum: "")");
}

TEST(RemoteServer, CutsAStrangerWhoPingsWithoutReading) {
    RunningProgram app(withRemoteControl({}));
    QTcpSocket stranger;
    // With room for one byte the client hardly takes anything from the system, so the server's
    // answers pile up on their way.
    stranger.setReadBufferSize(1);
    stranger.connectToHost(QHostAddress::LocalHost,
                           QUrlQuery(pageAddress(app)).queryItemValue("port").toUShort());
    stranger.write(kHandshake);
    ASSERT_TRUE(stranger.waitForReadyRead());
    // One frame has 6 bytes of header and 125 of payload, the most that WebSocket allows in a
    // ping. That makes 131 bytes, and 131,000 in each round.
    const QByteArray pings = (QByteArray::fromHex("89fd00000000") + QByteArray(125, 'p')).repeated(1000);
    int rounds = 0;
    while (++rounds < 500 && stranger.write(pings) > 0 && stranger.waitForBytesWritten())
        continue;
    // Goes on with single frames until a write fails, which shows that the server has closed the
    // connection.
    EXPECT_TRUE(eventually([&] { return stranger.write(pings.left(131)) < 0; }));
    // A count of 3 means that at least two full rounds, 2,000 pings, went out before the cut.
    EXPECT_GT(rounds, 2) << "a few pings are answered";
}

TEST(RemoteServer, LetsNoStrangerFillTheLog) {
    RunningProgram app(withRemoteControl({}));
    const QUrl address = pageAddress(app);
    RemotePage owner(address);
    owner.takeControl();
    const std::string log = loggedDuring([&] {
        RemotePage stranger(address);
        // Sends 1,500 messages and opens 500 connections in all, by turns with a good handshake
        // and with nonsense. Fewer than 500 lines of log then means less than one line per round.
        for (int round = 0; round < 500; ++round) {
            for (const char* message : {"", "ff", "2001"})
                stranger.socket.sendBinaryMessage(QByteArray::fromHex(message));
            QTcpSocket knocker;
            knocker.connectToHost(QHostAddress::LocalHost, stranger.socket.peerPort());
            knocker.write(round % 2 ? "nonsense\r\n\r\n" : kHandshake);
            knocker.waitForReadyRead();
        }
        stranger.settle();
        owner.change(PARAM_ZOOM, "200");
        owner.settle();
    });
    EXPECT_LT(std::ranges::count(log, '\n'), 500);
    EXPECT_THAT(log, HasSubstr("paramType: PARAM_ZOOM")) << "the controlling page is still logged";
}

TEST(RemoteServer, LogsNoNameThatIsTypedOnThePhone) {
    RunningProgram app(withRemoteControl());
    RemotePage page(pageAddress(app));
    page.takeControl();
    Request preset;
    preset.set_haspresetupdaterequest(true);
    preset.mutable_presetupdaterequest()->set_type(PresetUpdateRequest::RENAME);
    preset.mutable_presetupdaterequest()->set_name("Anna's bed");
    preset.mutable_presetupdaterequest()->set_curdeviceserialnum(app.serial());
    const std::string log = loggedDuring([&] {
        page.change(PARAM_CHANGE_DEVICE_NAME, "Anna's room");
        page.send(preset);
        page.settle();
    });
    EXPECT_THAT(log, HasSubstr("PARAM_CHANGE_DEVICE_NAME"));
    EXPECT_THAT(log, HasSubstr("RENAME"));
    EXPECT_THAT(log, Not(HasSubstr("Anna")));
}

TEST(RemoteServer, OutlivesNoiseAndCrowdsAndLogsNoToken) {
    RunningProgram app(withRemoteControl());
    const QUrl address = pageAddress(app);
    RemotePage owner(address);
    const std::string log = loggedDuring([&] {
        RemotePage stranger(address);
        // A control request with a valid token but without the flag that makes it count. A changed
        // byte can set the flag, which carries the noise past the token check.
        Request unflagged = RemotePage::controlRequest(owner.token());
        unflagged.set_hascontrolrequest(false);
        const std::string seeds[] = {unflagged.SerializeAsString(), turnRequest().SerializeAsString(),
                                     std::string(40, 'x')};
        // Some mutations set the flag again, so the noise also comes from a page that holds control.
        std::mt19937 random(20);
        // The seeds take turns. Message 4 is an unchanged turn request, message 7 the same with up
        // to 3 bytes changed, and message 5 the filler text with 40 random writes. The generator's
        // fixed seed repeats the same noise in each run.
        for (int count = 0; count < 6000; ++count) {
            QByteArray bytes = QByteArray::fromStdString(seeds[count % 3]);
            for (int flips = count % 3 == 2 ? 40 : count % 4; flips > 0; --flips)
                bytes[random() % bytes.size()] = static_cast<char>(random());
            stranger.socket.sendBinaryMessage(bytes);
        }
        stranger.settle();
        // One message of 2,097,152 bytes, for which the server must close the connection.
        stranger.socket.sendBinaryMessage(QByteArray(2 << 20, 'x'));
        EXPECT_TRUE(eventually([&] { return isClosed(stranger); }));

        owner.takeControl();
        // A deque builds its elements in place and doesn't move them as it grows, which pages with
        // a socket inside couldn't bear.
        std::deque<RemotePage> crowd;
        while (crowd.size() < 70)
            crowd.emplace_back(address);
        // The oldest of the crowd has to go, while the owner, who connected even earlier but holds
        // control, is still served.
        EXPECT_TRUE(eventually([&] { return isClosed(crowd.front()); }));
        owner.change(PARAM_ZOOM, "200");
        owner.nextChange(PARAM_ZOOM, "200");
    });
    // Makes sure that a control request was logged at all, or the absence of the token would prove
    // nothing.
    EXPECT_THAT(log, HasSubstr("server rcv msg: \nhasControlRequest: true"));
    EXPECT_THAT(log, Not(HasSubstr(owner.token().right(12).toStdString())));
}

}  // namespace
