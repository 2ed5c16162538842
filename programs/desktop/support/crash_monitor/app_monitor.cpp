/*
 * Keeps one monitor for each kind and passes its calls on to a CrashpadWrapper, which a monitor of
 * kCrashMonitor gets at its first Init.
 */
#include "desktop/support/crash_monitor/app_monitor.h"

#include "desktop/support/crash_monitor/crashpad_wrapper.h"

namespace dekto {
namespace {

std::map<int, AppMonitor>& monitorsByKind() {
    static std::map<int, AppMonitor> monitors;
    return monitors;
}

}  // namespace

bool AppMonitor::Init(bool is_main_process, const std::string& process_name, const Annotations& annotations,
                      const std::string& log_dir) {
    if (!wrapper_ && kind_ == kCrashMonitor) wrapper_ = std::make_shared<CrashpadWrapper>();
    // Also the way out for other kinds, which have no wrapper. The annotations must be set before
    // the wrapper's Init, which hands them to the handler.
    if (!UpdateAnnotations(annotations)) return false;
    wrapper_->Init(is_main_process, process_name, log_dir);
    return true;
}

bool AppMonitor::UpdateAnnotations(const Annotations& annotations) {
    if (wrapper_) wrapper_->SetAnnotations(annotations);
    return wrapper_ != nullptr;
}

bool AppMonitor::Uninit() {
    if (wrapper_) wrapper_->Uninit();
    return wrapper_ != nullptr;
}

AppMonitor* CreateOrGetAppMonitor(int kind) {
    // An existing entry is left as it is, and a map doesn't move its entries, so the pointer holds
    // until the monitor is destroyed.
    return &monitorsByKind().try_emplace(kind, kind).first->second;
}

void DestroyAppMonitor(const IAppMonitor* monitor) {
    // Compares addresses without following the pointer.
    std::erase_if(monitorsByKind(), [monitor](const auto& entry) { return &entry.second == monitor; });
}

}  // namespace dekto
