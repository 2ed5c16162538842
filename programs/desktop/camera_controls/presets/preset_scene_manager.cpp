/*
 * Keeps the active camera's presets in step between the list, its saved copy and the camera.
 * Changes are made in the list and then saved with store, while work for the camera goes into a
 * Series, whose ended callback gets the names of the refused steps. A use is tracked by an
 * UnderWay record that its callbacks share: first the preset is applied, then the camera has
 * arrived, and after a pause the filter and a missing picture follow. A callback that finds
 * another record in underWay_ knows that its own use is over.
 */
#include "desktop/camera_controls/presets/preset_scene_manager.h"

#include <QDateTime>
#include <QFile>
#include <algorithm>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/presets/project_file.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/presets/preset_contents.h"
#include "desktop/camera_controls/presets/preset_loading.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// By then the camera has arrived and its picture has settled.
constexpr auto kSettled = 2500ms;

// The fixed keys are merged into what the caller gives, such as the old and new name of a rename,
// and win where a key is in both.
void reportManagement(const char* action, const PresetSceneInfo& preset, QVariantMap properties = {}) {
    properties.insert({{"action_type", action}, {"preset_name", preset.name}, {"preset_id", preset.id}});
    EventTracker::instance()->Report("preset_management", properties);
}

/// The key of what the user knows a setting as that a preset brings back.
QString nameOf(CameraSetting setting) {
    // Both kinds of focus share a key, so a preset's missing parts can hold it twice until
    // onFilterSettingTimeout removes duplicates.
    switch (setting) {
        case CameraSetting::AutoFocus:
        case CameraSetting::ManualFocus:
            return "right_img_focusing";
        case CameraSetting::AiZoom:
            return "right_more_compose";
        case CameraSetting::Composition:
            return "composition_settings";
        default:
            return "audio_mode";
    }
}

// The slot is fixed when the step is built, not when it runs: id 3 is sent as 3, kNone as 255. The
// link is held by reference and has to outlive the step.
Series::Step tellPresetInUse(const CameraLink& camera, int id) {
    constexpr int kNoneOnCamera = 255;
    const int slot = id == PresetList::kNone ? kNoneOnCamera : id;
    return {"preset in use", [&camera, slot] { return camera.vendor->SetCurrentPresetId(slot); }};
}

/// The step that stores the preset's position and name in the camera.
Series::Step storing(CameraKorva& camera, const QString& step, const PresetSceneInfo& preset) {
    return {step, [&positions = camera.positions(), preset] {
                return positions.storeInCamera(preset.id, preset.name, preset.ptz_info);
            }};
}

}  // namespace

void PresetSceneManager::setCamera(std::shared_ptr<CameraKorva> camera) {
    renamed_.clear();
    // Taken out first, so that callbacks of the old camera's use no longer find their record to be
    // the current one.
    const auto underWay = std::exchange(underWay_, nullptr);
    if (const auto before = camera_.lock()) {
        // The use was cut short, so at the end of this method the camera's preset is deselected
        // when it comes back.
        if (underWay) unfinished_.insert(before->serialNum());
        // Left connected, the old camera's parts would go on writing refusals into the record of a
        // preset used on the next one.
        before->settings().disconnect(this);
        before->looks().disconnect(this);
        before->presets().disconnect(this);
        // What was being saved is told by the camera alone when it is back.
        if (!std::ranges::all_of(presets(), &PresetSceneInfo::valid)) before->presets().follow();
    }
    camera_.replace(camera, *this);
    if (!camera) return replaceAll({});
    connect(camera.get(), &CameraKorva::presetSceneInfosChanged, this, &PresetSceneManager::reloadFromCamera);
    connect(&camera->presets(), &CameraPresets::forgotten, this, [this] {
        // Without the record a use that is still waiting ends in onFilterSettingTimeout, instead
        // of setting a filter for a preset that is gone.
        underWay_.reset();
        replaceAll({});
    });
    connect(camera.get(), &CameraKorva::presetSceneUseRequested, this, &PresetSceneManager::use);
    connect(camera.get(), &CameraKorva::presetSceneCancelSelected, this, [this](bool byUser) {
        if (byUser || !applying()) setCurItem(kNone);
    });
    // With the filter dropped, the end of the use doesn't set it over what the camera shows by
    // then. The rest of the use goes on.
    connect(&camera->looks(), &CameraLooks::presetLeft, this, [this] {
        if (underWay_) underWay_->filter.reset();
    });
    connect(&camera->settings(), &CameraSettings::refused, this, [this](CameraSetting setting, Asker asker) {
        // A refusal counts only if the preset asked for the setting. One that the user changed
        // meanwhile says nothing about the preset.
        if (underWay_ && asker == Asker::Preset) underWay_->missing += nameOf(setting);
    });
    const LoadedPresets loaded =
        loadPresets(camera->presets(), [&](PresetSceneInfo& preset) { contents_.complete(*camera, preset); });
    // The list must be filled before storeInCamera, which looks up each preset by its id.
    replaceAll(loaded.presets);
    if (!loaded.toStore.empty()) storeInCamera(*camera, loaded.toStore);
    // A camera that doesn't tell which one it uses may look elsewhere by now.
    if (unfinished_.remove(camera->serialNum()) || !camera->supportFirmwarePreset()) setCurItem(kNone);
}

