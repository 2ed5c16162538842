#include "desktop/remote/bridge/page_values.h"

#include <cmath>

#include "desktop/areas/forbidden/track_forbidden_area_surface.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/mode_buttons.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/bridge/device_snapshot.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {
namespace {

using Areas = TrackForbiddenAreaSurface;
using Blur = BackgroundBlurViewModel;
using Camera = CameraKorva;
using Change = ValueChangeNotification;
using Effects = VirtualCameraZeruzezera;
using Filters = BeautyInfoRoleViewModel;
using Looks = ImageParamZeruzezera;
using Preview = CameraPreviewer;
using Ptz = PtzZeruzezera;
using Templates = BeautyTemplateInfoRoleViewModel;

constexpr Asker kPage = Asker::RemoteControl;

/// Puts a value into the message's field for its type.
struct Put {
    Change& change;

    template <class Plain>
    requires std::is_arithmetic_v<Plain>
    void operator()(Plain value) const { change.set_newvalue(value_text::from(value)); }
    void operator()(const std::string& value) const { change.set_newvalue(value); }
    void operator()(const PTZParam& value) const { *change.mutable_ptzparam() = value; }
    void operator()(const BeautyParam& value) const { *change.mutable_beautyparam() = value; }
    void operator()(const MakeupParam& value) const { *change.mutable_makeupparam() = value; }
    void operator()(const GreenScreenParam& value) const { *change.mutable_greenscreenparam() = value; }
};

/// What the page has sent, as a setter takes it.
struct Sent {
    const Change& change;

