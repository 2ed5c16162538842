#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace Webcam {

/// The one downloaded firmware that waits to be installed. Its folder holds three files: the firmware, and
/// two empty ones that are named by its version and by the product that it is for.
class FirmwareStore {
public:
    /// The store among the program's data.
    FirmwareStore();

    [[nodiscard]] const QString& folder() const { return folder_; }
    /// Empty for a product that has no firmware file.
    [[nodiscard]] QString firmwareFile(quint16 productId) const;
    /// Replaces what is stored. A version or a product that is refused leaves the stored firmware as it is.
    [[nodiscard]] bool store(const QString& version, const QByteArray& firmware, quint16 productId);
    /// Nothing when there is no firmware for this product.
    [[nodiscard]] std::optional<QString> versionFor(quint16 productId) const;
    /// Removes the folder; of a folder that is a link, only the link.
    void clear();

private:
    QString folder_;
};

}  // namespace Webcam
