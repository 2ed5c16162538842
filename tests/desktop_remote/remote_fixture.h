#pragma once

#include <QJsonDocument>
#include <QJsonObject>
#include <QSignalSpy>

#include "support/remote_page.h"

/// What the simulated camera itself has.
inline QJsonObject cameraState(const RunningProgram& app) {
    return QJsonDocument::fromJson(QByteArray::fromStdString(Camsim::tell({"state", app.serial()}))).object();
}

inline bool turns(const RunningProgram& app) {
    const QJsonValue before = cameraState(app).value("yaw");
    QTest::qWait(50);
    return cameraState(app).value("yaw") != before;
}

/// The properties of each usage event of this name.
inline QList<QVariantMap> eventsNamed(const QSignalSpy& events, const QString& name) {
    QList<QVariantMap> found;
    for (const QVariantList& event : events)
        if (event[0] == name) found += event[1].toMap();
    return found;
}

/// All that is logged while `work` runs.
inline std::string loggedDuring(const std::function<void()>& work) {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    work();
    const std::string log = testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
    if (testing::Test::HasFailure()) std::cout << log;  // It holds what failed.
    return log;
}
