/*
 * Passes picture settings between views and the active camera. Reads and writes go through
 * value(), told() and set(), which ask for the camera each time and cope when there is none.
 * setCamera() links the camera's signals to this object's own and emits them once. A preset comes
 * back in steps: template, focus and, after a delay, the tone curve, which goes through the
 * SplineManager that also takes the user's edits. Its edit count shows whether the user has
 * changed the curve in the meantime.
 */
#include "desktop/camera_controls/picture/image_param_zeruzezera.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/curve/spline_manager.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using Signal = void (ImageParamZeruzezera::*)();

/// So long a template takes the camera, and it would undo a curve that came before.
constexpr auto kTemplateDelay = 1000ms;
// Has to stay longer than kTemplateDelay, or the template could undo the preset's curve.
constexpr auto kCurveDelay = 1100ms;

/// These change only with the camera. Views must hear of them before the values that lie in them.
constexpr Signal kRanges[] = {
    &ImageParamZeruzezera::whiteBalanceMinChanged,
    &ImageParamZeruzezera::whiteBalanceMaxChanged,
    &ImageParamZeruzezera::isoListChanged,
    &ImageParamZeruzezera::minManualFocusValueChanged,
    &ImageParamZeruzezera::maxManualFocusValueChanged,
    &ImageParamZeruzezera::shutterListChanged,
};

// A camera value that views watch needs its pair here, or they would miss both its changes and the
// switch to another camera.
constexpr std::pair<void (CameraKorva::*)(), Signal> kRelayed[] = {
    {&CameraKorva::autoExposureChanged, &ImageParamZeruzezera::autoExposureChanged},
    {&CameraKorva::isoChanged, &ImageParamZeruzezera::isoChanged},
    {&CameraKorva::shutterChanged, &ImageParamZeruzezera::shutterChanged},
    {&CameraKorva::compensationChanged, &ImageParamZeruzezera::compensationChanged},
    {&CameraKorva::autoWhiteBalanceChanged, &ImageParamZeruzezera::autoWhiteBalanceChanged},
    {&CameraKorva::whiteBalanceChanged, &ImageParamZeruzezera::whiteBalanceChanged},
    {&CameraKorva::brightnessChanged, &ImageParamZeruzezera::brightnessChanged},
    {&CameraKorva::contrastChanged, &ImageParamZeruzezera::contrastChanged},
    {&CameraKorva::saturationChanged, &ImageParamZeruzezera::saturationChanged},
    {&CameraKorva::sharpeningLevelChanged, &ImageParamZeruzezera::sharpeningLevelChanged},
    {&CameraKorva::autoFocusCheckStateChanged, &ImageParamZeruzezera::autoFocusCheckStateChanged},
    {&CameraKorva::manualFocusValueChanged, &ImageParamZeruzezera::manualFocusValueChanged},
    {&CameraKorva::hdrCheckedStateChanged, &ImageParamZeruzezera::hdrCheckedStateChanged},
};

}  // namespace

ImageParamZeruzezera::ImageParamZeruzezera(SplineManager& curve) : curve_(curve) {
    connect(&filters_, &ImgFilterManager::filterModeChanged, this, &ImageParamZeruzezera::filterModeChanged);
}

void ImageParamZeruzezera::setCamera(std::shared_ptr<CameraKorva> camera) {
    camera_.replace(camera, *this);
    filters_.setCamera(camera);
    if (!camera) return;
    connect(&camera->looks(), &CameraLooks::templatesChanged, camera_.term(),
            [this] { emit imageTemplateInfoChanged(); });
    for (const Signal range : kRanges)
        emit(this->*range)();
    // Emitted once by hand, because another camera can have other values without any of them
    // having changed in it.
    for (const auto& [ofCamera, own] : kRelayed) {
        connect(camera.get(), ofCamera, this, own);
        emit(this->*own)();
    }
    emit imageTemplateInfoChanged();
}

double ImageParamZeruzezera::value(CameraSetting setting, double otherwise) const {
    const auto camera = camera_.lock();
    return camera ? camera->settings().value(setting) : otherwise;
}

