#pragma once

#include "camsim/camera.h"
#include "platform/simulated/devices/camera_link.h"

/// What flows on a connection until the other end hangs up or the camera is unplugged.
void streamPictures(Camera& camera, platform::simulated::Link& link,
                    const platform::simulated::Head& question);
void streamSound(Camera& camera, platform::simulated::Link& link, const platform::simulated::Head& question);
