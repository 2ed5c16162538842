#include "service/session/privacy_monitor.h"

#include "foundation/log.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

using namespace std::chrono_literals;

PrivacyMonitor::PrivacyMonitor(std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera,
                               std::function<void(const State&)> onState)
    : thread_([camera = std::move(camera), onState = std::move(onState)](std::stop_token stop) {
          platform::nameThisThread("privacy monitor");
          int videoMode = 0;
          uvc::VideoModeAuxiliaryData data;
          State state;
          do {
              camera->GetVideoMode(videoMode, data);
              if (stop.stop_requested()) break;
              state = {data.camera_clicked, data.privacy, static_cast<uvc::VideoMode>(videoMode)};
              if (data.connect_flag != 0) onState(state);
          } while (platform::clock::sleep(state.showsOwnPicture() ? 20ms : 1000ms, stop));
          LOG_I() << "PrivacyMonitor thread exited";
      }) {}

}  // namespace korva::vcam
