#include <xcb/xcb.h>

#include "platform/devices/screens.h"
#include "platform/linux/devices/xcb_reply.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/system/thread_name.h"

namespace platform::screens {

std::jthread watchServer(std::function<void()> onGone) {
    return std::jthread([onGone = std::move(onGone)](const std::stop_token& stop) {
        nameThisThread("screen server");
        const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> server(
            xcb_connect(nullptr, nullptr), xcb_disconnect);
        if (xcb_connection_has_error(server.get())) return;  // The windows are on no X server.
        const StoppableWait wait(stop);
        while (wait.untilReadable(xcb_get_file_descriptor(server.get()))) {
            while (owned(xcb_poll_for_event(server.get())))
                continue;
            if (xcb_connection_has_error(server.get())) return onGone();
        }
    });
}

}  // namespace platform::screens
