/*
 * Keeps the hotkeys, their names and their settings in step, and passes key presses on to the
 * actions. all_ has one hotkey for each type, in the order of the types; table_ holds those that
 * the active camera offers, and names_ runs parallel to it while there is a camera. Views speak in
 * positions of table_, while presses and failures go by type, so the two must not be mixed up. A
 * change is stored first, then the monitor is renewed, then the views are told.
 */
#include "desktop/hotkeys/hotkey_manager.h"

#include <algorithm>

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "desktop/hotkeys/hotkey_text.h"

namespace Webcam {
namespace {

// The device types start at 0, so the last one plus 1 is their count, 4.
constexpr int kDevices = Hotkey::Device4 + 1;
/// Up to here the hotkeys have names even without a camera.
constexpr int kAlwaysNamed = Hotkey::Whiteboard + 1;

AppSettings& settings() {
    return *AppSettings::instance();
}

// Hotkey and settings are written together, so that they cannot drift apart.
void storeKey(Hotkey& hotkey, const QString& key) {
    hotkey.setKey(key);
    settings().setHotkey(hotkey.id(), key);
}

void storeEnabled(Hotkey& hotkey, bool enabled) {
    hotkey.setEnabled(enabled);
    settings().setHotkeyEnabled(hotkey.id(), enabled);
}

void loadKey(Hotkey& hotkey) {
    const QString stored = settings().getHotkey(hotkey.id());
    const bool valid = isValidHotkeyText(stored);
    // Text that cannot be read gives way to the default. Readable text is brought into canonical
    // form, on which the comparison in withKey() relies.
    hotkey.setKey(valid ? canonicalHotkeyText(stored) : defaultHotkeyText(hotkey.id()));
    if (!valid) {
        LOG_W() << "Invalid hotkey in settings, reset to fallback. type=" << int{hotkey.id()}
                << " raw=" << stored << " saved=" << hotkey.key();
    }
    // Written back only when the text differs, be it for a default or just for another spelling.
    if (hotkey.key() != stored) settings().setHotkey(hotkey.id(), hotkey.key());
}

}  // namespace

HotkeyManager::HotkeyManager(CameraZeruzezera& cameras, const CameraPreviewer& previewer, PtzZeruzezera& ptz,
                             PresetSceneManager& presets, const SmartWhiteboardSurface& whiteboard,
                             const AreasFeature& areas)
    : cameras_(cameras), actions_(cameras, previewer, ptz, presets, whiteboard, areas) {
    // Created in the order of the types, so that a type is also the index in all_.
    // onHotkeyTriggered() and retranslate() count on it.
    for (int type = 0; type < Hotkey::kTypeCount; ++type)
        all_ += new Hotkey(static_cast<Hotkey::Type>(type), this);
    KorTranslator::instance()->RegisterDynamicUpdate("HotkeyManager", this);
    // hasHotkeyChanges() is worked out from keys, flags and names, so either signal may change its
    // answer.
    connect(this, &HotkeyManager::hotkeyGroupChanged, this, &HotkeyManager::hasHotkeyChangesChanged);
    connect(this, &HotkeyManager::hotkeyNamesChanged, this, &HotkeyManager::hasHotkeyChangesChanged);
    connect(&settings(), &AppSettings::enableGlobalHotkeyChanged, this, &HotkeyManager::renewMonitor);
    connect(&monitor_, &KMMonitor::hotkeyPressAndHovered, this, &HotkeyManager::onHotkeyPressAndHovered);
    connect(&monitor_, &KMMonitor::hotkeyReleased, this, &HotkeyManager::onHotkeyReleased);
    // Only collected here; renewMonitor() tells the views after it has started the monitor.
    connect(&monitor_, &KMMonitor::hotkeyRegistrationFailed, this,
            [this](int type) { failedTypes_.insert(type); });
}

// The table

void HotkeyManager::Init() {
    // The table must be filled first, as the monitor gets its hotkeys from it.
    initHotykey();
    renewMonitor();
}

void HotkeyManager::initHotykey() {
    InitHotkeyGroup();
    // The names are made from the new table, and before the signals, so that views never read old
    // names beside new hotkeys.
    retranslate();
    emit hotkeyGroupChanged();
    emit hotkeySizeChanged();
}

void HotkeyManager::InitHotkeyGroup() {
    const CameraKorva* const camera = cameras_.camera();
    // Without a camera the table stays as it was.
    if (!camera) return;
    table_.clear();
    for (Hotkey* hotkey : std::as_const(all_)) {
        // A flag without a value follows the switch for all hotkeys. Written back, it no longer does, or the
        // first hotkey that the user enables would bring those along that only another camera has.
        storeEnabled(*hotkey, settings().isHotkeyEnabled(hotkey->id()));
        // Skipping shifts what follows: without OverheadShot, Deskview has type 7 but position 6.
        // Devices come first and are always offered, so for them position and type agree.
        if (!isOffered(hotkey->id(), *camera)) continue;
        loadKey(*hotkey);
        table_ += hotkey;
    }
}

/// While the user records keys, what failed before is still shown.
void HotkeyManager::renewMonitor() {
    if (actions_.turning()) actions_.stopGimbal();  // The release of its key may no longer be heard.
    // Recording needs the monitor silent, or the keys being tried out would be caught as hotkeys.
    if (editing_ || table_.isEmpty()) return monitor_.stopMonitor();
    failedTypes_.clear();
    monitor_.setHotkeys(table_);
    monitor_.startMonitor();
    emit hotkeyRegistrationFailedIndicesChanged();
}

void HotkeyManager::reloadHotkey() {
    for (int index = 0; index < hotkeySize(); ++index) {
        Hotkey& hotkey = *table_[index];
        storeKey(hotkey, defaultHotkeyText(hotkey.id()));
        storeEnabled(hotkey, false);
        LOG_I() << "reload hotkey: " << index << ", type=" << int{hotkey.id()} << ", " << hotkey.key();
    }
    // Once for the whole table, not for each hotkey.
    renewMonitor();
    // The own names must be gone before the cameras and names_ are renewed, as both steps follow.
    settings().clearHotkeyDeviceNames();
    for (int place = 0; place < kDevices; ++place)
        cameras_.onUpdateCameraDisplayName(place);
    retranslate();
    emit hotkeyGroupChanged();
}

bool HotkeyManager::hasHotkeyChanges() const {
    return std::ranges::any_of(table_, [this](const Hotkey* hotkey) {
        const Hotkey::Type type = hotkey->id();
        const bool renamed =
            switchesDevice(type) && type < names_.size() && names_[type] != defaultHotkeyName(type);
        return renamed || hotkey->enabled() || hotkey->key() != defaultHotkeyText(type);
    });
}

// Keys

void HotkeyManager::updateHotKey(int index, const QString& key) {
    Hotkey* const hotkey = table_.value(index);
    if (!hotkey) {
        LOG_W() << "assert failed!";
        return;
    }
    // Invalid input keeps the present key; the views are told all the same and can show it again.
    const QString kept = isValidHotkeyText(key) ? canonicalHotkeyText(key) : hotkey->key();
    LOG_I() << "update hotkey: " << index << ", input=" << key << ", saved=" << kept;
    // A new key has not failed yet. While the user is recording, renewMonitor() does not clear the
    // failures, so this one is removed here.
    if (kept != hotkey->key() && failedTypes_.remove(hotkey->id()))
        emit hotkeyRegistrationFailedIndicesChanged();
    storeKey(*hotkey, kept);
    renewMonitor();
    emit hotkeyGroupChanged();
}

const Hotkey* HotkeyManager::withKey(const QString& key, const Hotkey* except) const {
    const QString wanted = comparableHotkeyText(key);
    // The keys in the table are canonical, which makes them comparable as they are.
    const auto found = std::ranges::find_if(
        table_, [&](const Hotkey* hotkey) { return hotkey != except && hotkey->key() == wanted; });
    return found == table_.end() ? nullptr : *found;
}

QString HotkeyManager::getConflictHotkeyName(int index, const QString& key) const {
    const Hotkey* const own = table_.value(index);
    const Hotkey* const other = own ? withKey(key, own) : nullptr;
    if (!other) return {};
    const qsizetype position = table_.indexOf(other);
    LOG_W() << "hotkeyValid false: index=" << index << " key=\"" << key << "\" normalized=\""
            << comparableHotkeyText(key) << "\" conflicts with hotkey at pos=" << position
            << " id=" << int{other->id()} << " key=\"" << other->key() << "\"";
    // names_ has the order of table_, so the position found there also finds the name.
    return names_.value(position);
}

bool HotkeyManager::hotkeyValid(int index, const QString& key) const {
    // No name means no conflict. An index outside the table has none either and counts as valid.
    return getConflictHotkeyName(index, key).isEmpty();
}

QString HotkeyManager::getHotkeyDefault(int index) const {
    const Hotkey* const hotkey = table_.value(index);
    return hotkey ? defaultHotkeyText(hotkey->id()) : QString();
}

bool HotkeyManager::isHotkeyRegistrationFailed(int index) const {
    const Hotkey* const hotkey = table_.value(index);
    // Failures are kept by type, so they stay with their hotkey if its position changes.
    return hotkey && failedTypes_.contains(hotkey->id());
}

void HotkeyManager::setHotkeyEditing(bool editing) {
    // A repeated call must not restart the monitor, which would clear the failures.
    if (std::exchange(editing_, editing) != editing) renewMonitor();
}

bool HotkeyManager::hotkeyEnabled(int index) const {
    const Hotkey* const hotkey = table_.value(index);
    return hotkey && hotkey->enabled();
}

void HotkeyManager::setHotkeyEnabled(int index, bool enabled) {
    Hotkey* const hotkey = table_.value(index);
    if (!hotkey || hotkey->enabled() == enabled) return;
    storeEnabled(*hotkey, enabled);
    // The switch for all follows the single ones: on with the first enabled, off with the last
    // disabled. It asks all_, so hotkeys that this camera does not offer count too.
    settings().setEnableGlobalHotkey(std::ranges::any_of(all_, &Hotkey::enabled));
    renewMonitor();
    emit hotkeyGroupChanged();
}

// Names

void HotkeyManager::retranslate() {
    names_.clear();
    // Without a camera just the first six types are named, the devices, AutoTracking and
    // Whiteboard.
    for (const Hotkey* hotkey : cameras_.camera() ? table_ : all_.first(kAlwaysNamed))
        names_ += shownHotkeyName(hotkey->id());
    emit hotkeyNamesChanged();
}

bool HotkeyManager::updateHotkeyName(int index, const QString& name) {
    const QString trimmed = name.trimmed();
    // The index serves as type and position at once, which holds only for devices. An unchanged
    // name ends here, so a match below belongs to another device.
    if (!switchesDevice(index) || trimmed.isEmpty() || trimmed == names_.value(index)) return false;
    if (const qsizetype other = names_.mid(0, kDevices).indexOf(trimmed); other >= 0) {
        LOG_W() << "Device name '" << trimmed << "' already exists for device " << other + 1
                << ", keeping original name: '" << names_.value(index) << "'";
        return false;
    }
    settings().setHotkeyDeviceName(index, trimmed);
    retranslate();
    cameras_.onUpdateCameraDisplayName(index);
    return true;
}

// Presses

bool HotkeyManager::mayAct() const {
    // With the global switch off, hotkeys work only while the application is active.
    return cameras_.camera() && (settings().enableGlobalHotkey() || settings().isApplicationActive());
}

void HotkeyManager::onHotkeyPressAndHovered(const QString& key) {
    const Hotkey* const hotkey = withKey(key);
    // From here on the hotkey goes by its type, not by its position in the table.
    if (hotkey && !editing_) onHotkeyTriggered(hotkey->id());
}

void HotkeyManager::onHotkeyTriggered(int index) {
    const Hotkey* const hotkey = all_.value(index);
    if (updateForced_) return;
    // contains() also turns away the null of an unknown type, so it must stand before enabled().
    if (mayAct() && table_.contains(hotkey) && hotkey->enabled()) actions_.run(*hotkey);
}

/// The empty text comes with the last modifier. It stops the gimbal whichever hotkeys have no keys: it is all
/// that is heard when the user lets go of the modifier first.
void HotkeyManager::onHotkeyReleased(const QString& key) {
    if (!mayAct()) return;
    if (key.isEmpty()) return actions_.stopGimbal();
    const Hotkey* const hotkey = withKey(key);
    const bool matched = hotkey && hotkey->enabled();
    if (matched) LOG_I() << "type: " << int{hotkey->id()};
    // The second test catches a release whose modifiers have changed: if "Alt + Up" started the
    // turn, any text with the main key Up ends it, even when no hotkey matches.
    if ((matched && turnsGimbal(hotkey->id())) || actions_.turnsBy(key)) actions_.stopGimbal();
}

}  // namespace Webcam

#include "moc_hotkey_manager.cpp"
