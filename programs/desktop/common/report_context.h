#pragma once

#include <QString>
#include <map>
#include <string>
#include <vector>

/// What crash reports and usage events tell of the program and of the PC.
namespace Webcam::Helper {

/// This PC's lasting random identity.
QString GetHostUUID();
/// For the crash handler.
std::map<std::string, std::string> GetAnnotations();
/// For every usage event.
std::map<std::string, std::string> GetSystemContext();
/// "1920x1080" for each screen.
std::vector<std::string> GetScreenResolutions();

}  // namespace Webcam::Helper