// The camera's own

void PresetSceneManager::reloadFromCamera() {
    const auto camera = camera_.lock();
    if (!camera) return;
    const std::optional<OwnPresets> own = camera->presets().takeOwn();
    if (!own) return;
    replaceAll(
        joinPresets(presets(), *own, [&](PresetSceneInfo& preset) { contents_.complete(*camera, preset); }));
    // Worked on as a copy, because put changes the list to which presetInUse refers. While a use
    // is under way the camera is between two states, and those values would overwrite the preset's
    // own.
    if (PresetSceneInfo preset = presetInUse(); preset.valid && !underWay_) {
        contents_.complete(*camera, preset);
        contents_.takePicture(*camera, preset);
        put(preset);
    }
    store(*camera);
}

/// Whatever is asked of the camera later has its turn later, such as the use of one of them.
void PresetSceneManager::storeInCamera(CameraKorva& camera, const std::vector<int>& ids) {
    // Each step bears its preset's id as its name, by which ended tells what failed. With ids 2
    // and 5 and "5" refused, only preset 2 gets its firmware_preset_id.
    Series series;
    for (const int id : ids)
        series.steps.push_back(storing(camera, QString::number(id), itemById(id)));
    series.ended = [=, this](const QStringList& refused) {
        for (const int id : ids) {
            if (refused.contains(QString::number(id))) {
                LOG_E() << "Sync local preset to camera failed!";
                continue;
            }
            LOG_I() << "Sync local preset to camera success!";
            // Looked up anew, since the preset may have been renamed or deleted while the steps
            // ran. Putting back an earlier copy would undo that.
            PresetSceneInfo preset = itemById(id);
            if (!preset.valid) continue;
            preset.ptz_info.firmware_preset_id = id;
            put(preset);
        }
        const auto still = camera_.lock();
        store(*still);
        // The selection is asked for only now, so the camera hears of the one that holds after the
        // storing.
        camera_.perform({.steps = {tellPresetInUse(still->link(), getSelectId())}});
    };
    camera_.perform(std::move(series));
}

std::vector<PresetSceneInfo> PresetSceneManager::presetsOf(const QString& serial) const {
    const auto camera = camera_.lock();
    if (camera && camera->serialNum() == serial) return presets();
    // A file that can't be opened or read as a project gives an empty list, the same as a camera
    // without presets.
    QFile file(PathHelper::GetPresetScenseConfigFile(serial));
    if (!file.open(QIODevice::ReadOnly)) return {};
    return project_file::read(file.readAll()).value_or(std::vector<PresetSceneInfo>());
}

void PresetSceneManager::store(CameraKorva& camera) const {
    camera.presets().save(presets());
}

// Saving

void PresetSceneManager::add(Asker asker) {
    const auto camera = camera_.lock();
    if (!camera) return;
    // What the smart whiteboard shows is no view to which the camera could return.
    if (camera->smartWhiteMode()) return emit camera->showToast("smartwhiteboard_add_preset");
    const std::optional<int> id = freeId();
    if (!id) return emit camera->showToast("preset_scene_limit");
    // The name is a number of at least two digits: 7 becomes "07", while 12 and 100 stay as they
    // are.
    PresetSceneInfo preset{.id = *id,
                           .create_time = QDateTime::currentMSecsSinceEpoch(),
                           .name = QString::number(nextDefaultNameNumber()).rightJustified(2, '0'),
                           .thumbnail_id = freeThumbnailId(*id),
                           .visible = true};
    put(preset);  // Until it is valid, it only keeps its place.
    save(preset, [=, this, inUse = getSelectId()] {
        if (getSelectId() == inUse) setCurItem(preset.id);  // Else the user has gone on to another.
        LOG_I() << " add preset info: " << preset.id;
        // A save by remote control ends here without event or report, though the preset is stored
        // all the same.
        if (asker == Asker::RemoteControl) return;
        camera_.lock()->events().presetsChanged("add_preset", presetSceneCount());
        reportManagement("create", preset);
    });
}

