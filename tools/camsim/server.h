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
    /// False when the caller has hung up or got a connection of its own.
    bool answerCaller(platform::simulated::Link& caller);

    // Each returns whether the connection goes on.
    bool answer(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool answerProperty(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool answerControl(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool answerScript(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool answerUsbRequest(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool answerUsbBulk(platform::simulated::Link& link, const platform::simulated::Head& question);
    bool reply(platform::simulated::Link& link, const std::string& control,
               const platform::simulated::Head& answer, std::span<const std::uint8_t> data = {});
    void watch(platform::simulated::Link& link);
    /// Returns when a request has come over the cable.
    void carryRequest();

    Camera& camera_;
    platform::simulated::Descriptor listener_;
    std::atomic<bool> stopping_ = false;
    std::mutex cable_;
    std::list<Connection> connections_;
    std::thread thread_;
};
