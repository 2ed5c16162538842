#include "desktop/remote/server/entrance.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace Webcam {
namespace {

constexpr qsizetype kMostConnections = 64;
constexpr qint64 kMostUnread = 256 * 1024;

}  // namespace

Entrance::Entrance(Hooks hooks, QObject* parent) : QTcpServer(parent), hooks_(std::move(hooks)) {
    setProxy(QNetworkProxy::NoProxy);
    connect(this, &QTcpServer::newConnection, this, &Entrance::takeConnections);
}

bool Entrance::open(quint16 port) {
    return listen(QHostAddress::Any, port) || listen(QHostAddress::Any);
}

void Entrance::takeConnections() {
    while (QTcpSocket* const client = nextPendingConnection()) {
        makeRoom();
        connections_ += client;
        hooks_.admit(*client);
        const auto cutIfDeaf = [this, client] {
            if (client->bytesToWrite() > kMostUnread && !hooks_.isTrusted(*client)) client->abort();
        };
        // Queued, so that nobody is in the middle of reading from it.
        connect(client, &QTcpSocket::readyRead, client, cutIfDeaf, Qt::QueuedConnection);
    }
}

void Entrance::makeRoom() {
    connections_.removeIf([](const QTcpSocket* client) {
        return !client || client->state() == QAbstractSocket::UnconnectedState;
    });
    if (connections_.size() < kMostConnections) return;
    connections_.takeAt(hooks_.isTrusted(*connections_.first()) ? 1 : 0)->abort();
}

}  // namespace Webcam
