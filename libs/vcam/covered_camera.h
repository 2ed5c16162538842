#pragma once

#include <optional>
#include <string>

/// The camera in privacy mode by which others last saw black, in a file of its own. Each service reads it: it
/// shows the user by no other camera until he chooses one.
namespace korva::vcam {

struct CoveredCamera {
    std::string name;  ///< Its display name.
    std::string sn;    ///< Its serial number.
};

/// Nothing, too, after half a day: calls that begin then have nothing to do with those before.
std::optional<CoveredCamera> ReadCoveredCamera();
void StoreCoveredCamera(const CoveredCamera& camera);
/// Others see a camera's picture again, or the user has chosen a camera.
void ForgetCoveredCamera();

}  // namespace korva::vcam
