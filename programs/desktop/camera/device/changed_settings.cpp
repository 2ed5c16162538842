#include "desktop/camera/device/changed_settings.h"

#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/settings/camera_settings.h"

namespace Webcam {
namespace {

// Flags of the camera's report that stand for no setting. The others are in the rows of the settings.
constexpr int kPresetList = 21;
constexpr int kCurrentPreset = 22;
constexpr int kProjectFile = 28;

}  // namespace

ChangedSettings::ChangedSettings(CameraSettings& settings, CameraPresets& presets)
    : settings_(settings), presets_(presets) {
    sincePresetList_.start();
    sinceProjectFile_.start();
}

void ChangedSettings::take(const Flags& changed) {
    if (skipNext_.exchange(false)) return;
    unsigned flags = 0;
    for (std::size_t bit = 0; bit < changed.size(); ++bit)
        if (changed[bit]) flags |= 1U << bit;
    std::vector<CameraSetting> settings;
    for (const SettingRow& row : settingRows())
        if ((row.flags & flags) != 0) settings.push_back(row.setting);
    settings_.readAgain(settings, Asker::Camera);

    if (changed[kPresetList]) return reloadPresets(sincePresetList_);
    if (changed[kCurrentPreset]) presets_.followCurrent();
    if (changed[kProjectFile]) reloadPresets(sinceProjectFile_);
}

/// At most once in 3 seconds: the camera flags a list while it still works on it.
void ChangedSettings::reloadPresets(QElapsedTimer& last) {
    if (!last.hasExpired(3000)) return;
    last.start();
    presets_.follow();
}

}  // namespace Webcam
