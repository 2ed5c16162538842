// The requests to the proxy of the remote page, and the answers of the host behind it.
#include "desktop/remote/server/page_proxy.h"

#include <QCoreApplication>
#include <QTcpSocket>

#include "desktop/common/app_settings.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "fuzz/support/qt_application.h"
#include "support/page_host.h"

namespace {

/// Stands between the request and the host's answer.
constexpr std::string_view kAnswer = "ANSWER";

struct Proxy {
    Proxy() { pc.write("pc/services.ini", host.entries(pc)); }

    QtApplication<QCoreApplication> application;
    ScratchPc pc;
    Webcam::AppSettings settings;
    PageHost host{pc};
    Webcam::PageProxy proxy{nullptr};
    quint16 port = proxy.listen();
};

}  // namespace

std::vector<std::string> samples() {
    const std::string answer =
        "HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nContent-Length: 20\r\n\r\nhttps://test.example";
    return {"GET /a?b=1 HTTP/1.1\r\nHost: pc:81\r\n\r\nANSWER" + answer, "HEAD / HTTP/1.1\n\nANSWER" + answer,
            "OPTIONS / HTTP/1.1\r\n\r\n"};
}

void tryInput(std::string_view input) {
    static Proxy* const all = new Proxy;  // Its threads end with the process.
    const std::size_t end = std::min(input.find(kAnswer), input.size());
    const std::string_view answer = input.substr(std::min(end + kAnswer.size(), input.size()));
    all->host.answer = QByteArray(answer.data(), static_cast<qsizetype>(answer.size()));
    QTcpSocket client;
    client.connectToHost(QHostAddress::LocalHost, all->port);
    LOG_CHECK(client.waitForConnected());
    client.write(input.data(), static_cast<qint64>(end));
    client.write("\n\n");  // An unfinished request has no answer.
    while (client.state() == QAbstractSocket::ConnectedState)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    client.abort();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}
