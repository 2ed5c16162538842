#include "desktop/camera_controls/presets/preset_scene_manager.h"

#include <QDateTime>
#include <QScopedValueRollback>
#include <algorithm>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera_controls/presets/preset_contents.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// By then the camera has arrived and its picture has settled.
constexpr auto kSettled = 2500ms;

void reportManagement(const char* action, const PresetSceneInfo& preset, QVariantMap properties = {}) {
    properties.insert({{"action_type", action}, {"preset_name", preset.name}, {"preset_id", preset.id}});
    EventTracker::instance()->Report("preset_management", properties);
}

void tellPresetInUse(CameraKorva& camera, int id) {
    constexpr int kNoneOnCamera = 255;
    const int slot = id == PresetList::kNone ? kNoneOnCamera : id;
    if (!camera.GetExtendZeruzezera()->SetCurrentPresetId(slot))
        LOG_E() << "failed to set preset status, id: " << slot;
}

}  // namespace

PresetSceneManager::PresetSceneManager(PresetContents& contents) : contents_(contents) {
    for (QTimer* timer : {&filterTimer_, &thumbnailTimer_}) {
        timer->setSingleShot(true);
        timer->setTimerType(Qt::PreciseTimer);
        timer->setInterval(kSettled);
    }
    filterTimer_.callOnTimeout(this, &PresetSceneManager::onFilterSettingTimeout);
    thumbnailTimer_.callOnTimeout(this, &PresetSceneManager::onThumbnailUpdateTimeout);
}

void PresetSceneManager::setCamera(std::shared_ptr<CameraKorva> camera) {
    camera_.replace(camera, *this);
    filterTimer_.stop();
    thumbnailTimer_.stop();
    if (camera) {
        connect(camera.get(), &CameraKorva::presetSceneInfosChanged, this,
                &PresetSceneManager::reloadFromCamera);
        connect(camera.get(), &CameraKorva::presetSceneUseRequested, this, &PresetSceneManager::use);
        connect(camera.get(), &CameraKorva::presetSceneCancelSelected, this, [this] {
            if (!applying_) setCurItem(kNone);
        });
    }
    reloadFromCamera();
}

void PresetSceneManager::reloadFromCamera() {
    const auto camera = camera_.lock();
    replaceAll(camera ? camera->presets().presetInfos() : std::vector<PresetSceneInfo>{});
}

void PresetSceneManager::store(CameraKorva& camera) const {
    camera.presets().SetPresetInfos(presets());
}

// Saving

void PresetSceneManager::add(Asker asker) {
    const auto camera = camera_.lock();
    if (!camera) return;
    const std::optional<int> id = freeId();
    if (!id) return emit camera->showToast("preset_scene_limit");
    PresetSceneInfo preset{.id = *id,
                           .create_time = QDateTime::currentMSecsSinceEpoch(),
                           .name = QString::number(nextDefaultNameNumber()).rightJustified(2, '0'),
                           .thumbnail_id = freeThumbnailId(*id),
                           .visible = true,
                           .valid = true};
    if (!capture(*camera, preset)) return;
    setCurItem(preset.id);
    LOG_I() << " add preset info: " << preset.id;
    if (asker == Asker::RemoteControl) return;
    camera->events().presetsChanged("add_preset", presetSceneCount());
    reportManagement("create", preset);
}

void PresetSceneManager::update(int index, Asker asker) {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid || !capture(*camera, preset)) return;
    store(*camera);
    emit camera->showToast("save_preset_%1name");
    if (asker == Asker::RemoteControl) return;
    camera->events().presetsChanged("update_preset", presetSceneCount());
    reportManagement("update", preset);
}

/// The preset's id, unless a preset of an old project file has its picture under that number.
QString PresetSceneManager::freeThumbnailId(int id) const {
    QString text = QString::number(id);
    while (std::ranges::count(presets(), text, &PresetSceneInfo::thumbnail_id) > 0)
        text += '_';
    return text;
}

bool PresetSceneManager::capture(CameraKorva& camera, PresetSceneInfo& preset) {
    if (!contents_.capture(camera, preset)) {
        emit camera.showToast("preset_not_saved");
        return false;
    }
    put(preset);
    emit presetCaptured(preset.id);
    return true;
}

