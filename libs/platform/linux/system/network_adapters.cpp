#include "platform/system/network_adapters.h"

#include <array>
#include <cerrno>
#include <thread>

#include <linux/rtnetlink.h>
#include <sys/socket.h>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/network_interfaces.h"
#include "platform/linux/system/stoppable_wait.h"
#include "platform/simulated/system/fact_watch.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

namespace platform {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NetworkAdapter, name, description, loopback, up, running,
                                                addresses)

namespace {

Descriptor listenToKernel() {
    Descriptor news(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE));
    sockaddr_nl wanted{};
    wanted.nl_family = AF_NETLINK;
    wanted.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR;
    const bool hears = bind(news.get(), reinterpret_cast<const sockaddr*>(&wanted), sizeof wanted) == 0;
    return hears ? std::move(news) : Descriptor();
}

class KernelWatch final : public NetworkWatch {
public:
    explicit KernelWatch(std::function<void()> onChange)
        : thread_([onChange = std::move(onChange), news = listenToKernel()](const std::stop_token& stop) {
              nameThisThread("network");
              const StoppableWait wait(stop);
              std::array<char, 8192> ignored;
              while (wait.untilReadable(news.get())) {
                  // Too much news at once is told as an error.
                  while (recv(news.get(), ignored.data(), ignored.size(), 0) > 0 || errno == ENOBUFS)
                      continue;
                  onChange();
              }
          }) {}

private:
    std::jthread thread_;
};

class SimulatedWatch final : public NetworkWatch {
public:
    explicit SimulatedWatch(const std::function<void()>& onChange)
        : adapters_("networkAdapters", [onChange](const Json&) { onChange(); }) {}

private:
    simulated::FactWatch adapters_;
};

}  // namespace

std::vector<NetworkAdapter> networkAdapters() {
    return factOr("networkAdapters", networkInterfaces);
}

std::unique_ptr<NetworkWatch> NetworkWatch::create(std::function<void()> onChange) {
    if (simulatedPcIsNamed()) return std::make_unique<SimulatedWatch>(onChange);
    return std::make_unique<KernelWatch>(std::move(onChange));
}

}  // namespace platform
