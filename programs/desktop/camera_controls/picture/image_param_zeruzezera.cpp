#include "desktop/camera_controls/picture/image_param_zeruzezera.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera_controls/curve/spline_manager.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using Signal = void (ImageParamZeruzezera::*)();

constexpr double kMiddle = 0.5;
/// A template takes the camera a second, and would undo a curve that came before.
constexpr auto kCurveDelay = 1100ms;

CameraPicture& picture(CameraKorva& camera) {
    return camera.picture();
}

/// These change only with the camera. Views must hear of them before the values that lie in them.
constexpr Signal kRanges[] = {
    &ImageParamZeruzezera::whiteBalanceMinChanged,
    &ImageParamZeruzezera::whiteBalanceMaxChanged,
    &ImageParamZeruzezera::isoListChanged,
    &ImageParamZeruzezera::minManualFocusValueChanged,
    &ImageParamZeruzezera::maxManualFocusValueChanged,
    &ImageParamZeruzezera::shutterListChanged,
};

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
    for (const Signal range : kRanges)
        emit(this->*range)();
    for (const auto& [ofCamera, own] : kRelayed) {
        connect(camera.get(), ofCamera, this, own);
        emit(this->*own)();
    }
    emit imageTemplateInfoChanged();
}

bool ImageParamZeruzezera::autoExposure() const {
    return camera_.ask(picture, &CameraPicture::autoExposure, true);
}

void ImageParamZeruzezera::setAutoExposure(bool on) {
    camera_.tell(picture, &CameraPicture::setAutoExposure, on, Asker::User);
}

int ImageParamZeruzezera::iso() const {
    return camera_.ask(picture, &CameraPicture::isoIndex, 0);
}

void ImageParamZeruzezera::setIso(int index) {
    camera_.tell(picture, &CameraPicture::setIso, index, Asker::User);
}

int ImageParamZeruzezera::shutter() const {
    return camera_.ask(picture, &CameraPicture::shutterIndex, 0);
}

void ImageParamZeruzezera::setShutter(int index) {
    camera_.tell(picture, &CameraPicture::setShutter, index, Asker::User);
}

float ImageParamZeruzezera::compensation() const {
    return camera_.ask(picture, &CameraPicture::compensation, 0.0F);
}

void ImageParamZeruzezera::setCompensation(float value) {
    camera_.tell(picture, &CameraPicture::setCompensation, value, Asker::User);
}

QList<int> ImageParamZeruzezera::isoList() const {
    return camera_.ask(picture, &CameraPicture::isoList, QList<int>{1});
}

QList<double> ImageParamZeruzezera::shutterList() const {
    return camera_.ask(picture, &CameraPicture::shutterList, QList<double>{1.0});
}

bool ImageParamZeruzezera::autoWhiteBalance() const {
    return camera_.ask(picture, &CameraPicture::autoWhiteBalance, true);
}

void ImageParamZeruzezera::setAutoWhiteBalance(bool on) {
    camera_.tell(picture, &CameraPicture::setAutoWhiteBalance, on, Asker::User);
}

int ImageParamZeruzezera::whiteBalance() const {
    return camera_.ask(picture, &CameraPicture::whiteBalance, 0);
}

void ImageParamZeruzezera::setWhiteBalance(int value) {
    camera_.tell(picture, &CameraPicture::setWhiteBalance, value, Asker::User);
}

int ImageParamZeruzezera::whiteBalanceMin() const {
    return camera_.ask(picture, &CameraPicture::whiteBalanceMin, 0);
}

int ImageParamZeruzezera::whiteBalanceMax() const {
    return camera_.ask(picture, &CameraPicture::whiteBalanceMax, 0);
}

double ImageParamZeruzezera::brightness() const {
    return camera_.ask(picture, &CameraPicture::brightness, kMiddle);
}

void ImageParamZeruzezera::setBrightness(double value) {
    camera_.tell(picture, &CameraPicture::setBrightness, value, Asker::User);
}

double ImageParamZeruzezera::contrast() const {
    return camera_.ask(picture, &CameraPicture::contrast, kMiddle);
}

void ImageParamZeruzezera::setContrast(double value) {
    camera_.tell(picture, &CameraPicture::setContrast, value, Asker::User);
}

double ImageParamZeruzezera::saturation() const {
    return camera_.ask(picture, &CameraPicture::saturation, kMiddle);
}

void ImageParamZeruzezera::setSaturation(double value) {
    camera_.tell(picture, &CameraPicture::setSaturation, value, Asker::User);
}

double ImageParamZeruzezera::sharpeningLevel() const {
    return camera_.ask(picture, &CameraPicture::sharpeningLevel, kMiddle);
}

void ImageParamZeruzezera::setSharpeningLevel(double value) {
    camera_.tell(picture, &CameraPicture::setSharpeningLevel, value, Asker::User);
}

