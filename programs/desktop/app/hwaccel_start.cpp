#include "desktop/app/hwaccel_start.h"

#include <QCoreApplication>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "media/hwaccel_probe.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

void useCachedHint() {
    const auto hint = hwcodec::ParseHwaccelHint(AppSettings::instance()->getProbeHint().toStdString());
    if (hint) hwcodec::HwaccelHintStore::Set(*hint);
    LOG_I() << (hint ? "hwaccel: loaded cached hint from ini" : "hwaccel: no valid cached hint");
}

void probe(const std::filesystem::path& folder) {
    platform::nameThisThread("encoder probe");
    // A program that ended during its probe has left files there.
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
    hwcodec::ProbeMaster master(folder);
    if (master.Run() != 0 || !master.GetResult()) {
        LOG_W() << "hwaccel: probe failed, keeping cached hint";
        return;
    }
    const QString hint = QString::fromStdString(hwcodec::FormatHwaccelHint(*master.GetResult()));
    QMetaObject::invokeMethod(
        qApp, [hint] { AppSettings::instance()->setProbeHint(hint); }, Qt::QueuedConnection);
    LOG_I() << "hwaccel: probe done, hint cached to ini";
}

}  // namespace

HwaccelStart::HwaccelStart() {
    useCachedHint();
    probe_ = std::jthread(probe, PathHelper::GetEncoderProbeDir().toStdString());
}

}  // namespace Webcam
