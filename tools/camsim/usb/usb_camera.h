#pragma once

#include <stop_token>

#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/usb_ip.h"

/// Is the camera's USB device to a host, until one of the two leaves. A camera whose modes change leaves too,
/// since a host reads them only when it is plugged in.
void serveAsUsbCamera(const platform::simulated::CameraDescription& camera, platform::Descriptor host,
                      const std::stop_token& stop);
