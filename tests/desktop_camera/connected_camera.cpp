/*
 * Puts one simulated camera into the state in which the program leaves it after connecting, then
 * lets a test change it and read what is new. The constructor prepares the camera, searches for
 * it, runs its initialisation to the end and starts recording after that, so signals and commands
 * of the initialisation don't turn up in a test's first reading. From then on a test acts, waits
 * with settle() and fetches signals, events or commands; a fetch uses up what it returns.
 */
#include "connected_camera.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMetaMethod>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reset.h"
#include "uvc/camera_list.h"

SignalRecorder::SignalRecorder(std::initializer_list<const QObject*> senders) {
    const QMetaMethod note = metaObject()->method(metaObject()->indexOfSlot("note()"));
    for (const QObject* sender : senders) {
        const QMetaObject& type = *sender->metaObject();
        // Starts at methodOffset(), so inherited signals such as destroyed() of QObject aren't
        // recorded.
        for (int i = type.methodOffset(); i < type.methodCount(); ++i) {
            const QMetaMethod method = type.method(i);
            const bool isShortForm =
                method.attributes() & QMetaMethod::Cloned;  // Without a default argument.
            if (method.methodType() == QMetaMethod::Signal && !isShortForm)
                connect(sender, method, this, note);
        }
    }
}

void SignalRecorder::note() {
    // Needs a signal as its caller: after a direct call sender() is null.
    names_.append(QString::fromLatin1(sender()->metaObject()->method(senderSignalIndex()).name()));
}

ConnectedCamera::ConnectedCamera(const std::string& product, const std::vector<std::string>& prepare,
                                 int pollInterval)
    : camsim_({"--camera", product}) {
    settings_.setEnableReportData(true);
    settings_.setCameraStatusFreq(pollInterval);
    QObject::connect(&tracker_, &Webcam::EventTracker::reported, &tracker_,
                     [this](const QString& event) { events_.append(event); });
    if (!prepare.empty()) set(prepare);

    std::vector<uvc::UVCCameraInfo> found;
    bool has_virtual = false;
    uvc::GetCameraList(found, has_virtual);
    // EXPECT_EQ alone would go on with an empty list; at(0) then throws and ends the test.
    EXPECT_EQ(found.size(), 1u);
    camera_ = std::make_unique<Webcam::CameraKorva>(found.at(0));
    // As in the program: a worker thread initialises, and nobody else knows the camera yet.
    const std::unique_ptr<QThread> worker(QThread::create([this] { camera_->Init(); }));
    worker->start();
    worker->wait();
    signals_.reset(new SignalRecorder{camera_.get(), &camera_->reset()});
    commands();
}

// Names that a test has already fetched with takeUnknown() don't count here.
ConnectedCamera::~ConnectedCamera() {
    EXPECT_EQ(takeUnknown(), QStringList());
}

void ConnectedCamera::settle() {
    // A round ends after the work given before it; what that work started in turn needs the next
    // round.
    for (int round = 0; round < 3; ++round) {
        bool done = false;
        camera_->monitor().perform({.ended = [&](const QStringList&) { done = true; }});
        EXPECT_TRUE(eventually([&] { return done; }));
    }
}

void ConnectedCamera::set(std::vector<std::string> changes) {
    changes.insert(changes.begin(), {"set", camsim_.serial()});
    Camsim::tell(changes);
}

QStringList ConnectedCamera::commands() {
    const QString all = QString::fromStdString(Camsim::tell({"commands", camsim_.serial()}));
    const QStringList lines = all.split('\n', Qt::SkipEmptyParts);
    // With 5 lines seen and 7 now, mid(5) returns the last two and 7 is remembered.
    return lines.mid(std::exchange(seen_commands_, lines.size()));
}

QStringList ConnectedCamera::takeUnknown() {
    const QByteArray state = QByteArray::fromStdString(Camsim::tell({"state", camsim_.serial()}));
    QStringList names;
    for (const QJsonValue& name : QJsonDocument::fromJson(state)["unknown"].toArray())
        if (!seen_unknown_.contains(name.toString())) names << name.toString();
    seen_unknown_ += names;
    return names;
}
