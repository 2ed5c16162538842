#include "desktop/virtual_camera/color_picker.h"

#include <QDir>
#include <QImage>

#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/preview/video_frames.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "effects/chroma_key/tuning/key_finder.h"
#include "foundation/stopwatch.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using zurn::bokeh_blur::FoundKey;
using zurn::bokeh_blur::KeyFinder;

constexpr auto kPause = 500ms;

/// All that the worker needs.
struct Job {
    QVideoFrame frame;
    const PersonSelection* people;
    std::optional<QColor> chosen;
    std::optional<QString> debugFolder;
};

QColor colorOf(const cv::Scalar& rgb) {
    return {static_cast<int>(rgb[0]), static_cast<int>(rgb[1]), static_cast<int>(rgb[2])};
}

void SaveDebugPickImage(const cv::Mat& bgr, const QString& folder, const char* method,
                        const FoundKey& found) {
    const QColor color = colorOf(found.color);
    const QString file = QDir(folder).filePath(QString("color_pick_%1_%2_%3_%4_%5_%6.jpg")
                                                   .arg(method)
                                                   .arg(color.red())
                                                   .arg(color.green())
                                                   .arg(color.blue())
                                                   .arg(found.similarity)
                                                   .arg(found.smoothness));
    const QImage image(bgr.data, bgr.cols, bgr.rows, static_cast<qsizetype>(bgr.step), QImage::Format_BGR888);
    if (QDir().mkpath(folder) && image.save(file)) {
        LOG_I() << "Saved color pick image: " << file;
    } else {
        LOG_W() << "failed to save the color pick image: " << file;
    }
}

std::optional<FoundKey> processColorPicking(KeyFinder& finder, const Job& job) {
    const Stopwatch watch;
    KeyFinder::Request request{.picture = cameraColorsOf(job.frame)};
    if (request.picture.empty()) {
        LOG_E() << "cur_image is empty!";
        return std::nullopt;
    }
    request.hasPerson = job.people->HasTrackObj();
    LOG_I() << "has_person_head: " << request.hasPerson;
    LOG_I() << "GetRecordWhiteFrame cost time: " << watch.milliseconds() << " ms";
    if (job.chosen) request.color = cv::Scalar(job.chosen->red(), job.chosen->green(), job.chosen->blue());
    auto found = finder.find(request);
    if (found && job.debugFolder)
        SaveDebugPickImage(request.picture, *job.debugFolder, job.chosen ? "manual" : "auto", *found);
    return found;
}

void tellDeveloper(const QString& line) {
    if (AppSettings::instance()->enableDevelop()) LOG_I() << line;
}

}  // namespace

ColorPicker::ColorPicker(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer)
    : effects_(effects), previewer_(previewer), finder_(std::make_unique<KeyFinder>()) {
    worker_.setObjectName("colour picker");
    pause_.setSingleShot(true);
    pause_.setInterval(kPause);
    connect(&pause_, &QTimer::timeout, this, [this] {
        takePicture();
        if (!effects_.picksKeyColorByHand()) effects_.endEffectPause();
    });
}

ColorPicker::~ColorPicker() {
    worker_.waitForDone();
}

void ColorPicker::destroyAll() {
    destroyDeferred_ = picking();
    if (!picking()) return finder_->release();
    LOG_I() << "color picking in progress, defer destroyAll to worker thread";
}

void ColorPicker::autoPickColor() {
    const auto camera = camera_.lock();
    if (!camera || picking()) return;
    pick_ = Pick{.camera = camera};
    effects_.setEnableManualColorPicking(false);
    pauseAndPick();
}

void ColorPicker::choosePickColor(const QColor& color, bool need_pause) {
    const auto camera = camera_.lock();
    if (!camera || picking()) return;
    if (effects_.colorPickPurpose() == VirtualCameraZeruzezera::Overlay)
        return emit overlayColorPicked(color);
    pick_ = Pick{.camera = camera, .chosen = color};
    need_pause ? pauseAndPick() : takePicture();
}

