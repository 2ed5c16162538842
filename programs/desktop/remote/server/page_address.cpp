#include "desktop/remote/server/page_address.h"

#include <QRegularExpression>

#include "desktop/common/app_settings.h"
#include "desktop/common/services.h"

namespace Webcam {
namespace {

constexpr quint16 kUsualHttpPort = 80;

QStringList wiredFirst(const AddressList& list) {
    QStringList addresses;
    for (const Medium wanted : {Medium::Wired, Medium::Wireless})
        for (const auto& [address, medium] : list)
            if (medium == wanted) addresses += address;
    return addresses;
}

}  // namespace

QString Listening::GetConnectionQuery() const {
    QString query;
    for (const QString& address : wiredFirst(addressList))
        query += "ip=" + address + '&';
    return query + "port=" + QString::number(webSocketPort);
}

QString Listening::pageAddress() const {
    if (httpPort == 0 || addressList.empty()) return {};
    const QString port = httpPort == kUsualHttpPort ? "" : ':' + QString::number(httpPort);
    return "http://" + wiredFirst(addressList).first() + port + "/v3/ostrel/?" + GetConnectionQuery();
}

WebAppHosts WebAppHosts::fromSettings() {
    return {.production = services::common("web_app"), .development = services::common("web_app_develop")};
}

const QString& WebAppHosts::inUse() const {
    return AppSettings::instance()->getUseTestServer() ? development : production;
}

QString withoutTokens(QString text) {
    // The value of a query's item, and whatever looks like a token in any other place.
    static const QRegularExpression kToken(R"((?<=token=)[^&\s]+|[A-Za-z0-9]{30,})");
    return text.remove(kToken);
}

}  // namespace Webcam