    operator bool() const { return value_text::toTruth(change.newvalue()); }
    operator int() const { return value_text::toInteger(change.newvalue()); }
    operator const PTZParam&() const { return change.ptzparam(); }
    operator const BeautyParam&() const { return change.beautyparam(); }
    operator const MakeupParam&() const { return change.makeupparam(); }
    operator const GreenScreenParam&() const { return change.greenscreenparam(); }
};

// The parts of a row, which take members of the object, or functions that get it.
template <class Object, class Get>
auto get(Object& object, Get get) {
    return [&object, get](Change& change) { Put{change}(std::invoke(get, object)); };
}
template <class Object, class... Signals>
auto on(const Object& object, Signals... changed) {
    return [&object, changed...](const QObject& listener, const std::function<void()>& tell) {
        (QObject::connect(&object, changed, &listener, tell, Qt::QueuedConnection), ...);
    };
}
template <class Object, class Set>
auto set(Object& object, Set set) {
    return [&object, set](const Change& change) { std::invoke(set, object, Sent{change}); };
}
template <class Apply>
PageValue command(ParamType type, Apply apply) {
    return {.type = type, .apply = apply};
}

// Motion

/// What isn't a number counts as 0.
double within(double value, double least, double most) {
    return std::clamp(std::isnan(value) ? 0 : value, least, most);
}

PTZParam hostPosition(const Camera& camera) {
    PTZParam record;
    record.set_hostptzx(camera.ptz().hostPTZX());
    record.set_hostptzy(camera.ptz().hostPTZY());
    return record;
}

void moveWindow(Ptz& ptz, const PTZParam& position) {
    ptz.setHostPTZX(within(position.hostptzx(), 0, 1));
    ptz.setHostPTZY(within(position.hostptzy(), 0, 1));
    ptz.setHostPTZ();
}

void turn(Ptz& ptz, const PTZParam& speeds) {
    ptz.movePanTilt(within(speeds.panspeed(), -1, 1), within(speeds.tiltspeed(), -1, 1), kPage);
}

void step(Ptz& ptz, const PTZParam& steps) {
    constexpr double kAny = std::numeric_limits<float>::max();  // The camera limits the speed.
    ptz.addPanTilt(within(steps.panvalue(), -kAny, kAny), within(steps.tiltvaule(), -kAny, kAny), kPage);
}

void setZoom(Ptz& ptz, int percent) {
    ptz.setZoom(percent / 100.0);
}

void setPitch(Ptz& ptz, int degrees) {
    ptz.setPitch(std::clamp(degrees, 10, 80));  // The ends of the window's slider; the setter has none.
}

void setVideoMode(Camera& camera, const Preview& preview, VideoMode mode) {
    if (mode == VideoMode::AutoTracking) {
        camera.setDefaultTrackMode(0);
        camera.autoTrackClicked(CameraKorva::H5);
    } else if (mode == VideoMode::AutoFraming) {
        camera.setDefaultTrackMode(1);
        camera.autoFramingClicked(CameraKorva::H5);
    } else if (mode == VideoMode::DeskView && preview.isVerticalResolution()) {
        emit camera.showToast("bottom_smartfupai_disable");
    } else {
        camera.buttons().choose(mode, kPage);
    }
}

// The preview

bool isPreviewing(const Camera& camera, const Preview& preview) {
    if (preview.state() == PreviewState::PreviewOccupied)
        return !camera.autoTrackingMode() && camera.selectingPerson();
    return preview.state() == PreviewState::PreviewNull || preview.previewing();
}

std::string orientation(const Camera& camera, const Preview& preview) {
    return preview.isVerticalResolution() || camera.forcedVertical() ? "vertical" : "horizontal";
}

// Effects

/// Their sliders end there; the setters take any number.
int percent(int strength) {
    return std::clamp(strength, 0, 100);
}

int blurRadius(const Effects& effects) {
    return effects.blurredMode() == kStandardBlur ? effects.blurRadius() : effects.blurRadiusPro();
}

void setBlurRadius(Effects& effects, int radius) {
    effects.blurredMode() == kStandardBlur ? effects.setBlurRadius(percent(radius))
                                           : effects.setBlurRadiusPro(percent(radius));
}

/// A background that has been deleted meanwhile leaves the effect as it is, which may be hiding the room.
void replaceBackground(Preview& preview, Effects& effects, int id) {
    const QStandardItem* const background = effects.backgroundSingleton()->find(id);
    if (!background) return;
    preview.setVirtual(true);
    effects.backgroundReplace(true, id, background->data(BackgroundTemplateManager::LocalSource).toString());
}

void deleteBackground(Effects& effects, int id) {
    const QStandardItem* const background = effects.backgroundSingleton()->find(id);
    if (background && BackgroundTemplateManager::isUsers(background)) effects.removeCustomReplace(id);
}

constexpr int kOnlySelect = -1;

BeautyParam beauty(const Templates& templates) {
    BeautyParam record;
    record.set_beatyid(templates.selectId());
    record.set_whitening(templates.selectIdWhitening());
    record.set_smooth(templates.selectIdSmooth());
    record.set_clear(templates.selectIdClear());
    record.set_enabled(templates.enable());
    return record;
}

void setBeauty(Effects& effects, const BeautyParam& beauty) {
    if (beauty.whitening() == kOnlySelect && beauty.smooth() == kOnlySelect && beauty.clear() == kOnlySelect)
        return effects.selectBeautyTemplate(beauty.beatyid());
    effects.setBeautyTemplateParams(beauty.beatyid(), percent(beauty.whitening()), percent(beauty.smooth()),
                                    percent(beauty.clear()));
}

MakeupParam makeup(const Filters& filters) {
    MakeupParam record;
    record.set_templateid(filters.selectId());
    record.set_intensity(filters.selectIdStrength());
    record.set_enabled(filters.enable());
    return record;
}

void setMakeup(Effects& effects, const MakeupParam& makeup) {
    if (makeup.intensity() == kOnlySelect) return effects.selectBeautyFilter(makeup.templateid());
    effects.setBeautyFilterParams(makeup.templateid(), percent(makeup.intensity()));
}

GreenScreenParam greenScreen(const Effects& effects) {
    GreenScreenParam record;
    record.set_enabled(effects.chromaKeyEnabled());
    record.set_color(effects.keyColor().name().toStdString());
    record.set_intensity(effects.similarity());
    record.set_smooth(effects.smoothness());
    record.set_remove(effects.spill());
    record.set_enhance(effects.edgeEnhancement());
    return record;
}

void setGreenScreen(Effects& effects, const GreenScreenParam& key) {
    effects.setChromaKeyEnabled(key.enabled());
    if (!key.enabled()) return;
    const QColor color = QColor::fromString(QString::fromStdString(key.color()));
    if (color.isValid() && color != effects.keyColor()) {
        effects.setKeyColor(color);
        effects.applyCurrentColorParams();
    }
    if (key.has_intensity()) effects.setSimilarity(percent(key.intensity()));
    if (key.has_smooth()) effects.setSmoothness(percent(key.smooth()));
    if (key.has_remove()) effects.setSpill(percent(key.remove()));
    if (key.has_enhance()) effects.setEdgeEnhancement(percent(key.enhance()));
}

// One row for each ParamType, and another one for each further object that changes the value.

std::vector<PageValue> programValues(const RemoteSubjects& subjects) {
    Areas& areas = subjects.forbiddenAreas;
    Effects& effects = subjects.effects;
    Blur& blur = effects.backgroundBlurViewModel();
    Filters& filters = effects.beautyInfoViewModel();
    Templates& templates = effects.beautyTemplateInfoViewModel();
    Looks& looks = subjects.controls.picture();
    Preview& preview = subjects.previewer;
    const Camera* const camera = subjects.cameras.camera();
    const auto unlessFirstModel = [&](const char* field) {
        return camera && camera->isOstrel() ? nullptr : field;
    };
    const auto replaced = [&](Change& change) {
        Put{change}(effects.isBackReplace() && preview.isVirtual());
    };
    /// For what only the virtual camera's picture shows.
    const auto effect = [&](auto set) {
        return [&, set](const Change& change) {
            preview.setVirtual(true);
            std::invoke(set, effects, Sent{change});
        };
    };
    return {
        {PARAM_PREVIEW_STATE, nullptr,
         [&cameras = subjects.cameras, &preview](Change& change) {
             Put{change}(isPreviewing(*cameras.camera(), preview));
         },
         on(preview, &Preview::stateChanged)},
        {PARAM_FRAME_RATE, nullptr,
         get(preview, [](const Preview& p) { return p.currentViewData().frameRate; }),
         on(preview, &Preview::curFormatChanged)},
        {PARAM_4K_RESOLUTION, "enable4KResolution", get(preview, &Preview::is4k),
         on(preview, &Preview::is4kChanged)},
        {PARAM_IS_VIRTUAL_CAMERA, "isVirtualCamera", get(preview, &Preview::isVirtual),
         on(preview, &Preview::isVirtualChanged)},
        {PARAM_TRACK_FIRBOIDDEN_AREA, "enableTrackForiddenArea", get(areas, &Areas::enterSettingPage),
         on(areas, &Areas::enterSettingPageChanged)},
        {PARAM_IMAGE_FILTER, unlessFirstModel("curImageFilter"), get(looks, &Looks::filterMode),
         on(looks, &Looks::filterModeChanged), set(looks.filters(), &ImgFilterManager::useFilter)},

        {PARAM_BLUR_SWITCH, unlessFirstModel("enableBackGroudBlur"), get(effects, &Effects::isBlurred),
         on(effects, &Effects::isBlurredChanged), effect(&Effects::setIsBlurred)},
        {PARAM_BLUR_MODE, unlessFirstModel("curBlurMode"), get(effects, &Effects::blurredMode),
         on(effects, &Effects::blurredModeChanged), effect(&Effects::setBlurredMode)},
        {PARAM_BLUR_RADIUS, unlessFirstModel("blurRadius"), get(effects, blurRadius),
         on(effects, &Effects::blurRadiusChanged, &Effects::blurRadiusProChanged,
            &Effects::blurredModeChanged),
         effect(setBlurRadius)},
        {PARAM_SUPPORT_SUPER_BOKEH, "supportSuperBokeh", get(effects, &Effects::supportSupperBokeh),
         on(effects, &Effects::supportSupperBokehChanged)},
        {PARAM_SUPPORT_4K_SUPER_BOKEH, "support4KSuperBokeh", get(blur, &Blur::support4KBokeh),
         on(blur, &Blur::support4KBokehChanged)},
        {PARAM_REPLACE_SWITCH, nullptr, replaced, on(effects, &Effects::isBackReplaceChanged),
         effect(&Effects::setIsBackReplace)},
        {PARAM_REPLACE_SWITCH, nullptr, replaced, on(preview, &Preview::isVirtualChanged)},
        {PARAM_REPLACE_INDEX, unlessFirstModel("replaceIndex"), get(effects, &Effects::currentBackgroundId),
         on(effects, &Effects::backgroundTemplateChanged),
         [&](const Change& change) { replaceBackground(preview, effects, Sent{change}); }},
        {PARAM_IMAGE_BEATY, "beautyParam", get(templates, beauty),
         on(templates, &Templates::selectIdChanged, &Templates::enableChanged,
            &Templates::selectIdWhiteningChanged, &Templates::selectIdSmoothChanged,
            &Templates::selectIdClearChanged),
         effect(setBeauty)},
        {PARAM_IMAGE_BEATY_TEMPLATE, "makeupParam", get(filters, makeup),
         on(filters, &Filters::selectIdChanged, &Filters::enableChanged, &Filters::selectIdStrengthChanged),
         effect(setMakeup)},
        {PARAM_SUPPORT_GREEN_SCREEN, "supportGreenScreen", get(effects, &Effects::supportChromaKey),
         on(effects, &Effects::supportChromaKeyChanged)},
        {PARAM_GREEN_SCREEN, "greenScreenParam", get(effects, greenScreen),
         on(effects, &Effects::chromaKeyEnabledChanged, &Effects::keyColorChanged,
            &Effects::similarityChanged, &Effects::smoothnessChanged, &Effects::spillChanged,
            &Effects::edgeEnhancementChanged),
         set(effects, setGreenScreen)},
        command(PARAM_CLOSE_BLUR_REPLACE,
                [&](const Change&) {  // Without an effect it means nothing, and the preset in use stays.
                    if (!effects.useVirtualParam()) effects.setEnableBlurred(false);
                }),
        command(PARAM_BACKGROUND_DETELE, set(effects, deleteBackground)),
        command(PARAM_AUTO_PICK_COLOR, [&](const Change&) { emit effects.keyColorNeeded(); }),
    };
}

std::vector<PageValue> cameraValues(const RemoteSubjects& subjects, Camera& camera) {
    Ptz& ptz = subjects.controls.ptz();
    Preview& preview = subjects.previewer;
    const auto tellOrientation = [&](Change& change) { Put{change}(orientation(camera, preview)); };
    return {
        {PARAM_ZOOM, nullptr, get(camera, snapshot::zoom), on(camera, &Camera::zoomChanged),
         set(ptz, setZoom)},
        {PARAM_VIDEO_MODE, nullptr, get(camera, &Camera::videoMode), on(camera, &Camera::videoModeChanged),
         [&](const Change& change) {
             setVideoMode(camera, preview, static_cast<VideoMode>(int(Sent{change})));
         }},
        {PARAM_DEFAULT_TRACK, nullptr, get(camera, &Camera::defaultTrackMode),
         on(camera, &Camera::defaultTrackModeChanged), set(camera, &Camera::setDefaultTrackMode)},
        {PARAM_HOST_PTZ_INFO, nullptr, get(camera, hostPosition), on(camera, &Camera::hostPTZChanged),
         set(ptz, moveWindow)},
        {PARAM_PITCH, nullptr, get(camera, [](const Camera& c) { return c.ptz().pitch(); }),
         on(camera, &Camera::pitchChanged), set(ptz, setPitch)},
        {PARAM_RESOLUTION, "resolution", tellOrientation, on(camera, &Camera::forcedVerticalChanged)},
        {PARAM_RESOLUTION, nullptr, tellOrientation, on(preview, &Preview::isVerticalResolutionChanged)},
        command(PATAM_PTZ_HOST, set(ptz, moveWindow)),
        command(PARAM_PTZ_MID, set(ptz, turn)),
        command(PARAM_PTZ_OP, set(ptz, step)),
        command(PARAM_RESET_PTZ, [&](const Change&) { ptz.resetPTZ(kPage); }),
        command(PARAM_IMAGE_TEMPLATE,
                set(subjects.controls.picture(), [](Looks& looks, int id) { looks.useImageTemplate(id); })),
        command(PARAM_IMAGEPARAM_RESET,
                [&](const Change&) {
                    camera.settings().resetImageSettings(kPage);
                    camera.events().remoteImageAdjusted(true);
                }),
    };
}

}  // namespace

std::vector<PageValue> pageValues(const RemoteSubjects& subjects) {
    std::vector<PageValue> values = programValues(subjects);
    if (Camera* const camera = subjects.cameras.camera())
        for (PageValue& value : cameraValues(subjects, *camera)) {
            value.ofCamera = true;
            values.push_back(std::move(value));
        }
    return values;
}

PageValue pageValue(const RemoteSubjects& subjects, ParamType type) {
    const std::vector<PageValue> values = pageValues(subjects);
    const auto value = std::ranges::find(values, type, &PageValue::type);
    return value != values.end() ? *value : PageValue{type};
}

}  // namespace Webcam
