#include "desktop/remote/server/local_addresses.h"

#include <QHostAddress>

#include "desktop/common/log.h"
#include "platform/system/network_adapters.h"

namespace Webcam {
namespace {

bool isOffered(const platform::NetworkAdapter& adapter) {
    if (!adapter.loopback && !IsVirtualAdapterName(QString::fromStdString(adapter.name)) &&
        !IsVirtualAdapterName(QString::fromStdString(adapter.description)))
        return adapter.up && adapter.running;
    LOG_I() << "skip virtual network adapter: " << adapter.name << ", " << adapter.description;
    return false;
}

bool isReachable(const QHostAddress& address) {
    return address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLinkLocal() &&
           !address.isBroadcast() && address != QHostAddress::AnyIPv4;
}

}  // namespace

AddressList GetIPList() {
    AddressList list;
    for (const platform::NetworkAdapter& adapter : platform::networkAdapters()) {
        const bool wireless = adapter.name.find("wireless") != std::string::npos;
        const bool wired = adapter.name.find("ethernet") != std::string::npos;
        if (!isOffered(adapter) || (!wireless && !wired)) continue;
        for (const std::string& text : adapter.addresses) {
            const QHostAddress address(QString::fromStdString(text));
            if (!isReachable(address)) continue;
            list[address.toString()] = wireless ? Medium::Wireless : Medium::Wired;
            LOG_I() << (wireless ? "get wireless ip: " : "get ip: ") << text;
        }
    }
    return list;
}

bool IsVirtualAdapterName(const QString& name) {
    constexpr const char* kWords[] = {"loopback", "vmware",    "vmnet",  "virtualbox", "vbox",
                                      "hyper-v",  "vethernet", "wsl",    "docker",     "npcap",
                                      "tap",      "tun",       "virtual"};
    return std::ranges::any_of(kWords,
                               [&](const char* word) { return name.contains(word, Qt::CaseInsensitive); });
}

}  // namespace Webcam
