#pragma once

#include <chrono>
#include <filesystem>
#include <stop_token>
#include <string>
#include <vector>

namespace Webcam {

/// Whether the virtual camera is among the system's video inputs.
[[nodiscard]] bool IsVirtualCameraInstalled();

/// Runs of `InstallVcam`. Each returns when the program has ended, so none belongs on the GUI thread. All are
/// false when the program is missing, can't be started or doesn't end with its code for success.
class SetupProgram {
public:
    /// The program that lies beside this one.
    SetupProgram();
    explicit SetupProgram(std::filesystem::path file) : file_(std::move(file)) {}

    /// Both run with the user's own rights, since the virtual camera is entered in his files.
    [[nodiscard]] bool RegisterCom() const;
    [[nodiscard]] bool UnregisterCom() const;

    /// Fills the models' caches and measures the blur; on some graphics cards it takes minutes.
    [[nodiscard]] bool PrepareModels(const std::stop_token& stop) const;
    /// Measures the blur and leaves the result in a file. A request to stop kills the program.
    [[nodiscard]] bool ProcessBokehTest(const std::stop_token& stop) const;
    /// A driver that hangs for half a minute counts as one without Vulkan.
    [[nodiscard]] bool SupportVulkan(const std::stop_token& stop) const;

private:
    [[nodiscard]] bool runAction(const char* action) const;
    [[nodiscard]] bool runHidden(std::vector<std::string> arguments, std::chrono::seconds limit,
                                 const std::stop_token& stop) const;
    [[nodiscard]] bool exists() const;

    std::filesystem::path file_;
};

}  // namespace Webcam