void PresetSceneManager::update(int index, Asker asker) {
    const auto camera = camera_.lock();
    const PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid) return;
    if (camera->smartWhiteMode()) return emit camera->showToast("smartwhiteboard_add_preset");
    // The preset is captured as it was when the update was asked for, so the report bears that
    // name even if it is renamed before the save ends.
    save(preset, [=, this] {
        emit camera_.lock()->showToast("save_preset_%1name");
        if (asker == Asker::RemoteControl) return;
        camera_.lock()->events().presetsChanged("update_preset", presetSceneCount());
        reportManagement("update", preset);
    });
}

/// The preset's id, unless a preset of an old project file has its picture under that number.
QString PresetSceneManager::freeThumbnailId(int id) const {
    QString text = QString::number(id);
    // If "4" and "4_" are taken, the preset with id 4 gets "4__". This has to run before the new
    // preset is put into the list.
    while (std::ranges::count(presets(), text, &PresetSceneInfo::thumbnail_id) > 0)
        text += '_';
    return text;
}

// Captures into a shared copy while the list keeps its entry, which is replaced only if the copy
// is valid at the end. A failed update thus leaves the old preset as it was, and a failed add
// takes its placeholder away again.
void PresetSceneManager::save(const PresetSceneInfo& preset, const std::function<void()>& saved) {
    const auto captured = std::make_shared<PresetSceneInfo>(preset);
    Series series{.steps = contents_.capture(*camera_.lock(), captured)};
    series.ended = [=, this, isNew = !preset.valid](const QStringList& refused) {
        const PresetSceneInfo& now = itemById(preset.id);
        if (!isNew && !now.valid) return;  // It was deleted meanwhile.
        if (!captured->valid) {
            if (isNew) remove(preset.id);
            return emit camera_.lock()->showToast("preset_not_saved");
        }
        // The placeholder of a new preset isn't valid, so there the copy keeps the name that add
        // gave it.
        if (now.valid) {  // The user may have changed these meanwhile.
            captured->name = now.name;
            captured->selected = now.selected;
            captured->is_default = now.is_default;
        }
        // Cleared, so that a failed attempt leaves no picture rather than that of the old view. It
        // can then be taken later, when the preset is in use.
        captured->thumbnail = kNoThumbnail;
        contents_.takePicture(*camera_.lock(), *captured);
        put(*captured);
        // Comes after put, so that listeners find the captured preset in the list.
        emit presetCaptured(preset.id);
        store(*camera_.lock());
        if (!refused.isEmpty()) emit incomplete(refused);
        saved();
    };
    camera_.perform(std::move(series));
}

void PresetSceneManager::setOverlayKey(int id, const QString& key) {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = itemById(id);
    // The exchange puts the new key into the copy and gives back the old one, so an unchanged key
    // causes no save.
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
    if (update_ptz && !camera->positions().isWithinReach(preset.ptz_info))
        return emit camera->showToast("bottom_smartfupai_disable");

    // The record has to stand before setCurItem and apply. From here on applying() holds, so
    // changes that these bring about are taken for the preset's own and don't end its use.
    const auto used = underWay_ = std::make_shared<UnderWay>(UnderWay{.filter = preset.image_filter_mode});
    setCurItem(index);
    contents_.apply(*camera, preset, update_ptz,
                    [used](const QStringList& names) { used->missing += names; });
    emit presetApplied(preset);
    // This series has no steps. It ends when what apply asked for before it has had its turn, and
    // that marks the arrival.
    camera_.perform({.ended = [=, this](const QStringList&) {
        used->arrived = true;
        camera_.later(kSettled, [=, this] { onFilterSettingTimeout(used); });
    }});
    reportManagement("switch", preset);
}

