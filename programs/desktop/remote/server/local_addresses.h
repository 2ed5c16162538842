#pragma once

#include <QString>
#include <map>

namespace Webcam {

enum class Medium { Wireless, Wired };
/// Dotted IPv4 addresses.
using AddressList = std::map<QString, Medium>;

/// The addresses under which a phone on the same network may reach this PC.
[[nodiscard]] AddressList GetIPList();
/// Whether an adapter of this name belongs to a tunnel, a virtual machine or a container.
[[nodiscard]] bool IsVirtualAdapterName(const QString& name);

}  // namespace Webcam
