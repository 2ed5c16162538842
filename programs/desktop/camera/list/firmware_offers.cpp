#include "desktop/camera/list/firmware_offers.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "platform/devices/simulated_camera.h"
#include "uvc/firmware_version.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

std::optional<bool> isNewer(const VersionInfo& offer, const CameraKorva& camera) {
    return uvc::ParseVersion(offer.version.toStdString(), camera.version().toStdString());
}

/// Important firmware is always fetched anew.
bool isReadyToInstall(const VersionInfo& offer) {
    QString downloaded;
    return !offer.important && AppSettings::FindDownloadedFirmware(downloaded, offer.product_id) &&
           downloaded == offer.storedVersion();
}

}  // namespace

bool VersionInfo::suits(const std::string& cameraDisplayName) const {
    return !simulated || platform::isSimulatedCamera(cameraDisplayName);
}

bool FirmwareOffers::take(const CameraKorva& camera, const VersionInfo& result) {
    if (!result.success) {
        LOG_E() << "failed to check new";
        return mark(camera, {}, false);
    }
    const std::optional<bool> newer = isNewer(result, camera);
    if (!newer) {
        LOG_E() << "failed to check version : " << result.version;
        return mark(camera, {}, false);
    }
    offers_[result.product_id] = result;
    return mark(camera, result, *newer);
}

bool FirmwareOffers::markRow(const CameraKorva& camera) {
    const auto vendor = camera.link().vendor;
    const auto offer = vendor ? offers_.constFind(vendor->GetProductId()) : offers_.cend();
    if (offer == offers_.cend() || !offer->suits(camera.link().record.display_name))
        return mark(camera, {}, false);
    return mark(camera, *offer, isNewer(*offer, camera).value_or(false));
}

bool FirmwareOffers::mark(const CameraKorva& camera, const VersionInfo& offer, bool newer) {
    const bool ready = newer && isReadyToInstall(offer);
    rows_.updateVersionInfo(camera.serialNum(), newer ? offer.version : QString(),
                            offer.note.split('\n', Qt::SkipEmptyParts), newer && !ready, ready);
    return newer;
}

}  // namespace Webcam
