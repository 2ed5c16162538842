/*
 * Checks PageProxy over real TCP connections, with a PageHost in the place of the web site. The
 * fixture names that host in pc/services.ini and starts the proxy. A test then sets the host's raw
 * answer, sends raw request text with ask(), and looks at the raw reply and at what host.requests
 * recorded. Proxy and host are objects of this same process, so ask() waits for the reply in an
 * event loop.
 */
#include <QTcpSocket>
#include <random>

#include "desktop/remote/server/page_proxy.h"
#include "platform/system/clock.h"
#include "remote_fixture.h"
#include "support/page_host.h"

using namespace Webcam;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

class PageProxyTest : public testing::Test {
protected:
    // The members are ready before this body runs, so the proxy is already listening when the file
    // that names its host is written.
    PageProxyTest() {
        pc.write("pc/services.ini", host.entries(pc) + "web_app_develop=test.example\n");
        answerWith(200, "text/plain", "page");
    }

    // The cookie and the odd reason "Any" would show up in the replies if the proxy passed them
    // on. An empty type leaves that header out.
    void answerWith(int status, const std::string& type, const std::string& body) {
        host.answer = QByteArray::fromStdString(
            "HTTP/1.1 " + std::to_string(status) + " Any\r\nConnection: close\r\nSet-Cookie: a=b\r\n" +
            (type.empty() ? "" : "Content-Type: " + type + "\r\n") +
            "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
    }

    void open(QTcpSocket& client) const {
        client.bind(clientAddress);
        client.connectToHost(QHostAddress::LocalHost, port);
        EXPECT_TRUE(client.waitForConnected());
    }
    /// Sends the pieces one after the other, and returns all that comes back.
    std::string ask(const std::vector<std::string>& pieces) const {
        QTcpSocket client;
        open(client);
        for (const std::string& piece : pieces) {
            client.write(piece.data(), static_cast<qint64>(piece.size()));
            // Gives the event loop time to send each piece by itself; otherwise they could arrive
            // as one.
            if (pieces.size() > 1) QTest::qWait(5);
        }
        QEventLoop loop;
        QObject::connect(&client, &QTcpSocket::disconnected, &loop, &QEventLoop::quit);
        QTimer::singleShot(std::chrono::seconds(20), &loop, &QEventLoop::quit);
        // Disconnection marks the end of the reply. It may already have happened during the waits
        // above, and the loop would then run for the full 20 seconds.
        if (client.state() == QAbstractSocket::ConnectedState) loop.exec();
        EXPECT_EQ(client.state(), QAbstractSocket::UnconnectedState);
        return client.readAll().toStdString();
    }
    std::string get() const { return ask({"GET /a HTTP/1.1\r\nhOsT:  pc:81 \r\n\r\n"}); }

    ScratchPc pc;
    AppSettings settings;
    PageHost host{pc};
    PageProxy proxy{nullptr};
    const quint16 port = proxy.listen();
    QHostAddress clientAddress = QHostAddress::LocalHost;
};

TEST_F(PageProxyTest, ForwardsOneRequestOfAConnectionWithoutItsHeaders) {
    // The first request is cut inside its query and has a small-letter method and bare line feeds.
    // GET /again follows on the same connection and must not reach the host.
    EXPECT_EQ(ask({"get /v3/?a=", "1 HTTP/1.1\nCookie: mine\n", "\n", "GET /again HTTP/1.1\n\n"}),
              "HTTP/1.1 200 OK\r\nContent-Type: text/plain\r\nContent-Length: 4\r\nConnection: close\r\n"
              "Cache-Control: no-store\r\n\r\npage");
    EXPECT_THAT(ask({"HEAD / HTTP/1.1\r\n\r\n"}),
                testing::AllOf(HasSubstr("Content-Length: 0\r\n"), EndsWith("\r\n\r\n")));
    ASSERT_EQ(host.requests.size(), 2U);
    EXPECT_THAT(host.requests[0], StartsWith("GET /v3/?a=1 HTTP/1.1"));
    for (const std::string& header : {"Host: " + host.name(), std::string("Accept-Encoding: identity"),
                                      std::string("User-Agent: KorvelOstrelDesktop/ReverseProxy")})
        EXPECT_THAT(host.requests[0], HasSubstr(header + "\r\n"));
    EXPECT_THAT(host.requests[1], StartsWith("HEAD /"));
    EXPECT_THAT(host.requests[0] + host.requests[1], Not(HasSubstr("Cookie")));
}

TEST_F(PageProxyTest, AnswersByItselfWhatItDoesNotForward) {
    // Put after a host's name, "@name/" would turn that host into a mere user name and lead to the
    // other one. The 64 KiB request has no end of line, so its refusal can't wait for a complete
    // request.
    const std::pair<std::string, const char*> cases[] = {
        {"GET\r\n\r\n", "400 Bad Request"},
        {"GET http://" + host.name() + "/ HTTP/1.1\r\n\r\n", "400 Bad Request"},
        {"GET //" + host.name() + "/ HTTP/1.1\r\n\r\n", "400 Bad Request"},
        {"GET @" + host.name() + "/ HTTP/1.1\r\n\r\n", "400 Bad Request"},
        {"GET /" + std::string(64 * 1024, 'a'), "400 Bad Request"},
        {"POST / HTTP/1.1\r\n\r\n", "405 Method Not Allowed"},
        {"OPTIONS / HTTP/1.1\r\n\r\n", "204 No Content"}};
    for (const auto& [request, status] : cases)
        EXPECT_THAT(ask({request}), StartsWith(std::string("HTTP/1.1 ") + status + "\r\n"))
            << request.substr(0, 40);
    EXPECT_TRUE(host.requests.empty());
}

TEST_F(PageProxyTest, RelaysTheHostsStatusButNotItsFailures) {
    // 206 shows the wording for a status without a text of its own; 503 shows that the host's
    // failure is replaced, body included.
    for (const auto& [status, told] :
         {std::pair{404, "404 Not Found"}, {206, "206 Unknown"}, {503, "502 Bad Gateway"}}) {
        answerWith(status, "", "words");
        EXPECT_THAT(get(),
                    testing::AllOf(StartsWith(std::string("HTTP/1.1 ") + told),
                                   HasSubstr(status == 503 ? "text/plain" : "text/html; charset=UTF-8"),
                                   EndsWith(status == 503 ? "Bad Gateway" : "words")));
    }
    // 100 bytes are promised and 4 come: a body cut short must not pass for a whole one.
    host.answer = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    EXPECT_THAT(get(), StartsWith("HTTP/1.1 502"));
    host.answer.clear();
    const platform::clock::Faster faster(20);
    EXPECT_THAT(get(), StartsWith("HTTP/1.1 502"));
}

TEST_F(PageProxyTest, TurnsReferencesInTextsToItself) {
    // Holds the host's own name, the second name from services.ini with JSON's escaped slashes, a
    // foreign name that must stay as it is, and a policy that must lose its effect.
    const std::string body = "https://" + host.name() +
                             R"(/a http:\/\/test.example\/b https://other.example )" +
                             "<meta http-equiv='Content-Security-Policy' x>";
    answerWith(200, "Application/JSON", body);
    EXPECT_THAT(
        get(), EndsWith(R"(http://pc:81/a http://pc:81\/b https://other.example <meta data-removed-csp x>)"));
    EXPECT_THAT(ask({"GET / HTTP/1.0\n\n"}), HasSubstr("http://127.0.0.1:" + std::to_string(port) + "/a"));
    // These Host values must give way to the listening address: one consists of the very
    // references being replaced, one is 1000 characters long, and one would break out of an HTML
    // attribute.
    std::string swelling;
    while (swelling.size() < 200)
        swelling += "http://" + host.name();
    for (const std::string& noHost : {swelling, std::string(1000, 'a'), std::string("pc\"><script>")})
        EXPECT_THAT(ask({"GET / HTTP/1.0\nHost: " + noHost + "\n\n"}),
                    HasSubstr("\r\n\r\nhttp://127.0.0.1:" + std::to_string(port) + "/a"));
    answerWith(200, "image/png", body);
    EXPECT_THAT(get(), EndsWith(body));
}

TEST_F(PageProxyTest, HandsOutTheProgramsOwnPageWithoutAHost) {
    // With web_app empty there is no site to forward to, so whatever succeeds here comes from the
    // program itself.
    pc.write("pc/services.ini", "[all]\nweb_app=\n");
    const auto get = [&](const std::string& target) { return ask({"GET " + target + " HTTP/1.1\r\n\r\n"}); };
    EXPECT_THAT(get("/v3/ostrel/?ip=1&token=2"),
                testing::AllOf(StartsWith("HTTP/1.1 200 OK"), HasSubstr("text/html"), HasSubstr("page.js")));
    EXPECT_THAT(get("/v3/ostrel/page.css"), HasSubstr("text/css"));
    EXPECT_THAT(get("/v3/ostrel/icons.ttf"), HasSubstr("font/ttf"));
    EXPECT_THAT(get("/v3/ostrel/WebTransport.proto"), HasSubstr("message Response"));
    EXPECT_THAT(get("/v3/ostrel/texts/ja.json"), HasSubstr("リモート操作"));
    EXPECT_THAT(get("/v3/ostrel/texts/any.json"), HasSubstr("Remote control"));
    EXPECT_THAT(ask({"HEAD /v3/ostrel/ HTTP/1.1\r\n\r\n"}), EndsWith("\r\n\r\n"));
    // The paths with ".." would lead to existing files if they were resolved, yet they must give
    // 404.
    for (const char* none :
         {"/", "/v3/ostrel/none.js", "/v3/ostrel/../ostrel/page.js", "/v3/ostrel/texts/../ja.json"})
        EXPECT_THAT(get(none), StartsWith("HTTP/1.1 404 Not Found")) << none;
    EXPECT_TRUE(host.requests.empty());
}

TEST_F(PageProxyTest, OutlivesMutatedRequestsAndReachesNoOtherHost) {
    const PageHost other(pc);
    const std::string token = "Ab3dEf6hIj9lMn2pQr5tUv8xYz1b4D";
    const std::string log = loggedDuring([&] {
        const std::string seeds[] = {"GET /v3/?token=" + token + "&x HTTP/1.1\r\nHost: " + other.name(),
                                     "GET /@" + other.name() + "/ HTTP/1.1",
                                     "GET /\\" + other.name() + "/ HTTP/1.1"};
        answerWith(503, "", "");  // Its error quotes the address.
        EXPECT_THAT(ask({seeds[0] + "\r\n\r\n"}), StartsWith("HTTP/1.1 502"));
        answerWith(200, "text/plain", "page");
        std::mt19937 random(18);
        for (int count = 0; count < 1500; ++count) {
            std::string request = seeds[count % 3];
            // Changes stop in front of the token, which must stay whole for the search in the log
            // to mean anything; its name, "token=", can still be hit. As 3 and 4 share no factor,
            // each seed meets 0 to 3 flips: count 7 takes seed 1 with 3 flips.
            const std::size_t reach = count % 3 == 0 ? request.find(token) : request.size();
            for (int flips = count % 4; flips > 0; --flips)
                request[random() % reach] =
                    random() % 2 ? "/@:\\#%. \n"[random() % 9] : static_cast<char>(random());
            EXPECT_THAT(ask({request + "\r\n\r\n"}), StartsWith("HTTP/1.1 "));
        }
    });
    EXPECT_TRUE(other.requests.empty());
    EXPECT_THAT(log, HasSubstr("reverse proxy request target: /v3/?token=&x"));
    EXPECT_THAT(log, Not(HasSubstr(token)));
    EXPECT_LT(std::ranges::count(log, '\n'), 300) << "strangers can't fill the log";
}

TEST_F(PageProxyTest, KeepsTheTokenAndGoesNowhereElse) {
    settings.SetToken("Ab3dEf", QDateTime::currentSecsSinceEpoch());
    ask({"GET /v3/?ip=1.2.3.4&token=Ab3dEf&language=English HTTP/1.1\r\n\r\n"});
    EXPECT_THAT(host.requests.back(), StartsWith("GET /v3/?ip=1.2.3.4&language=English HTTP/1.1"));
    clientAddress = QHostAddress("127.0.0.2");
    ask({"GET /v3/?ip=1.2.3.4&token=Ab3dEf HTTP/1.1\r\n\r\n"});
    EXPECT_FALSE(settings.ClaimToken("Ab3dEf", "::ffff:127.0.0.3")) << "who overheard this was faster";
    EXPECT_TRUE(settings.ClaimToken("Ab3dEf", "::ffff:127.0.0.2")) << "the PC itself took the phone's place";

    const auto redirect = [this](const std::string& place) {
        answerWith(200, "text/plain", "moved");
        // exchange() hands the "moved" page just set to nextAnswer and leaves the redirect in
        // answer, so the redirect comes first and the page after it.
        host.nextAnswer = std::exchange(
            host.answer, QByteArray::fromStdString(
                             "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + place + "\r\n\r\n"));
        return get();
    };
    EXPECT_THAT(redirect("/b"), EndsWith("moved"));
    PageHost other(pc);
    other.answer = host.answer;
    // The second place has the host's own name but plain http, and must be refused too.
    for (const std::string& place : {"https://" + other.name() + "/", "http://" + host.name() + "/"})
        EXPECT_THAT(redirect(place), StartsWith("HTTP/1.1 502")) << place;
    EXPECT_TRUE(other.requests.empty());
}

TEST_F(PageProxyTest, TakesNoEndlessAnswer) {
    constexpr std::size_t kMebibyte = 1024 * 1024;
    answerWith(200, "image/png", std::string(31 * kMebibyte, 'a'));
    EXPECT_GT(get().size(), 31 * kMebibyte);
    // The status line leads the reply, so a 502 here means that nothing of the body was passed on
    // before the size was found too great.
    answerWith(200, "image/png", std::string(40 * kMebibyte, 'a'));
    EXPECT_THAT(get(), StartsWith("HTTP/1.1 502"));
}

TEST_F(PageProxyTest, GivesUpClientsThatNeverFinish) {
    const auto isClosed = [](const QTcpSocket& client) {
        return client.state() == QAbstractSocket::UnconnectedState;
    };
    std::vector<QTcpSocket> crowd(100);
    for (QTcpSocket& client : crowd) {
        open(client);
        client.write("GET / HTTP/1.1\r\n");
        QCoreApplication::processEvents();
    }
    // A hundred requests without their closing blank line must not keep a proper one from its
    // answer, and the oldest has to be closed while the clock still runs at its usual speed.
    EXPECT_THAT(get(), EndsWith("page"));
    EXPECT_TRUE(eventually([&] { return isClosed(crowd.front()); }));

    // The late client sends nothing at all; the faster clock shortens the wait until the proxy
    // gives it up.
    const platform::clock::Faster faster(300);
    QTcpSocket late;
    open(late);
    EXPECT_TRUE(eventually([&] { return isClosed(late); }));
}

}  // namespace
