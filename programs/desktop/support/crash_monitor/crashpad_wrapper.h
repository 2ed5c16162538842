#pragma once

#include <QLocalServer>
#include <QLocalSocket>

#include "desktop/support/crash_monitor/app_monitor.h"
#include "diagnostics/client/crashpad_client.h"

namespace dekto {

/// Joins a process to the crash handler. The main process starts the handler, and tells its pipe's name to
/// each process that connects to a local socket.
class CrashpadWrapper : public QObject {
    Q_OBJECT

public:
    void SetAnnotations(const Annotations& annotations) { annotations_ = annotations; }
    void Init(bool is_main, const std::string& process_name, const std::string& log_dir);
    void Uninit();

private slots:
    void OnSocketClientConnect();
    void OnSocketClientDisconnect();
    void OnSocketReadyReadHandler();
    void OnSocketConnectedHandler();
    void OnSocketDisconnectedHandler();
    void OnSocketErrorHandler(QLocalSocket::LocalSocketError error);

private:
    void InitCrashpadMain(const std::string& logDir);
    void InitCrashpadSub(const std::string& pipeName);
    static bool InitDatabaseSub();
    void InitAnnotationContext() const;
    void InitLocalSocketServer();
    void InitLocalSocketClient();

    Annotations annotations_;
    crashpad::CrashpadClient client_;
    std::unique_ptr<QLocalServer> server_;  ///< The parent of the sockets that it has accepted.
    std::unique_ptr<QLocalSocket> socket_;
};

}  // namespace dekto
