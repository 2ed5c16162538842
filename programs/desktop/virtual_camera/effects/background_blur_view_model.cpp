/*
 * Tells the views whether the strong blur can be chosen, from a check for known cards or from a
 * benchmark's result file. The constructor takes over a stored result or leaves needTest_ set. In
 * that case amdBokehTest() runs the setup program on a thread of its own, and onTestEnded() reads
 * the file and notifies the views.
 */
#include "desktop/virtual_camera/effects/background_blur_view_model.h"

#include <QFileInfo>

#include "desktop/common/path_helper.h"
#include "effects/system_contex.h"
#include "foundation/log.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace Util::SystemContex;

QFileInfo resultFile() {
    return QFileInfo(PathHelper::GetBokehTestResultFile());
}

// A stored result counts only while the adapters named in it equal the present ones, so a changed
// card calls for a new test.
bool testedWithTheseCards() {
    const QFileInfo file = resultFile();
    return file.exists() &&
           GetGPUNameListFromBokehTestJsonFile(file.filesystemFilePath()) == Util::EnumerateAdapters();
}

}  // namespace

BackgroundBlurViewModel::BackgroundBlurViewModel(SetupProgram setup)
    : setup_(std::move(setup)), known_{.fullHd = IsSupportBokeh(), .ultraHd = IsSupport4kBokeh()} {
    if (known_.fullHd) return;
    needTest_ = !testedWithTheseCards();
    if (!needTest_) readResult();
}

QString BackgroundBlurViewModel::bokehToolTip() const {
    if (bokehEnabled()) return "bokeh_tooltip";
    if (!supportBokeh()) return "amd_not_support_bokeh_desc";
    // Reached only with a 4K preview on a PC that manages 1080 but not 4K.
    return known_.fullHd ? "deadline_use_4K" : "amd_not_support_4k_bokeh_desc";
}

void BackgroundBlurViewModel::setPreviewIs4k(bool is4k) {
    if (std::exchange(previewIs4k_, is4k) == is4k) return;
    emit bokehEnabledChanged();
    emit bokehToolTipChanged();
}

void BackgroundBlurViewModel::amdBokehTest() {
    // Cleared before the thread starts, so a second call during the run does nothing.
    if (!std::exchange(needTest_, false)) return;
    emit showMainWindow();
    benchmark_ = std::jthread([this](const std::stop_token& stop) {
        platform::nameThisThread("blur benchmark");
        if (!setup_.ProcessBokehTest(stop)) LOG_W() << "the blur benchmark has failed";
        // Queued to this object's thread, so the benchmark thread never writes tested_ itself. A
        // failed run ends here too.
        QMetaObject::invokeMethod(this, &BackgroundBlurViewModel::onTestEnded);
    });
}

void BackgroundBlurViewModel::readResult() {
    const QFileInfo file = resultFile();
    if (!file.exists()) return;
    const BokehTestResult result = GetBokenSupportInfoFromBokehTestJsonFile(file.filesystemFilePath());
    tested_ = {.fullHd = result.support1080, .ultraHd = result.support4k};
}

void BackgroundBlurViewModel::onTestEnded() {
    readResult();
    emit needBokehTestChanged();
    emit supportBokehChanged();
    emit support4KBokehChanged();
    emit bokehEnabledChanged();
    emit bokehToolTipChanged();
    emit bokehTestResultChanged();
}

}  // namespace Webcam

#include "moc_background_blur_view_model.cpp"
