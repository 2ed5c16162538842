#include "desktop/meeting/all_meeting_manager.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/meeting/detection/audio_session_monitor_impl.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {

AllMeetingManager::AllMeetingManager(const CameraZeruzezera& cameras, AudioZeruzezera& microphones,
                                     CameraPreviewer& previewer)
    : recorder(microphones),
      viewModel(current, store, {.cameras = cameras, .microphones = microphones, .previewer = previewer}),
      account(cameras),
      calls(std::make_unique<AudioSessionMonitorImpl>(), [&cameras] {
          return cameras.camera() ? std::optional(cameras.camera()->reports().uacStreaming()) : std::nullopt;
      }) {
    QObject::connect(&previewer, &CameraPreviewer::muteRecordingChanged, &recorder,
                     [this, &previewer] { recorder.setMicrophoneMuted(previewer.muteRecording()); });
    QObject::connect(&recorder, &AiRecorder::audioSourceStartFailed, &viewModel,
                     &AiRecordingViewModel::audioSourceStartFailed);
    QObject::connect(&recorder, &AiRecorder::microphoneLost, &viewModel,
                     &AiRecordingViewModel::microphoneLost);
    QObject::connect(&recorder, &AiRecorder::captureRestarted, &viewModel,
                     &AiRecordingViewModel::captureRestarted);
    QObject::connect(&account, &UserInformationViewModel::aboutToLogOut, &viewModel,
                     &AiRecordingViewModel::reportLogout);
    connectReminders(cameras);
    store.refresh();
    LOG_I() << "AllMeetingManager: AI recording subsystem initialized";
}

void AllMeetingManager::connectReminders(const CameraZeruzezera& cameras) {
    using Calls = MonitorMeetingListModel;
    using ViewModel = AiRecordingViewModel;
    QObject::connect(&cameras, &CameraZeruzezera::uacStreamingChanged, &calls,
                     &Calls::onAudioUacInputChanged);
    QObject::connect(&viewModel, &ViewModel::startMeetingThroughRemind, &calls, &Calls::setRemindMeeting);
    QObject::connect(AppSettings::instance(), &AppSettings::enableMeetingReminderChanged, &calls,
                     &Calls::onUseAutoSessionChanged);
    QObject::connect(&calls, &Calls::remindStartMeeeting, &viewModel, &ViewModel::onRemindStartMeetingSlot);
    QObject::connect(&calls, &Calls::remindStopMeeeting, &viewModel, &ViewModel::onRemindStopMeetingSlot);
}

}  // namespace Webcam
