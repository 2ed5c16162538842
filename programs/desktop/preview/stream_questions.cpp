/*
 * Puts questions to the camera on pool threads, so that a slow answer doesn't hold up the GUI.
 * ask() carries each question out and brings the answer back to this object's thread, where it
 * counts only if the camera is still the same. Two timers repeat the questions about format and
 * sharing; the one about other programs is asked on demand.
 */
#include "desktop/preview/stream_questions.h"

#include <QThreadPool>
#include <chrono>
#include <optional>
#include <vector>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/common/log.h"
#include "platform/devices/camera_users.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

std::chrono::milliseconds onMachine(std::chrono::microseconds time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(time));
}

std::optional<ViewData> streamFormatOf(const CameraLink& link) {
    qint32 width = 0, height = 0, rate = 0;
    // A failed call or a size or rate of zero means unknown, and askFormat() then tells nothing.
    const bool known =
        link.vendor->GetStreamFormat(width, height, rate) && width > 0 && height > 0 && rate > 0;
    return known ? std::optional(makeViewData(width, height, rate)) : std::nullopt;
}

QStringList otherProgramsUsing(const CameraLink& link) {
    uvc::UVCDeviceStatus status;
    // The list of programs below isn't asked for a particular camera, so it is used only while
    // this one reports that it streams.
    if (!link.vendor->GetDeviceStatus(status) || !status.streaming) return {};
    QStringList names;
    for (const std::string& program : platform::programsUsingCameras())
        names += QString::fromStdString(program);
    LOG_I() << "app use camera: " << names.join(':');
    return names;
}

/// A camera with a single format lets several programs have its picture.
bool isShared(const CameraLink& link) {
    std::vector<uvc::UVCMediaFormat> formats;
    // A list that can't be read counts as not shared.
    return link.standard->GetMediaFormatList(formats) && formats.size() == 1;
}

}  // namespace

StreamQuestions::StreamQuestions(QThreadPool& threads) : threads_(threads) {
    formatCheck_.setInterval(onMachine(2s));
    sharingCheck_.setInterval(onMachine(1s));
    // Started again only when an answer has come, so that slow checks don't pile up.
    sharingCheck_.setSingleShot(true);
    connect(&formatCheck_, &QTimer::timeout, this, &StreamQuestions::askFormat);
    connect(&sharingCheck_, &QTimer::timeout, this, &StreamQuestions::askSharing);
}

void StreamQuestions::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    camera_ = camera;
    // An answer for the previous camera is dropped in ask() and would never clear this flag, which
    // would block askFormat() for good. The sharing check is restarted below for the same reason.
    askingFormat_ = false;
    // Only a camera that doesn't report format changes itself has to be polled.
    camera && !camera->can(Capability::FormatChangeReport) ? formatCheck_.start() : formatCheck_.stop();
    if (followsSharing_) sharingCheck_.start();
}

void StreamQuestions::followSharing(bool on) {
    // Acts on a change only; asking for the same again doesn't restart the interval.
    if (std::exchange(followsSharing_, on) != on) on ? sharingCheck_.start() : sharingCheck_.stop();
}

void StreamQuestions::askFormat() {
    // The flag skips a tick while the last question is still open.
    if (!camera_ || std::exchange(askingFormat_, true)) return;
    ask(streamFormatOf, [this](const std::optional<ViewData>& format) {
        askingFormat_ = false;
        if (format) emit formatTold(*format);
    });
}

void StreamQuestions::askOtherPrograms() {
    ask(otherProgramsUsing, [this](const QStringList& programs) { emit otherProgramsTold(programs); });
}

void StreamQuestions::askSharing() {
    ask(isShared, [this](bool shared) {
        // camera_ is set here, as ask() tests it just before it passes on the answer.
        camera_->setProperty("allowMultiAppAccess", shared);
        if (followsSharing_) sharingCheck_.start();
    });
}

template <class Question, class Then>
void StreamQuestions::ask(Question question, Then then) {
    if (!camera_) return;
    // The thread gets the link and not the camera's object, which must end on the GUI thread.
    threads_.start([this, question, then, link = camera_->link()] {
        auto answer = question(link);
        QMetaObject::invokeMethod(
            this,
            [this, then, answer, vendor = link.vendor] {
                if (camera_ && camera_->link().vendor == vendor) then(answer);
            },
            Qt::QueuedConnection);
    });
}

}  // namespace Webcam

#include "moc_stream_questions.cpp"
