/*
 * Joins the virtual camera's parts for the active camera: the background, the picture effects, the
 * beauty models, the presets, the installation and the service client. A view's setter hands its
 * value to one of these parts, while news of the camera, the preview, the service and the
 * installation comes in through signals and setters. Both routes lead to tellChanges(), which
 * settles what depends on several parts and then has properties_ emit the signals. The parts share
 * one record through camera_, so setCamera() has to bind the new camera before they follow it. The
 * resets write to the record directly.
 */
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

#include <QFileInfo>
#include <QQmlEngine>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/settings/virtual_camera_info.h"
#include "effects/system_contex.h"
#include "vcam/picture_effect_row.h"

namespace Webcam {
namespace {

using Self = VirtualCameraZeruzezera;

void logEffects(const korva::vcam::PictureEffects& effects) {
    std::ostringstream line;
    // The separator lives in the lambda and is empty only for the first row. Two rows with the
    // values 1 and 0 read "info.a.b: 1, info.a.c: 0", without a comma at either end.
    forEachPictureEffect(effects, [&, separator = ""](const auto& row, const auto& value) mutable {
        line << std::exchange(separator, ", ") << "info." << row.presetGroup << '.' << row.preset << ": "
             << value;
    });
    LOG_I() << line.str();
}

// appendFiles() asks this before it switches to a file it has just added. A false answer doesn't
// keep the file out of the library.
bool allowsBackground(const CameraKorva& camera) {
    return !showsBoardOrDesk(camera.modes().mode()) && !camera.privacyModeChecked();
}

}  // namespace

// The callbacks of background_ and picture_ run tellChanges(), which uses members declared after
// them, properties_ last of all. No part may therefore call back while it is being constructed.
// The call at the end of the body gives the first report, once everything is connected.
VirtualCameraZeruzezera::VirtualCameraZeruzezera(VirtualCamParams& store, const SetupProgram& setup)
    : store_(store),
      installation_(setup),
      blurSupport_(setup),
      computerSupportChromeKey_(Util::SystemContex::IsSupportChromaKey()),
      computerSupport4KChromaKey_(Util::SystemContex::IsSupport4KChromaKey()) {
    // QML would take over what an invokable returns.
    QQmlEngine::setObjectOwnership(&library_, QQmlEngine::CppOwnership);
    // Like library_ this is a member held by value, so the garbage collector of QML must never
    // delete it.
    QQmlEngine::setObjectOwnership(&sortedLibrary_, QQmlEngine::CppOwnership);
    connect(&store, &VirtualCamParams::settingsLost, this, &Self::settingsLost);
    connect(&store, &VirtualCamParams::settingsNotSaved, this, &Self::settingsNotSaved);
    followLibrary();
    followInstallation();
    connect(&client_, &VcamClient::statusTold, this, &Self::followService);
    connect(&client_, &VcamClient::roomStaysHidden, this, &Self::keepRoomHidden);
    contributeToEvents();
    tellChanges();
}

// The background and green screen blocks read the record of the camera that the event names, which
// need not be the active one. The other two ignore that camera and describe the present state of
// this object.
void VirtualCameraZeruzezera::contributeToEvents() {
    EventTracker& events = *EventTracker::instance();
    events.contribute(EventBlock::Background, *this, [this](const EventCamera& camera) {
        return background_.usageProperties(*store_.GetParam(camera.devicePath, camera.serial));
    });
    events.contribute(EventBlock::GreenScreen, *this, [this](const EventCamera& camera) {
        return greenScreenProperties(*store_.GetParam(camera.devicePath, camera.serial));
    });
    events.contribute(EventBlock::GreenScreenSource, *this, [this](const EventCamera&) {
        // Only what follows the last slash is sent: "D:/pictures/beach.jpg" becomes "beach.jpg",
        // and the folders stay out of the event.
        return EventProperties{{"source", backgroundImage().section('/', -1)}};
    });
    events.contribute(EventBlock::Connection, *this,
                      [this](const EventCamera&) { return templates_.usageProperties(); });
}

void VirtualCameraZeruzezera::tellChanges() {
    for (BeautyModel* const beauty : std::initializer_list<BeautyModel*>{&filters_, &templates_})
        beauty->followEffects(pictureIsSeen(), !preview_.is4k);
    const bool keying = isBackReplace() && chromaKeyEnabled();
    // True only when a green screen was there at the last call and is gone now; a resting
    // replacement counts as gone. Ending the picking calls tellChanges() again, but keying_
    // already holds the new value, so the inner call doesn't come back here.
    if (std::exchange(keying_, keying) && !keying) endColorPicking();
    properties_.tell();
}

void VirtualCameraZeruzezera::followLibrary() {
    for (const auto changed : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(&library_, changed, this, &Self::tellChanges);
}

void VirtualCameraZeruzezera::followInstallation() {
    using Installation = VirtualCamInstallZeruzezera;
    connect(&installation_, &Installation::supportVirtualCameraChanged, this, &Self::tellChanges);
    connect(&installation_, &Installation::requestExitManualColorPicking, this, &Self::endColorPicking);
    connect(&installation_, &Installation::virtualCameraInstallStatus, this,
            [this] { library_.UpdateImageSource(); });
}

// The camera and its preview

void VirtualCameraZeruzezera::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    // Cuts every connection from the old camera and its modes to this object, those of
    // followMode() included. Without it the old camera would still cause notices, and setting the
    // same camera twice would double them.
    if (const auto before = camera_.camera()) {
        before->disconnect(this);
        before->modes().disconnect(this);
    }
    // Has to come before bind(), so that nothing a preset began for the previous camera is carried
    // on with the next one.
    presets_.cancel();
    endColorPicking();
    camera_.bind(camera);
    filters_.followCamera();
    templates_.followCamera();
    // Stands before the return because the views must also hear that there is no camera any more.
    tellChanges();
    if (!camera) return;
    installation_.prepareFor(camera->can(Capability::VirtualCamera));
    followMode(*camera);
    picture_.restore();
    background_.followCamera();
    // Comes last, since whether the background rests is known only after background_ follows the
    // new camera.
    tellOfRest();
}

void VirtualCameraZeruzezera::followService() {
    const ServiceStatus& service = client_.status();
    // True only on the step from not running to running; further news from a running service gives
    // false. A service takes its effects from the file when it starts, so if the file lags behind
    // the store, the background has to be sent again.
    const bool hasStarted = !std::exchange(serviceRuns_, service.running) && service.running;
    if (hasStarted && store_.isStale()) background_.restore(kByPreset);
    tellChanges();
}

/// What only the call has hidden becomes the camera's own choice. When the window is closed, nobody remembers
/// the call, and the next one would be bare.
void VirtualCameraZeruzezera::keepRoomHidden() {
    const VirtualCamParam& record = camera_.values();
    // The service may still be showing another camera. What it hid there says nothing about this
    // record, so the names must match.
    const bool isShown = preview_.isVirtual && client_.status().camera == record.name;
    if (isShown && !store_.backgroundOf(record).hidesRoom()) background_.restore(kByPreset);
}

/// Whether the background rests depends on it.
void VirtualCameraZeruzezera::followMode(const CameraKorva& camera) {
    connect(&camera, &CameraKorva::videoModeChanged, this, [this] {
        background_.markInLibrary();
        tellChanges();
    });
    connect(&camera.modes(), &VideoModes::changed, this, [this](VideoMode before, VideoMode now) {
        // The desk view counts as seen only if the preview shows the virtual camera. Coming from a
        // board or desk mode brings no notice, because the effect was resting there already: from
        // board to desk the user isn't told twice.
        const bool seen = preview_.isVirtual || now != VideoMode::DeskView;
        if (seen && !showsBoardOrDesk(before)) tellOfRest();
    });
}

void VirtualCameraZeruzezera::tellOfRest() {
    // A preset that has no effect is about to switch this one off.
    if (!background_.resting() || presets_.switchingOff()) return;
    // Resting is certain here, so pauseBlurred() only tells a blur from a replacement.
    pauseBlurred() ? emit noticeBlurredTimeLine() : emit noticeBackgroudTimeLine();
}

void VirtualCameraZeruzezera::setPreview(const VirtualPreview& preview) {
    // Stored before anything else, because pictureIsSeen() and supportChromaKey() below read
    // preview_ and must see the new values.
    const VirtualPreview before = std::exchange(preview_, preview);
    blurSupport_.setPreviewIs4k(preview.is4k);
    if (preview.vertical != before.vertical) background_.setVertical(preview.vertical);
    picture_.followPreview(pictureIsSeen(), preview.is4k);
    // Runs before tellChanges(), so that the views hear of the new preview and the lost green
    // screen together.
    dropChromaKeyAt4k();
    tellChanges();
}

void VirtualCameraZeruzezera::dropChromaKeyAt4k() {
    // On a computer that manages the green screen but not in 4K, supportChromaKey() turns false as
    // soon as the preview is 4K, and the green screen is switched off. Nothing here switches it on
    // again when the preview leaves 4K.
    if (!preview_.isVirtual || !preview_.is4k || supportChromaKey() || !chromaKeyEnabled()) return;
    LOG_I() << "4K resolution detected, auto disabling chromakey but keeping background replace mode";
    background_.setGreenScreen(false, kByUser);
    if (!chromaKeyEnabled()) emit showToast("chromakey_disabled_tip");
}

// Presets and resets

VirtualCameraInfo VirtualCameraZeruzezera::GetCurrentVirtualCameraInfo(const CameraKorva& camera) const {
    // A copy, because storeBackground() writes into it and the stored record must stay as it is.
    VirtualCamParam record = *store_.GetParam(camera.devicePath(), camera.serialNum());
    storeBackground(store_.backgroundOf(record), record);
    return Webcam::GetCurrentVirtualCameraInfo(record, preview_.isVirtual);
}

void VirtualCameraZeruzezera::UseVirtualCameraInfo(const VirtualCameraInfo& info, bool delayed) {
    if (!hasVirtualCamera()) {
        LOG_W() << "virtual camera is not installed";
        return;
    }
    logEffects(info.effects);
    // A preset without effects only switches off what is on. It doesn't ask for the virtual
    // preview, and `delayed` matters on this path alone.
    if (!presets_.hasEffects(info)) return presets_.switchOff(delayed);
    emit virtualPreviewNeeded();
    presets_.apply(info);
}

/// In a call the room stays hidden, in the preview as well: nobody was told that others would see it.
void VirtualCameraZeruzezera::reset(VirtualCamParam& record, const Background& before) {
    store_.keepTakenOver(record);
    ResetVirtualCameraParams(record);
    record.overlay_enabled = false;
    // `before` is the background from before the reset, which the record no longer holds at this
    // point. Outside a call, or if the room was visible anyway, the defaults stay.
    if (client_.inCall() && before.hidesRoom()) {
        storeBackground(before, record);
        record.use_virtual = true;
    }
    // Raises 0 to 1 and leaves a higher value alone, so 2 stays 2.
    record.background_chosen = std::max(record.background_chosen, 1);
}

void VirtualCameraZeruzezera::resetVirtualCameraParams() {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    presets_.cancel();
    // Clears only the PictureEffects part of the record. The remaining fields are left to reset()
    // below, which still needs the present background.
    static_cast<PictureEffects&>(*record) = {};  // Also while nobody sees them.
    picture_.choose({}, kByUser);
    filters_.resetStrengths();
    templates_.resetStrengths();
    LOG_I() << "Resetting all chroma key parameters to default values";
    reset(*record, background_.chosen());
    // reset() has changed only the record. This and restore() take the result through background_,
    // as any other change of the background goes.
    background_.setKey(rememberedKey(*record, key()), kByPreset);
    background_.restore({.byUser = true});
    LOG_I() << "All chroma key parameters reset to default values successfully";
}

// Changes the record alone, for a camera that need not be active. It doesn't pass through the
// parts, so it has to save and tell the views itself.
void VirtualCameraZeruzezera::resetRecordOf(const CameraKorva& camera) {
    VirtualCamParam& record = *store_.GetParam(camera.devicePath(), camera.serialNum());
    reset(record, store_.backgroundOf(record));
    store_.Save();
    tellChanges();
}

// Blur and replacement

int VirtualCameraZeruzezera::blurredMode() const {
    // setEnableBlurred() hands this value back to setBlurredMode(), so blur comes on again in the
    // mode the camera had last.
    if (camera_.record()) return background_.chosen().blurMode;
    return supportSupperBokeh_ ? kGpuBlur : kStandardBlur;
}

bool VirtualCameraZeruzezera::backgroundReplace(bool is_back_rep, int id, const QString& url) {
    if (!is_back_rep) {
        background_.bareRoom(kByUser);
        return true;
    }
    // The effect that is on stays, or the click would show the room to a running call.
    if (!url.isEmpty() && !QFileInfo::exists(MapLegacyDefaultVideo(url))) {
        emit backgroundFileMissing();
        return false;
    }
    background_.replace({.id = id, .path = url, .greenScreen = chromaKeyEnabled()}, kByUser);
    return true;
}

void VirtualCameraZeruzezera::setIsBackReplace(bool on) {
    // isBackReplace() is false while the replacement rests. Writing false then does nothing, and
    // writing true sets the stored background once more.
    if (on == isBackReplace()) return;
    if (!on) return background_.bareRoom({.byUser = true});
    LibraryBackground background = background_.stored();
    if (background.path.isEmpty()) {  // None was chosen yet.
        background.id = 0;
        background.path = builtinBackgroundFile(background.id);
    }
    background_.replace(background, kByUser);
}

void VirtualCameraZeruzezera::setNoUseBlurTimeLine(bool refused) {
    // An equal value changes no property, so tellChanges() would have nothing to emit and the
    // signal is sent by hand. Writing true twice thus gives two notices: the first through
    // tellChanges(), the second directly.
    std::exchange(noUseBlurTimeLine_, refused) == refused ? emit noUseBlurTimeLineChanged() : tellChanges();
}

void VirtualCameraZeruzezera::setNoUseBackTimeLine(bool refused) {
    std::exchange(noUseBackTimeLine_, refused) == refused ? emit noUseBackTimeLineChanged() : tellChanges();
}

bool VirtualCameraZeruzezera::appendFiles(const QList<QUrl>& urls) {
    const auto camera = camera_.camera();
    if (!camera || urls.isEmpty()) return false;
    // Holds the last file that was added successfully. If the third of three files fails, the
    // second is chosen; if all fail, it stays empty and the present background is kept.
    std::optional<LibraryBackground> newest;
    for (const QUrl& url : urls) {
        const auto added = library_.AddItem(url.toLocalFile());
        if (added.result == 0) {
            newest = {.id = added.id, .path = url.toLocalFile(), .greenScreen = chromaKeyEnabled()};
        } else {
            emit addBackGroundTemplateFailedToast(added.result, added.isVideo);
        }
    }
    const bool chosen = newest && allowsBackground(*camera);
    if (chosen) background_.replace(*newest, kByUser);
    background_.report("add");
    return chosen;
}

void VirtualCameraZeruzezera::removeCustomReplace(int id) {
    if (!camera_.record()) return;
    // Has to be read before RemoveItem(), after which the library can no longer be relied on to
    // name the removed background as the current one.
    const bool inUse = library_.currentBackgroundId() == id;
    library_.RemoveItem(id);
    if (inUse) background_.blurInstead(kByUser);  // The room stays hidden.
    background_.report("delete");
}

void VirtualCameraZeruzezera::reportAddBackground() {
    camera_.report("add_background", {{"background_number", imageBackgroundCount()}});
}

QUrl VirtualCameraZeruzezera::presentPicture(const QUrl& picture) const {
    return QFileInfo::exists(picture.toLocalFile()) ? picture : QUrl();
}

// Green screen

bool VirtualCameraZeruzezera::supportChromaKey() const {
    // In a 4K preview the 4K ability replaces the ordinary one; the two are not combined. The
    // answer can therefore change with each setPreview().
    return installation_.supportVirtualCamera() &&
           (preview_.is4k ? computerSupport4KChromaKey_ : computerSupportChromeKey_);
}

void VirtualCameraZeruzezera::setChromaKeyEnabled(bool enable) {
    background_.setGreenScreen(enable, kByUser);
    // The request may not have taken effect. The property then keeps its old value, and
    // tellChanges() would have no change to emit.
    if (enable != chromaKeyEnabled()) {
        emit chromaKeyEnabledChanged();  // The user's switch has to fall back.
        if (isBackReplace()) emit backgroundFileMissing();
    }
    if (enable && chromaKeyEnabled() && AppSettings::instance()->isFirstTimeChromaKey())
        emit keyColorNeeded();
}

QVariantMap VirtualCameraZeruzezera::chromaKeyDefaults() const {
    // The factory's values depend on the present key, which is why the property is announced with
    // keyColorChanged. Each row of kKeyParameters points to its member, so a new row appears here
    // and in the reports of setKey() as well.
    const ChromaKeyConfig factory = factoryKey(key());
    QVariantMap defaults;
    for (const KeyParameter& parameter : kKeyParameters)
        defaults[parameter.nameInViews] = factory.*parameter.value;
    return defaults;
}

void VirtualCameraZeruzezera::setKeyColor(const QColor& color) {
    LOG_I() << "setKeyColor: " << color.name();
    ChromaKeyConfig changed = key();
    // name() gives "#rrggbb" without the alpha, so pure green is stored as "#00ff00", which
    // keyColor() can parse again. The other values of the key stay as they were.
    changed.keyColor = color.name().toStdString();
    background_.setKey(changed, kByUser);
}

void VirtualCameraZeruzezera::setKeyValue(std::int32_t ChromaKeyConfig::*value, int to) {
    ChromaKeyConfig changed = key();
    changed.*value = to;
    // `value` must belong to a row of kKeyParameters, because the result is used without a check.
    // A setting that calls setKeyValue() needs its row there first.
    const auto& parameter = *std::ranges::find(kKeyParameters, value, &KeyParameter::value);
    LOG_I() << parameter.nameInLog << to;
    reportKeyValue(parameter, to, false);
    background_.setKey(changed, kByUser);
}

void VirtualCameraZeruzezera::setKey(const ChromaKeyConfig& key, bool isReset) {
    // Reports each row, changed or not, but hands the key over once, so no mixture of old and new
    // values is ever applied.
    for (const KeyParameter& parameter : kKeyParameters)
        reportKeyValue(parameter, key.*parameter.value, isReset);
    background_.setKey(key, kByUser);
}

void VirtualCameraZeruzezera::reportKeyValue(const KeyParameter& parameter, int value, bool isReset) const {
    const auto camera = camera_.camera();
    if (!camera) return;
    camera_.report("greenscreen_params_adjust", {{"param_type", parameter.nameInEvents},
                                                 {"param_value", value},
                                                 {"is_reset", isReset},
                                                 {"firmware_version", camera->version()}});
}

void VirtualCameraZeruzezera::setEnableManualColorPicking(bool on) {
    if (std::exchange(picking_, on) != on) LOG_I() << "set manual color picking: " << on;
    // Otherwise the next picking would inherit Overlay, and picksKeyColorByHand() would deny that
    // a key colour is being picked.
    if (!on) colorPickPurpose_ = KeyColor;
    tellChanges();
}

void VirtualCameraZeruzezera::endColorPicking() {
    // The check keeps callers such as setCamera() from telling the views about a picking that
    // wasn't going on.
    if (picking_) setEnableManualColorPicking(false);
}

void VirtualCameraZeruzezera::PauseApplyEffect() const {
    camera_.send(PAUSE_APPLY_EFFECT, None);
}

void VirtualCameraZeruzezera::endEffectPause() const {
    // The same message as in PauseApplyEffect(); only the argument makes it the end of the pause.
    camera_.send(PAUSE_APPLY_EFFECT, END_PLAIN_PICTURE);
}

// Beauty

void VirtualCameraZeruzezera::setBeautyFilterParams(int id, int strength) {
    // The selection comes first, because the strength setter takes no id and works on the selected
    // filter.
    filters_.setSelectId(id);
    filters_.setSelectIdStrength(strength);
}

void VirtualCameraZeruzezera::setBeautyTemplateParams(int id, int whitening, int smooth, int clear) {
    // As with the filters, the three setters below name no template, so the right one must be
    // selected before them.
    templates_.setSelectId(id);
    templates_.setSelectIdWhitening(whitening);
    templates_.setSelectIdSmooth(smooth);
    templates_.setSelectIdClear(clear);
}

}  // namespace Webcam

#include "moc_virtual_camera_zeruzezera.cpp"
