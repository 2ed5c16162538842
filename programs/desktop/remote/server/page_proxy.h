#pragma once

#include <QObject>

#include "foundation/log_allowance.h"

class QNetworkAccessManager;
class QNetworkReply;
class QTcpSocket;

namespace Webcam {

class Entrance;
struct WebAppHosts;

/// Hands the remote page to a phone: the one on the maker's host, or the program's own where no host is set.
/// The phone thus loads it from this PC's own address. Only paths on that host can be fetched, and a
/// connection gets one answer. Anybody on the network may connect, so the number of connections, their time,
/// their requests and their lines in the log are limited.
class PageProxy : public QObject {
public:
    explicit PageProxy(QObject* parent);

    /// Listens on all addresses. Returns the port, or 0.
    [[nodiscard]] quint16 listen();
    void close();

private:
    struct Wish {
        QByteArray method;  ///< In upper case.
        QString target;
        /// This PC as the phone calls it, such as "http://192.168.0.2:8080".
        QString origin;
    };

    void onHttpNewConnection(QTcpSocket& client);
    void readHead(QTcpSocket& client, QByteArray& head);
    void answer(QTcpSocket& client, const QByteArray& head);
    void ProxyRemotePage(QTcpSocket& client, const Wish& wish);
    void relay(QNetworkReply& reply, QTcpSocket& client, const Wish& wish, const WebAppHosts& hosts);

    Entrance* const httpServer;
    QNetworkAccessManager* networkManager = nullptr;  ///< Made for the first request to that host.
    qelog::LogAllowance log_;
};

}  // namespace Webcam