void PresetSceneManager::useEffectsAgain() {
    const auto camera = camera_.lock();
    const PresetSceneInfo preset = presetInUse();
    if (!camera || !preset.valid) return;
    contents_.applyEffects(preset);
    // PresetReactions clears arrived_ on this signal, so a differing mode doesn't end the use
    // until the preset's own has been reported again.
    emit presetApplied(preset);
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

// The second half of a use: takes the picture if there is none, then sends the filter, and at the
// end tells of everything that was refused since the use began.
void PresetSceneManager::onFilterSettingTimeout(const std::shared_ptr<UnderWay>& used) {
    const auto camera = camera_.lock();
    if (!camera || used != underWay_) return;  // The user has gone on to another.
    onThumbnailUpdateTimeout();
    PresetContents::Steps steps;
    if (used->filter) steps = contents_.applyFilter(*camera, *used->filter);
    camera_.perform({.steps = std::move(steps), .ended = [=, this](const QStringList& refused) {
                         // The filter is looked at again, since it may have been dropped while the
                         // steps ran.
                         if (refused.isEmpty() && used->filter)
                             camera_.lock()->looks().assumeFilter(*used->filter);
                         used->missing += refused;
                         used->missing.removeDuplicates();
                         if (!used->missing.isEmpty()) emit incomplete(used->missing);
                         // A later use may have put its own record here, which has to stay.
                         if (used == underWay_) underWay_.reset();
                     }});
}

void PresetSceneManager::takeMissingPictureSoon() {
    camera_.later(kSettled, [this] {
        // A use that is under way sees to the picture itself at its end.
        if (!underWay_) onThumbnailUpdateTimeout();
    });
}

void PresetSceneManager::onThumbnailUpdateTimeout() {
    const auto camera = camera_.lock();
    PresetSceneInfo preset = presetInUse();
    if (!camera || !preset.valid || preset.thumbnail != kNoThumbnail) return;
    contents_.takePicture(*camera, preset);
    // Still none means that no picture could be taken, so there is nothing to save.
    if (preset.thumbnail == kNoThumbnail) return;
    put(preset);
    store(*camera);
}

void PresetSceneManager::setCurItem(int index) {
    const auto camera = camera_.lock();
    // Selecting what is selected already does nothing, so curItemChanged tells of real changes
    // only.
    if (!camera || index == getSelectId()) return;
    markOnly(index, &PresetSceneInfo::selected, Selected);
    if (index == kNone && camera->supportFirmwarePreset())
        camera_.perform({.steps = {tellPresetInUse(camera->link(), kNone)}});
    store(*camera);
    // Comes last, so that listeners find the selection marked and saved.
    emit curItemChanged(index);
}

// Keeping order

void PresetSceneManager::del(int index) {
    const auto camera = camera_.lock();
    // A copy, because discard and the report need the preset after it has left the list.
    const PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid) return;
    remove(index);  // First, since its picture may still be on the way into the tile.
    contents_.discard(*camera, preset);
    store(*camera);
    camera->events().presetsChanged("delete_preset", presetSceneCount());
    reportManagement("delete", preset);
}

// The new name is shown and saved at once. If the camera keeps names too, it is asked afterwards,
// and a refusal brings back the name that it still has.
void PresetSceneManager::rename(int index, const QString& new_name) {
    const auto camera = camera_.lock();
    const PresetSceneInfo preset = itemById(index);
    if (!camera || !preset.valid) return;
    const auto setName = [this, index](const QString& name) {
        // Looked up at each call, since the preset may be deleted before the camera answers.
        PresetSceneInfo renamed = itemById(index);
        if (!renamed.valid) return;
        renamed.name = name;
        put(renamed);
        emit presetPosRenamed();
        store(*camera_.lock());
    };
    const auto report = [=] {
        reportManagement("rename", preset, {{"old_name", preset.name}, {"new_name", new_name}});
    };
    setName(new_name);
    if (!camera->supportFirmwarePreset()) return report();
    // try_emplace keeps an entry that is there already. If A is renamed to B and, before the
    // camera has answered, to C, this is still A, and a refusal goes back to A rather than to B.
    const QString inCamera = renamed_.try_emplace(index, preset.name).first->second;
    camera_.perform({.subject = "name of preset " + QString::number(index),
                     .steps = {storing(*camera, "name of a preset", itemById(index)),
                               tellPresetInUse(camera->link(), getSelectId())},
                     .ended = [=, this](const QStringList& refused) {
                         renamed_.erase(index);
                         // Only the refused name is undone. If the camera merely refuses to hear
                         // which preset is in use, the rename stands.
                         if (!refused.contains("name of a preset")) return report();
                         setName(inCamera);
                         emit camera_.lock()->showToast("preset_not_saved");
                     }});
}

void PresetSceneManager::setDefault(int index) {
    const auto camera = camera_.lock();
    if (!camera) return;
    // Both reports come before markOnly, while the list still knows the old default. Choosing
    // another default reports "set_default" alone, and "cancel_default" is for kNone.
    const PresetSceneInfo& before = itemById(lastWith(&PresetSceneInfo::is_default));
    if (index == kNone && before.valid) reportManagement("cancel_default", before);
    if (itemById(index).valid) reportManagement("set_default", itemById(index));
    markOnly(index, &PresetSceneInfo::is_default, Default);
    // Has to follow the marking, since the proxy model passes it on as defaultRowChanged and its
    // defaultRow reads the marks.
    emit toUpdateModel();
    store(*camera);
}

}  // namespace Webcam

#include "moc_preset_scene_manager.cpp"
