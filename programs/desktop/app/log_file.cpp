#include "desktop/app/log_file.h"

#include <QDir>
#include <iostream>

#include "desktop/common/files.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

void logQtMessage(QtMsgType, const QMessageLogContext& context, const QString& message) {
    if (message.contains("animation driver switched") || message.contains("Using sg animation driver"))
        return;
    LOG_I() << "framework message:  " << message.trimmed()
            << ", source file: " << (context.file ? context.file : "")
            << ", source function: " << (context.function ? context.function : "");
}

}  // namespace

QString SetupLogFile() {
    Helper::RemoveExpiredLogs();
    const QDateTime now = QDateTime::currentDateTime();
    const QString folder = Helper::GetLogDir() + QDir::separator() + now.toString("yyyy_MM_dd");
    if (!QDir().mkpath(folder)) std::cerr << "failed to create log dir" << std::endl;
    const QString file = folder + QDir::separator() + now.toString("hh_mm_ss") + ".log";
    qelog::OpenLogFile(file.toStdString(), true);
    qInstallMessageHandler(logQtMessage);
    return folder;
}

}  // namespace Webcam
