#include "desktop/common/consent.h"

#include "desktop/common/log.h"
#include "platform/system/machine.h"
#include "platform/system/registry.h"

namespace Webcam::Helper {
namespace {

using namespace platform;
using registry::Hive;

const std::string kStore = "SOFTWARE/Microsoft/Windows/CurrentVersion/CapabilityAccessManager/ConsentStore/";
constexpr std::size_t kPermissionBytes = 20;

/// Since Windows 10 build 17763.
bool isConsentStoreAvailable() {
    const machine::OsVersion version = machine::osVersion();
    return version.major > 10 || (version.major == 10 && version.build >= 17763);
}

/// The program that a value of the store is about, named by its file or by its package.
QString programOf(const QString& valuePath) {
    const QStringList levels = valuePath.split('/');
    if (levels[0].startsWith("NonPackaged", Qt::CaseInsensitive))
        return levels.size() == 3 ? levels[1].section('#', -1) : QString();
    return levels.size() == 2 ? levels[0].section('_', 0, 0) : QString();
}

/// A program that holds the camera has no time yet at which it stopped.
bool holdsCamera(const std::string& webcam, const std::string& valuePath) {
    const std::size_t name = valuePath.rfind('/') + 1;
    if (!QString::fromStdString(valuePath).contains("LastUsedTimeStop", Qt::CaseInsensitive)) return false;
    const auto stopped = registry::readI64(Hive::CurrentUser, webcam + "/" + valuePath.substr(0, name - 1),
                                           valuePath.substr(name));
    const std::int64_t* const time = std::get_if<std::int64_t>(&stopped);
    return time && *time == 0;
}

bool isAllowed(const std::string& key) {
    const auto permission = registry::readText(Hive::CurrentUser, key, "Value", kPermissionBytes);
    const std::string* const text = std::get_if<std::string>(&permission);
    return text && QString::fromStdString(*text).contains("Allow", Qt::CaseInsensitive);
}

}  // namespace

QStringList GetAppNameUsingCamera() {
    if (!isConsentStoreAvailable()) return {};
    const std::string webcam = kStore + "webcam";
    const auto values = registry::listValuePaths(Hive::CurrentUser, webcam);
    QStringList programs;
    if (const auto* paths = std::get_if<std::vector<std::string>>(&values)) {
        for (const std::string& path : *paths) {
            const QString program = programOf(QString::fromStdString(path));
            if (!program.isEmpty() && holdsCamera(webcam, path)) programs += program;
        }
    }
    LOG_I() << "app use camera: " << programs.join(':');
    return programs;
}

bool IsMicrophoneAccessAllowed() {
    if (!isConsentStoreAvailable()) return true;
    return isAllowed(kStore + "microphone") && isAllowed(kStore + "microphone/NonPackaged");
}

QString microphoneAccessTip() {
    constexpr std::uint32_t kWindows11 = 22000;
    return machine::osVersion().build >= kWindows11 ? "record_failed_tip_because_audio_device_right_win11"
                                                    : "record_failed_tip_because_audio_device_right_win10";
}

}  // namespace Webcam::Helper
