#pragma once

#include <QTest>
#include <functional>
#include <mutex>
#include <thread>

#include <gmock/gmock.h>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/message_pipe.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/picture_effects.h"
#include "support/scratch_pc.h"
#include "support/virtual_camera.h"

/// A pipe of the service that answers as the test says.
class ServedPipe {
public:
    ServedPipe(const char* name, std::function<std::string(const std::string& request)> answer);
    ~ServedPipe() { pipe_->stop(); }

private:
    std::unique_ptr<platform::PipeAnswerer> pipe_;
    std::jthread thread_;
};

/// The service's answer to a question for its status, with these fields besides the required ones.
std::string statusReply(const std::string& fields);

/// The virtual camera's effects with two cameras and one that has none, the first of them bound and previewed
/// through the virtual camera. In the service's place something writes the commands down.
class Desk : public testing::Test {
protected:
    Desk();

    /// Ends the effects and makes them anew, as a new start of the program does.
    void restart();
    void bind(int camera);
    /// The commands since the last call, each as "TYPE [PARAM_TYPE] [param] [reserved]"; of a file only its
    /// name. Those about overlays end in "on", "off", "ID" or "ID hidden".
    std::vector<std::string> sent();
    /// The effects on the whole picture, as the commands have left them.
    korva::vcam::PictureEffects applied();
    /// The active camera's record, and a change in it.
    const Webcam::VirtualCamParam& record() { return effects->boundCamera().values(); }
    template <class T>
    void store(T Webcam::VirtualCamParam::*field, const std::type_identity_t<T>& value) {
        effects->boundCamera().store(field, value);
    }
    /// What the parameter file has of a camera.
    Webcam::VirtualCamParam stored(int camera = 0);

    ScratchPc pc;
    Webcam::AppSettings settings;
    Webcam::EventTracker events;
    InstalledVirtualCamera installed;
    Camsim camsim{{"--camera", "4c06", "--camera", "4c05", "--camera", "4c01:WITHOUT"}};
    Webcam::VirtualCamParams recordsOfList;
    Webcam::CameraZeruzezera cameras{recordsOfList};
    std::optional<Webcam::VirtualCamParams> records;
    std::optional<Webcam::VirtualCameraZeruzezera> effects;

private:
    std::string note(const std::string& request);

    std::mutex mutex_;
    std::vector<std::string> commands_;
    korva::vcam::PictureEffects applied_;
    ServedPipe service_;
};
