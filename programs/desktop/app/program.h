#pragma once

#include <QQmlApplicationEngine>

#include "desktop/app/webcam_application.h"
#include "desktop/areas/areas_feature.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/net_work_manager.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/hotkeys/hotkey_manager.h"
#include "desktop/meeting/all_meeting_manager.h"
#include "desktop/overlays/overlay_feature.h"
#include "desktop/preview/ai_record_surface.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/remote_control.h"
#include "desktop/shell/shell.h"
#include "desktop/support/develop.h"
#include "desktop/support/logs/camera_log_uploader.h"
#include "desktop/teleprompter/teleprompter.h"
#include "desktop/updates/updates_feature.h"
#include "desktop/virtual_camera/virtual_camera_feature.h"
#include "desktop/whiteboard/whiteboard_feature.h"

namespace Webcam {

/// Every object that lives as long as the program, in the order in which they are made: each may use those
/// before it.
class Program {
public:
    Program(WebcamApplication& application, AppSettings& settings);

    /// Loads the user interface, which shows the main window.
    [[nodiscard]] bool loadViews();
    /// Why views failed to load, at the start or in the background.
    [[nodiscard]] const QString& lastQmlError() const { return lastQmlError_; }
    /// Runs until the user leaves; returns the event loop's code.
    int run();
    /// A later start of the program handed over its command line.
    void onOtherStart(const QString& arguments);
    /// The user's meeting and scripts.
    void saveWork();
    /// Writes down what else is still in memory and stops the gimbal: the process ends without destroying
    /// anything.
    void saveAll();

    AppSettings& settings;  ///< Made before the rest, for the monitor of crashes.
    KorTranslator translator;
    NetWorkManager web;
    EventTracker events;
    VirtualCamParams cameraRecords;
    CameraZeruzezera cameras{cameraRecords};
    AudioZeruzezera microphones{
        {.hasActive = [this] { return cameras.camera() || meetings.current.isOn(); },
         .isMicrophoneValid = [this](const QString& name) { return cameras.IsCameraAudioDeviceValid(name); },
         .nameOfCamera = [this](const std::string& path) { return cameras.nameOfCamera(path); }}};
    CameraPreviewer previewer{cameraRecords, microphones};
    VirtualCameraZeruzezera virtualCamera{cameraRecords};
    VirtualCameraFeature virtualCameraFeature{virtualCamera, cameras, previewer};
    AiRecordSurface meetingPicture;
    CameraControls controls{cameras, previewer, virtualCamera};
    AreasFeature areas{cameras, previewer, virtualCameraFeature.plainPicture()};
    OverlayFeature overlays{cameras, previewer, virtualCamera, controls.presets()};
    WhiteboardFeature whiteboard{cameras, previewer, virtualCamera, virtualCameraFeature.plainPicture()};
    AllMeetingManager meetings{cameras, microphones, previewer};
    Teleprompter teleprompter;
    UpdatesFeature updates{web, cameras};
    Develop develop{cameras, previewer, updates.installer()};
    CameraLogUploader logUploader;
    HotkeyManager hotkeys{cameras, previewer, controls.ptz(), controls.presets(), whiteboard.surface(),
                          areas};
    RemoteControl remote{{cameras, previewer, virtualCamera, controls, areas.forbiddenAreas()}, hotkeys};
    Shell shell{previewer, meetings.viewModel, teleprompter};
    QQmlApplicationEngine engine;

private:
    void followVersion();
    void loadLanguage();
    void connectAll();
    void connectCameras();

    WebcamApplication& application_;
    QString lastQmlError_;
};

}  // namespace Webcam
