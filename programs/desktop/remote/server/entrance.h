#pragma once

#include <QPointer>
#include <QTcpServer>
#include <functional>

class QTcpSocket;

namespace Webcam {

/// A TCP port to which anybody on the network may connect. Where there are too many connections the oldest is
/// cut, so that those which are only held open lock nobody out. So is one that goes on sending without
/// reading the answers.
class Entrance : public QTcpServer {
public:
    struct Hooks {
        /// Gets each new connection, and must delete it when it has ended.
        std::function<void(QTcpSocket&)> admit;
        /// Names the one connection, if any, that is never cut.
        std::function<bool(const QTcpSocket&)> isTrusted = [](const QTcpSocket&) { return false; };
    };

    Entrance(Hooks hooks, QObject* parent);

    /// Listens on all addresses; on a free port when another program has this one.
    [[nodiscard]] bool open(quint16 port);

private:
    void takeConnections();
    void makeRoom();

    const Hooks hooks_;
    QList<QPointer<QTcpSocket>> connections_;  ///< The oldest first.
};

}  // namespace Webcam
