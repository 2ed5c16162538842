/*
 * Carries out changes to what is seen behind the person and keeps the camera's record, the service
 * and the library in step. A change of background is built as a complete Background value and goes
 * through choose(), while a change to a setting goes through adjust(), which edits the record and
 * sends only what differs. Both end in finish(). Two values must be told apart: own() is what the
 * camera's record says, and chosen() is what applies now, which can be another background standing
 * in for it.
 */
#include "desktop/virtual_camera/effects/background_effect.h"

#include <QFileInfo>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/files.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/effects/green_screen.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using korva::vcam::blurStrengthIn;

// A file whose type can't be determined counts as a picture, since only a result of 0 together
// with the video type makes it a video.
bool isVideo(const QString& file) {
    quint8 type = Helper::Image;
    return Helper::GetMediaType(file, type) == 0 && type == Helper::Video;
}

ControlType kindFor(const LibraryBackground& background) {
    // The green screen comes before the file's type: a video behind a green screen is
    // USE_CHROMA_KEY too.
    if (background.greenScreen) return USE_CHROMA_KEY;
    return isVideo(background.path) ? USE_BACKGROUND_REPLACE_VIDEO : USE_BACKGROUND_REPLACE_IMAGE;
}

/// Support looks for these lines in the log.
void logChoice(const Background& before, const Background& now) {
    if (now.isBlur()) LOG_I() << "enter setEnableBlurred Success";
    if (now.isReplaced()) {
        LOG_I() << (now.kind == USE_CHROMA_KEY ? "USE_CHROMAKEY" : ControlType_Name(now.kind));
        LOG_I() << "enter black replace success";
    }
    // The exit lines are written only when the room becomes visible. A change from blur to a
    // picture logs just the enter lines of the picture.
    if (now.hidesRoom()) return;
    if (before.isBlur()) LOG_I() << "exit setEnableBlurred Success";
    if (before.isReplaced()) LOG_I() << "exit black replace success";
}

QVariantMap blurProperties(const VirtualCamParam& record) {
    constexpr std::array kNames{"blur", "blur_pro", "bokeh"};
    if (!record.enable_bokeh) return {{"background_blur", 0.0}, {"background_type", ""}};
    // Every mode but the standard one shares blur_radius_pro. A radius of 45 is reported as 0.45.
    // The names above are indexed by the mode, so their order must follow that of the modes, and a
    // new mode needs a name as well.
    const int radius = record.blur_mode == kStandardBlur ? record.blur_radius : record.blur_radius_pro;
    return {{"background_blur", radius / 100.0}, {"background_type", kNames.at(record.blur_mode)}};
}

QVariantMap beautyProperties(const VirtualCamParam& record) {
    const bool on = !record.beaty_name.empty();
    return {{"beauty_switch", on ? "enable" : "disable"},
            {"template_name", on ? QString::fromStdString(record.beaty_name) : "None"},
            {"beauty_number", on ? record.beaty_strength : 0}};
}

}  // namespace

// The choice

void BackgroundEffect::choose(const Background& wanted, int id, Marking marking) {
    if (!camera_.record()) return;
    // Must come before the record changes, because chosen() would then already return the new
    // background.
    logChoice(chosen(), wanted);
    camera_.chooseBackground(wanted, id);
    send(wanted);
    // Reads the record, so it has to follow chooseBackground(). It also precedes finish(), whose
    // usage event takes the background's name from the library's current selection.
    markInLibrary();
    finish(marking);
}

void BackgroundEffect::bareRoom(Marking marking) {
    // Starts from the camera's own values and changes only the kind, so the file, the key and the
    // blur settings are handed on unchanged. The id -1 stands for no library background.
    Background wanted = own();
    wanted.kind = USE_NORMAL;
    choose(wanted, -1, marking);
}

void BackgroundEffect::bareRoomByPreset() {
    if (!camera_.inCall()) bareRoom(kByPreset);
}

void BackgroundEffect::blur(int mode, Marking marking) {
    if (mode < kStandardBlur || mode > kProBlur) return;  // The remote control can send any number.
    Background wanted = own();
    wanted.kind = USE_BACKGROUND_BLUR;
    wanted.blurMode = BlurMode{mode};
    // Each mode has its own field for the strength, so a change of mode brings back the strength
    // last stored for that mode.
    wanted.strength = camera_.values().*blurStrengthIn(wanted.blurMode);
    choose(wanted, -1, marking);
}

void BackgroundEffect::blurInstead(Marking marking) {
    choose(blurred(own(), korva::vcam::kUsualBlur), -1, marking);
}