void ImageParamZeruzezera::set(CameraSetting setting, double value) {
    if (const auto camera = camera_.lock()) camera->settings().set(setting, value);
}

Reading ImageParamZeruzezera::told(CameraSetting setting) const {
    const auto camera = camera_.lock();
    return camera ? camera->settings().told(setting) : Reading();
}

QList<int> ImageParamZeruzezera::isoList() const {
    // One entry, so that place 0, which iso() gives without a camera, exists.
    if (!camera_.lock()) return {1};
    return {isoValues().begin(), isoValues().end()};
}

QList<double> ImageParamZeruzezera::shutterList() const {
    if (!camera_.lock()) return {1.0};
    return {shutterSpeeds().begin(), shutterSpeeds().end()};
}

/// The nearest entry; of two, the lower.
int ImageParamZeruzezera::isoIndexFor(int iso) const {
    const QList<int> list = isoList();
    const auto distance = [iso](int entry) { return std::abs(entry - iso); };
    // min_element() keeps the first of equals: with entries 100 and 200, 150 is 50 from both and
    // gets place 0.
    return static_cast<int>(std::ranges::min_element(list, {}, distance) - list.begin());
}

/// The list goes from the shortest time to the longest. Between two entries the longer time is taken, but
/// between the first two the shorter.
int ImageParamZeruzezera::shutterIndexFor(int denominator) const {
    const QList<double> list = shutterList();
    // In a list of 1000, 500 and 250, a typed 600 gives place 0.
    if (list.size() < 2 || denominator > list[1]) return 0;
    // In that same list 300 gives place 2, the 250. A number below all entries finds none and gets
    // the last place.
    const auto longEnough = std::ranges::find_if(list, [=](double entry) { return entry <= denominator; });
    return static_cast<int>(std::min(longEnough - list.begin(), list.size() - 1));
}

void ImageParamZeruzezera::resetImageSettings() {
    if (const auto camera = camera_.lock()) camera->settings().resetImageSettings();
}

// Presets

void ImageParamZeruzezera::useImageInfo(const ImageInfo& info, const Refused& refused) {
    const auto camera = camera_.lock();
    if (!camera) return;
    if (camera->can(Capability::ImageTemplate)) useImageTemplate(info.image_template_id, refused);
    camera->settings().set(CameraSetting::AutoFocus, info.enable_auto_focus, Asker::Preset);
    // The position is set only with autofocus off, and after it is switched off.
    if (!info.enable_auto_focus)
        camera->settings().set(CameraSetting::ManualFocus, info.manual_focus_value, Asker::Preset);
    // The count is taken now and compared after the delay. If it differs, init() stores a move
    // still waiting, reads the file and sends that curve again.
    const auto applyCurve = [=, this, points = info.exposure_curve, edits = curve_.edits()] {
        if (curve_.edits() != edits) return curve_.init();  // The user's newer one stays.
        curve_.ApplyExposureCurve(points, [=](bool taken) {
            // This can be a second call of `refused`, after the one for the template.
            if (!taken) refused({"right_img_exposure_curve"});
        });
    };
    camera_.perform({.ended = [=, this](const QStringList&) { camera_.later(kCurveDelay, applyCurve); }});
}

void ImageParamZeruzezera::useImageTemplate(int id, const Refused& refused) {
    const auto camera = camera_.lock();
    // A negative id means no template, and `refused` isn't called.
    if (!camera || id < 0) return;
    const auto use = [&looks = camera->looks(), id] {
        // The second question is asked only if the first call fails: a template the camera lacks
        // counts as done, not as refused.
        return looks.useImageTemplate(id) || looks.lacksTemplate(id);
    };
    camera_.perform({.steps = {{"right_img_color", use}}, .ended = [=, this](const QStringList& missing) {
                         refused(missing);
                         camera_.later(kTemplateDelay, [this] {
                             // Asks for the camera again, as it may have gone during the delay.
                             if (const auto still = camera_.lock()) still->settings().readPictureAgain();
                         });
                     }});
}

}  // namespace Webcam

#include "moc_image_param_zeruzezera.cpp"
