/*
 * Turns the steps of a firmware download and update into usage events with their versions and
 * durations. The start calls must come before their finish calls, because they set the versions,
 * and for an update the clock, that the finish events use. The upload is timed on its own within
 * the update.
 */
#include "desktop/updates/firmware/firmware_events.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/event_tracker.h"

namespace Webcam {
namespace {

using std::chrono::milliseconds;

// Adds 5 ms before dividing: 1995 ms give 2.0, and a time of zero gives 0.005.
float seconds(milliseconds time) {
    return float(time.count() + 5) / 1000;
}

}  // namespace

void FirmwareEvents::ReportStartDownloadFirmware(const Versions& versions) {
    // Kept even without a camera, since one may be there when the finish is reported.
    versions_ = versions;
    if (cameras_.camera()) report("start_download_firmware", versions_.offered);
}

void FirmwareEvents::ReportFinishDownloadFirmware(milliseconds duration, const QString& reason) const {
    if (!cameras_.camera()) return;
    report("finish_download_firmware", versions_.offered,
           {{"success", reason.isEmpty()}, {"reason_string", reason}, {"kor_duration", seconds(duration)}});
}

void FirmwareEvents::ReportStartUpdateFirmware(const Versions& versions) {
    versions_ = versions;
    // Cleared so that an update that fails before its upload ends doesn't report the time of the
    // one before.
    uploadTime_ = {};
    sinceUpdate_.start();
    if (cameras_.camera()) report("start_update_firmware", versions_.offered);
}

void FirmwareEvents::uploadBegan() {
    sinceUpload_.start();
}

void FirmwareEvents::uploadEnded() {
    uploadTime_ = milliseconds(sinceUpload_.elapsed());
}

void FirmwareEvents::ReportFinishUpdateFirmware(const QString& serial, const QString& reason) const {
    const bool success = reason.isEmpty();
    // A success needs a camera to be reported, a failure doesn't. After a success the version
    // comes from the camera with this serial; if it isn't found, or the update failed, the offered
    // version stands in.
    if (success && !cameras_.camera()) return;
    const auto renewed = success ? cameras_.GetCameraBySerial(serial) : nullptr;
    report("finish_update_firmware", renewed ? renewed->version() : versions_.offered,
           {{"success", success},
            {"reason_string", reason},
            {"upload_duration", seconds(uploadTime_)},
            {"update_duration", seconds(milliseconds(sinceUpdate_.elapsed()))}});
}

void FirmwareEvents::report(const QString& event, const QString& newVersion, QVariantMap properties) const {
    properties["old_firmware_version"] = versions_.old;
    properties["new_firmware_version"] = newVersion;
    EventTracker::instance()->ReportEventWithCameraInfo(event, properties);
}

}  // namespace Webcam