void BackgroundEffect::replace(LibraryBackground background, Marking marking) {
    // Resolved before the check, so that the file tested is the one that will be sent, after the
    // mapping of old paths and the choice for upright output.
    background.path = fileFor(background);
    if (!QFileInfo::exists(background.path)) return blurInstead(marking);
    // The stored id may be another background's by now: the user's get new ones at every start.
    const int id = library_.presentId(background.id, background.path);
    Background wanted = own();
    wanted.kind = kindFor(background);
    wanted.file = background.path.toStdString();
    // If the library has no present id for the file, the id that came with the background is kept.
    choose(wanted, id < 0 ? background.id : id, marking);
}

/// Most built-in pictures have another one for upright output, and a video has moved.
QString BackgroundEffect::fileFor(const LibraryBackground& background) const {
    return AdjustBackgroundPathForResolution(MapLegacyDefaultVideo(background.path), background.id,
                                             vertical_);
}

LibraryBackground BackgroundEffect::stored() const {
    const VirtualCamParam& record = camera_.values();
    // The path comes from chosen(), but the id and the green screen flag come straight from the
    // record.
    return {.id = record.blackground_replace_id,
            .path = MapLegacyDefaultVideo(QString::fromStdString(chosen().file)),
            .greenScreen = record.chromaKeyEnabled};
}

void BackgroundEffect::setGreenScreen(bool on, Marking marking) {
    marking.report = false;
    VirtualCamParam* const record = camera_.record();
    LOG_I() << "setChromaKeyEnabled: " << on;
    // Setting the present value again ends here, so nothing is sent and the preset isn't left.
    if (!record || record->chromaKeyEnabled == on) return;
    LibraryBackground background = stored();
    background.greenScreen = on;
    if (chosen().isReplaced()) {
        // Checked here because replace() would answer a missing file with a blur, although only
        // the switch was turned.
        if (QFileInfo::exists(background.path)) replace(background, marking);
    } else if (!on) {
        // No picture or video is in use, so only the flag is cleared. Switching on is ignored in
        // this state.
        adjust(marking, [](VirtualCamParam& edited) { edited.chromaKeyEnabled = false; });
    }
}

void BackgroundEffect::restore(Marking marking) {
    const Background wanted = chosen();
    // Can only withdraw the report, never ask for one: a bare room isn't reported, whatever the
    // caller wanted.
    marking.report &= wanted.hidesRoom();
    // A picture or video goes through replace() again, so that its file and library id are looked
    // up anew. Other kinds need no lookup and are sent as they are.
    wanted.isReplaced() ? replace(stored(), marking) : choose(wanted, -1, marking);
}

void BackgroundEffect::followCamera() {
    const Marking marking{.report = chosen().hidesRoom()};
    // If the file had to be replaced, choose() has already marked the library and finished the
    // change; going on would report it twice.
    if (followFile(marking)) return;
    markInLibrary();
    finish(marking);
}

/// Whether the background needs another file than it has.
bool BackgroundEffect::followFile(Marking marking) {
    if (!chosen().isReplaced()) return false;
    const QString file = fileFor(stored());
    // Two cases lead to replace(). Output that has turned upright may call for a different path
    // than the stored one, and a path that is still right may have lost its file, which ends in a
    // blur.
    const bool isPresent = file.toStdString() == own().file && QFileInfo::exists(file);
    if (!isPresent) replace(stored(), marking);
    return !isPresent;
}

// Its settings

void BackgroundEffect::adjust(Marking marking, const std::function<void(VirtualCamParam&)>& edit) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    // A copy, since the edit works on the record in place. It shows whether anything changed and
    // which commands are needed; an edit without effect is neither sent, saved nor reported.
    const VirtualCamParam before = *record;
    edit(*record);
    if (*record == before) return;
    sendDifference(backgroundOf(before), backgroundOf(*record));
    camera_.saveSoon();
    finish(marking);
}

int BackgroundEffect::strength(BlurMode mode) const {
    const Background shown = chosen();
    return shown.isBlur() && shown.blurMode == mode ? shown.strength : camera_.values().*blurStrengthIn(mode);
}

void BackgroundEffect::setStrength(BlurMode mode, int strength, Marking marking) {
    Background shown = chosen();
    // adjust() edits only the camera's own record and would miss a background that stands in for
    // it. Such a background is therefore chosen as a whole with the new strength.
    if (shown != own() && shown.blurMode == mode) {
        shown.strength = strength;
        return choose(shown, -1, marking);
    }
    adjust(marking, [&](VirtualCamParam& record) {
        const bool changed = std::exchange(record.*blurStrengthIn(mode), strength) != strength;
        if (changed && mode == kStandardBlur) LOG_I() << "SetBlurRadius" << strength;
    });
}

void BackgroundEffect::setSpot(bool on) {
    adjust(kByPreset, [&](VirtualCamParam& record) { record.enable_spot = on; });
}

