#pragma once

#include <map>
#include <memory>
#include <string>

namespace Webcam {
class AppSettings;
}

/// Watches the program for crashes. All of it is for the GUI thread.
namespace dekto {

class CrashpadWrapper;
using Annotations = std::map<std::string, std::string>;

class IAppMonitor {
public:
    /// The main process starts the crash handler; any other process attaches to that one. Failures are only
    /// logged. False for a monitor that watches nothing.
    virtual bool Init(bool is_main_process, const std::string& process_name, const Annotations& annotations,
                      const std::string& log_dir) = 0;
    /// For the next Init: a handler that runs doesn't learn of them. False before the first.
    virtual bool UpdateAnnotations(const Annotations& annotations) = 0;
    /// Ends the talk between main and other processes; crashes are still reported. False before Init.
    virtual bool Uninit() = 0;
    virtual ~IAppMonitor() = default;
};

/// The only kind of monitor that watches anything.
inline constexpr int kCrashMonitor = 0;

class AppMonitor final : public IAppMonitor {
public:
    explicit AppMonitor(int kind) : kind_(kind) {}

    bool Init(bool is_main_process, const std::string& process_name, const Annotations& annotations,
              const std::string& log_dir) override;
    bool UpdateAnnotations(const Annotations& annotations) override;
    bool Uninit() override;

private:
    const int kind_;
    std::shared_ptr<CrashpadWrapper> wrapper_;
};

/// The process's one monitor of this kind; never null.
[[nodiscard]] AppMonitor* CreateOrGetAppMonitor(int kind);
/// Ignores a pointer that didn't come from there.
void DestroyAppMonitor(const IAppMonitor* monitor);

/// Reports of crashes wait until the user was asked whether they may be sent, and follow each answer.
void followConsent(const Webcam::AppSettings& settings);

}  // namespace dekto
