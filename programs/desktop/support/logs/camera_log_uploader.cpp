/*
 * Steers the log runs from the GUI thread and turns their signals into properties. `beginRun`
 * fixes a `LogOrder`, moves a new collector to the worker thread and starts both. When the
 * collector has ended it deletes itself, which quits the thread, and the thread's end calls
 * `onUploadFinished`. That either reports the outcome or begins the run that was asked for
 * meanwhile. `stop_` belongs to the current run and is replaced for each new one.
 */
#include "desktop/support/logs/camera_log_uploader.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_device.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/report_context.h"
#include "desktop/common/services.h"
#include "desktop/support/logs/camera_log_file_collector.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

constexpr std::chrono::seconds kTimeout{60};

QString failureText(LogUploadError error) {
    const KorTranslator& texts = *KorTranslator::instance();
    switch (error) {
        case LogUploadError::UploadFailed:
            // The same error gets two texts, as an upload also fails when no service address is
            // set up.
            return CameraLogUploader::hasService() ? texts.translateText("upload_log_not_taken")
                                                   : texts.translateText("upload_log_no_service");
        case LogUploadError::NoCameraDisk:
            return texts.translateText("upload_log_no_camera_disk");
        case LogUploadError::NoArchive:
        case LogUploadError::NoTempDir:
            return texts.translateText("upload_log_not_packed");
        default:
            // Success and a cancel have no text, so `err` becomes empty for them.
            return {};
    }
}

}  // namespace

CameraLogUploader::CameraLogUploader() {
    worker_.setObjectName("log upload");
    connect(&worker_, &QThread::finished, this, &CameraLogUploader::onUploadFinished);
    timeout_.setSingleShot(true);
    connect(&timeout_, &QTimer::timeout, this,
            [this] { update(error_, LogUploadError::TimedOut, &CameraLogUploader::errCodeChanged); });
}

CameraLogUploader::~CameraLogUploader() {
    // The wait blocks the GUI's event loop, so the run has to come to its end without any help
    // from this thread.
    stop_.request_stop();
    worker_.wait();
}

bool CameraLogUploader::hasService() {
    return !Helper::GetOpenApiInfoUrl().empty();
}

void CameraLogUploader::startLogUpload(bool reUpload) {
    if (running_) {
        // A further call while the old run is still ending overwrites this value, so the last
        // request wins.
        nextIsReUpload_ = reUpload;
        stop_.request_stop();
    } else {
        beginRun(reUpload);
    }
}

void CameraLogUploader::cancelLogUpload() {
    // Drops a waiting start as well; otherwise the cancelled run would be followed by a new one.
    nextIsReUpload_.reset();
    stop_.request_stop();
}

void CameraLogUploader::beginRun(bool reUpload) {
    if (!reUpload) {
        // A re-upload keeps the roots, since it reads the disks from them, and leaves the former
        // results on show until new ones come.
        driveRoots_.clear();
        update(err_, {}, &CameraLogUploader::errChanged);
        update(error_, LogUploadError::None, &CameraLogUploader::errCodeChanged);
        update(progress_, 0, &CameraLogUploader::progressChanged);
        update(logId_, {}, &CameraLogUploader::hostIdChanged);
    }
    running_ = true;
    // A requested stop can't be taken back, so each run needs a fresh source. The old run's thread
    // has ended by now.
    stop_ = {};
    timeout_.start(std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(kTimeout)));

    // The run deletes itself at its end, in its thread, and that ends the thread.
    auto* const run = new CameraLogFileCollector(orderFor(reUpload), stop_.get_token());
    // Works only because the run was made without a parent: Qt doesn't move an object that has
    // one.
    run->moveToThread(&worker_);
    listenTo(*run);
    connect(run, &CameraLogFileCollector::ended, run, &QObject::deleteLater);
    // `worker_` itself belongs to the GUI thread, so a default connection would queue the quit
    // there. While the destructor waits, nobody would deliver it, and the wait would never end.
    connect(run, &QObject::destroyed, &worker_, &QThread::quit, Qt::DirectConnection);
    // The call is queued before the thread starts and is carried out once its event loop runs.
    QMetaObject::invokeMethod(run, &CameraLogFileCollector::logFileCollector, Qt::QueuedConnection);
    worker_.start();
}

LogOrder CameraLogUploader::orderFor(bool reUpload) const {
    LogOrder order{.tempDir = PathHelper::GetAppLocalDataDir() + "/log_uploader",
                   .day = logDate_.date(),
                   .reUpload = reUpload,
                   .driveRoots = driveRoots_,
                   .destination = {.infoUrl = QString::fromStdString(Helper::GetOpenApiInfoUrl()),
                                   .callbackUrl = QString::fromStdString(Helper::GetOpenApiCallbackUrl()),
                                   .hostId = Helper::GetHostUUID(),
                                   .remark = logInfo_}};
    // If the camera is gone the label stays empty, and the run then looks for no disk.
    if (const auto camera = camera_.lock())
        order.diskLabel = camera->isOstrel() ? kFirstModelDiskLabel : kDiskLabel;
    return order;
}

void CameraLogUploader::listenTo(const CameraLogFileCollector& run) {
    using Run = CameraLogFileCollector;
    connect(&run, &Run::progressed, this, [this](int percent) {
        // While another start is waiting, the old run's progress is no longer shown.
        if (!nextIsReUpload_) update(progress_, percent, &CameraLogUploader::progressChanged);
    });
    // The camera is captured at the start, so a `SetCamera` during the run doesn't send the
    // request to a different one.
    connect(&run, &Run::diskWanted, this, [this, camera = camera_] { makeDiskOf(camera); });
    connect(&run, &Run::disksFound, this, [this, camera = camera_](const QStringList& roots) {
        driveRoots_ = roots;
        // The camera is still there but no disk came, so the note of a disk is withdrawn.
        const bool refused = roots.isEmpty() && !camera.expired();
        if (refused) update(hasDeviceLog_, false, &CameraLogUploader::hasDeviceLogChanged);
    });
    connect(&run, &Run::logIdCame, this,
            [this](const QString& id) { update(logId_, id, &CameraLogUploader::hostIdChanged); });
    // Queued to this thread before the worker's `finished`, so `outcome_` is set when
    // `onUploadFinished` reads it.
    connect(&run, &Run::ended, this, [this](LogUploadError error) { outcome_ = error; });
}

void CameraLogUploader::makeDiskOf(const std::weak_ptr<CameraKorva>& camera) {
    const auto present = camera.lock();
    // The request comes through the event queue, so a cancel may have overtaken it; the camera is
    // then left as it is.
    if (!present || stop_.stop_requested()) return;
    update(hasDeviceLog_, false, &CameraLogUploader::hasDeviceLogChanged);  // It may tell of another camera.
    present->device().enterReadOnlyStorageMode();
    update(hasDeviceLog_, true, &CameraLogUploader::hasDeviceLogChanged);
}

void CameraLogUploader::onUploadFinished() {
    running_ = false;
    timeout_.stop();
    // Emptied before the new run begins, or its progress would be held back too. The old run's
    // outcome is dropped without `uploadFinished`.
    if (const std::optional<bool> reUpload = std::exchange(nextIsReUpload_, std::nullopt)) {
        beginRun(*reUpload);
        return;
    }
    const bool success = outcome_ == LogUploadError::None;
    if (!success) update(error_, outcome_, &CameraLogUploader::errCodeChanged);
    update(err_, failureText(outcome_), &CameraLogUploader::errChanged);
    emit uploadFinished(success);
}

}  // namespace Webcam

#include "moc_camera_log_uploader.cpp"
