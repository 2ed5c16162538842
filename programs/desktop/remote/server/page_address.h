#pragma once

#include <QString>

#include "desktop/remote/server/local_addresses.h"

namespace Webcam {

/// A firewall opens ports, not programs, so these stay the same from start to start.
inline constexpr quint16 kWebSocketPort = 18420;
inline constexpr quint16 kHttpPort = 18421;

/// Where the remote control listens. A port is 0 while its server doesn't.
struct Listening {
    AddressList addressList;
    quint16 webSocketPort = 0;
    quint16 httpPort = 0;

    /// "ip=A&ip=B&port=P", with the wired addresses first.
    [[nodiscard]] QString GetConnectionQuery() const;
    /// The address of the page, as far as that query; empty while no phone could load it from this PC.
    [[nodiscard]] QString pageAddress() const;
};

/// The maker's hosts of the page, as "name" or "name:port"; empty when there is none.
struct WebAppHosts {
    QString production;
    QString development;

    [[nodiscard]] static WebAppHosts fromSettings();
    /// The developer's settings choose between the two.
    [[nodiscard]] const QString& inUse() const;
};

/// A text that came from the network, or holds the page's address, without the control tokens in it. For the
/// log.
[[nodiscard]] QString withoutTokens(QString text);

}  // namespace Webcam
