#pragma once

#include <QObject>
#include <thread>

#include "platform/system/network_access.h"

namespace Webcam {

/// Whether the firewall lets phones reach the remote control's ports. It may take its time, and the user's
/// password, so it is asked on a thread of its own.
class PhoneAccess : public QObject {
    Q_OBJECT

public:
    using Ports = std::vector<std::uint16_t>;

    /// As far as it is known: open, before the firewall has answered.
    [[nodiscard]] const platform::NetworkAccess& access() const { return access_; }

    /// Asks about these ports, unless the user is being asked.
    void check(const Ports& ports);
    /// Opens those that were asked about last.
    void letIn();

signals:
    void changed();

private:
    using Question = platform::NetworkAccess(const Ports&, const std::stop_token&);
    void ask(Question* question);
    void take(const platform::NetworkAccess& answer);

    Ports ports_;
    platform::NetworkAccess access_;
    bool asksUser_ = false;
    std::jthread asking_;
};

}  // namespace Webcam
