#pragma once

#include <atomic>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

#include "camsim/camera.h"
#include "platform/simulated/devices/camera_link.h"

/// Lets any number of programs use one camera, each connection on a thread of its own.
class Server {
public:
    /// `announced` is the socket at which the camera can be found.
    Server(Camera& camera, platform::simulated::Descriptor announced);
    ~Server();

private:
    struct Connection {
        platform::simulated::Link link;
        std::atomic<bool> ended = false;
        std::thread thread;
    };

    void accept();
    void serve(platform::simulated::Link& link);
    void answerScript(platform::simulated::Link& link, const platform::simulated::Head& question);
    void watch(platform::simulated::Link& link);
    void usbBulk(platform::simulated::Link& link, const platform::simulated::Head& question);

    Camera& camera_;
    platform::simulated::Descriptor listener_;
    std::atomic<bool> stopping_ = false;
    std::list<Connection> connections_;
    std::thread thread_;
};
