#include "desktop/virtual_camera/effects/whole_picture.h"

#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

void WholePicture::choose(const PictureEffects& wanted, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    static_cast<PictureEffects&>(*record) = wanted;
    tellService();
    camera_.saveSoon();
    camera_.finishChange(marking);
    changed_();
}

void WholePicture::restore() {
    told_ = {};
    tellService();
}

void WholePicture::setBeautyRests(bool rests) {
    if (std::exchange(beautyRests_, rests) != rests) tellService();
}

void WholePicture::tellService() {
    PictureEffects wanted = chosen();
    if (beautyRests_) wanted.beaty_name = wanted.beaty_template = {};
    wanted = appliedEffects(wanted);
    for (CameraControl& command : commandsBetween(told_, wanted))
        camera_.send(std::move(command));
    told_ = wanted;
}

}  // namespace Webcam
