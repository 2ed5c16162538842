#pragma once

#include <QVariantMap>
#include <memory>
#include <string>

#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/virtual_camera/service/vcam_client.h"

class CameraControl;
class QJsonArray;
enum ControlType : int;
enum ControlParamType : int;

namespace Webcam {

class CameraKorva;

/// Where a change of an effect comes from.
struct Marking {
    bool byUser = false;  ///< The picture then no longer is that of the selected preset.
    bool report = false;  ///< The change counts for the usage statistics.
};
inline constexpr Marking kByUser{.byUser = true, .report = true};
inline constexpr Marking kByPreset{};

/// The camera whose effects are being set: its record in the parameter file, and the way to the service that
/// applies them. All effects work through this one object.
class BoundCamera {
public:
    BoundCamera(VirtualCamParams& store, VcamClient& client) : store_(store), client_(client) {}

    /// Takes the camera's record, and tells the service if it can open the camera. Null leaves no camera
    /// bound.
    void bind(const std::shared_ptr<CameraKorva>& camera);
    /// The user has come to use the camera that is bound. One that he has chosen may show him after a camera
    /// that hid him.
    void confirm(bool chosenByUser) const;

    [[nodiscard]] std::shared_ptr<CameraKorva> camera() const { return camera_.lock(); }
    /// The record to change; null without a camera.
    [[nodiscard]] VirtualCamParam* record() const { return record_.get(); }
    /// The record to read; without a camera, what the views show then.
    [[nodiscard]] const VirtualCamParam& values() const;
    [[nodiscard]] bool inCall() const { return client_.inCall(); }
    /// For the camera that a call keeps. Then the service also hides a desk that it has been left at.
    [[nodiscard]] bool standsIn() const;
    /// What others see behind the user: what he has chosen for this camera, or what hides the room in its
    /// place.
    [[nodiscard]] korva::vcam::Background background() const;
    /// The user chooses it, perhaps the one that it is. Needs a record.
    void chooseBackground(const korva::vcam::Background& background, int idInLibrary) const;
    void save() const { store_.Save(); }
    /// For the steps of a slider, for which no command waits.
    void saveSoon() const { store_.saveSoon(); }
    void saveListSoon(const QString& file, const QJsonArray& list) const;
    /// Stores and saves a value that differs, and returns whether it did. `Group` is the record, or the
    /// PictureEffects in it.
    template <class T, class Group>
    bool store(T Group::*field, const std::type_identity_t<T>& value) const {
        return store_.store<T>(record(), field, value);
    }

    /// Queues a command for the service; nothing without a camera, or with one that the service can't open:
    /// it stays with the camera before.
    void send(ControlType type, ControlParamType what, const std::string& param = {},
              const std::string& reserved = {}) const;
    void send(CameraControl control) const;

    /// Ends every change of an effect: the user's own unselects the preset.
    void finishChange(Marking marking) const;
    /// A usage event that names the camera; nothing without one.
    void report(const char* event, QVariantMap properties) const;

private:
    VirtualCamParams& store_;
    VcamClient& client_;
    std::weak_ptr<CameraKorva> camera_;
    std::shared_ptr<VirtualCamParam> record_;
    std::shared_ptr<VirtualCamParam> served_;  ///< Of the camera that the service was last told to open.
};

}  // namespace Webcam
