/*
 * An HTTPS server on the loop-back address that records what clients send, writes a prepared
 * answer and hangs up. It works from Qt's event loop, so a test sets the answer before it lets
 * events run.
 */
#pragma once

#include <QProcess>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>

#include <gtest/gtest.h>

#include "support/scratch_pc.h"

/// The host of the remote page, over HTTPS. It gives every request the same answer, or none while that is
/// empty.
class PageHost : public QSslServer {
public:
    /// The PC trusts its certificate, which lies there.
    explicit PageHost(const ScratchPc& pc) {
        const QString key = (pc.folder() / "host.key").c_str(),
                      certificate = (pc.folder() / "host.pem").c_str();
        // A second host for the same PC reuses the pair, so a program that already trusts the
        // certificate accepts it too. Clients compare the address with subjectAltName.
        if (!QFile::exists(certificate))
            QProcess::execute("openssl",
                              {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1",
                               "-nodes", "-subj", "/CN=page", "-addext", "subjectAltName=IP:127.0.0.1",
                               "-keyout", key, "-out", certificate});
        QFile keyFile(key);
        EXPECT_TRUE(keyFile.open(QIODevice::ReadOnly));
        QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
        tls.setPrivateKey(QSslKey(&keyFile, QSsl::Ec));
        tls.setLocalCertificateChain(QSslCertificate::fromPath(certificate));
        setSslConfiguration(tls);
        // Without a port given, the system picks a free one, which name() then reports.
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        connect(this, &QTcpServer::pendingConnectionAvailable, [this] {
            while (QTcpSocket* const client = nextPendingConnection()) {
                connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
                connect(client, &QTcpSocket::readyRead, [this, client] { serve(*client); });
                // Bytes that came before the connection to readyRead cause no signal of their own.
                if (client->bytesAvailable() > 0) serve(*client);
            }
        });
    }

    [[nodiscard]] std::string name() const { return "127.0.0.1:" + std::to_string(serverPort()); }
    /// For services.ini.
    [[nodiscard]] std::string entries(const ScratchPc& pc) const {
        return "[all]\nextra_ca_file=" + (pc.folder() / "host.pem").string() + "\nweb_app=" + name() + '\n';
    }

    QByteArray answer;
    QByteArray nextAnswer;  ///< Takes the answer's place once that is given.
    std::vector<std::string> requests;

private:
    // Whatever bytes are there count as one request. Without an answer the client stays connected
    // and waits.
    void serve(QTcpSocket& client) {
        requests.push_back(client.readAll().toStdString());
        if (answer.isEmpty()) return;
        client.write(answer);
        client.disconnectFromHost();
        // Emptying nextAnswer makes the change happen once: with A and then B, the requests get A,
        // B, B. Requests left without an answer don't use it up.
        if (!nextAnswer.isEmpty()) answer = std::exchange(nextAnswer, {});
    }
};