bool ImageParamZeruzezera::autoFocusChecked() const {
    return camera_.ask(picture, &CameraPicture::autoFocusChecked, false);
}

void ImageParamZeruzezera::setAutoFocusChecked(bool on) {
    camera_.tell(picture, &CameraPicture::setAutoFocusCheckedImp, on, Asker::User);
}

double ImageParamZeruzezera::manualFocusValue() const {
    return camera_.ask(picture, &CameraPicture::manualFocusValue, 0.0);
}

void ImageParamZeruzezera::setManualFocusValue(double value) {
    camera_.tell(picture, &CameraPicture::setManualFocusValueImp, static_cast<int>(value), Asker::User);
}

double ImageParamZeruzezera::minManualFocusValue() const {
    return camera_.ask(picture, &CameraPicture::minManualFocusValue, 0.0);
}

double ImageParamZeruzezera::maxManualFocusValue() const {
    return camera_.ask(picture, &CameraPicture::maxManualFocusValue, 0.0);
}

bool ImageParamZeruzezera::hdrChecked() const {
    const auto camera = camera_.lock();
    return camera && camera->hdrChecked();
}

void ImageParamZeruzezera::setHdrChecked(bool on) {
    if (const auto camera = camera_.lock()) camera->setHdrChecked(on);
}

/// The nearest entry; of two, the lower.
int ImageParamZeruzezera::isoIndexFor(int iso) const {
    const QList<int> list = isoList();
    const auto distance = [iso](int entry) { return std::abs(entry - iso); };
    return static_cast<int>(std::ranges::min_element(list, {}, distance) - list.begin());
}

/// The list goes from the shortest time to the longest. Between two entries the longer time is taken, but
/// between the first two the shorter.
int ImageParamZeruzezera::shutterIndexFor(int denominator) const {
    const QList<double> list = shutterList();
    if (list.size() < 2 || denominator > list[1]) return 0;
    const auto longEnough = std::ranges::find_if(list, [=](double entry) { return entry <= denominator; });
    return static_cast<int>(std::min(longEnough - list.begin(), list.size() - 1));
}

void ImageParamZeruzezera::resetImageSettings() {
    camera_.tell(picture, &CameraPicture::resetImageSettings, Asker::User);
}

// Presets

ImageInfo ImageParamZeruzezera::addCurrentImageInfo(int id, const QString& name) {
    const auto camera = camera_.lock();
    if (!camera) return {};
    const bool hasTemplates = camera->supportImageTemplate();
    if (hasTemplates && !storeTemplate(*camera, id, name)) return {};
    return {.image_template_id = hasTemplates ? id : -1,
            .enable_auto_focus = autoFocusChecked(),
            .manual_focus_value = static_cast<int>(manualFocusValue()),
            .exposure_curve = SplineManager::LoadExposureCurve(*camera)};
}

bool ImageParamZeruzezera::storeTemplate(CameraKorva& camera, int id, const QString& name) {
    constexpr int kStore = 1;
    uvc::UVCCameraExtendZeruzezera& vendor = *camera.GetExtendZeruzezera();
    const QString label = QString::number(id) + ' ' + name;
    vendor.SetImageTemplate(id, label.toStdString());
    vendor.SetImageTemplateInfo(id, kStore);
    if (uvc::UVCTemplateInfo stored; !vendor.GetImageTemplateInfo(stored)) {
        LOG_I() << "get image template info err";
        return false;
    }
    camera.looks().setImageTemplateName(id, label);
    emit imageTemplateInfoChanged();
    return true;
}

void ImageParamZeruzezera::useImageInfo(const ImageInfo& info) {
    const auto camera = camera_.lock();
    if (!camera) return;
    if (camera->supportImageTemplate()) useImageTemplate(info.image_template_id);
    camera->picture().setAutoFocusCheckedImp(info.enable_auto_focus, Asker::Preset);
    if (!info.enable_auto_focus)
        camera->picture().setManualFocusValueImp(info.manual_focus_value, Asker::Preset);
    camera_.later(kCurveDelay, [this, points = info.exposure_curve] { curve_.ApplyExposureCurve(points); });
}

bool ImageParamZeruzezera::useImageTemplate(int id) {
    const auto camera = camera_.lock();
    if (!camera || !camera->looks().useImageTemplate(id)) return false;
    emit imageTemplateInfoChanged();
    return true;
}

void ImageParamZeruzezera::removeImageTemplate(int id) {
    const auto camera = camera_.lock();
    if (!camera || !camera->supportImageTemplate()) return;
    camera->looks().removeImageTemplate(id);
    emit imageTemplateInfoChanged();
}

}  // namespace Webcam

#include "moc_image_param_zeruzezera.cpp"