void ColorPicker::pauseAndPick() {
    // Another effect goes on hiding the room: nothing would come of the pick.
    if (applicable()) effects_.PauseApplyEffect();
    pause_.start();
}

void ColorPicker::takePicture() {
    const AppSettings& settings = *AppSettings::instance();
    const Job job{
        .frame = previewer_.session().previewer().latestFrame(),
        .people = &pick_->camera->people(),
        .chosen = pick_->chosen,
        .debugFolder = settings.enableDevelop() ? std::optional(settings.capturePath()) : std::nullopt};
    if (job.chosen && applicable()) applyColor(*job.chosen, "pipette");
    worker_.start([this, job] {
        QMetaObject::invokeMethod(
            this, [this, found = processColorPicking(*finder_, job)] { finish(found); },
            Qt::QueuedConnection);
    });
}

void ColorPicker::finish(const std::optional<FoundKey>& found) {
    if (found && applicable()) {
        if (!pick_->chosen) {
            LOG_I() << "result: " << found->color[0] << " " << found->color[1] << " " << found->color[2];
            applyColor(colorOf(found->color), "auto");
        }
        applyParameters(*found);
        // Those commands have ended the pause for a pipette that the user has taken up meanwhile.
        if (effects_.picksKeyColorByHand()) effects_.PauseApplyEffect();
    }
    pick_.reset();
    if (!destroyDeferred_) return;
    LOG_I() << "honor deferred destroyAll after color picking finished";
    destroyAll();
}

bool ColorPicker::applicable() const {
    return pick_->camera == camera_.lock() && effects_.isBackReplace() && effects_.chromaKeyEnabled();
}

void ColorPicker::applyColor(const QColor& color, const char* method) {
    effects_.setKeyColor(color);
    effects_.applyCurrentColorParams();
    EventTracker::instance()->reportWithFirmwareVersion(
        "greenscreen_color_select",
        {{"color_type", ChromaKey::colorNameInEvents(color)},
         {"rgb_value", QString("%1,%2,%3").arg(color.red()).arg(color.green()).arg(color.blue())},
         {"selection_method", method}});
}

void ColorPicker::applyParameters(const FoundKey& found) {
    effects_.setSimilarity(found.similarity);
    effects_.setSmoothness(found.smoothness);
    effects_.setSpill(found.spill);
    effects_.setEdgeEnhancement(found.edgeEnhancement);
}

void ColorPicker::munalPickColor(int relativeX, int relativeY, int videoWidth, int videoHeight) {
    const QVideoFrame frame = previewer_.session().previewer().latestFrame();
    const bool forKey = effects_.colorPickPurpose() == VirtualCameraZeruzezera::KeyColor;
    const cv::Mat3b picture = forKey ? cameraColorsOf(frame) : convertQVideoFrameToMat(frame);
    if (picture.empty()) {
        LOG_I() << "cur image is empty";
        return;
    }
    tellDeveloper(QString("Relative position: (%1, %2)").arg(relativeX).arg(relativeY));
    tellDeveloper(QString("Video size: %1x%2").arg(videoWidth).arg(videoHeight));
    tellDeveloper(QString("Image size: %1x%2").arg(picture.cols).arg(picture.rows));
    if (!cv::Rect(0, 0, videoWidth, videoHeight).contains({relativeX, relativeY})) {
        LOG_I() << "the pipette is outside the picture";
        return;
    }
    const auto x = static_cast<int>(qint64{relativeX} * picture.cols / videoWidth);
    const auto y = static_cast<int>(qint64{relativeY} * picture.rows / videoHeight);
    const cv::Vec3b bgr = picture(y, x);
    const QColor color(bgr[2], bgr[1], bgr[0]);
    tellDeveloper(QString("Image coordinates: (%1, %2)").arg(x).arg(y));
    tellDeveloper(
        QString("RGB color: (%1, %2, %3) <<").arg(color.red()).arg(color.green()).arg(color.blue()) +
        color.name());
    emit mouseColorPicked(color);
}

}  // namespace Webcam

#include "moc_color_picker.cpp"
