#pragma once

#include <QObject>

namespace Webcam {

/// The pages of the maker's website that the views about updates link to. QML knows it as "Website".
class Website : public QObject {
    Q_OBJECT
    /// Without an address of the website its links are not shown.
    Q_PROPERTY(bool isSetUp READ isSetUp CONSTANT)
    Q_PROPERTY(QString customerServicePath READ customerServicePath CONSTANT)

public:
    /// Their numbers on the website.
    enum LegalPage {
        PrivacyPolicy = 20079,
        UserAgreement = 20732,
        HeadDetection = 20786,
        PrivacyAgreement = 20856
    };
    Q_ENUM(LegalPage)

    [[nodiscard]] static bool isSetUp();
    [[nodiscard]] static QString customerServicePath() { return "/cn/udesk?from=www"; }
    Q_INVOKABLE static QString cameraHelpPath(int cameraType);

    Q_INVOKABLE static void open(const QString& path);
    Q_INVOKABLE static void openLegalPage(Webcam::Website::LegalPage page);
};

}  // namespace Webcam