void PresetSceneManager::setOverlayKey(int id, const QString& key) {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = itemById(id);
    if (!camera || !preset.valid || std::exchange(preset.overlay_aspect_key, key) == key) return;
    put(preset);
    store(*camera);
}

// Using

void PresetSceneManager::use(int index, bool update_ptz) {
    const auto camera = camera_.lock();
    if (!camera) return;
    if (camera->privacyModeChecked()) return emit camera->popupPrivacyConfirmation(index);
    const PresetSceneInfo preset = itemById(index);
    if (!preset.valid || preset.selected) return;

    const QScopedValueRollback applying(applying_, true);
    setCurItem(index);
    pendingThumbnail_ = index;
    preset.thumbnail == kNoThumbnail ? thumbnailTimer_.start() : thumbnailTimer_.stop();
    if (update_ptz) contents_.moveTo(preset);
    contents_.applySettings(*camera, preset);
    emit presetApplied(preset);
    pendingFilter_ = preset.image_filter_mode;
    filterTimer_.start();
    reportManagement("switch", preset);
}

void PresetSceneManager::useAgain() {
    const int id = getSelectId();
    if (id == kNone) return;
    setCurItem(kNone);
    use(id);
}

void PresetSceneManager::hotkeyUsePTZ(int displayIndex) {
    const auto camera = camera_.lock();
    const int id = presetIdAtDisplayIndex(displayIndex);
    if (id != kNone) return use(id);
    if (camera && camera->privacyModeChecked())
        LOG_E() << "not exist preset scene display index: " << displayIndex;
}

int PresetSceneManager::presetToWakeIn() const {
    const int chosen = lastWith(&PresetSceneInfo::is_default);
    return chosen != kNone ? chosen : lastWith(&PresetSceneInfo::selected);
}

void PresetSceneManager::onFilterSettingTimeout() {
    contents_.applyFilter(pendingFilter_);
}

void PresetSceneManager::onThumbnailUpdateTimeout() {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = itemById(pendingThumbnail_);
    if (!camera || !preset.valid) return;
    preset.thumbnail =
        contents_.GenerateThumbnails(camera->link(), camera->presets().ThumbnailPath(preset.thumbnail_id));
    if (preset.thumbnail.isEmpty()) return;
    put(preset);
    store(*camera);
}

void PresetSceneManager::setCurItem(int index) {
    const auto camera = camera_.lock();
    if (!camera || index == getSelectId()) return;
    markOnly(index, &PresetSceneInfo::selected, Selected);
    if (index == kNone) tellPresetInUse(*camera, kNone);
    store(*camera);
    emit curItemChanged(index);
}

// Keeping order

void PresetSceneManager::del(int index) {
    const auto camera = camera_.lock();
    const PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid) return;
    remove(index);  // First, since its picture may still be on the way into the tile.
    contents_.discard(*camera, preset);
    store(*camera);
    camera->events().presetsChanged("delete_preset", presetSceneCount());
    reportManagement("delete", preset);
}

void PresetSceneManager::rename(int index, const QString& new_name) {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid) return;
    if (camera->supportFirmwarePreset()) {
        if (!camera->positions().storeInCamera(index, new_name, preset.ptz_info)) {
            LOG_E() << "failed to set preset status, id: " << index;
            return;
        }
        tellPresetInUse(*camera, getSelectId());
    }
    reportManagement("rename", preset, {{"old_name", preset.name}, {"new_name", new_name}});
    preset.name = new_name;
    put(preset);
    emit presetPosRenamed();
    store(*camera);
}

void PresetSceneManager::setDefault(int index) {
    const auto camera = camera_.lock();
    if (!camera) return;
    const PresetSceneInfo& before = itemById(lastWith(&PresetSceneInfo::is_default));
    if (index == kNone && before.valid) reportManagement("cancel_default", before);
    if (itemById(index).valid) reportManagement("set_default", itemById(index));
    markOnly(index, &PresetSceneInfo::is_default, Default);
    emit toUpdateModel();
    store(*camera);
}

}  // namespace Webcam

#include "moc_preset_scene_manager.cpp"
