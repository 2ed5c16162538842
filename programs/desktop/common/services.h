#pragma once

#include <QString>
#include <string>

/// Addresses, keys and ids of outside services (foundation/services_file.h), in Qt's types. Each call reads
/// anew, so that a change of the region or of the developer's settings holds at once. Never log what these
/// functions answer.
namespace Webcam::services {

/// An entry of the region that the user's system is in; empty when there is none.
QString regional(const QString& name);
/// An entry that is the same for all regions.
QString common(const QString& name);

}  // namespace Webcam::services

namespace Webcam::Helper {

/// Where the object storage's temporary credentials come from, and where the outcome of an upload is told.
/// These addresses are empty while their service has none.
std::string GetOpenApiInfoUrl();
std::string GetOpenApiCallbackUrl();
std::string GetCrashReportUrl();
/// The invitation to the users' community; there is none in China.
QString GetUrlBySystemRegion();

}  // namespace Webcam::Helper
