#pragma once

#include <QObject>
#include <functional>

#include "desktop/camera/list/firmware_offers.h"

class QNetworkReply;

namespace Webcam {

class NetWorkManager;

/// The camera that a check for firmware is about.
struct CameraVersionInfo {
    QString device_serial;
    QString firmware_version;
    quint16 product_id = 0;
    std::string display_name;  ///< The system's name for the device.
};

/// The package of texts that is on offer.
struct TranslationInfo {
    QString url;
    QString version;
};

/// Asks the maker's update service what is newest. The answers come later, on the GUI thread, unless their
/// receiver is gone by then. While the service has no address nothing is sent, and each check fails at once.
class UpdateService {
public:
    using OnVersion = std::function<void(const VersionInfo&)>;

    explicit UpdateService(NetWorkManager& web) : web_(web) {}

    [[nodiscard]] static bool isSetUp();
    /// The service's name for a language of the user interface.
    [[nodiscard]] static QString LanguageCode(const QString& language);

    /// An answer that names no version at all is not passed on. For a real camera, an offer of simulated
    /// services is a failure.
    void CheckNewFirmware(const CameraVersionInfo& camera, QObject& receiver, OnVersion onResult);
    void GetClientVerInfo(QObject& receiver, OnVersion onResult);
    /// Only an answer without a failure is passed on.
    void GetTranslationInfo(QObject& receiver, std::function<void(const TranslationInfo&)> onResult);

private:
    NetWorkManager& web_;
};

}  // namespace Webcam
