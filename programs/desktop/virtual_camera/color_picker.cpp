/*
 * Reads a colour under the pointer, or searches a frame for the green screen's key on a worker
 * thread. A pick runs from pick() through search() to finish(): pick_ is set at the start and
 * cleared at the end, and in between it blocks further picks and keeps the camera alive. Only the
 * search itself runs on the worker; the result returns through the event queue, so pick_ and the
 * effects are touched on this object's thread alone. The preview is held plain by handles, one for
 * the pipette and one for the pick.
 */
#include "desktop/virtual_camera/color_picker.h"

#include <QDir>
#include <QImage>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/preview/video_frames.h"
#include "desktop/virtual_camera/plain_picture.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "effects/chroma_key/tuning/key_finder.h"
#include "foundation/stopwatch.h"

namespace Webcam {
namespace {

using zurn::bokeh_blur::FoundKey;
using zurn::bokeh_blur::KeyFinder;

/// All that the worker needs.
struct Job {
    QVideoFrame frame;
    // Belongs to the camera, which pick_ keeps alive until finish() has run.
    const PersonSelection* people;
    std::optional<QColor> chosen;
    // Set only in developer mode; without it no picture is saved.
    std::optional<QString> debugFolder;
};

// Expects the channels in the order red, green, blue, unlike the pictures here, and cuts off
// fractions.
QColor colorOf(const cv::Scalar& rgb) {
    return {static_cast<int>(rgb[0]), static_cast<int>(rgb[1]), static_cast<int>(rgb[2])};
}

void SaveDebugPickImage(const cv::Mat& bgr, const QString& folder, const char* method,
                        const FoundKey& found) {
    const QColor color = colorOf(found.color);
    // The name holds method, colour and parameters, as in color_pick_auto_0_255_0_0.4_0.1.jpg, so
    // a second pick with the same outcome writes to the same file.
    const QString file = QDir(folder).filePath(QString("color_pick_%1_%2_%3_%4_%5_%6.jpg")
                                                   .arg(method)
                                                   .arg(color.red())
                                                   .arg(color.green())
                                                   .arg(color.blue())
                                                   .arg(found.similarity)
                                                   .arg(found.smoothness));
    // Uses the matrix's memory without a copy, so it must not outlive bgr. The step is passed
    // because rows may be padded.
    const QImage image(bgr.data, bgr.cols, bgr.rows, static_cast<qsizetype>(bgr.step), QImage::Format_BGR888);
    if (QDir().mkpath(folder) && image.save(file)) {
        LOG_I() << "Saved color pick image: " << file;
    } else {
        LOG_W() << "failed to save the color pick image: " << file;
    }
}

// Runs on the worker and therefore gets all it needs as arguments. An unreadable frame gives the
// same empty result as a search that finds nothing.
std::optional<FoundKey> processColorPicking(KeyFinder& finder, const Job& job) {
    const Stopwatch watch;
    KeyFinder::Request request{.picture = convertQVideoFrameToMat(job.frame)};
    if (request.picture.empty()) {
        LOG_E() << "cur_image is empty!";
        return std::nullopt;
    }
    request.hasPerson = job.people->HasTrackObj();
    LOG_I() << "has_person_head: " << request.hasPerson;
    LOG_I() << "GetRecordWhiteFrame cost time: " << watch.milliseconds() << " ms";
    // The colour goes in as red, green, blue although the picture is in BGR order; colorOf() reads
    // the answer the same way.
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

ColorPicker::ColorPicker(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer,
                         PlainPicture& plainPicture)
    : effects_(effects),
      previewer_(previewer),
      plainPicture_(plainPicture),
      finder_(std::make_unique<KeyFinder>()) {
    worker_.setObjectName("colour picker");
    connect(&effects, &VirtualCameraZeruzezera::enableManualColorPickingChanged, this,
            &ColorPicker::followPipette);
}

ColorPicker::~ColorPicker() {
    // The running job uses finder_ and this object. A finish() that is still queued is dropped
    // with the object.
    worker_.waitForDone();
}

void ColorPicker::destroyAll() {
    // Also clears the flag when no pick runs, which is how the deferred call from finish() ends
    // the matter.
    destroyDeferred_ = picking();
    if (!picking()) return finder_->release();
    LOG_I() << "color picking in progress, defer destroyAll to worker thread";
}

/// While the user looks for the key colour, the preview shows the camera's own colours.
void ColorPicker::followPipette() {
    // Holding the handle keeps the preview plain, and replacing it with null gives that up.
    plainForPipette_ = effects_.picksKeyColorByHand() ? plainPicture_.request({}) : nullptr;
}

void ColorPicker::autoPickColor() {
    pick(std::nullopt, /*needsPause=*/true);
}

void ColorPicker::choosePickColor(const QColor& color, bool need_pause) {
    // An overlay needs just the colour, so no search is started and the green screen stays
    // untouched.
    if (effects_.colorPickPurpose() == VirtualCameraZeruzezera::Overlay)
        return emit overlayColorPicked(color);
    pick(color, need_pause);
}

void ColorPicker::pick(std::optional<QColor> chosen, bool needsPause) {
    const auto camera = camera_.lock();
    if (!camera || picking()) return;
    // From here on picking() is true, even while the plain picture is still awaited, so a second
    // call returns above.
    pick_ = Pick{.camera = camera, .chosen = chosen};
    if (!needsPause) return search(previewer_.stream().plainFrame());
    effects_.setEnableManualColorPicking(false);
    plainForPick_ = plainPicture_.request([this](const QVideoFrame& first) {
        // Given up before the search, so that the preview need not stay plain while the worker
        // computes.
        plainForPick_.reset();
        search(first);
    });
}

void ColorPicker::search(const QVideoFrame& picture) {
    const AppSettings& settings = *AppSettings::instance();
    // The settings are read here and copied into the job, so the worker does not have to access
    // them.
    const Job job{
        .frame = picture,
        .people = &pick_->camera->people(),
        .chosen = pick_->chosen,
        .debugFolder = settings.enableDevelop() ? std::optional(settings.capturePath()) : std::nullopt};
    // The capture of `found` is evaluated on the worker, so the search runs there. Only the inner
    // lambda's body, the call of finish(), is queued to this object's thread.
    worker_.start([this, job] {
        QMetaObject::invokeMethod(
            this, [this, found = processColorPicking(*finder_, job)] { finish(found); },
            Qt::QueuedConnection);
    });
}

void ColorPicker::finish(const std::optional<FoundKey>& found) {
    // A result for a camera that is no longer active, or whose green screen went off meanwhile, is
    // dropped. A pick by hand that finds nothing ends without a signal.
    if (applicable()) {
        if (found)
            apply(*found);
        else if (!pick_->chosen)
            emit keyColorNotFound();
    }
    // Has to come after apply(), which reads pick_, and before destroyAll(), which would otherwise
    // see a running pick and defer itself again.
    pick_.reset();
    if (!destroyDeferred_) return;
    LOG_I() << "honor deferred destroyAll after color picking finished";
    destroyAll();
}

bool ColorPicker::applicable() const {
    // If the active camera is gone, lock() gives null, which never equals the camera held by the
    // pick.
    return pick_->camera == camera_.lock() && effects_.isBackReplace() && effects_.chromaKeyEnabled();
}

void ColorPicker::apply(const FoundKey& found) {
    const bool automatic = !pick_->chosen;
    // A colour chosen by hand is kept exactly, and only the parameters come from the search. An
    // automatic pick takes the colour from it too.
    const QColor color = pick_->chosen.value_or(colorOf(found.color));
    LOG_I() << "result: " << color.red() << " " << color.green() << " " << color.blue();
    effects_.setKey({.keyColor = color.name().toStdString(),
                     .similarity = found.similarity,
                     .smoothness = found.smoothness,
                     .spill = found.spill,
                     .edgeEnhancement = found.edgeEnhancement});
    if (automatic) AppSettings::instance()->setIsFirstTimeChromaKey(false);
    EventTracker::instance()->reportWithFirmwareVersion(
        "greenscreen_color_select",
        {{"color_type", colorNameInEvents(color)},
         {"rgb_value", QString("%1,%2,%3").arg(color.red()).arg(color.green()).arg(color.blue())},
         {"selection_method", automatic ? "auto" : "pipette"}});
}

void ColorPicker::munalPickColor(int relativeX, int relativeY, int videoWidth, int videoHeight) {
    const Previewer& stream = previewer_.stream();
    // With the pipette out for the key colour, the camera's own colours count; otherwise the
    // latest frame is read.
    const cv::Mat3b picture =
        convertQVideoFrameToMat(plainForPipette_ ? stream.plainFrame() : stream.latestFrame());
    if (picture.empty()) {
        LOG_I() << "cur image is empty";
        return;
    }
    tellDeveloper(QString("Relative position: (%1, %2)").arg(relativeX).arg(relativeY));
    tellDeveloper(QString("Video size: %1x%2").arg(videoWidth).arg(videoHeight));
    tellDeveloper(QString("Image size: %1x%2").arg(picture.cols).arg(picture.rows));
    // The right and bottom edges are outside: in a view 640 wide, x may be 0 to 639. A view
    // without width or height contains no point, so the divisions below never divide by zero.
    if (!cv::Rect(0, 0, videoWidth, videoHeight).contains({relativeX, relativeY})) {
        LOG_I() << "the pipette is outside the picture";
        return;
    }
    // Scales from the view to the picture, rounding down: x 639 in a view of 640 becomes 1917 in a
    // picture 1920 wide, so the result stays inside. The product is 64 bits wide to avoid
    // overflow.
    const auto x = static_cast<int>(qint64{relativeX} * picture.cols / videoWidth);
    const auto y = static_cast<int>(qint64{relativeY} * picture.rows / videoHeight);
    // The matrix is indexed by row first, hence y before x.
    const cv::Vec3b bgr = picture(y, x);
    const QColor color(bgr[2], bgr[1], bgr[0]);
    tellDeveloper(QString("Image coordinates: (%1, %2)").arg(x).arg(y));
    tellDeveloper(
        QString("RGB color: (%1, %2, %3) <<").arg(color.red()).arg(color.green()).arg(color.blue()) +
        color.name());
    // Only reports the colour; a pick starts with choosePickColor().
    emit mouseColorPicked(color);
}

}  // namespace Webcam

#include "moc_color_picker.cpp"
