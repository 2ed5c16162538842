/*
 * Looks for running cameras every 50 ms and gives each one without a host the next host that
 * waits. Each pair is served on a thread of its own, whose future in plugged marks the camera as
 * taken.
 */
#include "camsim/usb/usb_front.h"

#include <chrono>
#include <cstdio>
#include <future>
#include <map>
#include <thread>

#include "camsim/usb/usb_camera.h"
#include "platform/system/end_request.h"
#include "platform/system/thread_name.h"

using namespace platform::simulated;
using namespace std::chrono_literals;

bool offerCamerasOverUsb() {
    std::stop_source stop;
    const auto end = platform::EndRequestWatch::create([&] { stop.request_stop(); });
    UsbIpListener listener;
    if (listener.port() == 0) return false;
    std::printf("ready %d\n", listener.port());
    // Output to a pipe is buffered, so without this a reader might wait for the port in vain.
    std::fflush(stdout);

    std::map<std::string, std::future<void>> plugged;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(50ms)) {
        // Forgets cameras whose service has ended, which lets them be plugged in again.
        std::erase_if(plugged,
                      [](const auto& one) { return one.second.wait_for(0s) == std::future_status::ready; });
        for (const CameraDescription& camera : describeCameras()) {
            if (!camera.camera || plugged.contains(camera.serial)) continue;
            Descriptor host = listener.plugIn(camera.port);
            if (!host) break;
            // The future's destructor waits for its thread, so plugged must stay declared after
            // stop, which the threads refer to.
            plugged[camera.serial] =
                std::async(std::launch::async, [&stop, camera, host = std::move(host)]() mutable {
                    platform::nameThisThread("usb camera");
                    serveAsUsbCamera(camera, std::move(host), stop.get_token());
                });
        }
    }
    return true;
}
