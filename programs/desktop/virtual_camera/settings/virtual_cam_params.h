#pragma once

#include <QString>
#include <filesystem>
#include <map>
#include <memory>

#include "vcam/virtual_cam_param.h"

namespace Webcam {

using korva::vcam::VirtualCamParam;

/// The parameter file in memory, one record for each camera that was ever active. Holders change a record in
/// place and then call Save(). For the GUI thread only.
class VirtualCamParams {
public:
    VirtualCamParams();

    /// The record of the camera with this device path and serial number. A new one is written by the next
    /// Save().
    [[nodiscard]] std::shared_ptr<VirtualCamParam> GetParam(const QString& name, const QString& sn);
    /// Tells the service which camera to open, and saves.
    void SetLastUsed(const QString& sn);
    void Save() const;

private:
    void LoadParamFromJsonFile();

    const std::filesystem::path file_ = korva::vcam::VirtualCamParamsFile();
    std::map<QString, std::shared_ptr<VirtualCamParam>> records_;  ///< By serial number, or else by name.
    bool loaded_ = false;
};

}  // namespace Webcam
