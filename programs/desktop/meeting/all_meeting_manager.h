#pragma once

#include "desktop/meeting/account/user_information_view_model.h"
#include "desktop/meeting/ai_recording_view_model.h"
#include "desktop/meeting/detection/monitor_meeting_list_model.h"
#include "desktop/meeting/recorder/ai_recorder.h"

namespace Webcam {

/// Records meetings with their marks, keeps their list, reminds the user of calls, and holds the user's
/// account.
class AllMeetingManager {
public:
    AllMeetingManager(const CameraZeruzezera& cameras, AudioZeruzezera& microphones,
                      CameraPreviewer& previewer);

    AiRecorder recorder;
    MeetingStore store;
    CurrentMeeting current{recorder, store};
    AiRecordingViewModel viewModel;
    UserInformationViewModel account;
    MonitorMeetingListModel calls;

private:
    void connectReminders(const CameraZeruzezera& cameras);
};

}  // namespace Webcam
