/*
 * Joins the process to one crash handler by one of two routes. The main process opens the report
 * database, starts the handler, waits for it and then serves its pipe's name on a local socket.
 * Another process connects to that socket, reads the name and points its own client at the same
 * handler. The socket's part runs on Qt's signals, so it needs an event loop. Consent to uploads
 * goes into the settings of the same database.
 */
#include "desktop/support/crash_monitor/crashpad_wrapper.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/services.h"
#include "diagnostics/database/crash_report_database.h"
#include "foundation/text.h"
#include "platform/system/crash_link.h"
#include "platform/system/folders.h"
#include "platform/system/local_socket.h"
#include "platform/system/program_file.h"

namespace dekto {
namespace {

QString serverName() {
    // Server and clients both take the name from here, so they agree on it.
    return QString::fromStdString(platform::localSocketName("korva_ostrel_crashpad_server_name"));
}

std::filesystem::path databaseFolder() {
    return text::pathFromUtf8((Webcam::PathHelper::GetAppLocalDataDir() + "/crashes").toStdString());
}

void tellConsent(const Webcam::AppSettings& settings) {
    // Opened anew for each answer, so this works whether or not a monitor has been set up.
    const auto database = crashpad::CrashReportDatabase::Initialize(databaseFolder());
    if (!database || !database->GetSettings().SetUploadsEnabled(settings.mayReport()))
        LOG_E() << "the crash reports don't learn whether they may be sent";
}

}  // namespace

void followConsent(const Webcam::AppSettings& settings) {
    tellConsent(settings);
    // Both signals lead to mayReport() being asked again. The settings are sender and context at
    // once, so the connections end with them and the captured reference isn't used afterwards.
    for (const auto signal :
         {&Webcam::AppSettings::enableReportDataChanged, &Webcam::AppSettings::enableReportSettingsChanged})
        QObject::connect(&settings, signal, &settings, [&settings] { tellConsent(settings); });
}

void CrashpadWrapper::Init(bool is_main, const std::string& process_name, const std::string& log_dir) {
    LOG_I() << "crash monitor of " << process_name;
    if (is_main) {
        InitCrashpadMain(log_dir);
    } else {
        InitLocalSocketClient();
    }
}

// Leaves client_ alone, so the tie to the handler stays. With both pointers null, a later Init can
// build its server or socket again.
void CrashpadWrapper::Uninit() {
    server_.reset();
    socket_.reset();
}

void CrashpadWrapper::InitCrashpadMain(const std::string& logDir) {
    LOG_I() << "install crash handler..";
    InitAnnotationContext();
    // SetAnnotations replaces the whole map, so this entry has to be added at each Init, before
    // the handler gets the map.
    annotations_["log_dir"] = logDir;
    // Without the database no handler is started and no name is served, so other processes find no
    // server of this one.
    if (!InitDatabaseSub()) return;
    const bool started =
        client_.StartHandler(platform::folders::program() / platform::programFileName("crashpad_handler"),
                             {.database = databaseFolder(),
                              .metricsDir = databaseFolder(),
                              .url = Webcam::Helper::GetCrashReportUrl(),
                              .annotations = annotations_});
    LOG_I() << "Wait for crash handler start: " << started;
    // `started` is only logged; this wait decides. The server must come after it, since it hands
    // out a pipe name that exists only once the handler runs.
    if (!client_.WaitForHandlerStart()) {
        LOG_E() << "ipc_name is empty";
        return;
    }
    LOG_I() << "init local socket server";
    InitLocalSocketServer();
}

void CrashpadWrapper::InitCrashpadSub(const std::string& pipeName) {
    // Unlike in the main process, a failure here is only logged, and joining the handler is still
    // tried.
    InitDatabaseSub();
    InitAnnotationContext();
    if (!client_.SetHandlerIPCPipe(pipeName)) LOG_E() << "init child process crashpad fail";
}

bool CrashpadWrapper::InitDatabaseSub() {
    if (crashpad::CrashReportDatabase::Initialize(databaseFolder())) return true;
    LOG_E() << "Failed to initialize crash report database.";
    return false;
}

void CrashpadWrapper::InitAnnotationContext() const {
    platform::crash::annotate(annotations_);
}

void CrashpadWrapper::InitLocalSocketServer() {
    // A second Init without Uninit keeps the server that is already listening.
    if (server_) {
        LOG_E() << "local_server_ inited";
        return;
    }
    server_ = std::make_unique<QLocalServer>();
    connect(server_.get(), &QLocalServer::newConnection, this, &CrashpadWrapper::OnSocketClientConnect);
    // Takes effect only if set before listen().
    server_->setSocketOptions(QLocalServer::AbstractNamespaceOption);  // A crash leaves no file behind.
    if (!server_->listen(serverName()))
        LOG_E() << "starting the local network server failed: " << server_->errorString();
}

void CrashpadWrapper::OnSocketClientConnect() {
    // One signal can stand for several waiting connections, so all are taken until null comes
    // back.
    while (QLocalSocket* const child = server_->nextPendingConnection()) {
        // Connected before the socket is told to close, since that may finish at once and the
        // signal would be missed.
        connect(child, &QLocalSocket::disconnected, this, &CrashpadWrapper::OnSocketClientDisconnect);
        // The name is only buffered here; disconnectFromServer() closes after the waiting bytes
        // have been written.
        child->write(QByteArray::fromStdString(client_.GetHandlerIPCPipe()));
        child->disconnectFromServer();  // Anybody on this PC can connect, and each takes a descriptor.
    }
}

void CrashpadWrapper::OnSocketClientDisconnect() {
    // The socket is still emitting its signal, and the loop that accepted it may be using it, so
    // it can't be deleted on the spot.
    sender()->deleteLater();
}

void CrashpadWrapper::InitLocalSocketClient() {
    // A socket stays until Uninit, even after the server has hung up, so another Init before that
    // does nothing.
    if (socket_) return;
    socket_ = std::make_unique<QLocalSocket>();
    // All signals are connected before connectToServer(), which may succeed or fail at once.
    connect(socket_.get(), &QLocalSocket::readyRead, this, &CrashpadWrapper::OnSocketReadyReadHandler);
    connect(socket_.get(), &QLocalSocket::connected, this, &CrashpadWrapper::OnSocketConnectedHandler);
    connect(socket_.get(), &QLocalSocket::disconnected, this, &CrashpadWrapper::OnSocketDisconnectedHandler);
    connect(socket_.get(), &QLocalSocket::errorOccurred, this, &CrashpadWrapper::OnSocketErrorHandler);
    // Must match the server's option, or the two would look for the name in different places.
    socket_->setSocketOptions(QLocalSocket::AbstractNamespaceOption);
    socket_->connectToServer(serverName());
}

// Only with the name's arrival does a process other than the main one join the handler.
void CrashpadWrapper::OnSocketReadyReadHandler() {
    const std::string pipeName = socket_->readAll().toStdString();
    if (pipeName.empty()) {
        LOG_E() << "ipc_name is empty";
    } else {
        InitCrashpadSub(pipeName);
    }
}

void CrashpadWrapper::OnSocketConnectedHandler() {
    LOG_I() << "socket connect";
}

// The normal end of the talk, as the server hangs up after sending the name.
void CrashpadWrapper::OnSocketDisconnectedHandler() {
    LOG_I() << "socket disconnect";
}

// Can also report that the server has hung up, which follows every name, so it is logged as
// information.
void CrashpadWrapper::OnSocketErrorHandler(QLocalSocket::LocalSocketError error) {
    LOG_I() << "socket error " << error;
}

}  // namespace dekto

#include "moc_crashpad_wrapper.cpp"