void BackgroundEffect::setKey(const ChromaKeyConfig& key, Marking marking) {
    marking.report = false;
    // While the green screen isn't in use, sendDifference() sends no key, so the new one is only
    // stored.
    adjust(marking, [&](VirtualCamParam& record) {
        rememberKey(key, record);
        Background edited = backgroundOf(record);
        edited.key = key;
        storeBackground(edited, record);
    });
}

void BackgroundEffect::finish(Marking marking) const {
    // The event is built from the record, so callers must have stored their change before they
    // call finish(). The views are told last.
    if (marking.report) report();
    camera_.finishChange(marking);
    changed_();
}

// The camera's picture

bool BackgroundEffect::resting() const {
    const auto camera = camera_.camera();
    if (!camera || !chosen().hidesRoom()) return false;
    const VideoMode mode = camera->modes().mode();
    // In a whiteboard mode the background rests in any case, in the other modes of this group only
    // while nothing stands in for the camera's own.
    return showsBoardOrDesk(mode) && (isSmartWhiteBoard(mode) || !camera_.standsIn());
}

void BackgroundEffect::setVertical(bool vertical) {
    // Set first, since fileFor() reads it when followFile() looks for the right file. If the path
    // stays the same and the file is there, nothing is sent.
    vertical_ = vertical;
    followFile(kByPreset);
}

// The service

void BackgroundEffect::send(const Background& background) const {
    switch (background.kind) {
        case USE_NORMAL:
            return camera_.send(USE_NORMAL, END_BACKGROUND);
        case USE_BACKGROUND_BLUR:
            return camera_.send(USE_BACKGROUND_BLUR, CHANGE_BOKEH_MODE, std::to_string(background.blurMode),
                                std::to_string(background.strength));
        case USE_CHROMA_KEY:
            camera_.send(USE_CHROMA_KEY, CHROMA_KEY_BACKGROUD_IMAGE, background.file);
            // Without an earlier key to compare with, the colour and all parameters are sent.
            return sendKey(background.key);
        default:
            return camera_.send(background.kind, IMAGE_VIDEO_PATH, background.file);
    }
}

void BackgroundEffect::sendDifference(const Background& before, const Background& now) const {
    if (now.kind == USE_CHROMA_KEY) return sendKey(now.key, &before.key);
    // Plain pictures, videos and the bare room have no settings to send; an edit made meanwhile
    // stays in the record.
    if (now.kind != USE_BACKGROUND_BLUR) return;
    if (now.strength != before.strength)
        camera_.send(now.kind, ADJUST_BLUR_RADIUS, std::to_string(now.strength));
    if (now.spot != before.spot) camera_.send(now.kind, ENABLE_SPOT, now.spot ? "1" : "0");
}

/// All of it, or what differs from the one before. A picture may be keyed between two commands: the screen
/// stays hidden in it, since the new colour goes while the wider similarity holds.
void BackgroundEffect::sendKey(const ChromaKeyConfig& key, const ChromaKeyConfig* before) const {
    const bool newColor = !before || before->keyColor != key.keyColor;
    // With a new colour and similarity falling from 40 to 20, the colour goes first, while 40
    // still holds. Rising from 20 to 40, the parameters go first and the colour last, so that 40
    // holds already. Without an earlier key the colour is sent last.
    const bool colorFirst = before && newColor && key.similarity < before->similarity;
    if (colorFirst) camera_.send(USE_CHROMA_KEY, CHROMA_KEY_COLOR, key.keyColor);
    for (const KeyParameter& parameter : kKeyParameters)
        if (!before || before->*parameter.value != key.*parameter.value)
            camera_.send(USE_CHROMA_KEY, parameter.command, std::to_string(key.*parameter.value));
    if (newColor && !colorFirst) camera_.send(USE_CHROMA_KEY, CHROMA_KEY_COLOR, key.keyColor);
}

void BackgroundEffect::markInLibrary() const {
    const LibraryBackground background = stored();
    const int id = chosen().isReplaced() ? library_.presentId(background.id, background.path) : -1;
    // A negative id, for a blur, a bare room or a file the library doesn't know, clears the
    // selection. Pausing comes after selecting because it acts on the current item.
    id < 0 ? library_.ClearSelection() : library_.SelectItem(id);
    if (resting()) library_.PauseCurrentItem();
}

// Usage events

QVariantMap BackgroundEffect::usageProperties(const VirtualCamParam& record) const {
    QVariantMap properties{
        {"background_number", library_.imageBackgroundCount()},
        {"background_format", record.enable_backgroup_replace ? library_.currentBackgroundName() : QString()},
        {"virtual_cam_status", record.use_virtual}};
    properties.insert(blurProperties(record));
    properties.insert(beautyProperties(record));
    return properties;
}

void BackgroundEffect::report(const QString& action) const {
    QVariantMap properties = usageProperties(camera_.values());
    if (!action.isEmpty()) properties["current_type"] = action;
    camera_.report("finish_background", std::move(properties));
}

}  // namespace Webcam
