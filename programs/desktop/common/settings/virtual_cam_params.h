#pragma once

#include <QObject>
#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <vector>

#include "desktop/common/file_writer.h"
#include "vcam/virtual_cam_param.h"

namespace Webcam {

using korva::vcam::BlurMode;
using korva::vcam::VirtualCamParam;
using enum korva::vcam::BlurMode;

/// The parameter file in memory, one record for each camera that was ever active. Holders change a record in
/// place and then call Save(). Where the file is damaged, cameras whose settings are lost hide the room, as
/// in the service.
class VirtualCamParams : public QObject {
    Q_OBJECT

public:
    VirtualCamParams();

    /// The record of the camera with this device path and serial number. A new one is written by the next
    /// Save(), or at once if a damaged one was replaced that may have had it.
    [[nodiscard]] std::shared_ptr<VirtualCamParam> GetParam(const QString& name, const QString& sn);
    /// The user has come to use the camera with this record. The service opens it next. Saves.
    void SetLastUsed(VirtualCamParam& record);
    /// He has chosen what is behind him there. The caller saves.
    void chooseBackground(VirtualCamParam& record, const korva::vcam::Background& background);
    /// What is behind him by that camera, also before he has chosen it there.
    [[nodiscard]] korva::vcam::Background backgroundOf(const VirtualCamParam& record) const;
    /// Its preview is the virtual camera's: he has switched that on, or is to see a background that was taken
    /// over.
    [[nodiscard]] bool wantsVirtual(const VirtualCamParam& record) const;
    /// His switch. A background that was taken over stays as his own when he switches that off. Saves.
    void setVirtual(VirtualCamParam& record, bool wanted);
    /// Before this record is reset: what the other cameras that he has used have taken over stays as their
    /// own. The caller saves.
    void keepTakenOver(const VirtualCamParam& reset);
    /// A copy of all records.
    [[nodiscard]] std::vector<VirtualCamParam> all() const;
    /// The file is written in the background. What makes a service read it waits for that, in awaitFile().
    void Save();
    /// Stores and saves a value that differs, and returns whether it did. Without a record it does nothing.
    template <class T>
    bool store(VirtualCamParam* record, T VirtualCamParam::*field, const std::type_identity_t<T>& value) {
        if (!record || record->*field == value) return false;
        record->*field = value;
        Save();
        return true;
    }
    /// For the steps of a slider, for which no command waits.
    void saveSoon();
    /// Returns when what Save() was called for is written. Any thread.
    void awaitFile();
    /// The file couldn't be written, so a service that starts now reads old settings.
    [[nodiscard]] bool isStale() const { return isStale_; }
    /// Writes this file, and the others that change with the effects.
    [[nodiscard]] FileWriter& writer() { return writer_; }

signals:
    /// A record was saved.
    void saved();
    /// The file that is being replaced was damaged.
    void settingsLost();
    /// The file is stale from now on. The writer's thread tells so.
    void settingsNotSaved();

private:
    void LoadParamFromJsonFile();
    [[nodiscard]] std::int32_t nextChoice() const;
    /// What is behind him there follows from another camera.
    [[nodiscard]] bool takesOver(const VirtualCamParam& record) const;

    const std::filesystem::path file_ = korva::vcam::VirtualCamParamsFile();
    std::map<QString, std::shared_ptr<VirtualCamParam>> records_;  ///< By serial number, or else by name.
    bool loaded_ = false;
    bool damaged_ = false;   ///< What was loaded.
    bool replaced_ = false;  ///< The damaged file.
    std::atomic<bool> isStale_ = false;
    std::atomic<bool> isAwaited_ = false;
    FileWriter writer_;
};

}  // namespace Webcam
