/*
 * Keeps the chosen picture effects in the camera's record and sends the service the commands that
 * lead from told_ to what is wanted now.
 */
#include "desktop/virtual_camera/effects/whole_picture.h"

#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

void WholePicture::choose(const PictureEffects& wanted, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    if (seen_) static_cast<PictureEffects&>(*record) = wanted;
    tellService(wanted);
    camera_.saveSoon();
    camera_.finishChange(marking);
    changed_();
}

void WholePicture::restore() {
    // With told_ emptied, the comparison starts from no effects, so all that is chosen goes out
    // again.
    told_ = {};
    tellService(chosen());
}

void WholePicture::followPreview(bool seen, bool beautyRests) {
    if (seen == seen_ && beautyRests == beautyRests_) return;
    seen_ = seen;
    beautyRests_ = beautyRests;
    tellService(chosen());
}

void WholePicture::tellService(PictureEffects wanted) {
    // Cleared in the copy only, so the stored beauty comes back when the rest ends.
    if (beautyRests_) wanted.beaty_name = wanted.beaty_template = {};
    wanted = appliedEffects(wanted);
    for (CameraControl& command : commandsBetween(told_, wanted))
        camera_.send(std::move(command));
    told_ = wanted;
}

}  // namespace Webcam
