#pragma once

#include "platform/filter/media_type.h"
#include "vcam/virtual_camera_mode.h"

/// The mode table in the words of a video application.
namespace korva::vcam {

platform::filter::MediaType mediaTypeOf(const VirtualCameraMode& mode);
platform::filter::VideoStreamConfigCaps capabilitiesOf(const VirtualCameraMode& mode);

/// Whether it is YUY2 of a size in the table, at whatever rate.
[[nodiscard]] bool isOffered(const platform::filter::MediaType& type);

}  // namespace korva::vcam
